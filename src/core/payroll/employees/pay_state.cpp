#include "core/payroll/employees/pay_state.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/runtime/dates.h"

namespace ravo {
namespace {

DayNumber endOfMonth(DayNumber day)
{
    const CalendarDate date = DateDepuisJour(day);
    return JourDepuisDate(0, date.mois + 1, date.annee);
}

} // namespace

Byte etatDePaieAttendu(const F_RENSSAL& fiche)
{
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    const auto& presence = fiche.FP_Societe_;
    if (presence.DateDEmbauche == 0 || isBefore(mois.fin, presence.DateDEmbauche))
        return EtatPaie::HorsPaie;
    if (presence.DateDepart != 0 && isBefore(presence.DateDepart, mois.debut))
        return EtatPaie::Parti;
    return EtatPaie::ACalculer;
}

void FixePeriodeDePaieSalarie(F_RENSSAL& fiche)
{
    auto& paie = fiche.FP_Salaire_;
    const auto& presence = fiche.FP_Societe_;
    const auto endOn = [&](DayNumber day) { paie.FinPeriodePaie = paie.DateDePaie = day; };

    if (paie.DebutPeriodePaie == 0 && paie.FinPeriodePaie == 0) {
        // Someone who is not paid yet gets his period when he enters the payroll.
        if (paie.EtaPaie != EtatPaie::ACalculer)
            return;
        const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
        paie.DebutPeriodePaie = mois.debut;
        endOn(mois.fin);
    }
    if (presence.DateDEmbauche != 0 && isBefore(paie.DebutPeriodePaie, presence.DateDEmbauche))
        paie.DebutPeriodePaie = presence.DateDEmbauche;

    const Byte complementaire = fiche.FP_EtatPaieComplementaire;
    const bool lastPayslip = complementaire != EtatComplementaire::Demande &&
                             complementaire != EtatComplementaire::EnCours;
    if (lastPayslip && presence.DateDepart != 0 &&
        isBefore(presence.DateDepart, paie.FinPeriodePaie))
        endOn(presence.DateDepart);

    if (isBefore(paie.FinPeriodePaie, paie.DebutPeriodePaie))
        endOn(paie.DebutPeriodePaie);
    else if (complementaire == EtatComplementaire::EnCours &&
             paie.DebutPeriodePaie == paie.FinPeriodePaie)
        endOn(endOfMonth(paie.FinPeriodePaie));
}

void fixePeriodeDuMois(F_RENSSAL& fiche, Periode mois)
{
    const DayNumber left = fiche.FP_Societe_.DateDepart;
    const bool leaves = left != 0 && fiche.FP_EtatPaieComplementaire == EtatComplementaire::Aucun;
    const DayNumber first = std::max<DayNumber>(mois.debut, fiche.FP_Societe_.DateDEmbauche);
    auto& paie = fiche.FP_Salaire_;
    paie.DebutPeriodePaie = first;
    paie.DateDePaie = paie.FinPeriodePaie =
        std::max(first, leaves ? std::min(mois.fin, left) : mois.fin);
}

void rameneAuMoisDePaie(F_RENSSAL& fiche)
{
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    const auto& paie = fiche.FP_Salaire_;
    if (!parametresPaie().PP_TypeDeCloture || paie.EtaPaie == EtatPaie::Cloture ||
        paie.DateDeCloture < mois.debut)
        return;
    const DayNumber left = fiche.FP_Societe_.DateDepart;
    const bool hasLeft = fiche.FP_EtatPaieComplementaire == EtatComplementaire::Aucun &&
                         left >= mois.debut && paie.DebutPeriodePaie > left;
    if (hasLeft || paie.DebutPeriodePaie > mois.fin)
        fixePeriodeDuMois(fiche, mois);
}

void rouvrePeriodeDePaie(const F_RENSSAL& avant, F_RENSSAL& fiche)
{
    const auto& paie = fiche.FP_Salaire_;
    const Byte etat = avant.FP_Salaire_.EtaPaie;
    const bool returns = (etat == EtatPaie::HorsPaie || etat == EtatPaie::Parti) &&
                         paie.EtaPaie == EtatPaie::ACalculer;
    const bool moved = avant.FP_Societe_.DateDEmbauche != fiche.FP_Societe_.DateDEmbauche ||
                       avant.FP_Societe_.DateDepart != fiche.FP_Societe_.DateDepart;
    if (avant.FP_Salaire_.DebutPeriodePaie == 0 || !(returns || moved))
        return;
    Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    if (paie.DateDeCloture != 0)
        mois.debut = std::max(mois.debut, addDays(paie.DateDeCloture, 1));
    fixePeriodeDuMois(fiche, mois);
}

int ancienneteEnMois(DayNumber date)
{
    if (date == 0)
        return 0;
    const CalendarDate depuis = DateDepuisJour(date);
    const CalendarDate mois = DateDepuisJour(SocieteCourante->DonnePAI().DonneMoisDePaie().debut);
    return std::max(0, (mois.annee - depuis.annee) * 12 + mois.mois - depuis.mois);
}

} // namespace ravo
