#include "core/payroll/calculation/days_taken_back.h"

#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/histories/histories.h"
#include "core/payroll/calculation/absences_of_even_pay.h"
#include "core/payroll/calculation/closed_stoppages.h"
#include "core/payroll/calculation/kept_ceiling.h"
#include "core/payroll/calculation/kept_salary.h"
#include "core/payroll/calculation/monthly_items_back.h"
#include "core/payroll/calculation/paid_absences.h"
#include "core/payroll/calculation/salary_kept_before.h"
#include "core/payroll/calculation/taken_back_by_hand.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/memo_codes.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/constants/whole_minutes.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/computed_events.h"
#include "core/payroll/events/corrected_months.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/days_to_settle.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/hours_by_day.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/late_extra_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/planned_overtime.h"
#include "core/payroll/events/uneven_year.h"
#include "core/payroll/events/weighted_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <cmath>

namespace ravo {

namespace {

double heuresDe(const BulletinPaye& paye, int cumul)
{
    const auto known = paye.cumuls.find(cumul);
    return known == paye.cumuls.end() ? 0 : known->second;
}

// Nobody typed them.
bool sontDuContrat(const BulletinPaye& paye)
{
    constexpr double rounding = 0.01;
    return std::abs(heuresDe(paye, Cumul::HeuresPeriode) - heuresDe(paye, Cumul::HoraireContrat)) <
           rounding;
}

} // namespace

bool suitSonDepart(const ContexteEvaluation& contexte)
{
    return contexte.fiche->FP_EtatPaieComplementaire != EtatComplementaire::Aucun &&
           estSonDernierBulletin(*contexte.fiche, addDays(contexte.debutPeriode, -1));
}

bool comptesParLaCaisse(const ContexteEvaluation& contexte)
{
    return contexte.fiche->FP_CodeCaisseDeCongesPayes != 0;
}

bool nAPayeQueSesHeures(ContexteEvaluation& contexte, const std::vector<Periode>& jours)
{
    if (contexte.fiche->FP_Salaire_.Type != TypeSalaire::Horaire || jours.empty())
        return false;
    const Periode mois{DonneDebutDeMois(jours.front().debut), DonneFinDeMois(jours.back().fin)};
    const HeuresPrevues prevues(contexte, mois);
    const auto absences = absencesDe(contexte, mois, PostesConnus::QuandPayes);
    const auto heuresSansAbsence = [&](const Periode& siens) {
        double heures = 0;
        for (DayNumber jour = siens.debut; jour <= siens.fin; jour = addDays(jour, 1)) {
            const auto known = absences.find(jour);
            const AbsenceDuJour absence = known == absences.end() ? AbsenceDuJour() : known->second;
            heures += (prevues.selonLePlanning(jour, HeuresPrevues::CommeLesAutresJours) -
                       absence.heures) *
                      (1 - absence.conge);
        }
        return heures;
    };
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, mois);
    return std::ranges::none_of(paie.bulletins(), [&](const BulletinPaye& paye) {
        const double heures = heuresDe(paye, Cumul::HeuresPeriode);
        const Periode payes = joursDe(paye);
        const double toutes = heuresSansAbsence(payes);
        double enTrop = 0;
        for (const Periode& each : jours)
            enTrop += heuresSansAbsence(
                {std::max(payes.debut, each.debut), std::min(payes.fin, each.fin)});
        return sontDuContrat(paye) ||
               std::abs(heures - toutes) < std::abs(heures - (toutes - enTrop));
    });
}

namespace {

// Their part of the planned hours of their month, or what his clock doesn't have.
void addSalaire(PayeEnTrop& paye, ContexteEvaluation& contexte, const Periode& jours)
{
    const HeuresPrevues prevues(contexte, jours);
    auto absences = absencesGardees(contexte, jours);
    for (const auto& [jour, heures] : heuresSupHorsDuSejour(contexte, jours))
        absences[jour].heures += heures; // his salary paid none of these either
    const bool isByTheHour = contexte.fiche->FP_Salaire_.Type == TypeSalaire::Horaire;
    const Periode mois{DonneDebutDeMois(jours.debut), DonneFinDeMois(jours.fin)};
    HistoriqueDePaie paie;
    if (isByTheHour)
        paie.readEarlier(*contexte.salarie, mois);
    const bool areTyped = isByTheHour && std::ranges::none_of(paie.bulletins(), sontDuContrat);
    double heures = 0, salaire = 0, duMois = 0;
    bool isEven = true;
    ContratDuJour contrat;
    for (const DayNumber jour : joursDe(jours)) {
        if (jour == DonneDebutDeMois(jour) || !contient(contrat.jours, jour)) {
            contrat = contratConvenu(contexte, jour);
            isEven = areTyped || !aUneAnneeDecoupee(contexte, jour);
            duMois = isEven ? heuresDuSalaire(contexte, jour) : contrat.heures;
        }
        const AbsenceDuJour& absence = absences[jour];
        // Hours that were typed left his leave out.
        const double siennes =
            (heuresDuPrix(prevues.selonLePlanning(jour, HeuresPrevues::CommeLesAutresJours)) -
             absence.heures) *
            (areTyped ? 1 - absence.conge : 1);
        const double duPlanning = duMois == 0 ? 0 : std::max(0.0, siennes) / duMois;
        const double part = isEven ? duPlanning
                                   : partDesJoursDeSemaine({jour, jour}) -
                                         absence.heures / heuresDUnMoisEntier(contexte, jour);
        const double payees = areTyped ? std::max(0.0, siennes) : part * contrat.heures;
        heures += payees;
        salaire += isByTheHour ? payees * contrat.tauxHoraire : part * contrat.salaire;
    }
    if (const std::optional<double> pointees = heuresPayeesEnTrop(contexte, mois)) {
        heures = *pointees - heuresSurLesLignes(contexte, mois);
        salaire = heures * contrat.tauxHoraire;
    }
    paye.heures += heures;
    paye.salaire += salaire;
}

// A payslip that didn't know of his departure has paid what his clock had of these days, and their
// public holidays.
void addHeuresPointees(PayeEnTrop& paye, ContexteEvaluation& contexte, const Periode& jours)
{
    const Periode mois{DonneDebutDeMois(jours.debut), DonneFinDeMois(jours.fin)};
    const double enTrop = heuresPayeesEnTrop(contexte, mois).value_or(0);
    if (enTrop <= NegligibleAbsence)
        return;
    // They may have been paid though he turns out not to have worked in their week.
    const HeuresPrevues prevues(contexte, jours);
    const double connues = sansSonDepart(contexte, jours, [&] {
        double feriees = 0;
        for (const DayNumber jour : joursDe(jours))
            feriees += heuresDuFeriePaye(*contexte.fiche, prevues, jour);
        return std::max(feriees, somme(toutesSesHeures(contexte, jours, PostesConnus::QuandPayes)));
    });
    const double heures = std::min(connues, enTrop);
    paye.heures += heures;
    paye.salaire += heures * contratConvenu(contexte, jours.debut).tauxHoraire;
}

void addNombres(PayeEnTrop& paye, ContexteEvaluation& contexte, const Periode& jours)
{
    constexpr std::pair<int, int> majorations[] = {{306, 101}, {307, 102}, {308, 103}};
    constexpr int panier = 8130;
    const Periode siens{DonneDebutDeMois(jours.debut), DonneFinDeMois(jours.fin)};
    const Periode mois = moisDesLignes(contexte, siens);
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, mois);
    const auto add = [&](int item, const auto& deCesJours) {
        const F_RUB* rubrique = contexte.donnees->rubrique(item);
        const double donnes = rubrique ? paie.rubrique(item, int(Element::Nombre), mois) : 0;
        if (donnes <= 0)
            return;
        const double enTrop = ArrondiDecimales(2, std::min(donnes, deCesJours(donnes)));
        if (enTrop <= 0)
            return;
        const auto known =
            std::ranges::find(paye.nombres, rubrique, &std::pair<const F_RUB*, double>::first);
        if (known == paye.nombres.end())
            paye.nombres.emplace_back(rubrique, enTrop);
        else
            known->second += enTrop;
    };
    // As these payslips counted them: on a day that was told without work, or that he was paid at
    // home, they had none.
    const auto deCesPostes = [&](const Periode& siens, const auto& compte) {
        return sansSonDepart(contexte, siens, [&] { return double(compte(siens)); });
    };
    for (const auto& [item, ponderation] : majorations) {
        add(item, [&, ponderation = ponderation](double) {
            return deCesPostes(jours, [&](const Periode& siens) {
                return heuresPesees(contexte, ponderation, siens, PostesConnus::QuandPayes);
            });
        });
    }
    const auto repas = [&](double donnes) {
        const auto avecRepas = [&](const Periode& siens) {
            return joursAvecRepas(contexte, siens, PostesConnus::QuandPayes);
        };
        const double payes = deCesPostes(mois, avecRepas);
        return deCesPostes(jours, avecRepas) *
               std::max(1.0, payes == 0 ? 1 : std::round(donnes / payes)); // a day
    };
    const auto paniers = [&](double donnes) {
        const double heures = valueOrZero(contexte, "PAN_NUIT"); // of the posts that have one
        if (heures == 0)
            return repas(donnes);
        return deCesPostes(jours, [&](const Periode& siens) {
            constexpr int ofTheNight = 103;
            return postesAvec(contexte, ofTheNight, heures, siens, PostesConnus::QuandPayes);
        });
    };
    add(Rubrique::Repas, repas);
    add(panier, paniers);
    add(Rubrique::TitresRestaurant, repas);
}

} // namespace

std::vector<Periode> sansSesAbsences(ContexteEvaluation& contexte,
                                     const std::vector<Periode>& jours)
{
    std::vector<Periode> restants;
    for (const Periode& each : jours) {
        const HeuresPrevues prevues(contexte, each);
        const auto absences = absencesGardees(contexte, each);
        bool isAway = false; // the days off between two days of it are part of an absence
        for (const DayNumber jour : joursDe(each)) {
            const double heures = prevues.selonLePlanning(jour, HeuresPrevues::CommeLesAutresJours);
            const auto known = absences.find(jour);
            if (heures > 0)
                isAway =
                    known != absences.end() && known->second.heures > heures - NegligibleAbsence;
            else if (isAway)
                isAway = !aUneSemaineLibre(contexte, {jour, jour});
            if (isAway)
                continue;
            if (restants.empty() || addDays(restants.back().fin, 1) != jour)
                restants.push_back({jour, jour});
            restants.back().fin = jour;
        }
    }
    return restants;
}

std::vector<Periode> sansSesJoursLibres(ContexteEvaluation& contexte,
                                        const std::vector<Periode>& jours)
{
    std::vector<Periode> payes = sansSesAbsences(contexte, jours);
    std::erase_if(payes, [&](const Periode& each) { return !aDesJoursDeTravail(contexte, each); });
    return payes;
}

namespace {

// Of a salary that is the same all year, absences cost more in a month that he leaves or begins.
void addAbsences(PayeEnTrop& paye, ContexteEvaluation& contexte, const std::vector<Periode>& jours)
{
    if (jours.empty() || contexte.fiche->FP_Salaire_.Type == TypeSalaire::Horaire)
        return;
    for (DayNumber debut = DonneDebutDeMois(jours.front().debut); debut <= jours.back().fin;
         debut = AjouteMois(debut, 1)) {
        const Periode mois{debut, DonneFinDeMois(debut)};
        const auto absences = absencesGardees(contexte, mois);
        const double part = partRepriseDesAbsences(contexte, jours, mois, absences);
        const ContratDuJour contrat = contratConvenu(contexte, mois.fin);
        paye.heures += part * contrat.heures;
        paye.salaire += part * contrat.salaire;
    }
}

// Hours that he missed had cost the overtime of a whole week. That of his departure may have none
// left: then they cost his salary.
void addManquesDeLaSemaineCoupee(PayeEnTrop& paye, ContexteEvaluation& contexte,
                                 const std::vector<Periode>& jours)
{
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    if (jours.empty() || depart == 0 || jours.front().debut <= depart ||
        contexte.fiche->FP_Salaire_.Type == TypeSalaire::Horaire ||
        aUneAnneeDecoupee(contexte, depart))
        return;
    const Periode siens{DonneDebutDeMois(depart), depart};
    const auto prises = [&] { return heuresSupDesAbsencesPayees(contexte, siens); };
    const double alors = sansSonDepart(contexte, siens, prises);
    const double duMois = alors == 0 ? 0 : heuresDuSalaire(contexte, depart);
    if (duMois == 0)
        return;
    const ContratDuJour contrat = contratConvenu(contexte, depart);
    const double part = (alors - prises()) / duMois;
    paye.heures += part * contrat.heures;
    paye.salaire += part * contrat.salaire;
}

} // namespace

PayeEnTrop payeEnTrop(ContexteEvaluation& contexte, const std::vector<Periode>& jours)
{
    PayeEnTrop paye{.sesHeures = nAPayeQueSesHeures(contexte, jours)};
    for (const Periode& each : jours) {
        if (paye.sesHeures)
            addHeuresPointees(paye, contexte, each);
        else
            addSalaire(paye, contexte, each);
        addNombres(paye, contexte, each);
    }
    addHeuresMajorees(paye, contexte, jours);
    addAbsences(paye, contexte, jours);
    addManquesDeLaSemaineCoupee(paye, contexte, jours);
    paye.salaire = ArrondiDecimales(contexte.decimales.montant, paye.salaire);
    paye.heures = ArrondiDecimales(2, paye.heures);
    if (!comptesParLaCaisse(contexte))
        paye.conges = moisDe(jours) * valueOrZero(contexte, "CONGE1");
    return paye;
}

namespace {

// What a variable starts with.
Operand sansSaisie(ContexteEvaluation& contexte, int numero)
{
    const F_CST* constante = contexte.donnees->constanteDuCumul(numero);
    return constante ? defautDuCumul(*contexte.donnees, *constante,
                                     contexte.fiche->FP_Salaire_.BulletinModele)
                     : Operand();
}

void oublieLesJoursRepris(ContexteEvaluation& contexte)
{
    std::optional<SaisiesGardees> gardees;
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (!ligne || !ligne.forgetRepris())
            continue;
        if (!gardees)
            gardees = saisiesDeChaqueMois(contexte);
        for (const Element element : {Element::MontantSalarial, Element::MontantPatronal}) {
            const auto garde = gardees->find({rubrique->RU_Rubrique, int(element)});
            if (garde != gardees->end() && ligne.has(element) &&
                !ligne.operande(element).isEntered())
                ligne.operande(element) = garde->second;
        }
        ligne.store();
    }
    for (F_CUMSAL* cumul : contexte.cumuls->lignes<F_CUMSAL>()) {
        if (!estRepris(cumul->VB_.ElementCum))
            continue;
        cumul->VB_.ElementCum = sansSaisie(contexte, cumul->VB_Numero);
        CSAL_X_Ecr_Cum_Sal(*contexte.cumuls, *cumul);
    }
}

// Less than what his payslip has by itself, as an absence that is learnt with his departure.
// `isSettled`: also when that leaves all of it.
void takes(ContexteEvaluation& contexte, int numero, double enTrop, bool isSettled = false)
{
    F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(*contexte.cumuls, numero);
    const Operand usuel = sansSaisie(contexte, numero);
    if ((enTrop == 0 && !isSettled) || !cumul || cumul->VB_.ElementCum != usuel)
        return;
    // Who still works here by a clock has its hours, which this payslip has been given once.
    const bool isClocked =
        numero == Cumul::HeuresPeriode && !suitSonDepart(contexte) && prendSesPointages(contexte);
    const double sien = isClocked ? CALCCST_LitValeurCumul(contexte, numero)
                                  : CALCCST_CalculUneConstante(contexte, usuel);
    cumul->VB_.ElementCum = operandeRepris(ArrondiDecimales(2, sien - enTrop));
    CSAL_X_Ecr_Cum_Sal(*contexte.cumuls, *cumul);
}

} // namespace

const F_RUB* rubriqueDuSalaire(ContexteEvaluation& contexte)
{
    const F_CST* salaire = contexte.donnees->constanteDuCumul(Cumul::SalairePeriode);
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        const Operand& usuel = operandeDeRubrique(*rubrique, Element::MontantSalarial);
        if (salaire && rubrique->RU_type == RubriqueBrut && rubrique->RU_gain && usuel.isCode() &&
            usuel.code() == salaire->CT_Code &&
            LigneBulletin(*contexte.bulletin, *rubrique).estActive())
            return rubrique;
    }
    return nullptr;
}

namespace {

// The days of leave that he had earned on these: a work accident earns as many as work does, and an
// illness four fifths (articles L3141-5 and L3141-5-1).
double congesAcquis(ContexteEvaluation& contexte, const std::vector<Periode>& jours,
                    const std::vector<Periode>& payes)
{
    constexpr double malade = 0.8;
    if (comptesParLaCaisse(contexte))
        return 0;
    const int perdus = numeroDuCumul(contexte, "MOIS_SS_CP");
    const int maladie = numeroDuCumul(contexte, "H_MAL_ORD");
    const std::vector<F_GHRSAL> evenements = evenementsConnus(
        contexte, {jours.front().debut, jours.back().fin}, PostesConnus::QuandPayes);
    double mois = moisDe(payes);
    const auto isPaid = [&](DayNumber jour) {
        return std::ranges::any_of(payes,
                                   [=](const Periode& each) { return contient(each, jour); });
    };
    for (const Periode& each : jours) {
        for (const DayNumber jour : joursDe(each)) {
            const auto absence = std::ranges::find_if(evenements, [&](const F_GHRSAL& e) {
                return contient({e.EV_PeriodeDebut, e.EV_PeriodeFin}, jour) &&
                       estUneAbsence(*contexte.donnees, e);
            });
            if (isPaid(jour) || absence == evenements.end())
                continue;
            if (!alimente(*contexte.donnees, *absence, perdus))
                mois += moisDe({{jour, jour}});
            else if (alimente(*contexte.donnees, *absence, maladie))
                mois += malade * moisDe({{jour, jour}});
        }
    }
    return mois * valueOrZero(contexte, "CONGE1");
}

// Also days off alone, as the weekend that ends a month: he had his cover on them.
std::vector<Periode> joursEnTrop(ContexteEvaluation& contexte)
{
    return tousLesJoursARegler(contexte).enTrop;
}

} // namespace

bool payeSesJours(ContexteEvaluation& contexte, const BulletinPaye& paye, const F_RUB& salaire)
{
    constexpr double rounding = 0.01, anHour = 1;
    const Periode jours = joursDe(paye);
    const double part = partDuSalaire(contexte, jours);
    const LignePayee* ligne = paye.ligne(salaire.RU_Rubrique);
    return !isRepris(paye.affectation) && ligne &&
           ligne->colonne(int(Element::MontantSalarial)) >=
               heuresDe(paye, Cumul::SalairePeriode) - rounding &&
           heuresDe(paye, Cumul::HeuresPeriode) >=
               heuresDe(paye, Cumul::HoraireContrat) * part - anHour;
}

bool aCommencePlusTard(ContexteEvaluation& contexte)
{
    constexpr int longestDelay = 12; // in months: no payslip is read for who is here since long
    const DayNumber embauche = contexte.fiche->FP_Societe_.DateDEmbauche;
    if (suitSonDepart(contexte) || contexte.fiche->FP_Salaire_.DateDeCloture == 0 ||
        embauche < AjouteMois(contexte.debutPeriode, -longestDelay))
        return false;
    const std::vector<Periode> enTrop = joursEnTrop(contexte);
    const F_RUB* salaire = rubriqueDuSalaire(contexte);
    if (enTrop.empty() || !salaire || enTrop.back().fin >= embauche ||
        enTrop.front().debut < AjouteMois(embauche, -plusLongRetardDEmbauche) ||
        !presencesDe(*contexte.fiche, {PremierJour, addDays(embauche, -1)}).empty())
        return false;
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, {enTrop.front().debut, DonneFinDeMois(embauche)});
    return std::ranges::all_of(paie.bulletins(), [&](const BulletinPaye& paye) {
        return joursDe(paye).debut >= embauche || payeSesJours(contexte, paye, *salaire);
    });
}

double moisPayesApresSonDepart(ContexteEvaluation& contexte)
{
    return suitSonDepart(contexte) ? moisAuChiffreDAlors(contexte, joursEnTrop(contexte), "SMIC")
                                   : 0;
}

bool aDesJoursAReprendre(ContexteEvaluation& contexte)
{
    oublieLesJoursRepris(contexte);
    return suitSonDepart(contexte) ? !joursEnTrop(contexte).empty() : aCommencePlusTard(contexte);
}

namespace {

// On a payslip of its own month, that is what somebody has typed there.
bool estDejaRepris(ContexteEvaluation& contexte, const std::vector<Periode>& jours,
                   const F_RUB* salaire)
{
    if (suitSonDepart(contexte))
        return reprendDuSalaire(contexte, jours, ValeurCumul::Intermediaire);
    const auto isTyped = [&](int numero) {
        const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(*contexte.cumuls, numero);
        return cumul && cumul->VB_.ElementCum != sansSaisie(contexte, numero);
    };
    return !salaire ||
           LigneBulletin(*contexte.bulletin, *salaire)
               .operande(Element::MontantSalarial)
               .isEntered() ||
           isTyped(Cumul::HeuresPeriode) || isTyped(Cumul::CongesAcquis) ||
           reprendDuSalaire(contexte, jours, ValeurCumul::Mois);
}

// An absence has taken the salary of these days, and a part of it or all may have been kept.
void regleLeMaintien(ContexteEvaluation& contexte, const std::vector<Periode>& enTrop,
                     SensDesJours sens)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const MaintienRendu garde =
        sansSonDepart(contexte, {enTrop.front().debut, enTrop.back().fin},
                      [&] { return maintienHorsContrat(contexte, enTrop); });
    const std::pair<const F_RUB*, double> lignes[] = {
        {rubriqueDuMaintien(donnees), garde.salaire},
        {donnees.rubrique(Rubrique::IndemnitesBrutesEnPartie), garde.indemnites},
        {donnees.rubrique(Rubrique::IndemnitesBrutes), garde.indemnitesEntieres}};
    for (const auto& [rubrique, montant] : lignes) {
        if (!rubrique || montant == 0)
            continue;
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        const double sien = ligne.estActive() ? ligne.valeur(Element::MontantSalarial).get() : 0;
        reprendSurLaLigne(contexte, *rubrique, Element::MontantSalarial,
                          sien - int(sens) * montant);
    }
}

} // namespace

void reprendLesJoursEnTrop(ContexteEvaluation& contexte)
{
    const std::vector<Periode> enTrop = joursEnTrop(contexte);
    if (!enTrop.empty() && !estDejaRepris(contexte, enTrop, rubriqueDuSalaire(contexte)))
        regleLesJours(contexte, enTrop, SensDesJours::Reprend);
}

void regleLesJours(ContexteEvaluation& contexte, const std::vector<Periode>& jours,
                   SensDesJours sens)
{
    const int signe = int(sens);
    const F_RUB* salaire = rubriqueDuSalaire(contexte);
    const std::vector<Periode> payes = sansSesAbsences(contexte, jours);
    const PayeEnTrop paye = payeEnTrop(contexte, payes);
    if (salaire && contexte.fiche->FP_Salaire_.Type != TypeSalaire::Horaire)
        retireDeLaLigne(contexte, *salaire, Element::MontantSalarial, signe * paye.salaire);
    for (const auto& [rubrique, nombre] : paye.nombres) {
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        double sien = ligne.estActive() ? ligne.valeur(Element::Nombre).get() : 0;
        // Vouchers of an absence that is learnt late wait for others to come: now none will.
        if (signe > 0 && rubrique->RU_Rubrique == Rubrique::TitresRestaurant && sien == 0 &&
            valueOrZero(contexte, "TIT_COMPTE") != 0)
            sien = std::min(0.0, valueOrZero(contexte, "TIT_DUS"));
        reprendSurLaLigne(contexte, *rubrique, Element::Nombre, sien - signe * nombre);
    }
    regleLeMaintien(contexte, jours, sens);
    reprendCeQuiVientChaqueMois(contexte, jours, paye.salaire, sens);
    if (contexte.fiche->FP_NbFichesMUL == 0)
        takes(contexte, Cumul::PlafondSalarie,
              signe * plafondDeCesJours(contexte, joursAuPlafond(contexte, jours, payes)));
    takes(contexte, Cumul::CongesAcquis,
          signe * congesAcquis(contexte, jours, payes) + congesPerdusAvantSonDepart(contexte));
    // By his clock, he would be paid those that their premiums take back.
    takes(contexte, Cumul::HeuresPeriode, signe * paye.heures,
          signe > 0 && estPayeAuPointage(contexte));
}

void rendSonImpot(ContexteEvaluation& contexte)
{
    const double net = valueOrZero(contexte, "PAS_NET");
    const double taux = valueOrZero(contexte, "PAS_TAUX");
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        if (net < 0 && rubrique->RU_CodeMemo.text() == memoImpot)
            reprendSurLaLigne(contexte, *rubrique, Element::MontantSalarial,
                              ArrondiDecimales(contexte.decimales.montant, net * taux / 100));
    }
}

} // namespace ravo
