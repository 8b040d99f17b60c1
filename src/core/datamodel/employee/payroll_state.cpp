#include "core/datamodel/employee/payroll_state.h"

#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/runtime/choice_tables.h"

namespace ravo {

int DonneEtatPaieAffiche(int etat, bool enSommeil, int cloture, int complementaire)
{
    constexpr int complementaryOffset = 16;
    const bool enComplementaire = complementaire == EtatComplementaire::EnCours;

    int affiche = etat;
    if (enSommeil && etat != EtatPaie::HorsPaie && etat != EtatPaie::Parti && !enComplementaire)
        affiche = EtatPaie::EnSommeil;
    else if (etat == EtatPaie::ACalculer && cloture & IndicateurCloture::MensuelleDue)
        affiche = EtatPaie::ClotureIntermediaire;
    return enComplementaire ? affiche + complementaryOffset : affiche;
}

int DonneEtatPaieAffiche(const F_SAL& salarie)
{
    return DonneEtatPaieAffiche(salarie.SA_Etat_Paie, salarie.SA_MiseEnSommeil, salarie.SA_Cloture,
                                salarie.SA_EtatPaieComplementaire);
}

QString libelleEtatPaie(int etatAffiche, int table)
{
    return LibelleCodeTable(table, etatAffiche + 1);
}

bool isCalculated(const F_SAL& salarie)
{
    return isCalculated(salarie.SA_Etat_Paie);
}

bool hasOpenBulletin(const F_SAL& salarie)
{
    return salarie.SA_Etat_Paie >= EtatPaie::ACalculer &&
           salarie.SA_Etat_Paie <= EtatPaie::ACloturer;
}

void setBackToCalculate(F_RENSSAL& fiche)
{
    Byte& etat = fiche.FP_Salaire_.EtaPaie;
    if (isCalculated(etat))
        etat = EtatPaie::ACalculer;
}

void FixeEtatPaieSalarie(Byte& etat, Byte& complementaire, Byte nouvelEtat,
                         std::optional<Byte> complementairePrecedent)
{
    const Byte ancienEtat = std::exchange(etat, nouvelEtat);
    if (nouvelEtat != EtatPaie::Parti)
        return;

    const bool avaitComplementaire = complementairePrecedent == EtatComplementaire::Demande ||
                                     complementairePrecedent == EtatComplementaire::EnCours;
    if (avaitComplementaire && complementairePrecedent != complementaire)
        complementaire = EtatComplementaire::Aucun;
    if (complementaire == EtatComplementaire::Demande)
        complementaire = EtatComplementaire::EnCours;
    if (complementaire == EtatComplementaire::EnCours)
        etat = ancienEtat == EtatPaie::Parti ? EtatPaie::ACalculer : ancienEtat;
}

} // namespace ravo
