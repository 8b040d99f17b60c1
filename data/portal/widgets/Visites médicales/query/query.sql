-- The medical visits that are due within two months of the pay month: the first one in the three
-- months after the hire, then one every so many months.
SELECT T_SAL.SA_Nom, T_SAL.SA_Prenom, to_char(echeance.jour, 'DD/MM/YYYY')
FROM T_SAL CROSS JOIN T_PAI CROSS JOIN LATERAL (
  SELECT COALESCE(T_SAL.FP_Medecine_DateVisite + make_interval(months => COALESCE(CAST(%MOIS% AS integer), 60)),
    T_SAL.FP_Societe_DateDEmbauche + INTERVAL '3 months') AS jour) AS echeance
WHERE echeance.jour < make_date(T_PAI.PP_AnneeEnCours, T_PAI.PP_MoisEnCours, 1) + INTERVAL '2 months'
  AND T_SAL.SA_Etat_Paie NOT IN (0, 5)
ORDER BY echeance.jour, T_SAL.SA_Nom
