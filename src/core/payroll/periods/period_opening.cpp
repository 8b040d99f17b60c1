#include "core/payroll/periods/period_opening.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_ETAHST.h"
#include "core/datamodel/records/F_HONO.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/calculation/days_taken_back.h"
#include "core/payroll/calculation/departure_items.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/taken_back_by_hand.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/employees/situation_change.h"
#include "core/payroll/events/days_to_settle.h"
#include "core/payroll/periods/employee_closing.h"
#include "core/payroll/periods/history_purge.h"
#include "core/runtime/calendar.h"

namespace ravo {

namespace {

// --- One employee. The payroll parameters still name the month that was closed.

// Days taken in advance are owed, whatever becomes of those that are left.
double carried(double balance, bool carryOver)
{
    return carryOver ? balance : std::min(balance, 0.0);
}

// What the plan says at the end of that month, between two payslips.
class ClosedMonth {
public:
    explicit ClosedMonth(SalarieEnPaie& salarie)
        : contexte_(salarie.donnees.owner(), nullptr, {std::shared_ptr<void>(), &salarie.donnees})
    {
        contexte_.salarie = &*salarie.salarie;
        contexte_.fiche = &salarie.fiche;
        contexte_.bulletin = &salarie.bulletin;
        contexte_.cumuls = &salarie.cumuls;
        const Periode closed = SocieteCourante->DonnePAI().DonneMoisDePaie();
        contexte_.debutPeriode = closed.debut;
        contexte_.finPeriode = contexte_.dateDePaie = closed.fin;
        salarie.donnees.cache.clear();
    }

    double valueOf(const Operand& operand)
    {
        return CALCCST_CalculUneConstante(contexte_, operand);
    }

    // Whether the payslips up to its end paid days outside his contract that nobody took back.
    // Those that paid the hours which he was clocked for have none.
    bool leavesDaysToGiveBack()
    {
        const JoursARegler jours = joursARegler(contexte_, addDays(contexte_.finPeriode, 1));
        return !sansSesJoursLibres(contexte_, jours.enTrop).empty() &&
               !nAPayeQueSesHeures(contexte_, jours.enTrop) &&
               !reprendDuSalaire(contexte_, jours.enTrop, ValeurCumul::Mois);
    }

private:
    ContexteEvaluation contexte_;
};

// The whole days of a year. Four weeks of work earn what a month does, when that is better (article
// L3141-4): the plan counts them.
double dueOfAYear(SalarieEnPaie& salarie, double earned)
{
    constexpr double negligible = 0.005;
    const bool nothingLeft = std::abs(earned) < negligible;
    const DayNumber depart = salarie.fiche.FP_Societe_.DateDepart;
    const bool hasLeft = depart != 0 && depart <= SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
    if (!salarie.donnees.BSEL_D_LitConstante("CONGE1") || (nothingLeft && hasLeft))
        return joursEntiers(earned);
    ClosedMonth closed(salarie);
    const double month = closed.valueOf(Operand::ofCode(u"CONGE1"));
    const auto value = [&](const char* code) {
        return salarie.donnees.BSEL_D_LitConstante(code)
                   ? closed.valueOf(Operand::ofCode(QString(code)))
                   : 0;
    };
    // An end that was paid, and then put off or taken back, has rounded up the days before it,
    // unless it came within a month: then what follows makes them whole.
    const double paid = value("CP_DEJA_DP");
    const double ofABriefStay = paid < month ? paid : 0;
    if (nothingLeft && ofABriefStay == 0)
        return 0;
    if (paid > 0)
        return joursEntiers(earned - value("CP_PART_TO") + ofABriefStay, month) - ofABriefStay;
    if (!salarie.donnees.BSEL_D_LitConstante("CP_PAR_SEM"))
        return joursEntiers(earned, month);
    // Between two payslips, the cumul of his hours is empty.
    F_CUMSAL* hours = CSAL_X_Lire_Cum_sal(salarie.cumuls, Cumul::HoraireContrat);
    if (hours)
        hours->VB_.ValeurCum_.Intermediaire = closed.valueOf(hours->VB_.ElementCum);
    const double byWeeks = closed.valueOf(Operand::ofCode(u"CP_PAR_SEM"));
    if (hours)
        hours->VB_.ValeurCum_.Intermediaire = 0;
    return joursEntiersDeLAnnee(earned, byWeeks, month);
}

// Days that go on into a second year keep the price of theirs (article L3141-24), and the plan
// knows that of last year's. Those that did so before come first.
void keepPriceOfLeave(SalarieEnPaie& salarie, double carriedOver)
{
    constexpr int priceOfOldLeave = 192;
    const bool isKnown = salarie.donnees.constanteDuCumul(priceOfOldLeave) &&
                         salarie.donnees.BSEL_D_LitConstante("CP_DIX_N1");
    F_CUMSAL* price = isKnown && carriedOver > 0
                          ? CSAL_X_Free_Cum_sal(salarie.cumuls, priceOfOldLeave)
                          : CSAL_X_Lire_Cum_sal(salarie.cumuls, priceOfOldLeave);
    if (!price)
        return;
    double average = 0;
    if (isKnown && carriedOver > 0) {
        ClosedMonth closed(salarie);
        const double former = closed.valueOf(price->VB_.ElementCum);
        const double lastYears = closed.valueOf(Operand::ofCode(u"CP_DIX_N1"));
        const double earned = salarie.donnees.BSEL_D_LitConstante("CP_ANC_N1")
                                  ? closed.valueOf(Operand::ofCode(u"CP_ANC_N1"))
                                  : salarie.fiche.FP_Conges_.AcquisPrecedent.get();
        const double older = former > 0 ? std::clamp(carriedOver - earned, 0.0, carriedOver) : 0;
        average = (older * former + (carriedOver - older) * lastYears) / carriedOver;
    }
    price->VB_.ElementCum = Operand::ofValue(average, Operand::Entered);
    CSAL_X_Ecr_Cum_Sal(salarie.cumuls, *price);
}

void rollLeave(SalarieEnPaie& salarie, bool carryOver)
{
    auto& conges = salarie.fiche.FP_Conges_;
    const double carriedOver = carried(conges.ResteAPrendre, carryOver);
    conges.AcquisEnCours = dueOfAYear(salarie, conges.AcquisEnCours);
    keepPriceOfLeave(salarie, carriedOver);
    conges.CumulsBrutPrecedent = salarie.cumul(Cumul::BrutConges).Annee;
    conges.ResteAPrendre = conges.AcquisEnCours + carriedOver;
    conges.AcquisPrecedent = std::exchange(conges.AcquisEnCours, 0.0);
}

void BOUV_G_CompteursLibres(SalarieEnPaie& salarie, int leaveMonth)
{
    for (int i = 0; i < CompteurLibre::Nombre; ++i) {
        const int taken = CompteurLibre::PremierPris + i;
        auto* ligne = CSAL_X_Lire_Cum2_Sal<F_CUMCOMPTEURSAL>(salarie.cumuls,
                                                             NumeroCumul::PremierCompteur + i);
        if (!ligne || !salarie.donnees.constanteDuCumul(taken) ||
            !finDAnnee(salarie.modeDuCumul(taken), leaveMonth))
            continue;
        auto& compteur = ligne->VL_Cumul_;
        const Byte options = parametresPaie().PP_GHR_ModeCalcul_Compteurs[i];
        double balance = 0;
        if (!(options & CompteurLibre::SoldeCourant))
            balance = compteur.AcquisAnneeEnCours +
                      carried(compteur.ResteAPrendre, options & CompteurLibre::ReporteLeReste);
        compteur.AcquisAnneePrec = compteur.ResteAPrendre = balance;
        compteur.AcquisAnneeEnCours = 0;
        CSAL_X_Ecr_Cum2_Sal(salarie.cumuls, *ligne);
    }
}

void clearEndedTotals(SalarieEnPaie& salarie, int leaveMonth)
{
    salarie.pourChaqueTotal([=](const Totaux& totaux, int mode) {
        totaux.mois = 0;
        if (finDeTrimestre(mode, leaveMonth))
            totaux.trimestre = 0;
        if (finDAnnee(mode, leaveMonth))
            totaux.annee = 0;
    });
    for (const F_RUB* rubrique : salarie.rubriques()) {
        F_COTSAL* ligne = salarie.bulletin.LireLigne<F_COTSAL>(rubrique->RU_Rubrique);
        if (ligne && finDAnnee(rubrique->RU_Cloture, leaveMonth))
            ligne->CB_Rub_.Assiette = ligne->CB_Rub_.AssietteMens = 0;
    }
}

void clearClosingMarks(F_RENSSAL& fiche)
{
    using namespace IndicateurCloture;
    auto& salaire = fiche.FP_Salaire_;
    salaire.Clot &= ~MensuelleDue;
    salaire.Nb_inter_mois = 0;
    if (finDeTrimestre()) {
        salaire.Clot &= ~DansLeTrimestre;
        salaire.Nb_mens_trim = 0;
    }
    if (finDAnnee()) {
        salaire.Clot &= ~DansLAnnee;
        salaire.Nb_mens_annee = salaire.Nb_inter_mens = 0;
        salaire.Effectifs = {};
    }
    salaire.CompteurCloture = parametresPaie().PP_CompteurCloture;
}

// Hours and days bring it, and nobody types it each month: late ones come once.
bool vientDeSesJours(DonneesDePaie& donnees, const F_RUB& rubrique)
{
    const F_CST* salaire = donnees.constanteDuCumul(Cumul::SalairePeriode);
    const Operand& montant = operandeDeRubrique(rubrique, Element::MontantSalarial);
    return operandeDeRubrique(rubrique, Element::Nombre).isCode() ||
           (salaire && montant.isCode() && montant.code() == salaire->CT_Code);
}

// A further payslip pays what a departure left due, with hours and a raise that were learnt late,
// and takes back the days after it: with that he leaves the payroll, though he may owe some of it.
// One that pays anything else may be the first of many, as for a clause of non-competition, until
// one is empty. Nor does he leave it while his arrears have no answer.
bool aToutSonSolde(SalarieEnPaie& salarie)
{
    constexpr double negligible = 0.005;
    const F_RENSSAL& fiche = salarie.fiche;
    if (fiche.FP_EtatPaieComplementaire != EtatComplementaire::EnCours ||
        fiche.FP_PortabiliteCouverture || fiche.FP_SalaireRevuDepuis != 0)
        return false;
    double autre = salarie.cumul(Cumul::Brut).Mois;
    for (const F_RUB* rubrique : salarie.rubriques()) {
        const LigneBulletin ligne(salarie.bulletin, *rubrique);
        if (!ligne || rubrique->RU_type == RubriqueCotisation)
            continue;
        const double montant = ligne.totaux(Element::MontantSalarial)->mois;
        if (estPayeeAuDepart(*rubrique) || rubrique->RU_Rubrique == Rubrique::RappelDeSalaire)
            autre -= montant;
        else if (vientDeSesJours(salarie.donnees, *rubrique))
            autre -= std::max(0.0, sensDuCumul(*rubrique, Cumul::Brut) * montant);
    }
    return autre < negligible && !ClosedMonth(salarie).leavesDaysToGiveBack();
}

// As if his box had been unticked: the annual declaration follows it.
bool endFurtherPayslips(SalarieEnPaie& salarie)
{
    if (!aToutSonSolde(salarie))
        return true;
    const F_RENSSAL avant = salarie.fiche;
    salarie.fiche.FP_EtatPaieComplementaire = EtatComplementaire::Aucun;
    return SuiviSituation(salarie.donnees.owner(), avant, salarie.fiche, {}, nullptr)
        .save(salarie.fiche);
}

void BOUV_G_NouvellePeriode(SalarieEnPaie& salarie, const Periode& month)
{
    F_RENSSAL& fiche = salarie.fiche;
    ouvreLeMois(fiche, month);
    // Entry proposes the type of the last calculation, which may have been a special one.
    fiche.FP_TypeDuBulletin = 0;
    fiche.FP_Commentaire = {};
    fiche.FP_Commentaire03.clear();
}

bool BOUV_G_OuvreSalarie(SalarieEnPaie& salarie, const Periode& month, bool carryLeaveOver)
{
    if (!salarie.read() || !endFurtherPayslips(salarie))
        return false;
    const int leaveMonth = salarie.donnees.moisClotureConges(salarie.fiche);
    if (parametresPaie().PP_MoisEnCours == leaveMonth)
        rollLeave(salarie, carryLeaveOver);
    BOUV_G_CompteursLibres(salarie, leaveMonth);
    clearEndedTotals(salarie, leaveMonth);
    if (!salarie.emptyPeriode(false))
        return false;
    clearClosingMarks(salarie.fiche);
    BOUV_G_NouvellePeriode(salarie, month);
    return salarie.BCLO_G_InitialiseCumuls() && salarie.write();
}

// --- The company

template <DictionaryRecord R, typename Change>
bool changeAll(const Change& change)
{
    const File<R> file = openFile<R>();
    for (R& record : records(file, 1)) {
        const R before = record;
        if (!change(record) || (record != before && !written(SMODIFIER(file))))
            return false;
    }
    return true;
}

bool purgePlannings(DayNumber limit)
{
    const auto calendriers = openFile<F_GHRCAL>();
    for (const F_GHRCAL& semaine : records(calendriers, 1)) {
        const bool planning = semaine.CL_TypeCalendrier == TypeCalendrier::PlanningModele ||
                              semaine.CL_TypeCalendrier == TypeCalendrier::PlanningSalarie;
        if (planning && semaine.CL_PeriodeFin < limit && !written(SDETRUIRE(calendriers)))
            return false;
    }
    return true;
}

// The declarations of the year that ends are still to come.
bool deleteOldFees(DayNumber yearStart)
{
    const auto honoraires = openFile<F_HONO>();
    for (const F_HONO& honoraire : records(honoraires, 1)) {
        const DayNumber date = honoraire.HO_DateHonoraire;
        if (date != 0 && date < yearStart && !written(SDETRUIRE(honoraires)))
            return false;
    }
    return true;
}

bool keepPreviousYear(const F_ETA& eta)
{
    const auto precedent = openFile<F_ETAHST>();
    PrepareCleEtablissement(*precedent, eta.ET_Code);
    if (found(SCHERCHER(precedent, 1)) && !written(SDETRUIRE(precedent)))
        return false;
    *precedent = {};
    precedent->ETH_Code = eta.ET_Code;
    precedent->ETH_Intitule = eta.ET_Intitule;
    precedent->ETH_SIREN = eta.ET_SIREN;
    precedent->ETH_NIC = eta.ET_NIC;
    precedent->ETH_APE = eta.ET_APE;
    precedent->ETH_Adr = eta.ET_Adr;
    precedent->ETH_.AT_ = eta.ET_.AT_;
    precedent->ZR_ETH_FlagInfosGenerales = eta.ZR_ET_FlagInfosGenerales;
    precedent->ETH_CodeInseeCommune = eta.ET_CodeInseeCommune;
    precedent->ETH_CodeNAF2008 = eta.ET_CodeNAF2008;
    return written(SCREER(precedent));
}

bool BOUV_G_EffectifsEtablissement(F_ETA& eta, const Periode& month)
{
    const int rank = rangDansAnneeDePaie(DateDepuisJour(month.debut).mois) - 1;
    auto& months = eta.ET_;
    if (rank == 0) {
        if (!keepPreviousYear(eta))
            return false;
        eta.ZR_ET_Filler1.clear();
        eta.ZR_ET_Filler2.clear();
        months.EffectifHomme = months.EffectifFemme = months.EntreeMois = months.SortieMois = {};
        eta.ET_EffectifHommeFinAnnee = eta.ET_EffectifHomme;
        eta.ET_EffectifFemmeFinAnnee = eta.ET_EffectifFemme;
    } else {
        months.EntreeMois[rank - 1] = eta.ET_NbEntreeMois;
        months.SortieMois[rank - 1] = eta.ET_NbSortieMois;
    }
    months.EffectifHomme[rank] = eta.ET_EffectifHomme;
    months.EffectifFemme[rank] = eta.ET_EffectifFemme;
    eta.ET_NbEntreeMois = eta.ET_NbSortieMois = 0;
    return true;
}

bool BOUV_G_OuvreSociete(const Periode& month, const OptionsOuverture& options,
                         BilanOuverture& bilan)
{
    Class_PAI& pai = SocieteCourante->DonnePAI();
    const CalendarDate first = DateDepuisJour(month.debut);
    if (bilan.nouvelleAnnee) {
        const DayNumber yearAgo = JourDepuisDate(0, first.mois, first.annee - 1);
        if (!purgePlannings(yearAgo) ||
            (options.supprimerHonoraires && !deleteOldFees(pai.DonneDatesPeriode().debut)))
            return false;
        if (pai.DonneSupressionSal()) {
            const std::optional<int> deleted = BOUV_G_PurgeSortants();
            if (!deleted)
                return false;
            bilan.sortantsSupprimes = *deleted;
        }
    }
    pai.FixeMoisEnCours(first.mois);
    pai.FixeAnneeEnCours(first.annee);
    pai.FixeMoisOuvert(1);

    const auto dropComments = [](F_BMOD& modele) {
        modele.BM_Commentaire = {};
        modele.BM_Commentaire03.clear();
        return true;
    };
    return pai.Sauve() && changeAll<F_BMOD>(dropComments) &&
           changeAll<F_ETA>([&](F_ETA& eta) { return BOUV_G_EffectifsEtablissement(eta, month); });
}

BilanOuverture open(const OptionsOuverture& options)
{
    Transaction transaction;
    SocieteCourante->ChargeParametres();
    const F_PAI& pai = parametresPaie();
    if (pai.PP_Mois_Ouvert)
        return {BilanOuverture::MoisNonCloture};
    const Periode month = periodOfMonths(pai.PP_MoisEnCours + 1, pai.PP_AnneeEnCours, 1);
    const bool carryLeaveOver =
        options.reporterConges.value_or(pai.PP_ReportConges & reporteLesConges);

    FileOwner owner;
    DonneesDePaie donnees;
    SalarieEnPaie salarie(owner, donnees);
    const int total = SFINFO(salarie.salarie).used;
    QStringList unpaid;
    for (const F_SAL& courant : records(salarie.salarie, 1)) {
        const QString matricule = courant.SA_Matricule;
        if (isActif(courant) && courant.SA_Etat_Paie != EtatPaie::Cloture)
            unpaid << matriculeEtNom(courant);
        if (options.avancement && !options.avancement(courant, total))
            return {BilanOuverture::Interrompu};
        const RecordLock lock(salarie.salarie);
        if (lock.status() == Status::Locked)
            return {BilanOuverture::Verrouille, matricule};
        if (!lock || !BOUV_G_OuvreSalarie(salarie, month, carryLeaveOver))
            return {BilanOuverture::Echec, matricule};
    }

    BilanOuverture bilan{.nouvelleAnnee = finDAnnee(), .sansBulletin = unpaid};
    if (!BOUV_G_OuvreSociete(month, options, bilan) || !transaction.commit())
        return {BilanOuverture::Echec};
    return bilan;
}

} // namespace

BilanOuverture openNextMonth(const OptionsOuverture& options)
{
    const BilanOuverture bilan = open(options);
    // After a rollback the cached parameters would be a month ahead.
    SocieteCourante->DonnePAI().Charge();
    return bilan;
}

} // namespace ravo
