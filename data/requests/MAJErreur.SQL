-- Leaves a trace of an upgrade that failed and was undone. %1 is the user.
INSERT INTO T_INFOBASE (CodeUser, Information, Detail) VALUES ('%1', 'ERRACCES', 'Erreur dans la mise à jour de la base')
GO
