-- Runs on the company's server once the data are at version 2.00. %1 is the user, %2 this file.
INSERT INTO T_INFOBASE (CodeUser, Information, Detail) VALUES ('%1', 'Version 2.00', '%2')
GO
