-- The medical visits that are due within two months of the pay month.
SELECT T_SAL.SA_Nom, T_SAL.SA_Prenom, to_char(T_SAL.FP_Medecine_DateVisite, 'DD/MM/YYYY')
FROM T_SAL CROSS JOIN T_PAI
WHERE T_SAL.FP_Medecine_DateVisite < make_date(T_PAI.PP_AnneeEnCours, T_PAI.PP_MoisEnCours, 1) + INTERVAL '2 months' AND T_SAL.FP_Societe_DateDepart IS NULL
ORDER BY T_SAL.FP_Medecine_DateVisite
