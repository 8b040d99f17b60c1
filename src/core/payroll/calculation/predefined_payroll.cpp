// The predefined values that belong to the payslip and its period: brackets, the deduction for
// professional expenses, dates, counters, payment, training.
#include "core/datamodel/company/apprenticeship_tax.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_ABSENCE_PARTIC.h"
#include "core/datamodel/records/F_FORMATION.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_PARTICCONVENTIONS.h"
#include "core/datamodel/records/F_PARTICDATESSESSIONS.h"
#include "core/datamodel/records/F_PARTICIPANT.h"
#include "core/payroll/calculation/closed_limits.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/dated_figures.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/predefined_codes.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/former_employer.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/instalments/loan_items.h"
#include "core/runtime/amounts.h"
#include "core/runtime/system_record.h"

#include <bitset>

namespace ravo {

namespace {

using namespace Predefinie;

// The last closed payslip that left the line a ceiling, up to that day; 0 without any.
DayNumber lastWithCeiling(const ContexteEvaluation& contexte, DayNumber until)
{
    const int salarie = contexte.salarie->SA_No_Salarie, rubrique = contexte.rubrique->RU_Rubrique;
    const auto lines = contexte.donnees->file<F_HCOT>();
    PrepareCleHistoCotisation(*lines, salarie, rubrique, 0, 0);
    DayNumber last = 0;
    for (const F_HCOT& line : recordsOf(lines, 1, &F_HCOT::SA_No_Salarie, &F_HCOT::HC_Rubrique)) {
        if (line.HC_Date > until)
            break;
        if (line.HC_.Plafond > 0)
            last = line.HC_Date;
    }
    return last;
}

// What is paid after the last day of work belongs to the time worked. So does what is paid to
// somebody whose absences have taken all of the ceiling since (article R242-2 of the Code de la
// sécurité sociale): it owes its contributions all the same. Where the totals of the line no longer
// hold that time, its closed payslips count: those of the year, or of the last month of whoever
// isn't regularised.
Periode closedTimeWorked(ContexteEvaluation& contexte, const Assiette& soFar)
{
    const Class_PAI& pai = SocieteCourante->DonnePAI();
    const DayNumber thisYear = pai.DonneDatesPeriode().debut;
    const bool regularised = contexte.fiche->FP_Salaire_.RegulSystematique;
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    const bool hasLeft = depart != 0 && isBefore(depart, contexte.debutPeriode);
    const bool lacksCeiling = soFar.base > 0 && soFar.plafond + plafonneDejaRetire(contexte) <= 0;
    if (!hasLeft && !lacksCeiling)
        return {};
    DayNumber worked = hasLeft ? depart : contexte.debutPeriode;
    if (lacksCeiling) {
        const DayNumber last = lastWithCeiling(contexte, regularised ? thisYear - 1 : DernierJour);
        worked = last == 0 ? worked : last;
    }
    if (!regularised)
        return {DonneDebutDeMois(worked), DernierJour};
    int year = 0;
    while (isBefore(worked, pai.DonneDatesPeriode(year).debut))
        --year;
    return year == 0 && !lacksCeiling
               ? Periode()
               : Periode{pai.DonneDatesPeriode(year).debut, DayNumber(thisYear - 1)};
}

// An absence learnt late may take off more than there was. Only the pay that it takes back of last
// year is below 0.
Assiette withCeiling(Assiette assiette, double ofLastYear = 0)
{
    for (double* limit : {&assiette.plafond, &assiette.plafondB, &assiette.plafondC})
        *limit = std::max(*limit, std::min(0.0, -ofLastYear));
    return assiette;
}

// What was assessed is no bracket of those payslips: it was typed, and stays settled.
bool wasTyped(const Assiette& closed, double assessed)
{
    constexpr int brackets = 9;
    constexpr double roundings = 0.5;
    for (int numero = 1; numero <= brackets; ++numero) {
        if (std::abs(montantTrancheCumulee(numero, closed) - assessed) < roundings)
            return false;
    }
    return std::abs(assessed) >= roundings;
}

double trancheOfTimeWorked(ContexteEvaluation& contexte, int numero, const Periode& worked,
                           Assiette assiette, double assessed)
{
    const int salarie = contexte.salarie->SA_No_Salarie, rubrique = contexte.rubrique->RU_Rubrique;
    const auto lines = contexte.donnees->file<F_HCOT>();
    PrepareCleHistoCotisation(*lines, salarie, rubrique, worked.debut, 0);
    Assiette closed{};
    double assessedThen = 0;
    for (const F_HCOT& line : recordsOf(lines, 1, &F_HCOT::SA_No_Salarie, &F_HCOT::HC_Rubrique)) {
        if (line.HC_Date > worked.fin)
            break;
        closed.base += line.HC_.ValeurBase;
        closed.plafond += line.HC_.Plafond;
        closed.plafondB += line.HC_.Rapport_TB;
        closed.plafondC += line.HC_.Rapport_TC;
        assessedThen += line.HC_Base;
    }
    assiette.base += closed.base;
    assiette.plafond += closed.plafond;
    assiette.plafondB += closed.plafondB;
    assiette.plafondC += closed.plafondC;
    if (closed.plafond != 0 && wasTyped(withCeiling(closed), assessedThen))
        assessedThen = montantTrancheCumulee(numero, withCeiling(closed));
    // Another program paid that time, and its ceiling isn't known.
    if (assiette.plafond <= 0)
        assiette.plafond = assiette.plafondB = assiette.plafondC = assiette.base;
    return montantTrancheCumulee(numero, assiette) - assessed - assessedThen;
}

// Of who has come back in this year: the payslips that paid, in this year, the end of a contract of
// the year before. They belong to that year, whose brackets they had.
std::vector<F_HAFF> paidForLastYear(ContexteEvaluation& contexte)
{
    const Periode year = SocieteCourante->DonnePAI().DonneDatesPeriode();
    const DayNumber embauche = contexte.fiche->FP_Societe_.DateDEmbauche;
    if (embauche < year.debut)
        return {};
    std::vector<F_HAFF> payslips;
    const auto bulletins = contexte.donnees->file<F_HAFF>();
    PrepareCleHistoAffectation(*bulletins, contexte.salarie->SA_No_Salarie, year.debut, 0);
    for (const F_HAFF& bulletin : recordsOf(bulletins, 1, &F_HAFF::SA_No_Salarie)) {
        // From here on, what he was paid is for days of this year.
        if (bulletin.HA_Date > year.fin || !(bulletin.HA_FlagsBulletin & bulletinSansJours))
            break;
        if (estDUnAncienSejour(bulletin, embauche))
            payslips.push_back(bulletin);
    }
    return payslips;
}

// Asked for each contribution, and nearly always answered by no.
bool hasPayslipsForLastYear(ContexteEvaluation& contexte)
{
    const auto count = [&] { return double(paidForLastYear(contexte).size()); };
    return (contexte.garderResultats() ? contexte.donnees->cache.value("for last year", count)
                                       : count()) != 0;
}

void leaveOut(ContexteEvaluation& contexte, const std::vector<F_HAFF>& payslips, Assiette& ofYear,
              double& assessed)
{
    const auto lines = contexte.donnees->file<F_HCOT>();
    for (const F_HAFF& payslip : payslips) {
        PrepareCleHistoCotisation(*lines, payslip.SA_No_Salarie, contexte.rubrique->RU_Rubrique,
                                  payslip.HA_Date, payslip.HA_TypeDuBulletin);
        if (!found(SCHERCHER(lines, 1)))
            continue;
        ofYear.base -= lines->HC_.ValeurBase;
        ofYear.plafond -= lines->HC_.Plafond;
        ofYear.plafondB -= lines->HC_.Rapport_TB;
        ofYear.plafondC -= lines->HC_.Rapport_TC;
        assessed -= lines->HC_Base;
    }
}

// A regularised employee is assessed on the year so far, less what was already assessed.
double tranche(ContexteEvaluation& contexte, int numero)
{
    if (!contexte.rubrique)
        return 0;
    F_COTSAL* ligne = LigneBulletin(*contexte.bulletin, *contexte.rubrique).cotisation();
    if (!ligne)
        return 0;
    auto& l = ligne->CB_Rub_;
    l.ValeurBase = std::max(l.ValeurBase.get(), l.Plancher_.Intermediaire.get());
    const bool regularised = contexte.fiche->FP_Salaire_.RegulSystematique;
    const Assiette own{l.ValeurBase, l.Plafond_.Intermediaire, l.RapportTB_.Intermediaire,
                       l.RapportTC_.Intermediaire};
    const auto total = [](const TValeursPeriodes& v) { return v.Intermediaire + v.Mois + v.Annee; };
    Assiette ofYear{l.Assiette + l.ValeurBase, total(l.Plafond_), total(l.RapportTB_),
                    total(l.RapportTC_)};
    const Assiette& soFar = regularised ? ofYear : own;
    if (const Periode worked = closedTimeWorked(contexte, soFar); worked.debut != 0)
        return trancheOfTimeWorked(contexte, numero, worked, soFar,
                                   regularised ? contexte.dejaCotise : 0);
    const double ofLastYear = plafonneDejaRetire(contexte);
    if (!regularised)
        return montantTranche(numero, withCeiling(own, ofLastYear));
    double assessed = contexte.dejaCotise;
    if (l.Assiette != 0 && hasPayslipsForLastYear(contexte))
        leaveOut(contexte, paidForLastYear(contexte), ofYear, assessed);
    return montantTrancheCumulee(numero, withCeiling(ofYear, ofLastYear)) - assessed;
}

// The deduction leaves at least the minimum that cumul 61 names, and has a yearly ceiling.
double afterExpensesDeduction(ContexteEvaluation& contexte, int cumul)
{
    const F_CST* regle = contexte.donnees->constanteDuCumul(Cumul::DeductionFrais);
    const double minimum = regle ? CALCCST_CalculUneConstante(contexte, regle->CT_Constante2) : 0;
    const double brut = CALCCST_LitValeurCumul(contexte, cumul);
    const double deja = CALCCST_LitValeurCumul(contexte, Cumul::DeductionFrais, ValeurCumul::Mois) +
                        CALCCST_LitValeurCumul(contexte, Cumul::DeductionFrais, ValeurCumul::Annee);

    double deduction = brut * contexte.fiche->FP_Fiscales_.DeductionSupp_.Taux / 100;
    if (brut - minimum < deduction)
        deduction = std::max(brut - minimum, 0.0);
    deduction = std::min(deduction, parametresPaie().PP_Plafond_Abat - deja);
    if (CALCCST_LitValeurCumul(contexte, Cumul::DeductionFrais) == 0)
        CALCCST_EcritValeurCumul(contexte, Cumul::DeductionFrais, deduction);
    return brut - deduction;
}

DayNumber calculationDate(const ContexteEvaluation& contexte, int sub)
{
    constexpr int firstDayToPay = 5;
    constexpr int lastDayToPay = 6;
    if (sub == firstDayToPay || sub == lastDayToPay) {
        const Periode toPay = joursDuBulletin(contexte);
        return sub == firstDayToPay ? toPay.debut : toPay.fin;
    }
    if (sub == subFinDEmploi)
        return finEmploi(contexte);
    const Periode run = contexte.evenements.enCalcul ? contexte.evenements.periode : Periode();
    const std::array dates{contexte.dateDePaie, contexte.debutPeriode, contexte.finPeriode,
                           run.debut, run.fin};
    return std::size_t(sub) < dates.size() ? dates[sub] : DayNumber(0);
}

int paidMonths(const DemandePredefinie& demande)
{
    const EtatEvenements& run = demande.contexte.evenements;
    const Periode month = SocieteCourante->DonnePAI().DonneMoisDePaie();
    const Periode range =
        run.enCalcul ? run.periode : Periode{DonneDatesPeriodeCourante().debut, month.fin};

    std::bitset<13> paid;
    const Byte etat = demande.fiche.FP_Salaire_.EtaPaie;
    paid[parametresPaie().PP_MoisEnCours] = EstDansMoisDePaie(range.debut, range.fin) &&
                                            !demande.fiche.FP_Etab_.MiseEnSommeil &&
                                            etat != EtatPaie::HorsPaie && etat != EtatPaie::Parti;

    const auto bulletins = demande.contexte.donnees->file<F_HAFF>();
    PrepareCleHistoAffectation(*bulletins, demande.fiche.SA_No_Salarie, range.debut, 0);
    for (const F_HAFF& bulletin : recordsOf(bulletins, 1, &F_HAFF::SA_No_Salarie)) {
        if (bulletin.HA_Date > range.fin)
            break;
        paid[DateDepuisJour(bulletin.HA_Date).mois] = true;
    }
    return int(paid.count());
}

constexpr int rateDecimals = 4; // of a rate that is kept as a short real

// In percent.
double dueByTheSite(const F_ETA& site, int sub)
{
    enum { Deduction, TaxeSurLesSalaires, TaxeDApprentissage, Formation, Mobilite };
    switch (sub) {
    case Deduction:
        return site.ET_DeductionTVA;
    case TaxeSurLesSalaires: // whoever charges VAT on all that he sells owes none
        return site.ET_TaxeSurSalaire == 1 ? 0 : 100 - site.ET_DeductionTVA;
    case TaxeDApprentissage:
        return site.ET_AssujTaxeProf == TaxeApprentissage::Due ? 100 : 0;
    case Mobilite:
        return ArrondiDecimales(rateDecimals, site.ET_VersementMobilite);
    default:
        return site.ET_AssujFormationProf ? 100 : 0;
    }
}

double establishmentValue(const DemandePredefinie& demande)
{
    const std::size_t numeroAT = demande.fiche.FP_DAS_.Taux_AT;
    if (demande.code == TauxAT && demande.sub != 0)
        return demande.sub == 1 ? double(numeroAT) : 0;
    const F_ETA* site = demande.contexte.donnees->etablissement(demande.fiche.FP_Etab_.Code);
    if (!site)
        return 0;
    if (demande.code == DeductionTVA)
        return dueByTheSite(*site, demande.sub);
    if (demande.code == HoraireCollectif)
        return CALCCST_CalculUneConstante(demande.contexte, site->ET_HeureCollectif);
    return numeroAT - 1 < site->ET_.AT_.size()
               ? ArrondiDecimales(rateDecimals, site->ET_.AT_[numeroAT - 1].Taux)
               : 0;
}

double profitSharing(const DemandePredefinie& demande)
{
    const auto* cumul =
        CSAL_X_Lire_Cum2_Sal<F_CUMPARTSAL>(*demande.contexte.cumuls, NumeroCumul::Participation);
    if (!cumul)
        return 0;
    const auto& part = cumul->PB_Cumul_;
    if (demande.code != SalaireParticipationBorne)
        return demande.code == SalaireParticipation ? part.ValeurSalaire : part.ValeurRepartition;
    const double plafond = CALCCST_CalculUneConstante(demande.contexte, part.ElementPlafond);
    const double plancher = CALCCST_CalculUneConstante(demande.contexte, part.ElementPlancher);
    return part.ValeurSalaire < plancher ? plancher : std::min(part.ValeurSalaire.get(), plafond);
}

double freeCounter(const DemandePredefinie& demande)
{
    const auto* cumul = CSAL_X_Lire_Cum2_Sal<F_CUMCOMPTEURSAL>(
        *demande.contexte.cumuls, NumeroCumul::PremierCompteur + demande.sub - 1);
    if (!cumul)
        return 0;
    const auto& c = cumul->VL_Cumul_;
    const std::array<double, 5> values{0, c.AcquisAnneeEnCours, c.AcquisAnneePrec, c.ResteAPrendre,
                                       double(c.MoisCloture)};
    return std::size_t(demande.second) < values.size() ? values[demande.second] : 0;
}

enum SubPaiement {
    RompuPrecedent = 0,
    RompuCourant,
    MontantBanque,
    ChoixDeBanque,
    BanqueEnTaux,
    BanqueServie,
    SoldeFormation,
    HeuresSession,
    AbsenceConventions,
    JoursSession,
    CadreSession,
    HeuresDate,
    HeuresHorsTravail,
    JoursDate,
    JoursHorsTravail,
    CadreDate,
    ClassificationParticipant,
    AbsenceDate,
};

// The training values are those of the caller's current session, participant and absence. A file
// that he does not hold reads as a blank record.
template <typename R>
R currentRecord(const DemandePredefinie& demande)
{
    return *OFIC_DonneFichier<R>(demande.contexte.fichiers);
}

double participantAbsence(const DemandePredefinie& demande)
{
    const int participant = currentRecord<F_PARTICIPANT>(demande).IdPartic;
    const auto conventions = demande.contexte.donnees->file<F_PARTICCONVENTIONS>();
    PrepareCleConventionParticipant(*conventions, participant, 0, 0);
    double hours = 0;
    for (const F_PARTICCONVENTIONS& convention :
         recordsOf(conventions, 1, &F_PARTICCONVENTIONS::PA_IdPartic))
        hours += convention.PTC_NbHeuresAbsenceSociete;
    return hours;
}

F_PARTICDATESSESSIONS sessionDate(const DemandePredefinie& demande)
{
    const auto dates = demande.contexte.donnees->file<F_PARTICDATESSESSIONS>();
    PrepareCleDateSessionId(*dates, currentRecord<F_ABSENCE_PARTIC>(demande).PDS_IdDateSession);
    return found(SCHERCHER(dates, 2)) ? *dates : F_PARTICDATESSESSIONS();
}

double sessionTotal(const DemandePredefinie& demande)
{
    double total = 0;
    const auto session = currentRecord<F_FORMATION>(demande);
    for (const auto& convention : session.FO_)
        total += demande.sub == HeuresSession ? convention.Heures : convention.Jours;
    return total;
}

// clang-format off
double paymentOrTraining(const DemandePredefinie& demande)
{
    const F_RENSSAL& f = demande.fiche;
    switch (demande.sub) {
    case RompuPrecedent:     return f.FP_RompuBilletage_.Precedent;
    case RompuCourant:       return f.FP_RompuBilletage_.Courant;
    case MontantBanque:      return CALCCST_CalculUneConstante(demande.contexte, f.FP_PaiementBanque);
    case ChoixDeBanque:      return f.FP_Banque._SalChoixPaiement;
    case BanqueEnTaux:       return f.FP_PaiementBanqueEnTaux;
    case BanqueServie:       return f.FP_ChoixPaiementBanque1Ou2;
    case SoldeFormation:     return f.FP_DIF_.DIFResteAPrendre;
    case HeuresSession:
    case JoursSession:       return sessionTotal(demande);
    case AbsenceConventions: return participantAbsence(demande);
    case HeuresDate:         return sessionDate(demande).PDS_NbHeures;
    case HeuresHorsTravail:  return sessionDate(demande).PDS_NbHeuresHorsTravail;
    case JoursDate:          return sessionDate(demande).PDS_NbJours;
    case JoursHorsTravail:   return sessionDate(demande).PDS_NbJoursHorsTravail;
    case AbsenceDate:        return sessionDate(demande).PDS_NbHeuresAbsenceSociete;
    case CadreDate:          return demande.text(sessionDate(demande).PDS_CadreFonctionnement);
    case CadreSession:
        return demande.text(currentRecord<F_FORMATION>(demande).FO_CadreFonctionnement);
    case ClassificationParticipant:
        return demande.text(currentRecord<F_PARTICIPANT>(demande).PA_ClassificationAF);
    default:
        return 0;
    }
}
// clang-format on

} // namespace

Periode joursDuBulletin(const ContexteEvaluation& contexte)
{
    const Periode periode{contexte.debutPeriode, contexte.finPeriode};
    if (periode.debut == 0 || periode.fin == 0)
        return {};
    DonneesDePaie& donnees = *contexte.donnees;
    const auto read = [&] { return joursAPayer(donnees.file<F_HAFF>(), *contexte.fiche, periode); };
    if (!contexte.garderResultats())
        return read();
    auto& known = donnees.cache.joursAPayer;
    if (!known || known->first != periode)
        known = {periode, read()};
    return known->second;
}

bool aUnAncienContrat(ContexteEvaluation& contexte)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    const Periode year = SocieteCourante->DonnePAI().DonneDatesPeriode();
    const DayNumber contrat = debutDuContrat(fiche);
    if (contrat < year.debut)
        return false;
    const auto search = [&]() -> double {
        const auto bulletins = contexte.donnees->file<F_HAFF>();
        PrepareCleHistoAffectation(*bulletins, contexte.salarie->SA_No_Salarie, year.debut, 0);
        for (const F_HAFF& bulletin : recordsOf(bulletins, 1, &F_HAFF::SA_No_Salarie)) {
            if (bulletin.HA_Date > year.fin)
                break;
            const bool isFormer = bulletin.HA_Date < contrat ||
                                  estDUnAncienSejour(bulletin, fiche.FP_Societe_.DateDEmbauche);
            if (isFormer && !estChezLEmployeurDAvant(fiche, bulletin.HA_Date))
                return 1;
        }
        return 0;
    };
    return (contexte.garderResultats() ? contexte.donnees->cache.value("former contract", search)
                                       : search()) != 0;
}

std::optional<double> valeurDePaie(const DemandePredefinie& demande)
{
    ContexteEvaluation& contexte = demande.contexte;
    const F_PAI& pai = parametresPaie();
    if (const auto rank = demande.rankIn(FirstTranche, 9))
        return tranche(contexte, *rank + 1);

    switch (demande.code) {
    case SoldeRepos:
        return soldeDuRepos(contexte);
    case HoraireDuModele: {
        const auto* modele = contexte.donnees->modele(demande.fiche.FP_Salaire_.BulletinModele);
        return modele ? CALCCST_CalculUneConstante(contexte, modele->fiche.BM_HoraireStandard) : 0;
    }
    case BrutAbattu:
        return afterExpensesDeduction(contexte, Cumul::Brut);
    case Cumul2Abattu:
        return afterExpensesDeduction(contexte, 2);
    case Cumul1Abattu:
        return afterExpensesDeduction(contexte, 1);
    case DateDeTravail:
        return demande.date(DonneDateDeTravail());
    case MoisDePaie:
        return pai.PP_MoisEnCours;
    case DatesDuCalcul:
        return demande.date(calculationDate(contexte, demande.sub));
    case SemaineDePaie:
        return demande.shown(
            daysBetween(DonneDatesPeriodeCourante().debut, contexte.dateDePaie) / 7 + 1);
    case RangDuMois:
        return demande.shown(NombreDeMoisEntre(pai.PP_DebutAnnee, pai.PP_MoisEnCours));
    case MoisPayes:
        return demande.shown(paidMonths(demande));
    case Effectif:
        return contexte.donnees->effectif();
    case DeductionTVA:
    case TauxAT:
    case HoraireCollectif:
        return establishmentValue(demande);
    case SalaireParticipation:
    case MontantParticipation:
    case SalaireParticipationBorne:
        return profitSharing(demande);
    case Prets:
        return CALCCST_MontantPrets(contexte, demande.fiche.SA_Matricule, 0,
                                    MontantPret(demande.sub));
    case Paiement:
        return paymentOrTraining(demande);
    case CompteurLibre:
        return freeCounter(demande);
    default:
        return std::nullopt;
    }
}

} // namespace ravo
