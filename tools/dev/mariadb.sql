FLUSH PRIVILEGES;
CREATE DATABASE lumora;
CREATE USER lumora@'127.0.0.1' IDENTIFIED BY 'lumora';
CREATE USER lumora@'localhost' IDENTIFIED BY 'lumora';
GRANT ALL ON *.* TO lumora@'127.0.0.1', lumora@'localhost';
