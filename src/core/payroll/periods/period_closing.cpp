#include "core/payroll/periods/period_closing.h"

#include "core/database/audit/audit_trail.h"
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/records/F_PARFOR_GHR_PRC.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/calculation/typed_contributions.h"
#include "core/payroll/calculation/typed_numbers.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/employees/payments_made.h"
#include "core/payroll/employees/situation_change.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/events/payslip_events.h"
#include "core/payroll/events/unpaid_hours.h"
#include "core/payroll/instalments/schedule.h"
#include "core/payroll/loans/advances.h"
#include "core/payroll/payslips/empty_payslip.h"
#include "core/payroll/periods/employee_closing.h"
#include "core/payroll/remarks/payslip_remarks.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/plurals.h"
#include "core/runtime/texts.h"

#include <set>

namespace ravo {

namespace {

// Other workstations cannot write until a group is committed.
constexpr int longestGroupInMs = 500;
constexpr int suiviClotureIndividuelle = 34;

// Answers the weeks of typed hours whose overtime nobody worked out: the next payslip will pay it.
std::vector<Periode> noteTimeRecorded(ContexteEvaluation& contexte, DayNumber hoursUntil)
{
    if (hoursUntil == 0)
        return {};
    F_RENSSAL& fiche = *contexte.fiche;
    const ParametresHeuresSup groupe = parametresHeuresSup(*contexte.donnees, fiche);
    const std::vector<Periode> oubliees =
        heuresSupOubliees(contexte, groupe, periodeDesHeuresSup(fiche, groupe, hoursUntil));
    if (!parametresTemps().ImpactDirectSurBulletin)
        return oubliees; // a recording settles the counts
    if (oubliees.empty()) {
        advanceCounts(contexte, groupe, hoursUntil);
        return {};
    }
    // The yearly count and the rest that it earns go from week to week, so they wait too.
    const DayNumber settled = addDays(oubliees.front().debut, -1);
    const DayNumber counted = fiche.FP_GHR_DateDerEnregRC;
    if (settled > counted)
        advanceCounts(contexte, groupe, settled);
    // Longer periods of rest may not be over by then.
    fiche.FP_GHR_DateDerEnregRC = std::max(fiche.FP_GHR_DateDerEnregRC.get(), counted);
    fiche.FP_GHR_DateDerEnregHS = settled;
    fiche.FP_GHR_DateDerEnreg = hoursUntil;
    return oubliees;
}

struct TempsEnAttente {
    std::vector<Periode> heuresSup; // weeks of typed hours whose overtime nobody worked out
    int evenements = 0;             // to be recorded
};

TempsEnAttente noteTime(FileOwner& fichiers, const std::shared_ptr<DonneesDePaie>& donnees,
                        DayNumber fin)
{
    ContexteEvaluation contexte(fichiers, nullptr, donnees);
    TempsEnAttente temps;
    // A payslip after his departure has no time: he may be back in its month.
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    if (depart == 0 || fin <= depart || contexte.fiche->FP_GHR_DateDerEnreg < depart)
        temps.heuresSup = noteTimeRecorded(contexte, fin);
    temps.evenements = nbEvenementsAEnregistrer(contexte, fin);
    return temps;
}

QStringList nameWeeks(const F_SAL& salarie, const std::vector<Periode>& semaines)
{
    QStringList dites;
    for (const Periode& semaine : semaines)
        dites << programText(u"CLOHSU").arg(salarie.SA_Matricule.text().trimmed(),
                                            FormateDate(semaine.debut), FormateDate(semaine.fin));
    return dites;
}

// The payslip of his whole month is closed, and no other one is calculated: an advance that he had
// since waits for the next month's.
bool acompteAttendLeMoisSuivant(const F_SAL& salarie, const F_RENSSAL& fiche)
{
    return salarie.SA_Etat_Paie == EtatPaie::ACalculer &&
           fiche.FP_Salaire_.Clot & IndicateurCloture::MensuelleDue &&
           fiche.FP_Salaire_.DateDeCloture == SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
}

// What he was paid in advance, and no payslip has taken back.
double acomptesVerses(TBaseF& set, int salarie)
{
    double total = 0;
    LIRE_SAL(set, salarie, LireSal::Acomptes);
    for (int slot = 0; slot < nombreDAcomptes; ++slot)
        total += acompteVerse(set, NumeroCumul::PremierAcompte + slot).value_or(0);
    return total;
}

// What was typed on the open payslip, as messages name it, with its item; the variables have none.
using Saisies = std::vector<std::pair<int, QString>>;

Saisies saisiesDuBulletin(const SalarieEnPaie& salarie)
{
    Saisies saisies;
    const auto add = [&](int rubrique, const QString& titre, const Operand& saisie, double valeur) {
        // Typed since the last calculation, it has no other value.
        const double montant = !saisie.isCode() && saisie.value() != 0 ? saisie.value() : valeur;
        saisies.emplace_back(rubrique, montant != 0 ? titre + ' ' + formatAmount(montant) : titre);
    };
    for (const F_RUB& rubrique : rubriquesSaisies(salarie.set)) {
        const LigneBulletin ligne(salarie.bulletin, rubrique);
        add(rubrique.RU_Rubrique, rubrique.RU_Intitule, ligne.operande(Element::MontantSalarial),
            ligne.valeur(Element::MontantSalarial));
    }
    for (const F_CUMSAL* cumul : variablesSaisies(salarie))
        add(0, salarie.donnees.constanteDuCumul(cumul->VB_Numero)->CT_Intitule,
            cumul->VB_.ElementCum, cumul->VB_.ValeurCum_.Intermediaire);
    return saisies;
}

// Those that his emptied payslip doesn't keep for the next one.
void nameEffacees(const SalarieEnPaie& salarie, Saisies saisies, QStringList& effacees)
{
    if (saisies.empty())
        return;
    for (const F_RUB& gardee : rubriquesSaisies(salarie.set))
        std::erase_if(saisies,
                      [&](const auto& saisie) { return saisie.first == gardee.RU_Rubrique; });
    QStringList titres;
    std::ranges::copy(std::views::values(saisies), std::back_inserter(titres));
    if (!titres.isEmpty())
        effacees << matriculeEtNom(*salarie.salarie) + " : " + titres.join(", ");
}

// What keeps him from being closed, as he is stored.
std::optional<IssueCloture> refusDuSalarie(const SalarieEnPaie& salarie, FileOwner& fichiers,
                                           bool monthly, bool forced)
{
    const Byte etat = salarie.salarie->SA_Etat_Paie;
    // An advance that he had since waits for his next payslip.
    if (etat == EtatPaie::Cloture)
        return IssueCloture::DejaCloture;
    if (monthly && !acompteAttendLeMoisSuivant(*salarie.salarie, salarie.fiche)) {
        if (hasOpenAcompte(salarie.cumuls))
            return IssueCloture::AcompteOuvert;
        if (hasAcompteToPay(salarie.cumuls) ||
            !acomptesSortis(fichiers, salarie.salarie->SA_No_Salarie).empty())
            return IssueCloture::AcompteAVerser;
    }
    if (etat != EtatPaie::ACloturer && !forced && !(monthly && nAttendPlusRienCeMois(salarie)))
        return IssueCloture::NonEdite;
    return std::nullopt;
}

// As the user asked it, else that of the month or of his period.
DayNumber dateDeCloture(const OptionsCloture& options, DayNumber periodEnd)
{
    if (options.date != 0)
        return options.date;
    return options.mode == ModeCloture::Mensuelle || periodEnd == 0
               ? SocieteCourante->DonnePAI().DonneMoisDePaie().fin
               : periodEnd;
}

// Why a payslip of that period can't be closed on that date.
std::optional<IssueCloture> refusDeLaDate(DayNumber periodEnd, DayNumber date)
{
    const FinDePaie period = situeFinDePaie(periodEnd);
    const FinDePaie closing = situeFinDePaie(date);
    if (period == FinDePaie::AnneePrecedente && date != periodEnd)
        return IssueCloture::AnneePrecedente;
    if (period == FinDePaie::HorsAnnee || closing == FinDePaie::HorsAnnee ||
        (closing == FinDePaie::AnneePrecedente && date != periodEnd))
        return IssueCloture::HorsAnnee;
    return std::nullopt;
}

} // namespace

ClotureParLot::ClotureParLot(FileOwner& fichiers, const OptionsCloture& options)
    : fichiers_(fichiers), options_(options), salarie_(fichiers, donnees_)
{
    SocieteCourante->ChargeParametres();
}

IssueCloture ClotureParLot::close(bool forced)
{
    if (!parametresPaie().PP_Mois_Ouvert)
        return IssueCloture::Inactif;
    if (!group_) {
        group_.emplace();
        groupAge_.start();
    }
    const F_SAL before = *salarie_.salarie;
    visited_.insert(before.SA_No_Salarie);

    const IssueCloture issue = BCLO_G_DecideCloture(forced);
    if (issue == IssueCloture::Echec) {
        *salarie_.salarie = before;
        failed_ = true;
    }
    uncommitted_ += issue == IssueCloture::Cloture || issue == IssueCloture::Complete;
    if (group_->failed() || groupAge_.hasExpired(longestGroupInMs))
        commit();
    return issue;
}

namespace {

// A contract that was learnt once its month was closed is paid by a further payslip, which is the
// last one.
bool finitUnContratPasse(SalarieEnPaie& salarie)
{
    const F_RENSSAL& fiche = salarie.fiche;
    const auto& paie = fiche.FP_Salaire_;
    const DayNumber mois = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    return fiche.FP_EtatPaieComplementaire == EtatComplementaire::EnCours &&
           !fiche.FP_PortabiliteCouverture && isBefore(paie.FinPeriodePaie, mois) &&
           contient({paie.DebutPeriodePaie, paie.FinPeriodePaie}, fiche.FP_Societe_.DateDepart);
}

// Since when closed payslips owe him what the open one doesn't answer: the next one asks again.
DayNumber rappelSansReponse(FileOwner& fichiers)
{
    const F_RENSSAL& fiche = *ownerFile<F_RENSSAL>(fichiers);
    const auto& paie = fiche.FP_Salaire_;
    const DayNumber depuis = fiche.FP_SalaireRevuDepuis;
    return depuis != 0 && attendUnRappel(fichiers, {paie.DebutPeriodePaie, paie.FinPeriodePaie})
               ? depuis
               : DayNumber(0);
}

// As if his box had been unticked: he has no other payslip this month, and may come back.
bool quitteLaPaie(SalarieEnPaie& salarie)
{
    const F_RENSSAL avant = salarie.fiche;
    salarie.fiche.FP_EtatPaieComplementaire = EtatComplementaire::Aucun;
    suitSesDates(avant, salarie.fiche, true);
    return SuiviSituation(salarie.donnees.owner(), avant, salarie.fiche, {}, nullptr)
        .save(salarie.fiche);
}

} // namespace

IssueCloture ClotureParLot::BCLO_G_DecideCloture(bool forced)
{
    // Locking reads the record again, so what follows sees the state that is stored now.
    const File<F_SAL>& salarie = salarie_.salarie;
    const RecordLock lock(salarie);
    if (!lock)
        return lock.status() == Status::Locked ? IssueCloture::Verrouille : IssueCloture::Echec;
    if (!isActif(*salarie))
        return IssueCloture::Inactif;

    Transaction savepoint;
    if (!salarie_.read())
        return IssueCloture::Echec;
    const bool monthly = options_.mode == ModeCloture::Mensuelle;
    if (const auto refus = refusDuSalarie(salarie_, donnees_.owner(), monthly, forced))
        return *refus;
    const bool printed = salarie->SA_Etat_Paie == EtatPaie::ACloturer ||
                         (monthly && nAttendPlusRienCeMois(salarie_));
    const bool gardeAcomptes = acompteAttendLeMoisSuivant(*salarie, salarie_.fiche);

    bringToPayMonth(salarie_.fiche);
    const DayNumber monthEnd = SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
    const DayNumber periodEnd = salarie_.fiche.FP_Salaire_.FinPeriodePaie;
    const DayNumber asked = dateDeCloture(options_, periodEnd);
    if (const auto refus = printed ? refusDeLaDate(periodEnd, asked) : std::nullopt)
        return *refus;
    // A later date would count as the pay of the month to come, which he would then lose.
    const DayNumber date = std::min(asked, monthEnd);
    const bool kept = printed && !(monthly && resteVideApresUneCloture(salarie_));
    // Calculated once more, the payslip is to find the same time.
    if (kept && situeFinDePaie(periodEnd) != FinDePaie::AnneePrecedente)
        noteEcartsTapes(fichiers_, salarie_);
    // First, since the history keeps that date for whoever takes a later recording back.
    const std::shared_ptr<DonneesDePaie> donnees(std::shared_ptr<void>(), &donnees_);
    const TempsEnAttente temps =
        printed ? noteTime(fichiers_, donnees, monthly ? periodEnd : date) : TempsEnAttente();
    const DayNumber rappelAttendu = kept ? rappelSansReponse(fichiers_) : DayNumber(0);
    HistoriqueDeCloture historique(salarie_, date, options_.nouveauTypeDeBulletin);
    const Saisies saisies = printed ? Saisies() : saisiesDuBulletin(salarie_);
    if (monthly && !noteIndicateurs(*salarie, kept))
        return IssueCloture::Echec;
    const bool isLast = kept && !monthly && finitUnContratPasse(salarie_);
    const bool closed = kept ? BCLO_G_ClotureBulletin(salarie_, historique, date)
                             : abandonBulletin(salarie_, historique);
    if (!closed || (isLast && !quitteLaPaie(salarie_)) ||
        (monthly && !closeMonthOfEmployee(date, !kept, gardeAcomptes)) ||
        (!monthly && kept && !historique.reporteLesVersements()) ||
        // That month may have been declared without it.
        (kept && isBefore(DonneFinDeMois(date), monthEnd) && !marqueBulletinsARevoir(date)))
        return IssueCloture::Echec;
    if (kept)
        salarie_.fiche.FP_SalaireRevuDepuis = rappelAttendu;
    QStringList effacees;
    nameEffacees(salarie_, saisies, effacees);
    if (!monthly)
        SUIVI_Evenement({.code = suiviClotureIndividuelle, .cle = salarie->SA_Matricule});

    if (!salarie_.write() || !savepoint.commit())
        return IssueCloture::Echec;
    const DayNumber depart = salarie_.fiche.FP_Societe_.DateDepart;
    (depart != 0 && !isBefore(date, depart) ? heuresSupDesPartis_ : heuresSupOubliees_)
        << nameWeeks(*salarie, temps.heuresSup);
    if (temps.evenements != 0)
        evenementsAEnregistrer_ << accordeEnNombre(programText(u"CLOAEN")
                                                       .arg(salarie->SA_Matricule.text().trimmed())
                                                       .arg(temps.evenements));
    saisiesEffacees_ << effacees;
    return historique.complete() ? IssueCloture::Complete : IssueCloture::Cloture;
}

bool ClotureParLot::noteIndicateurs(const F_SAL& salarie, bool avecBulletinOuvert)
{
    if (!indicateurs_)
        indicateurs_.emplace(aPart_);
    return indicateurs_->isEmpty() ||
           (hasRecord(readRecord(aPart_.files().add<F_SAL>(), salarie.NoEnreg)) &&
            indicateurs_->noteMois(avecBulletinOuvert));
}

bool ClotureParLot::closeMonthOfEmployee(DayNumber date, bool forced, bool gardeAcomptes)
{
    const auto& salaire = salarie_.fiche.FP_Salaire_;
    if (salaire.Clot & IndicateurCloture::MensuelleDue && !BCLO_G_ClotureMois(salarie_, date))
        return false;
    if (forced)
        salarie_.fiche.FP_Salaire_.EtaPaie = EtatPaie::Cloture;
    if (salaire.EtaPaie != EtatPaie::Cloture)
        return true;
    emptyAcomptes(salarie_.cumuls, gardeAcomptes);
    return gardeAcomptes ||
           dateSorties(donnees_.owner(), salarie_.salarie->SA_No_Salarie, {1, 2, 3, 4, 5}, date);
}

// No payslip pays what was typed before he was put to sleep, and the opening of the next month
// empties it.
bool ClotureParLot::nameSaisiesDuDormant()
{
    if (!salarie_.read())
        return false;
    const Saisies saisies = saisiesDuBulletin(salarie_);
    const Transaction essai;
    if (!saisies.empty() && !salarie_.emptyPeriode(false))
        return false;
    nameEffacees(salarie_, saisies, saisiesEffacees_);
    return true;
}

// His payslips of the month were closed alone, and then he left the pay run: no closing of his own
// will add them to his totals and his leave. A payment that no payslip covers stays with the month,
// so that it is named, and is not taken for that of his next payslip.
bool ClotureParLot::closeMonthOfThoseOutside()
{
    const File<F_SAL>& salarie = salarie_.salarie;
    const DayNumber monthEnd = SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
    for (const F_SAL& courant : records(salarie, 1)) {
        if (isActif(courant) || courant.SA_Etat_Paie == EtatPaie::Cloture)
            continue;
        if (!dateSorties(donnees_.owner(), courant.SA_No_Salarie, {PieceVersee::Net}, monthEnd) ||
            (courant.SA_MiseEnSommeil && !nameSaisiesDuDormant()))
            return false;
        if (!(courant.SA_Cloture & IndicateurCloture::MensuelleDue))
            continue;
        const RecordLock lock(salarie);
        if (!lock || !salarie_.read() || !noteIndicateurs(*salarie, false))
            return false;
        const Byte etat = salarie_.fiche.FP_Salaire_.EtaPaie;
        if (!BCLO_G_ClotureMois(salarie_, monthEnd))
            return false;
        salarie_.fiche.FP_Salaire_.EtaPaie = etat;
        if (!salarie_.write())
            return false;
    }
    return true;
}

bool ClotureParLot::commit()
{
    if (!group_ || group_->commit())
        committed_ += uncommitted_;
    else
        failed_ = true;
    group_.reset();
    uncommitted_ = 0;
    return !failed_;
}

BilanCloture ClotureParLot::BCLO_G_TermineCloture()
{
    BilanCloture bilan{.erreur = !commit(),
                       .clotures = committed_,
                       .heuresSupOubliees = heuresSupOubliees_,
                       .heuresSupDesPartis = heuresSupDesPartis_,
                       .evenementsAEnregistrer = evenementsAEnregistrer_,
                       .saisiesEffacees = saisiesEffacees_};
    if (options_.mode != ModeCloture::Mensuelle || bilan.erreur)
        return bilan;

    // Nobody may be hired, or get an advance, between the count and the closing.
    Transaction transaction;
    Class_PAI& pai = SocieteCourante->DonnePAI();
    pai.Charge();
    int counter = pai.DonneCompteurCloture();
    bool mayForce = true;
    const std::set<int> withAdvance = employeesWithPendingAcompte();
    for (const F_SAL& salarie : records(salarie_.salarie, 1)) {
        bilan.erreur |= !LIRE_SAL(salarie_.set, salarie.SA_No_Salarie, LireSal::Fiche);
        counter = std::max<int>(counter, salarie_.fiche.FP_Salaire_.CompteurCloture);
        if (!isActif(salarie)) {
            const double verse = withAdvance.contains(salarie.SA_No_Salarie)
                                     ? acomptesVerses(salarie_.set, salarie.SA_No_Salarie)
                                     : 0;
            if (verse != 0)
                bilan.acomptesHorsPaie << matriculeEtNom(salarie) + " : " + formatAmount(verse);
            continue;
        }
        const bool open = salarie.SA_Etat_Paie != EtatPaie::Cloture;
        bilan.avecAcompte += open && withAdvance.contains(salarie.SA_No_Salarie) &&
                             !acompteAttendLeMoisSuivant(salarie, salarie_.fiche);
        bilan.restants += open;
        mayForce &=
            visited_.contains(salarie.SA_No_Salarie) && salarie.SA_Etat_Paie != EtatPaie::ACloturer;
    }
    bilan.erreur |= transaction.failed();
    if (bilan.erreur || bilan.avecAcompte > 0 || !pai.DonneMoisOuvert())
        return bilan;
    if (bilan.restants > 0) {
        bilan.secondePassePossible = mayForce;
        return bilan;
    }

    const bool others = closeMonthOfThoseOutside();
    bilan.saisiesEffacees = saisiesEffacees_;
    const std::optional<QStringList> manquees = noteEcheancesManquees();
    bilan.echeancesManquees = manquees.value_or(QStringList());
    pai.FixeCompteurCloture(counter);
    pai.FixeMoisOuvert(0);
    bilan.moisCloture = others && manquees && pai.Sauve() && transaction.commit();
    bilan.erreur = !bilan.moisCloture;
    transaction.rollback();
    pai.Charge();
    return bilan;
}

BilanCloture ClotureParLot::BCLO_G_SecondePasse(const Avancement& avancement)
{
    const int total = SFINFO(salarie_.salarie).used;
    for (const F_SAL& salarie : records(salarie_.salarie, 1)) {
        if (failed_ || (avancement && !avancement(salarie, total)))
            break;
        if (isActif(salarie) && salarie.SA_Etat_Paie != EtatPaie::Cloture)
            close(true);
    }
    return BCLO_G_TermineCloture();
}

BilanCloture closeMois()
{
    FileOwner owner;
    ClotureParLot cloture(owner, {.nouveauTypeDeBulletin = parametresPaie().PP_TypeDeCloture == 1});
    for ([[maybe_unused]] const F_SAL& salarie : records(owner.files().add<F_SAL>(), 1)) {
        if (cloture.BCLO_G_ClotureSalarie() == IssueCloture::Echec)
            break;
    }
    return cloture.BCLO_G_TermineCloture();
}

} // namespace ravo
