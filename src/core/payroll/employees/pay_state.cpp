#include "core/payroll/employees/pay_state.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/employees/pay_day.h"
#include "core/payroll/employees/payments_made.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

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

// His period becomes its days on which he is in the company, or one day if there is none. A further
// payslip after his departure has more.
void coupeLaPeriode(F_RENSSAL& fiche)
{
    auto& paie = fiche.FP_Salaire_;
    const auto& presence = fiche.FP_Societe_;
    const Byte complementaire = fiche.FP_EtatPaieComplementaire;
    const auto endOn = [&](DayNumber day) { paie.FinPeriodePaie = paie.DateDePaie = day; };

    if (presence.DateDEmbauche != 0 && isBefore(paie.DebutPeriodePaie, presence.DateDEmbauche))
        paie.DebutPeriodePaie = presence.DateDEmbauche;
    if (complementaire == EtatComplementaire::Aucun && presence.DateDepart != 0 &&
        isBefore(presence.DateDepart, paie.FinPeriodePaie))
        endOn(presence.DateDepart);
    if (isBefore(paie.FinPeriodePaie, paie.DebutPeriodePaie))
        endOn(paie.DebutPeriodePaie);
    else if (complementaire == EtatComplementaire::EnCours &&
             paie.DebutPeriodePaie == paie.FinPeriodePaie)
        endOn(DonneFinDeMois(paie.FinPeriodePaie));
}

// His departure was closed alone, and a further payslip of that month is asked for since.
bool demandeUnAutreBulletin(const F_RENSSAL& avant, const F_RENSSAL& fiche)
{
    return avant.FP_EtatPaieComplementaire == EtatComplementaire::Aucun &&
           fiche.FP_EtatPaieComplementaire != EtatComplementaire::Aucun &&
           fiche.FP_Salaire_.DateDeCloture >= SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
}

// Another hiring or departure date, a return into the payroll, or a further payslip starts his
// period afresh from the pay month, but after his last closing. One of the month's last day may
// only have paid the end of a former stay. A period that began before the month, from a 26th to a
// 25th, still does: its first days are paid by no other.
void FixePeriodeDePaieSalarie(const F_RENSSAL& avant, F_RENSSAL& fiche)
{
    const auto& paie = fiche.FP_Salaire_;
    const Byte etat = avant.FP_Salaire_.EtaPaie;
    const bool isNew = paie.DebutPeriodePaie == 0 && paie.FinPeriodePaie == 0;
    if (isNew && paie.EtaPaie != EtatPaie::ACalculer)
        return;
    const bool returns = (etat == EtatPaie::HorsPaie || etat == EtatPaie::Parti) &&
                         paie.EtaPaie == EtatPaie::ACalculer;
    const bool moved = avant.FP_Societe_.DateDEmbauche != fiche.FP_Societe_.DateDEmbauche ||
                       avant.FP_Societe_.DateDepart != fiche.FP_Societe_.DateDepart ||
                       demandeUnAutreBulletin(avant, fiche);
    if (isNew || (avant.FP_Salaire_.DebutPeriodePaie != 0 && (returns || moved))) {
        Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
        const bool beganBefore =
            paie.DebutPeriodePaie < mois.debut && paie.FinPeriodePaie >= mois.debut;
        if (beganBefore)
            mois.debut = paie.DebutPeriodePaie;
        else if (paie.DateDeCloture != 0 && paie.DateDeCloture < mois.fin)
            mois.debut = std::max(mois.debut, addDays(paie.DateDeCloture, 1));
        setPeriodeDuMois(fiche, mois);
    }
    coupeLaPeriode(fiche);
}

} // namespace

Byte etatDePaieAttendu(const F_RENSSAL& fiche, const Periode& mois)
{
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

bool losesPrintedPayslip(const F_RENSSAL& avant, const F_RENSSAL& fiche)
{
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    const auto isPaid = [&](const F_RENSSAL& f) {
        return !f.FP_Etab_.MiseEnSommeil &&
               (f.FP_EtatPaieComplementaire != EtatComplementaire::Aucun ||
                etatDePaieAttendu(f, mois) == EtatPaie::ACalculer);
    };
    if (!isPaid(avant) || isPaid(fiche))
        return false;
    FileOwner apart;
    return avant.FP_Salaire_.EtaPaie == EtatPaie::ACloturer ||
           dejaSorti(apart, {.salarie = avant.SA_No_Salarie}).present() ||
           !acomptesSortis(apart, avant.SA_No_Salarie).empty();
}

bool peutResterEdite(const F_RENSSAL& avant, const F_RENSSAL& fiche)
{
    const auto& paie = fiche.FP_Salaire_;
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    return paie.EtaPaie == EtatPaie::ACloturer &&
           etatDePaieAttendu(fiche, mois) == EtatPaie::ACalculer &&
           paie.BulletinModele == avant.FP_Salaire_.BulletinModele && !fiche.FP_Etab_.MiseEnSommeil;
}

void suitSesDates(const F_RENSSAL& avant, F_RENSSAL& fiche, bool recalcule)
{
    auto& paie = fiche.FP_Salaire_;
    if (paie.EtaPaie == EtatPaie::Cloture)
        return;
    if (recalcule || !peutResterEdite(avant, fiche))
        FixeEtatPaieSalarie(paie.EtaPaie, fiche.FP_EtatPaieComplementaire,
                            etatDePaieAttendu(fiche, SocieteCourante->DonnePAI().DonneMoisDePaie()),
                            avant.FP_EtatPaieComplementaire);
    FixePeriodeDePaieSalarie(avant, fiche);
}

void setPeriodeDuMois(F_RENSSAL& fiche, Periode mois)
{
    auto& paie = fiche.FP_Salaire_;
    paie.DebutPeriodePaie = mois.debut;
    paie.DateDePaie = paie.FinPeriodePaie = mois.fin;
    coupeLaPeriode(fiche);
    if (paie.DateDePaie == mois.fin)
        paie.DateDePaie = std::max<DayNumber>(bankDay(mois.fin), paie.DebutPeriodePaie);
}

void ouvreLeMois(F_RENSSAL& fiche, const Periode& mois)
{
    Byte& etat = fiche.FP_Salaire_.EtaPaie;
    etat = EtatPaie::ACalculer;
    FixeEtatPaieSalarie(etat, fiche.FP_EtatPaieComplementaire, etatDePaieAttendu(fiche, mois));
    setPeriodeDuMois(fiche, mois);
}

void datePaieDuBulletin(F_HAFF& bulletin, const F_RENSSAL& fiche)
{
    const auto& paie = fiche.FP_Salaire_;
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    bulletin.HA_DatePaiement = paie.DateDePaie;
    bulletin.HA_DebutPaiement = paie.DebutPeriodePaie;
    // It pays a month at most: the days after that one and after the pay month are the next one's.
    const DayNumber mois = SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
    const DayNumber unMois = addDays(AjouteMois(paie.DebutPeriodePaie, 1), -1);
    bulletin.HA_FinPaiement = std::min(paie.FinPeriodePaie.get(), std::max(mois, unMois));
    bulletin.HA_Embauche = fiche.FP_Societe_.DateDEmbauche;
    bulletin.HA_Depart = 0;
    bulletin.HA_FlagsBulletin &= Byte(~bulletinSansJours);
    if (depart == 0 || isBefore(paie.FinPeriodePaie, depart))
        return;
    bulletin.HA_Depart = depart;
    if (isBefore(depart, paie.DebutPeriodePaie))
        bulletin.HA_FlagsBulletin |= bulletinSansJours;
    else
        bulletin.HA_FinPaiement = std::min(depart, bulletin.HA_FinPaiement.get());
}

void bringToPayMonth(F_RENSSAL& fiche)
{
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    const auto& paie = fiche.FP_Salaire_;
    if (paie.EtaPaie == EtatPaie::Cloture || paie.DateDeCloture < mois.debut)
        return;
    const DayNumber left = fiche.FP_Societe_.DateDepart;
    const bool hasLeft = fiche.FP_EtatPaieComplementaire == EtatComplementaire::Aucun &&
                         left >= mois.debut && paie.DebutPeriodePaie > left;
    if (hasLeft || paie.DebutPeriodePaie > mois.fin)
        setPeriodeDuMois(fiche, mois);
}

FinDePaie situeFinDePaie(DayNumber fin)
{
    const Class_PAI& pai = SocieteCourante->DonnePAI();
    const Periode annee = pai.DonneDatesPeriode();
    const Periode mois = pai.DonneMoisDePaie();
    if (fin == 0)
        return FinDePaie::DansLeMois;
    if (fin < annee.debut && fin >= pai.DonneDatesPeriode(-1).debut)
        return FinDePaie::AnneePrecedente;
    if (fin < annee.debut || fin > annee.fin)
        return FinDePaie::HorsAnnee;
    return fin < mois.debut ? FinDePaie::AvantLeMois
           : fin > mois.fin ? FinDePaie::ApresLeMois
                            : FinDePaie::DansLeMois;
}

bool acceptDebutDePaie(DayNumber debut, DayNumber fin)
{
    const DayNumber mois = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    return debut == 0 || debut >= mois || fin < mois ||
           MAIN_AfficheBoite(Boite::Question,
                             programText(u"DEBAVA").arg(FormateDate(debut), FormateDate(mois))) ==
               Reponse::Oui;
}

bool acceptFinDePaie(DayNumber fin)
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
    case FinDePaie::AnneePrecedente:
        return confirms(u"FINPRE", fin);
    }
    return false;
}

bool acceptDateDeCloture(DayNumber date)
{
    const FinDePaie place = situeFinDePaie(date);
    if (place != FinDePaie::ApresLeMois && place != FinDePaie::AnneePrecedente)
        return acceptFinDePaie(date);
    MAIN_AfficheBoite(Boite::Information, place == FinDePaie::ApresLeMois
                                              ? aboutDay(u"FINCLO", date)
                                              : outsideYear(date));
    return false;
}

bool acceptDateDePaie(DayNumber date)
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
    const DayNumber mois = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    // The closing has already counted the month for the others.
    const int closed = parametresPaie().PP_Mois_Ouvert ? 0 : 1;
    return std::max(0, MoisEcart(date, mois) - 1 + closed);
}

bool markBulletinEdite(TBaseF& set)
{
    const File<F_SAL> salarie = set.add<F_SAL>();
    if (salarie->SA_Etat_Paie != EtatPaie::Calcule)
        return salarie->SA_Etat_Paie == EtatPaie::ACloturer;
    if (!LIRE_SAL(set, salarie->SA_No_Salarie, LireSal::Fiche))
        return false;
    set.add<F_RENSSAL>()->FP_Salaire_.EtaPaie = EtatPaie::ACloturer;
    return bool(saveSalarie(set, LireSal::Fiche));
}

} // namespace ravo
