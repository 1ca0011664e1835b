-- An address that only looks like another may be somebody else's. So each is found only as it is stored from now on: in
-- lower case, and without what came along around it when it was copied. Where an account has that address already, the
-- other keeps its own as it is.

-- So far addresses were found with and without their invisible characters, of which most owners know nothing. Whoever
-- gets mail at the address with them has proved nothing about the one without.
UPDATE IGNORE users
SET
  email_address = REGEXP_REPLACE(email_address, '\\p{Cf}', ''),
  email_confirmed = FALSE,
  email_confirmed_by_google = FALSE,
  password_version = password_version + 1
WHERE email_address REGEXP '\\p{Cf}'
ORDER BY id;

UPDATE IGNORE users
SET email_address = REGEXP_REPLACE(LOWER(email_address), '^[\\p{Z}\\p{Cc}]+|[\\p{Z}\\p{Cc}]+$', '')
ORDER BY id;

-- From now on blanks at the end make no difference. Where they did, as on MySQL 8, the address gets them in front, and
-- some more where another account has just that address.
UPDATE users
LEFT JOIN users AS other
  ON other.email_address = LPAD(RTRIM(users.email_address), CHAR_LENGTH(users.email_address), ' ')
SET users.email_address =
  LPAD(RTRIM(users.email_address), CHAR_LENGTH(users.email_address) + IF(other.id IS NULL, 0, 9), ' ')
WHERE users.email_address LIKE '% ';

ALTER TABLE users MODIFY email_address VARCHAR(255) NOT NULL COLLATE utf8mb4_bin;
