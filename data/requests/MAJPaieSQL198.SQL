-- Runs on the company's server before its data go to version 1.98. %1 is the user, %2 this file.
INSERT INTO T_INFOBASE (CodeUser, Information, Detail) VALUES ('%1', 'Version 1.98', '%2')
GO
