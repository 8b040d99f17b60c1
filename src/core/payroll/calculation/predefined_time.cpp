// The predefined values of working time: the event being treated, its day, the controls.
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/records/F_VALEURSGHRSAL.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/contract_kinds.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/calculation/closed_limits.h"
#include "core/payroll/calculation/daily_allowances.h"
#include "core/payroll/calculation/days_taken_back.h"
#include "core/payroll/calculation/departure_items.h"
#include "core/payroll/calculation/earned_leave.h"
#include "core/payroll/calculation/former_stay_gross.h"
#include "core/payroll/calculation/kept_salary.h"
#include "core/payroll/calculation/legal_indemnity.h"
#include "core/payroll/calculation/lost_premiums.h"
#include "core/payroll/calculation/meal_days.h"
#include "core/payroll/calculation/month_away.h"
#include "core/payroll/calculation/overtime_taken_over.h"
#include "core/payroll/calculation/planned_premiums.h"
#include "core/payroll/calculation/premiums_by_month.h"
#include "core/payroll/calculation/salary_arrears.h"
#include "core/payroll/calculation/salary_kept_before.h"
#include "core/payroll/calculation/split_leave.h"
#include "core/payroll/calculation/time_values.h"
#include "core/payroll/calculation/usual_overtime.h"
#include "core/payroll/calculation/worked_sundays.h"
#include "core/payroll/calculation/yearly_days.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/dated_figures.h"
#include "core/payroll/constants/history_sums.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/predefined_codes.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/constants/seizable_part.h"
#include "core/payroll/constants/whole_minutes.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/bad_weather.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/corrected_months.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/fund_leave.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/hours_beyond_planning.h"
#include "core/payroll/events/known_stoppages.h"
#include "core/payroll/events/late_extra_hours.h"
#include "core/payroll/events/leave_prices.h"
#include "core/payroll/events/leave_without_work.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/planned_overtime.h"
#include "core/payroll/events/unpaid_hours.h"
#include "core/payroll/events/weekly_extra_hours.h"
#include "core/payroll/events/weighted_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/payroll/events/worked_part.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"

#include <QScopedValueRollback>

namespace ravo {

namespace {

using namespace Predefinie;
using TempsPrevu = TCacheCalculsStockes::TempsPrevu;

constexpr int PlannedBreak = 5; // sub-selector of ValeurDuJour

// From the weekly model of the event's first day.
double plannedValue(const DemandePredefinie& demande, int sub)
{
    const F_GHRSAL* evenement = demande.contexte.evenements.evenement;
    if (!evenement)
        return 0;
    const int numero = modeleDuJour(demande.contexte, evenement->EV_PeriodeDebut);
    if (sub == ModeleDuJour)
        return numero;
    F_PARFOR_GHR_PSEM modele;
    Get_PARFOR(numero, modele);

    const int weekday = JourDeLaSemaine(evenement->EV_PeriodeDebut);
    const THeuresJour& hours = modele.GS_.P_.Jours_[weekday];
    const std::array<double, 3> durations{hours.HTrav, hours.Pause, hours.Amplitude};
    const std::size_t index = sub - ModeleDuJour - 1;
    return index < durations.size()
               ? durations[index]
               : horairesDuJour(modele.GS_.P_.JoursH_[weekday])[index - durations.size()];
}

// Nobody counts a week twice: those on which his contract was suspended are none of his.
double semainesDAbsence(ContexteEvaluation& contexte, int cumul)
{
    double semaines = 0;
    for (const Periode& jours :
         sansLesJoursSuspendus(*contexte.fiche, joursDeConges(contexte, contexte.finPeriode)))
        semaines += semainesRetenues(contexte, jours, cumul);
    return semaines;
}

// clang-format off
double eventValue(const DemandePredefinie& demande)
{
    const EtatEvenements& etat = demande.contexte.evenements;
    if (!etat.evenement)
        return 0;
    if (demande.sub >= ModeleDuJour && demande.sub < Planning)
        return plannedValue(demande, demande.sub);

    const F_GHRSAL& e = *etat.evenement;
    const F_VALEURSGHRSAL ligne = etat.valorisation ? *etat.valorisation : F_VALEURSGHRSAL();
    switch (demande.sub) {
    case Debut:             return demande.date(e.EV_PeriodeDebut);
    case Fin:               return demande.date(e.EV_PeriodeFin);
    case HeureDebut:        return e.EV_HeureDebut;
    case HeureFin:          return e.EV_HeureFin;
    case Valeur:            return e.EV_Valeur;
    case ParJour:           return e.EV_NombreParJour;
    case Nature:            return demande.text(e.NE_CodeNature);
    case ApresMidi:         return e.EV_ApresMidi;
    case Matin:             return e.EV_Matin;
    case JoursIndemnises:   return e.EV_JoursIndemnisesArret;
    case Planning:          return demande.text(demande.fiche.FP_GHR_CodePAM);
    case JoursPositifs:     return std::max(e.EV_JoursIndemnisesArret.get(), 0.0);
    case JoursNegatifs:     return std::min(e.EV_JoursIndemnisesArret.get(), 0.0);
    case DebutArretInitial: return demande.date(e.EV_DateDeDebutArretInitial);
    case PremierJourTravaille:
        return demande.date(prochainJourTravaille(demande.contexte, e.EV_PeriodeDebut));
    case JourDeReprise:
        return demande.date(jourDeReprise(demande.contexte, F_GHRSAL(e)));
    case JoursRendus:       return joursRendus(demande.contexte, F_GHRSAL(e));
    case HeuresDeSesJours:
        return heuresDeSesJours(demande.contexte, true) -
               Absence(demande.contexte, F_GHRSAL(e)).heuresDesJoursFaits();
    case HeuresDesMoisPasses:
        return heuresDesMoisPasses(demande.contexte, HeuresPassees::Prevues);
    case MemesHeuresAuPrixDuMois:
        return heuresDesMoisPasses(demande.contexte, HeuresPassees::AuPrixDuMois);
    case HeuresDuContratPassees:
        return heuresDesMoisPasses(demande.contexte, HeuresPassees::DuContrat);
    case PartDesMoisPasses:
        return partDesMoisPasses(demande.contexte, F_GHRSAL(e));
    case PremierMois:
        return demande.date(DonneDebutDeMois(joursComptes(F_GHRSAL(e)).debut));
    case JoursOuvrablesDuConge: return joursOuvrablesDuConge(demande.contexte, F_GHRSAL(e));
    case HeuresDuConge:     return heuresDuConge(demande.contexte, F_GHRSAL(e));
    case MoisDAbsence:      return moisDAbsence(demande.contexte);
    case HeuresDeLAnneeDeCongesPassee:
        return heuresDesMoisPasses(demande.contexte, HeuresPassees::DeLAnneeDeCongesPassee);
    case JoursDeLAbsence:   return joursDeLAbsence(demande.contexte, F_GHRSAL(e));
    case JoursSansPaie:     return joursSansPaie(demande.contexte, F_GHRSAL(e));
    case HeuresDIntemperies: return heuresDIntemperies(demande.contexte, F_GHRSAL(e));
    case DateValeur:        return demande.date(ligne.VG_DateValeur);
    case DateValidite:      return demande.date(ligne.VG_DateValidite);
    default:                return 0;
    }
}

TempsPrevu plannedTime(ContexteEvaluation& contexte, Periode periode)
{
    TempsPrevu temps;
    const HeuresPrevues prevues(contexte, periode);
    for (const DayNumber jour : joursDe(periode)) {
        const double heures = prevues(jour, HeuresPrevues::CommeLesAutresJours);
        temps.heures += heuresDuPrix(heures);
        temps.jours += heures > 0;
    }
    temps.heures -= HeuresSupPrevues(contexte, periode).somme(periode);
    return temps;
}

// Of the contract's hours.
double partSansAvenant(ContexteEvaluation& contexte)
{
    const double horaire = CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat);
    return horaire > 0 ? horaireSansAvenant(contexte, horaire) / horaire : 1;
}

double plannedTime(const DemandePredefinie& demande)
{
    ContexteEvaluation& contexte = demande.contexte;
    const Periode periode = joursDuBulletin(contexte);
    if (periode.debut == 0)
        return 0;
    if (demande.sub == HeuresDuMois) {
        const auto compute = [&] { return std::optional(
                heuresDuSalaire(contexte, periode.debut, contratDuJour));
        };
        return contexte.garderResultats()
                   ? contexte.donnees->cache.value("planned month", compute)
                   : *compute();
    }
    if (periode.fin < periode.debut)
        return 0;
    const auto asked = [&](const TempsPrevu& temps) {
        return demande.sub == JoursAPayer ? temps.jours : temps.heures;
    };
    if (!contexte.garderResultats())
        return asked(plannedTime(contexte, periode));
    auto& known = contexte.donnees->cache.tempsPrevu;
    const std::pair days{periode.debut, periode.fin};
    if (!known.contains(days))
        known[days] = plannedTime(contexte, periode);
    return asked(known[days]);
}

// By a planning, or by his time clock.
bool aSesPropresJours(ContexteEvaluation& contexte)
{
    if (!contexte.fiche->FP_GHR_CodePAM.isBlank())
        return true;
    const DayNumber fin = joursDuBulletin(contexte).fin;
    return contexte.fiche->FP_Salaire_.Type == TypeSalaire::Horaire && fin != 0 &&
           HeuresPrevues(contexte, {fin, fin}).selonLePointage(fin);
}

double workedTime(const DemandePredefinie& demande)
{
    ContexteEvaluation& contexte = demande.contexte;
    const auto compute = [&]() -> std::optional<double> {
        switch (demande.sub) {
        case HeuresEnRetard:
            return heuresPeseesEnRetard(contexte, demande.second);
        case JoursAvecRepas:
            return joursAvecRepas(contexte, joursDuBulletin(contexte));
        case PremieresHeuresEnRetard:
            return premieresHeuresEnRetard(contexte, demande.second);
        case PremiersRepasEnRetard:
            return firstMealsLearntLate(contexte);
        case AuDelaDuPlanning:
            return heuresAuDelaDuPlanning(contexte);
        case AuDelaDuContrat:
            return heuresAuDelaDuContrat(contexte);
        case EcartDesJoursRetenus:
            return ecartDesJoursRetenus(contexte);
        case AbsencesPayees:
            return demande.second == 0 ? absencesPayees(contexte)
                                       : salaireDesAbsencesPayees(contexte);
        case PostesDeNuit:
            return nightPosts(contexte, demande.second);
        case PostesDeNuitEnRetard:
            return nightPostsLearntLate(contexte, demande.second);
        case PremiersPostesDeNuit:
            return firstNightPostsLearntLate(contexte, demande.second);
        case DimanchesTravailles:
            return sundaysWorked(contexte, demande.second);
        case FeriesTravailles:
            return holidaysWorked(contexte, demande.second);
        default:
            return mealsLearntLate(contexte);
        }
    };
    return contexte.garderResultats()
               ? contexte.donnees->cache.value(
                     QString("worked %1 %2").arg(demande.sub).arg(demande.second), compute)
               : *compute();
}

double dailyAllowances(const DemandePredefinie& demande)
{
    ContexteEvaluation& contexte = demande.contexte;
    const auto compute = [&] {
        const auto allowances = demande.sub == IndemnitesArrets       ? indemnitesDesArretsGardes
                                : demande.sub == IndemnitesSansPerte ? indemnitesSansPerte
                                                                      : indemnitesDuMaintien;
        return std::optional(allowances(contexte, demande.second));
    };
    return contexte.garderResultats()
               ? contexte.donnees->cache.value(QString("daily allowances %1").arg(demande.sub),
                                               compute)
               : *compute();
}

// The items give no values yet while the cumuls before them are worked out.
double typedNumber(const DemandePredefinie& demande)
{
    const F_RUB* rubrique = demande.contexte.donnees->rubrique(demande.second);
    if (!rubrique)
        return 0;
    const LigneBulletin ligne(*demande.contexte.bulletin, *rubrique);
    if (!ligne.estActive() || !ligne.has(Element::Nombre))
        return 0;
    const Operand& nombre = ligne.operande(Element::Nombre);
    return nombre.isTyped() ? nombre.value() : 0;
}

// His record says it, or his contract.
int lackedInsurance(const DemandePredefinie& demande)
{
    enum { None, Guarantee, Both };
    constexpr Byte nonAssujetti = 1;
    const F_RENSSAL& fiche = demande.fiche;
    if (fiche.FP_AssujettissementAssedic == nonAssujetti)
        return Both;
    const F_TAB* nature =
        demande.contexte.donnees->entreeDeTable(TypeTable::NatureContrat, fiche.FP_Contrat_.Nature);
    return nature && estMandat(*nature)          ? Both
           : fiche.FP_CodeAssujettissementAGS == nonAssujetti ? Guarantee
                                                              : None;
}

// What they are paid is a part of the minimum wage, by their age.
bool learnsATrade(const DemandePredefinie& demande)
{
    const F_TAB* nature = demande.contexte.donnees->entreeDeTable(TypeTable::NatureContrat,
                                                                  demande.fiche.FP_Contrat_.Nature);
    return nature && (estApprentissage(*nature) || estProfessionnalisation(*nature));
}

// 0 for none.
DayNumber firstPayslipWith(const DemandePredefinie& demande)
{
    const auto history = demande.contexte.donnees->file<F_HCOT>();
    PrepareCleHistoCotisation(*history, demande.fiche.SA_No_Salarie, demande.second, 0, 0);
    for (const F_HCOT& line : recordsOf(history, 1, &F_HCOT::SA_No_Salarie, &F_HCOT::HC_Rubrique))
        return line.HC_Date != DateSansFin ? line.HC_Date.get() : DayNumber(0);
    return 0;
}

double leftByClosedPayslips(const DemandePredefinie& demande)
{
    const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(*demande.contexte.cumuls, demande.second);
    return cumul ? std::max(0.0, cumul->VB_.ValeurCum_.Mois + cumul->VB_.ValeurCum_.Annee) : 0;
}

double daysOfWinter(ContexteEvaluation& contexte)
{
    if (!prendDesConges(contexte) || congesAjoutesTapes(contexte))
        return 0;
    const auto count = [&] { return std::optional<double>(joursDeFractionnement(contexte)); };
    return contexte.garderResultats() ? contexte.donnees->cache.value("winter leave", count)
                                      : *count();
}

// The base of that tax: his gross pay, what his employer pays for his cover, and what he has of the
// profits.
double untaxedPay(const DemandePredefinie& demande)
{
    constexpr int employersCover = 33;
    constexpr int shares[] = {Rubrique::PartageImposable, Rubrique::PartDuProfit, Rubrique::ChequesVacances};
    ContexteEvaluation& contexte = demande.contexte;
    std::set<QString> exempt;
    for (const F_ETA& site : records(contexte.donnees->file<F_ETA>(), 1)) {
        if (site.ET_TaxeSurSalaire == 1)
            exempt.insert(site.ET_Code.text());
    }
    if (exempt.empty())
        return 0;
    const DemandeCumul closed{.periode = SocieteCourante->DonnePAI().DonneDatesPeriode(),
                              .filtre =
                                  [&](const F_SAL&, const F_HAFF& bulletin) {
                                      return exempt.contains(bulletin.ET_Etablissement.text());
                                  },
                              .sansBulletinEnCours = true};
    double total = 0;
    for (const int cumul : {Cumul::Brut, employersCover})
        total += UTILGA_CumulCumulPeriode(contexte.fichiers, *contexte.salarie, cumul, closed);
    for (const int item : shares)
        total += UTILGA_CumulRubriquePeriode(contexte.fichiers, *contexte.salarie, item,
                                             int(Element::MontantSalarial), closed);
    return total;
}

double minimumWageOfTheYear(ContexteEvaluation& contexte)
{
    constexpr double hoursOfMonth = 1820 / 12.0;
    const int year = DateDepuisJour(figuresDe(contexte).finPeriode).annee;
    const QScopedValueRollback period(contexte.finPeriode);
    double sum = 0;
    for (int month = 1; month <= 12; ++month) {
        contexte.finPeriode = DonneFinDeMois(JourDepuisDate(1, month, year));
        const QScopedValueRollback known(contexte.evaluees, {});
        const double hour = CALCCST_CalculUneConstante(contexte, Operand::ofCode(u"SMIC"));
        sum += ArrondiDecimales(2, hour * hoursOfMonth);
    }
    return sum;
}

double workingTimeValue(const DemandePredefinie& demande)
{
    const F_RENSSAL& f = demande.fiche;
    const Class_PAI& pai = SocieteCourante->DonnePAI();
    switch (demande.sub) {
    case TypeDeSalarie:         return f.FP_GHR_TypeDeSalarie;
    case TypeConjoint:          return f.FP_GHR_TypeConjoint;
    case HeuresSupAnnuelles:    return f.FP_GHR_CumulAnnuelHS;
    case DernierEnregistrement: return demande.date(f.FP_GHR_DateDerEnreg);
    case DernieresHeuresSup:    return demande.date(f.FP_GHR_DateDerEnregHS);
    case DernierRepos:          return demande.date(f.FP_GHR_DateDerEnregRC);
    case DebutDuMois:           return demande.date(pai.DonneMoisDePaie().debut);
    case FinDuMois:             return demande.date(pai.DonneMoisDePaie().fin);
    case DebutDeLAnnee:         return demande.date(pai.DonneDatesPeriode().debut);
    case FinDeLAnnee:           return demande.date(pai.DonneDatesPeriode().fin);
    case AnneeDePaie:           return pai->PP_AnneeEnCours;
    case ContratCourant:        return typeDeContrat(demande) == DureeDeterminee;
    case TypeDeContrat:         return typeDeContrat(demande);
    case Fonction:              return demande.text(f.FP_CodeFctEntreprise);
    case AlsaceMoselle:         return f.FP_AlsaceMoselle;
    case PartDeLEmployeur:      return f.FP_CodeCaisseDeCongesPayes != 0 ? 90 : 100;
    case SuitUnPlanning:        return aSesPropresJours(demande.contexte);
    case SemainesDeConges:
        return semainesDeConges(demande.contexte, demande.contexte.finPeriode,
                                demande.second != 0 ? SemainesDe::SonContrat : SemainesDe::SonAnnee);
    case SemainesDAbsence:
        return semainesDAbsence(demande.contexte, demande.second);
    case PerduApresLeDepart:
        return salairePerduApresLeDepart(demande.contexte, demande.second);
    case HeuresTapees:          return aDesHeuresASoi(demande.contexte);
    case PayeAuPointage:        return prendSesPointages(demande.contexte);
    case AncienContrat:         return aUnAncienContrat(demande.contexte);
    case HoraireDAvant:         return horaireDuMoisDAvant(demande.contexte);
    case NombreTape:            return typedNumber(demande);
    case JoursDuForfait:        return joursDuForfait(demande.contexte);
    case PartDuForfait:         return partDuForfait(demande.contexte);
    case PartDeLHoraire:
        return demande.second == 0 ? partDeSonHoraire(demande.contexte)
                                   : partApprise(demande.contexte);
    case HeuresDuTempsPlein:    return heuresDuTempsPlein(demande.contexte);
    case HeuresSupReprises:
        return heuresSupDuContratReprises(demande.contexte, demande.second);
    case PremierBulletin:       return demande.date(firstPayslipWith(demande));
    case SansChomage:           return lackedInsurance(demande);
    case PartTaxeeDesArrets:
        return partDesDeuxPremiersMois(demande.contexte.fichiers,
                                       {demande.contexte.debutPeriode, demande.contexte.finPeriode});
    case HeuresSousLeDixieme:   return heuresSousLeDixieme(demande.contexte, demande.second);
    case AuDixiemeDesSemaines:  return heuresAuDixiemeDesSemaines(demande.contexte);
    case PartSaisissable:       return partSaisissable(demande.contexte).value_or(0);
    case AuDelaDeLaLoi:         return partAuDelaDeLaLoi(demande.contexte);
    case PaieSansTaxe:          return untaxedPay(demande);
    case SmicAnnuel:            return minimumWageOfTheYear(demande.contexte);
    case HeuresDuPremierMai:    return heuresDuPremierMai(demande.contexte);
    case CongesDHiver:          return daysOfWinter(demande.contexte);
    case SansTrajet:            return estSansTrajet(demande.contexte);
    case ResteDesClotures:      return leftByClosedPayslips(demande);
    case DAutresMois:
        return demande.second == 0   ? majorationsDAutresMois(demande.contexte)
               : demande.second == 1 ? salaireDAutresMois(demande.contexte)
                                     : salaireDesVentesDAutresMois(demande.contexte);
    case MaintienPropose:       return maintienPropose(demande.contexte);
    case MaintienDeLaLoi:       return maintienDeLaLoi(demande.contexte);
    case MajorationsMaintenues:
        return majorationsMaintenues(demande.contexte, demande.second == 0 ? Maintenues::Toutes
                                                                           : Maintenues::Gagnees);
    case MajorationsDuDixieme:  return majorationsDuDixieme(demande.contexte);
    case ImposableReclasse:     return imposableReclasse(demande.contexte);
    case EcartDesConges:        return ecartDesConges(demande.contexte);
    case MoisRepris:            return moisReprisDUneAnnee(demande.contexte, demande.second);
    case PartDuDernierMois:     return partDuDernierMois(demande.contexte);
    case MoisAvantBulletins:
        return moisAvantLesBulletins(
            joursDeConges(demande.contexte, demande.contexte.finPeriode).debut);
    case PreavisDu:             return preavisDuBulletin(demande.contexte);
    case PreavisSansConges:     return estInapteParAccident(demande.fiche);
    case TitresNonRepris:       return vouchersLeftToTakeBack(demande.contexte);
    case PartDesRappels:        return partDuRappel(demande.contexte, demande.second);
    case PaieDUnAncienSejour:   return brutDUnAncienSejour(demande.contexte);
    case SalaireDesVentes:
        return salaireDesVentes(demande.contexte, demande.second == 0 ? Ventes::AvantSesConges
                                                                      : Ventes::AvantSonDepart);
    case RappelsApresDepart:    return rappelsDejaMajores(demande.contexte);
    case HeuresRattrapees:      return heuresRattrapees(demande.contexte);
    case ReposSansRepas:        return restDaysWithoutMeal(demande.contexte);
    case SansAvenant:           return partSansAvenant(demande.contexte);
    case IndemnitesArrets:
    case IndemnitesSansPerte:
    case IndemnitesDuMaintien:  return dailyAllowances(demande);
    case HeuresDuMois:
    case HeuresAPayer:
    case JoursAPayer:           return plannedTime(demande);
    case HeuresEnRetard:
    case JoursAvecRepas:
    case RepasEnRetard:
    case PremieresHeuresEnRetard:
    case PremiersRepasEnRetard:
    case AuDelaDuPlanning:
    case AuDelaDuContrat:
    case AbsencesPayees:
    case PostesDeNuit:
    case PostesDeNuitEnRetard:
    case PremiersPostesDeNuit:
    case DimanchesTravailles:
    case FeriesTravailles:
    case EcartDesJoursRetenus:  return workedTime(demande);
    case PremierMoisCorrige:
        return demande.date(moisDesLignesDejaPayees(demande.contexte).debut);
    case MoisDesConges:
        return demande.date(demande.second == 0 ? moisDesCongesAppris(demande.contexte)
                                                : moisDesCongesPrisAvant(demande.contexte));
    case MoisApresTravail:
        return demande.date(moisApresSonTravail(demande.contexte));
    case HeuresHabituelles:
        return partDesHeuresHabituelles(demande.contexte, demande.second != 0);
    case HeuresDAvantLesConges: return heuresTardivesDAvantLesConges(demande.contexte);
    case MajorationsPrevues:    return majorationsDUnJourDeConge(demande.contexte);
    case FeriesDesConges:       return feriesDUnJourDeConge(demande.contexte);
    case BrutSansConges:
        return brutReprisSansConges(demande.contexte, demande.second == 0 ? AnneeDeConges::DAvant
                                                                          : AnneeDeConges::EnCours);
    case BrutSansCotisations:
        return brutReprisSansCotisations(
            demande.contexte,
            demande.second == 0 ? AnneeDeConges::DAvant : AnneeDeConges::EnCours);
    case PerduEnConge:
        return salairePerduDUnJour(demande.contexte, demande.second == 0
                                                         ? MoisClos::CommePayes
                                                         : MoisClos::SelonLeursHeures);
    case MoisApresSonDepart:    return moisPayesApresSonDepart(demande.contexte);
    case EnAlternance:          return learnsATrade(demande);
    case CongesSansPaie:        return congesSansPaie(demande.contexte);
    case AbsencesDeLAnnee:      return partDeLAnneeEnCours(demande.contexte);
    case PlafonneRepris:        return plafonneReprisDeLAnPasse(demande.contexte);
    case ExonereRepris:
        return exonereReprisDesMoisClos(demande.contexte, RepriseDApprenti(demande.second));
    case HoraireDAlors:         return horaireDeCesMois(demande.contexte);
    case DebutMajorations:      return demande.date(debutDesMajorations(demande.contexte));
    case CoefficientFonction: {
        const F_TAB* entree =
            demande.contexte.donnees->entreeDeTable(TypeTable::FonctionEntreprise, f.FP_CodeFctEntreprise);
        return entree ? entree->TA_Variable.Coefficient.get() : 0;
    }
    default:
        return 0;
    }
}
// clang-format on

double controlValue(const DemandePredefinie& demande)
{
    const auto* total = demande.contexte.evenements.totalControle;
    if (!total)
        return 0;
    const std::array<double, 3> values{double(total->first.type), double(total->first.indice),
                                       total->second};
    if (std::size_t(demande.sub) == values.size())
        return demande.date(total->first.jour);
    return std::size_t(demande.sub) < values.size() ? values[demande.sub] : 0;
}

} // namespace

// Hours that stand for those of another month, and the part of its days that is of one: a
// thousandth of them may be a cent, or more. So may one of a part of a full time, and one of a day
// of leave may be a day.
bool estExacte(const DemandePredefinie& demande)
{
    if (demande.code == CongesRestants || demande.code == CongesAcquis ||
        demande.code == CongesAcquisPrecedents)
        return true;
    if (demande.code == TempsDeTravail)
        return demande.sub == PartDuForfait || demande.sub == PartDeLHoraire ||
               demande.sub == HeuresDuTempsPlein || demande.sub == PartTaxeeDesArrets ||
               demande.sub == HeuresHabituelles || demande.sub == MoisApresSonDepart ||
               demande.sub == AbsencesDeLAnnee;
    return demande.code == Evenement &&
           (demande.sub == MemesHeuresAuPrixDuMois || demande.sub == HeuresDuContratPassees ||
            demande.sub == PartDesMoisPasses || demande.sub == MoisDAbsence);
}

std::optional<double> valeurDuTemps(const DemandePredefinie& demande)
{
    const EtatEvenements& etat = demande.contexte.evenements;
    switch (demande.code) {
    case Evenement:
        return eventValue(demande);
    case TotalControle:
        return controlValue(demande);
    case TempsDeTravail:
        return workingTimeValue(demande);
    case Astreinte:
        if (demande.sub == 0)
            return demande.fiche.FP_GHR_TypeDAstreinte;
        return demande.sub == 1 ? etat.valeurEvenement : 0;
    case ValeurDuJour:
        if (demande.sub == PlannedBreak)
            return plannedValue(demande, PauseDuJour);
        return std::size_t(demande.sub) < etat.valeurs.size() ? etat.valeurs[demande.sub] : 0;
    default:
        return std::nullopt;
    }
}

} // namespace ravo
