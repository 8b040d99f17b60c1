-- The employees that the list shows, by establishment.
SELECT COALESCE(T_ETA.ET_Intitule, 'Sans établissement'), COUNT(*)
FROM T_SAL LEFT JOIN T_ETA ON T_ETA.ET_Code = T_SAL.ET_Etablissement
WHERE T_SAL.SA_Etat_Paie NOT IN (0, 5) AND T_SAL.SA_MiseEnSommeil = 0
GROUP BY T_ETA.ET_Intitule
ORDER BY T_ETA.ET_Intitule
