-- The fixed-term contracts that end within three months of the pay month.
SELECT T_SAL.SA_Nom, T_SAL.SA_Prenom, to_char(T_SAL.FP_Contrat_DateFint, 'DD/MM/YYYY')
FROM T_SAL CROSS JOIN T_PAI
WHERE T_SAL.SA_Etat_Paie <> 5 AND T_SAL.FP_Contrat_DateFint >= make_date(T_PAI.PP_AnneeEnCours, T_PAI.PP_MoisEnCours, 1) AND T_SAL.FP_Contrat_DateFint < make_date(T_PAI.PP_AnneeEnCours, T_PAI.PP_MoisEnCours, 1) + INTERVAL '3 months'
ORDER BY T_SAL.FP_Contrat_DateFint
