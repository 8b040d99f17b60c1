#include "core/payroll/employees/pay_state.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

DayNumber endOfMonth(DayNumber day)
{
    const CalendarDate date = DateDepuisJour(day);
    return JourDepuisDate(0, date.mois + 1, date.annee);
}

QString aboutDay(QStringView text, DayNumber day)
{
    return programText(text).arg(FormateDate(day),
                                 FormateDate(SocieteCourante->DonnePAI().DonneMoisDePaie().fin));
}

QString outsideYear(DayNumber day)
{
    const Periode annee = SocieteCourante->DonnePAI().DonneDatesPeriode();
    return programText(u"FINHOR").arg(FormateDate(day), FormateDate(annee.debut),
                                      FormateDate(annee.fin));
}

bool confirms(QStringView question, DayNumber day)
{
    return MAIN_AfficheBoite(Boite::Question, aboutDay(question, day)) == Reponse::Oui;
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

bool attendSonBulletin(const F_SAL& salarie, const F_RENSSAL& fiche)
{
    const DayNumber left = fiche.FP_Societe_.DateDepart;
    const bool paidToTheEnd = left != 0 && fiche.FP_Salaire_.DateDeCloture >= left &&
                              fiche.FP_EtatPaieComplementaire == EtatComplementaire::Aucun;
    return salarie.SA_Etat_Paie == EtatPaie::ACalculer && !paidToTheEnd;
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

void datePaieDuBulletin(F_HAFF& bulletin, const F_RENSSAL& fiche)
{
    const auto& paie = fiche.FP_Salaire_;
    bulletin.HA_DatePaiement = paie.DateDePaie;
    bulletin.HA_DebutPaiement = paie.DebutPeriodePaie;
    bulletin.HA_FinPaiement = paie.FinPeriodePaie;
}

void rameneAuMoisDePaie(F_RENSSAL& fiche)
{
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    const auto& paie = fiche.FP_Salaire_;
    if (paie.EtaPaie == EtatPaie::Cloture || paie.DateDeCloture < mois.debut)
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

FinDePaie situeFinDePaie(DayNumber fin)
{
    const Class_PAI& pai = SocieteCourante->DonnePAI();
    const Periode annee = pai.DonneDatesPeriode();
    const Periode mois = pai.DonneMoisDePaie();
    if (fin == 0)
        return FinDePaie::DansLeMois;
    if (fin < annee.debut || fin > annee.fin)
        return FinDePaie::HorsAnnee;
    return fin < mois.debut ? FinDePaie::AvantLeMois
           : fin > mois.fin ? FinDePaie::ApresLeMois
                            : FinDePaie::DansLeMois;
}

bool accepteFinDePaie(DayNumber fin)
{
    switch (situeFinDePaie(fin)) {
    case FinDePaie::DansLeMois:
        return true;
    case FinDePaie::HorsAnnee:
        MAIN_AfficheBoite(Boite::Information, outsideYear(fin));
        return false;
    case FinDePaie::AvantLeMois:
        return confirms(u"FINAVA", fin);
    case FinDePaie::ApresLeMois:
        return confirms(u"FINAPR", fin);
    }
    return false;
}

bool accepteDateDeCloture(DayNumber date)
{
    if (situeFinDePaie(date) != FinDePaie::ApresLeMois)
        return accepteFinDePaie(date);
    MAIN_AfficheBoite(Boite::Information, aboutDay(u"FINCLO", date));
    return false;
}

bool accepteDateDePaie(DayNumber date)
{
    const Periode annee = SocieteCourante->DonnePAI().DonneDatesPeriode();
    if (date >= annee.debut && date <= DonneFinDeMois(addDays(annee.fin, 1)))
        return true;
    MAIN_AfficheBoite(Boite::Information, outsideYear(date));
    return false;
}

QString remarqueFinDePaie(DayNumber fin)
{
    const FinDePaie place = situeFinDePaie(fin);
    return place == FinDePaie::HorsAnnee     ? outsideYear(fin)
           : place == FinDePaie::ApresLeMois ? aboutDay(u"FINREM", fin)
                                             : QString();
}

int ancienneteEnMois(DayNumber date)
{
    if (date == 0)
        return 0;
    const CalendarDate depuis = DateDepuisJour(date);
    const CalendarDate mois = DateDepuisJour(SocieteCourante->DonnePAI().DonneMoisDePaie().debut);
    // The closing has already counted the month for the others.
    const int closed = parametresPaie().PP_Mois_Ouvert ? 0 : 1;
    return std::max(0, (mois.annee - depuis.annee) * 12 + mois.mois - depuis.mois + closed);
}

} // namespace ravo
