-- Who came or left in the pay month; some do both.
SELECT T_SAL.SA_Nom, T_SAL.SA_Prenom, concat_ws(', ',
  CASE WHEN T_SAL.FP_Societe_DateDEmbauche BETWEEN make_date(T_PAI.PP_AnneeEnCours, T_PAI.PP_MoisEnCours, 1) AND make_date(T_PAI.PP_AnneeEnCours, T_PAI.PP_MoisEnCours, 1) + INTERVAL '1 month - 1 day'
    THEN 'entrée le ' || to_char(T_SAL.FP_Societe_DateDEmbauche, 'DD/MM') END,
  CASE WHEN T_SAL.FP_Societe_DateDepart BETWEEN make_date(T_PAI.PP_AnneeEnCours, T_PAI.PP_MoisEnCours, 1) AND make_date(T_PAI.PP_AnneeEnCours, T_PAI.PP_MoisEnCours, 1) + INTERVAL '1 month - 1 day'
    THEN 'départ le ' || to_char(T_SAL.FP_Societe_DateDepart, 'DD/MM') END)
FROM T_SAL CROSS JOIN T_PAI
WHERE T_SAL.FP_Societe_DateDepart BETWEEN make_date(T_PAI.PP_AnneeEnCours, T_PAI.PP_MoisEnCours, 1) AND make_date(T_PAI.PP_AnneeEnCours, T_PAI.PP_MoisEnCours, 1) + INTERVAL '1 month - 1 day'
  OR T_SAL.FP_Societe_DateDEmbauche BETWEEN make_date(T_PAI.PP_AnneeEnCours, T_PAI.PP_MoisEnCours, 1) AND make_date(T_PAI.PP_AnneeEnCours, T_PAI.PP_MoisEnCours, 1) + INTERVAL '1 month - 1 day'
ORDER BY T_SAL.SA_Nom
