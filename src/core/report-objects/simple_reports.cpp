#include "core/report-objects/simple_reports.h"
#include "core/datamodel/employee/payroll_state.h"

namespace ravo {

void TObjetEditionRien::CreeEnvironnement()
{
    TObjetEditionGA::CreeEnvironnement();
    ecranDeSuivi = ecranImpression;
    historique = false;
}

bool TObjetEditionPaiements::FicheSuivante(bool premiere)
{
    variante = true;
    facteur = 1;
    return premiere;
}

void TObjetEditionPaiements::BlocsFicheVariante(Blocs& blocs)
{
    if (phase != Phase::Totaux)
        blocs.set(BlocEdition::FicheVariante);
    else if (colonnes.front().genre == GenreColonne::Groupe)
        blocs.set(BlocEdition::TotalDuNiveau);
    else
        blocs.set(BlocEdition::TotalDeLEdition);
}

void TObjetEditionConstanteOuRubrique::CreeEnvironnement()
{
    TObjetEditionGA::CreeEnvironnement();
    selectionParPeriode = true;
}

bool TObjetEditionConstanteOuRubrique::ValideEvenement(const F_SAL& candidat, bool force)
{
    // The sort then finds their payslips itself.
    if (force || historique || modePeriode >= ModePeriode::Dates)
        return true;
    // SA_Cloture has a bit for a payslip closed in the month, the quarter and the year.
    return (candidat.SA_Cloture & (1 << int(modePeriode))) || isCalculated(candidat);
}

} // namespace ravo
