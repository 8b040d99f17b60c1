-- The gross pay of the months that are closed.
SELECT to_char(T_HCUM.HU_Date, 'MM/YYYY'), translate(to_char(SUM(T_HCUM.HU_ValeurCumul), 'FM999,999,999,990.00'), ',.', chr(160) || ','),
  COUNT(DISTINCT T_HCUM.SA_No_Salarie) || ' payés'
FROM T_HCUM JOIN T_SAL ON T_SAL.SA_No_Salarie = T_HCUM.SA_No_Salarie
WHERE T_HCUM.HU_Constante = 8
GROUP BY to_char(T_HCUM.HU_Date, 'YYYY'), to_char(T_HCUM.HU_Date, 'MM/YYYY')
ORDER BY to_char(T_HCUM.HU_Date, 'YYYY') DESC, to_char(T_HCUM.HU_Date, 'MM/YYYY') DESC
