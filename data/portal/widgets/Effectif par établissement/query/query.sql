-- The employees present in the pay month, by establishment.
SELECT T_ETA.ET_Intitule, COUNT(*)
FROM T_SAL JOIN T_ETA ON T_ETA.ET_Code = T_SAL.ET_Etablissement CROSS JOIN T_PAI
WHERE T_SAL.FP_Societe_DateDepart IS NULL OR T_SAL.FP_Societe_DateDepart >= make_date(T_PAI.PP_AnneeEnCours, T_PAI.PP_MoisEnCours, 1)
GROUP BY T_ETA.ET_Intitule
ORDER BY T_ETA.ET_Intitule
