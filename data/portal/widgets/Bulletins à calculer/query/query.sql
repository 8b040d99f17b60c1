-- Those whose payslip of the month is still to be calculated.
SELECT T_SAL.SA_Nom, T_SAL.SA_Prenom, T_SAL.MatriculeSalarie
FROM T_SAL
WHERE T_SAL.SA_Etat_Paie = 1 AND T_SAL.SA_MiseEnSommeil = 0
ORDER BY T_SAL.SA_Nom, T_SAL.SA_Prenom
