-- An address that only looks like another one may belong to someone else. So from now on, an address is found only
-- exactly as it is stored: in lower case, and without the blanks that were copied with it. If another account has that
-- form of the address already, the account keeps its old form.

-- Until now, addresses were found with and without their invisible characters, which most owners don't know about.
-- Receiving mail at the address with these characters doesn't prove that a user owns the address without them.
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

-- From now on, trailing blanks make no difference. If they did before, as on MySQL 8, the blanks move to the front of
-- the address. If another account has exactly that address, more blanks are added.
UPDATE users
LEFT JOIN users AS other
  ON other.email_address = LPAD(RTRIM(users.email_address), CHAR_LENGTH(users.email_address), ' ')
SET users.email_address =
  LPAD(RTRIM(users.email_address), CHAR_LENGTH(users.email_address) + IF(other.id IS NULL, 0, 9), ' ')
WHERE users.email_address LIKE '% ';

ALTER TABLE users MODIFY email_address VARCHAR(255) NOT NULL COLLATE utf8mb4_bin;
