#include "core/payroll/calculation/kept_salary.h"

#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/payroll/calculation/closed_stoppages.h"
#include "core/payroll/calculation/daily_allowances.h"
#include "core/payroll/calculation/due_beyond_allowances.h"
#include "core/payroll/calculation/kept_days.h"
#include "core/payroll/calculation/kept_hours_price.h"
#include "core/payroll/calculation/lost_premiums.h"
#include "core/payroll/calculation/planned_premiums.h"
#include "core/payroll/calculation/salary_kept_before.h"
#include "core/payroll/calculation/typed_numbers.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

#include <algorithm>
#include <map>
#include <ranges>

namespace ravo {
namespace {

bool hasLine(ContexteEvaluation& contexte, int item)
{
    const F_RUB* rubrique = contexte.donnees->rubrique(item);
    return rubrique && LigneBulletin(*contexte.bulletin, *rubrique).estActive();
}

// What these days come to.
MaintienLegal maintienDe(ContexteEvaluation& contexte, const std::vector<JoursMaintenus>& maintenus,
                         const PrixDesHeures& prix, bool withAllowances)
{
    MaintienLegal maintien{.arret = maintenus.front().arret.jours.debut};
    double salaire = 0;
    for (const JoursMaintenus& each : maintenus) {
        maintien.jours += each.nombre();
        maintien.enPartie |= each.enPartie;
        maintien.desLePremierJour |= attenteDe(*contexte.donnees, each.arret.motif) == 0;
        double sien = 0;
        for (const auto& [jour, maintenu] : each.parJour) {
            sien += maintenu.heures * prix(jour) + maintenu.majorations;
            maintien.majorations += maintenu.majorations;
        }
        salaire += sien;
        // With what he earns, they never exceed his salary (social security code, R323-3).
        if (each.enPartie && withAllowances)
            maintien.indemnitesEnPartie += std::min(
                sien / each.part,
                indemnitesJournalieres(contexte, each.cause, each.arret.jours.debut, each.jours)
                    .value_or(0));
    }
    maintien.salaire = ArrondiDecimales(contexte.decimales.montant, salaire);
    maintien.primesParEuro = primesParEuro(contexte);
    if (withAllowances)
        maintien.indemnites = indemnitesDe(contexte, maintenus);
    maintien.estDu =
        !std::ranges::all_of(maintenus,
                             [&](const auto& each) { return mayBeNotDue(contexte, each); }) ||
        maintien.dues() + resteDesAutresBulletins(contexte, maintenus, maintien.primesParEuro) > 0;
    return maintien;
}

// Each stoppage is compared with its own allowances: of several on a payslip, those that are due
// nothing beyond them go. Answers them, unless that is all of them.
std::vector<DayNumber> removeNotDue(ContexteEvaluation& contexte,
                                    std::vector<JoursMaintenus>& maintenus,
                                    const PrixDesHeures& prix, bool withAllowances)
{
    std::map<DayNumber, std::vector<JoursMaintenus>> parArret;
    for (const JoursMaintenus& each : maintenus)
        parArret[each.arret.jours.debut].push_back(each);
    if (parArret.size() < 2)
        return {};
    std::vector<DayNumber> sansRien;
    for (const auto& [debut, siens] : parArret) {
        if (!maintienDe(contexte, siens, prix, withAllowances).estDu)
            sansRien.push_back(debut);
    }
    if (sansRien.size() == parArret.size())
        return {};
    std::erase_if(maintenus, [&](const JoursMaintenus& each) {
        return std::ranges::count(sansRien, each.arret.jours.debut) != 0;
    });
    return sansRien;
}

} // namespace

MaintienLegal maintienLegal(ContexteEvaluation& contexte, Periode periode)
{
    if (!aDesArrets(contexte))
        return {};
    const double retenues = valueOrZero(contexte, "H_MALADIE");
    // It may give back more than it withholds; hours that are typed below 0 withhold nothing.
    const std::vector<F_GHRSAL> evenements = arretsDuBulletin(contexte);
    if (retenues <= 0 && evenements.empty())
        return {};
    std::vector<JoursMaintenus> maintenus =
        joursMaintenus(contexte, arretsAMaintenir(contexte), evenements, periode);
    const std::optional<double> perdu = valueOf(contexte, "MAINT_PERD");
    const PrixDesHeures prix(contexte, evenements, perdu && retenues > 0 ? *perdu / retenues : 0);
    if (perdu)
        removePaidByAllowances(contexte, maintenus, prix);
    if (maintenus.empty())
        return {};
    const auto sansRien = removeNotDue(contexte, maintenus, prix, perdu.has_value());
    MaintienLegal maintien = maintienDe(contexte, maintenus, prix, perdu.has_value());
    maintien.sansRien = sansRien;
    if (!maintien.estDu)
        maintien.sansRien.push_back(maintien.arret);
    // Closed payslips forgot nothing of one that is due nothing.
    const bool isDue =
        sansRien.empty() || std::ranges::any_of(maintenus, [&](const JoursMaintenus& each) {
            return each.arret.jours.debut < contexte.debutPeriode;
        });
    if (isDue)
        maintien.oublie = maintienOublie(contexte);
    if (maintien.estDu && maintien.indemnites) {
        double manque = 0;
        const bool withOthers = maintien.oublie.salaire == 0; // else it has all that they lack
        for (const double duJour :
             std::views::values(manqueAuxIndemnites(contexte, maintenus, prix, withOthers)))
            manque += duJour;
        maintien.salaire = ArrondiDecimales(contexte.decimales.montant, maintien.salaire + manque);
        maintien.majorations += manque;
        maintien.manqueAuxIndemnites = manque;
    }
    maintien.salaire += maintien.oublie.salaire;
    if (maintien.indemnites)
        *maintien.indemnites += maintien.oublie.indemnites;
    return maintien;
}

namespace {

// Nobody knew on a closed payslip that those which end on it would go on.
void endAsPaid(std::vector<ArretConnu>& arrets, const std::vector<F_GHRSAL>& evenements,
               DayNumber finDePaie)
{
    for (ArretConnu& arret : arrets) {
        const DayNumber fin = arret.jours.fin == 0 ? DateSansFin : arret.jours.fin;
        DayNumber sien = 0;
        for (const F_GHRSAL& e : evenements) {
            if (!isGivenBack(e) && contient({arret.jours.debut, fin}, e.EV_PeriodeDebut))
                sien = std::max(sien, e.EV_PeriodeFin.get());
        }
        if (sien != 0 && sien < finDePaie)
            arret.jours.fin = std::min(fin, sien);
    }
}

} // namespace

std::map<DayNumber, double> maintienParJour(ContexteEvaluation& contexte, const BulletinPaye& paye,
                                            const std::vector<F_GHRSAL>& evenements,
                                            MaintienPaye quand)
{
    std::vector<ArretConnu> arrets = separeDesNaissances(arretsDAlors(contexte, evenements));
    if (quand == MaintienPaye::Alors)
        endAsPaid(arrets, evenements, joursDe(paye).fin);
    std::vector<JoursMaintenus> maintenus =
        joursMaintenus(contexte, arrets, evenements, {PremierJour, contexte.finPeriode});
    const PrixDesHeures prix(contexte, evenements,
                             prixMoyenDesArrets(*contexte.donnees, {&paye, 1}));
    removePaidByAllowances(contexte, maintenus, prix);
    if (quand == MaintienPaye::Alors)
        removeNotDue(contexte, maintenus, prix, true);
    std::map<DayNumber, double> parJour;
    for (const JoursMaintenus& each : maintenus) {
        for (const auto& [jour, maintenu] : each.parJour)
            parJour[jour] = maintenu.heures * prix(jour) + maintenu.majorations;
    }
    for (const auto& [jour, manque] : manqueAuxIndemnites(contexte, maintenus, prix))
        parJour[jour] += manque;
    return parJour;
}

DayNumber debutDuMaintienLegal(ContexteEvaluation& contexte, const ArretConnu& arret)
{
    const CauseDArret cause = causeDeLArret(*contexte.donnees, arret.motif);
    const DayNumber debut = separeDesNaissances({arret}).back().jours.debut;
    return cause == CauseDArret::Naissance || joursDus(*contexte.fiche, debut) == 0
               ? DayNumber(0)
               : addDays(debut, attenteDe(*contexte.donnees, arret.motif));
}

DayNumber finDuMaintienLegal(ContexteEvaluation& contexte, const ArretConnu& arret)
{
    std::vector<JoursMaintenus> maintenus = joursMaintenus(contexte, arret);
    removePaidByAllowances(contexte, maintenus,
                           PrixDesHeures(contexte, {}, prixDeLHeure(contexte, arret.jours.debut)));
    return maintenus.empty() ? DayNumber(0) : maintenus.back().jours.fin;
}

const F_RUB* rubriqueDuMaintien(DonneesDePaie& donnees)
{
    const auto& maintien = donnees.rubriquesSommees("ABS_MAINTI");
    return maintien.empty() ? nullptr : donnees.rubrique(maintien[0].CRB_CodeRubrique);
}

namespace {

MaintienLegal maintienDuBulletin(ContexteEvaluation& contexte)
{
    return maintienLegal(contexte, {contexte.debutPeriode, contexte.finPeriode});
}

// The payslip has the line of allowances that go with a part of the salary.
bool estGardeEnPartie(ContexteEvaluation& contexte)
{
    return hasLine(contexte, Rubrique::IndemnitesBrutesEnPartie);
}

// With an older plan the salary has what somebody types beside what he lost of it, and on the
// payslips that follow the first.
bool isTypedBeyondTheLoss(ContexteEvaluation& contexte)
{
    return !contexte.donnees->BSEL_D_LitConstante("MAINT_VENT");
}

// Beside his salary, what he would have had on these for Sundays, public holidays and nights, and
// for his sales.
double autresGainsPerdus(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& arrets)
{
    if (isTypedBeyondTheLoss(contexte))
        return 0;
    double gains = 0;
    // Below 0: he worked, and has them on their lines.
    for (const F_GHRSAL& e : arrets)
        gains += valeurEvenement(e) * ventesParHeure(contexte, joursComptes(e).debut) +
                 majorationsPerdues(contexte, e) + heuresSupPerdues(contexte, e, joursComptes(e));
    return gains;
}

} // namespace

double salaireEntier(ContexteEvaluation& contexte)
{
    return valueOrZero(contexte, "MAINT_PERD") +
           autresGainsPerdus(contexte, arretsDuBulletin(contexte));
}

namespace {

// The stoppages of a payslip whose salary stays whole.
struct ArretsEntiers {
    std::vector<Periode> jours = {};
    bool tous = false; // those of the payslip
    bool certains() const { return !tous && !jours.empty(); }
};

// His salary was kept whole so far, or he had the lines of a whole one before he was ever ill, and
// the law asks for a part of it on each day of the stoppage, or he is on leave for a birth, whose
// end is known. Later on somebody has to say what is due.
ArretsEntiers arretsEntiers(ContexteEvaluation& contexte)
{
    if (isTypedBeyondTheLoss(contexte) || !hasLine(contexte, Rubrique::IndemnitesBrutes))
        return {};
    if (!maintienRendu(contexte).enEntier) {
        if (valueOrZero(contexte, "H_MALADIE") <= 0 && !aDesReposSeuls(contexte))
            return {};
        const SalaireDejaMaintenu avant = salaireDejaMaintenu(contexte);
        if (avant.combien != Maintenu::EnEntier && !avant.premierArret)
            return {};
    }
    const std::vector<F_GHRSAL> evenements = arretsDuBulletin(contexte);
    const std::vector<ArretConnu> arrets = arretsAMaintenir(contexte);
    const auto retenus =
        arretsRetenus(arrets, evenements, {contexte.debutPeriode, contexte.finPeriode});
    ArretsEntiers entiers;
    for (const auto& [arret, jours] : retenus) {
        const DroitAuMaintien droit = droitAuMaintien(contexte, arrets, arret.jours.debut,
                                                      attenteDe(contexte, arret, evenements));
        if (isForABirth(contexte, arret) || (droit.due > 0 && jours.fin <= droit.fin))
            entiers.jours.push_back(jours);
    }
    entiers.tous = !retenus.empty() && entiers.jours.size() == retenus.size();
    // What it gives back has to be told from what it withholds: somebody types it.
    if (entiers.certains() &&
        std::ranges::any_of(evenements, [](const F_GHRSAL& e) { return valeurEvenement(e) < 0; }))
        return {};
    return entiers;
}

bool resteEntier(ContexteEvaluation& contexte)
{
    return arretsEntiers(contexte).tous;
}

// What those lost of his salary, beside others that nobody keeps.
double salaireDe(ContexteEvaluation& contexte, const ArretsEntiers& entiers)
{
    const std::vector<F_GHRSAL> tous = arretsDuBulletin(contexte);
    std::vector<F_GHRSAL> siens = tous;
    std::erase_if(siens, [&](const F_GHRSAL& e) {
        return std::ranges::none_of(entiers.jours, [&](const Periode& jours) {
            return contient(jours, e.EV_PeriodeDebut);
        });
    });
    const double heures = valueOrZero(contexte, "H_MALADIE");
    const PrixDesHeures prix(contexte, tous,
                             heures > 0 ? valueOrZero(contexte, "MAINT_PERD") / heures : 0);
    double salaire = autresGainsPerdus(contexte, siens);
    for (const Periode& jours : entiers.jours) {
        for (const auto& [jour, absence] : retenuParJour(contexte, siens, jours))
            salaire += absence.heures * prix(jour);
    }
    return salaire;
}

// Its allowances pay more than the law keeps of that stoppage, now that all its days are known.
double dejaGardeEnTrop(ContexteEvaluation& contexte, DayNumber debut)
{
    if (debut == 0 || debut >= contexte.debutPeriode)
        return 0;
    for (const ArretConnu& arret : arretsAMaintenir(contexte)) {
        if (arret.jours.debut == debut)
            return complementDejaGarde(contexte, {debut, addDays(contexte.debutPeriode, -1)});
    }
    return 0;
}

} // namespace

double maintienDesIndemnitesTapees(ContexteEvaluation& contexte)
{
    constexpr double estimate = 1.1; // the statement may have a little more
    const F_RUB* rubrique = contexte.donnees->rubrique(Rubrique::IndemnitesBrutesEnPartie);
    if (!rubrique || !aDesArrets(contexte))
        return 0;
    const LigneBulletin ligne(*contexte.bulletin, *rubrique);
    if (!ligne.estActive())
        return 0;
    const Operand& tapees = ligne.operande(Element::MontantSalarial);
    if (!tapees.isTyped() || tapees.value() <= 0)
        return 0;
    double possibles = 0;
    bool enPartie = false;
    for (const auto& [arret, jours] :
         arretsRetenus(arretsAMaintenir(contexte), arretsDuBulletin(contexte),
                       {contexte.debutPeriode, contexte.finPeriode})) {
        enPartie |= travailleEnPartie(contexte, jours.fin);
        possibles += indemnitesJournalieres(contexte, causeDeLArret(*contexte.donnees, arret.motif),
                                            arret.jours.debut, jours)
                         .value_or(0);
    }
    return enPartie ? std::min(tapees.value(), estimate * possibles) / (1 + primesParEuro(contexte))
                    : 0;
}

namespace {

double selonLaLoi(ContexteEvaluation& contexte)
{
    const bool enPartie = estGardeEnPartie(contexte);
    const ArretsEntiers entiers = enPartie ? ArretsEntiers() : arretsEntiers(contexte);
    if (entiers.tous)
        return salaireEntier(contexte);
    if (entiers.certains())
        return salaireDe(contexte, entiers);
    const double rendu = maintienRendu(contexte).salaire;
    if (!enPartie)
        return -rendu;
    const MaintienLegal du = maintienDuBulletin(contexte);
    double salaire = du.estDu ? du.salaire : 0;
    for (const DayNumber arret : du.sansRien)
        salaire -= dejaGardeEnTrop(contexte, arret);
    return salaire - rendu;
}

} // namespace

double maintienDeLaLoi(ContexteEvaluation& contexte)
{
    const double du = aDesArrets(contexte) ? selonLaLoi(contexte) : 0;
    // What goes back of other days has allowances of its own.
    return du < 0 ? du : std::max(du, maintienDesIndemnitesTapees(contexte));
}

double indemnitesSansPerte(ContexteEvaluation& contexte, int rubrique)
{
    const bool areDue = (aUnArretReclasse(contexte) && maintienRendu(contexte).enEntier) ||
                        (aDesArrets(contexte) && aDesReposSeuls(contexte) &&
                         !estGardeEnPartie(contexte) && resteEntier(contexte));
    return areDue ? indemnitesDesArrets(contexte, rubrique) : 0;
}

double maintienPropose(ContexteEvaluation& contexte)
{
    return estGardeEnPartie(contexte) ? maintienDeLaLoi(contexte) : salaireEntier(contexte);
}

namespace {

// What the line of the kept salary has: an amount, or the constant that proposes it. Nothing when
// the payslip has no such line.
std::optional<Operand> maintienSaisi(ContexteEvaluation& contexte)
{
    const F_RUB* rubrique = rubriqueDuMaintien(*contexte.donnees);
    if (!rubrique)
        return std::nullopt;
    const LigneBulletin ligne(*contexte.bulletin, *rubrique);
    if (!ligne.estActive())
        return std::nullopt;
    constexpr Element montant = Element::MontantSalarial;
    const Operand& saisie = ligne.operande(montant);
    return saisie.isEntered() ? saisie : operandeDeRubrique(*rubrique, montant);
}

} // namespace

double majorationsMaintenues(ContexteEvaluation& contexte, Maintenues lesquelles)
{
    const std::optional<Operand> saisi = maintienSaisi(contexte);
    if (!saisi || !saisi->isCode() || !aDesArrets(contexte))
        return 0;
    if (!estGardeEnPartie(contexte))
        return autresGainsPerdus(contexte, arretsDuBulletin(contexte));
    const MaintienLegal du = maintienDuBulletin(contexte);
    const double manque = lesquelles == Maintenues::Gagnees ? du.manqueAuxIndemnites : 0;
    return (du.estDu ? du.majorations - manque : 0) - maintienRendu(contexte).majorations;
}

double indemnitesDesArretsGardes(ContexteEvaluation& contexte, int rubrique)
{
    const F_RUB* maintien = rubriqueDuMaintien(*contexte.donnees);
    // Whoever added the line for them, or typed it, keeps them all.
    if (maintien && aDesArrets(contexte) && hasLine(contexte, maintien->RU_Rubrique) &&
        !estGardeEnPartie(contexte) &&
        !LigneBulletin(*contexte.bulletin, *maintien)
             .operande(Element::MontantSalarial)
             .isEntered()) {
        if (const ArretsEntiers entiers = arretsEntiers(contexte); entiers.certains())
            return indemnitesEstimees(contexte, rubrique, JoursEstimes::Tous, entiers.jours);
    }
    return indemnitesDesArrets(contexte, rubrique);
}

double indemnitesDuMaintien(ContexteEvaluation& contexte, int rubrique)
{
    const std::optional<Operand> saisi = maintienSaisi(contexte);
    if (!saisi)
        return 0;
    const Operand& tape = *saisi;
    const auto rendues = [&] { return maintienRendu(contexte).indemnites; };
    if (tape.isCode()) {
        if (!contexte.donnees->BSEL_D_LitConstante("MAINT_DU")) // that plan proposes all of it
            return 0;
        const MaintienLegal du = maintienDuBulletin(contexte);
        return (du.estDu ? du.indemnites.value_or(0) : 0) - rendues();
    }
    if (!tape.isTyped() || tape.value() == 0)
        return 0;
    const std::vector<JoursMaintenus> maintenus =
        joursMaintenus(contexte, arretsAMaintenir(contexte), arretsDuBulletin(contexte),
                       {contexte.debutPeriode, contexte.finPeriode});
    int jours = 0;
    for (const JoursMaintenus& each : maintenus)
        jours += each.nombre();
    if (joursTapes(contexte).value_or(jours) != jours)
        return indemnitesEstimees(contexte, rubrique) - rendues();
    if (!maintenus.empty()) {
        // Who keeps more than the law asks for keeps it for all these days.
        const MaintienLegal du = maintienDuBulletin(contexte);
        const bool isTheLaws = du.estDu && tape.value() <= du.salaire;
        return (isTheLaws ? du.indemnites : indemnitesDe(contexte, maintenus)).value_or(0) -
               rendues();
    }
    const double reprises = rendues();
    return reprises != 0 ? -reprises : indemnitesEstimees(contexte, rubrique);
}

} // namespace ravo
