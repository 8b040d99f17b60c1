#include "core/payroll/events/late_prices.h"

#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/dated_figures.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/employees/working_time.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/computed_events.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/late_extra_hours.h"
#include "core/payroll/events/late_hours.h"
#include "core/payroll/events/late_meals.h"
#include "core/payroll/events/leave_prices.h"
#include "core/payroll/events/leave_without_work.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/planned_overtime.h"
#include "core/payroll/events/weekly_extra_hours.h"
#include "core/payroll/events/weighted_hours.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <ranges>
#include <string_view>

namespace ravo {
namespace {

enum class Heures {
    Absences,
    Chomees, // whose indemnity is that of their day
    Supplementaires,
    Complementaires,
    AuDelaDuPlanning,
    Pesees
};

struct NombreDHeures {
    std::string_view constante;
    Heures heures;
    std::string_view total = {}; // of the lines that share them
    int ponderation = 0;
    std::string_view passees = {}; // what a premium is due for closed months
    std::string_view compte = {};  // whether it is counted at all
    std::string_view taux = {};    // what the company gives for it
};

constexpr NombreDHeures nombres[] = {
    {"H_ABSENCE", Heures::Absences},
    {"H_MALADIE", Heures::Absences},
    {"H_PARTIEL", Heures::Chomees},
    {"H_INTEMP", Heures::Chomees},
    {"H_AU_DELA", Heures::AuDelaDuPlanning},
    {"H_SUP10", Heures::Supplementaires},
    {"H_SUP25", Heures::Supplementaires},
    {"H_SUP50", Heures::Supplementaires},
    {"HC_10", Heures::Complementaires, "H_COMPL"},
    {"HC_25", Heures::Complementaires, "H_COMPL"},
    {"DIM_NOMBRE", Heures::Pesees, {}, 101, "DIM_PASSEE", "DIM_COMPTE", "TX_DIMANCH"},
    {"FER_NOMBRE", Heures::Pesees, {}, 102, "FER_PASSEE", "FER_COMPTE", "TX_FERIE"},
    {"NUI_NOMBRE", Heures::Pesees, {}, 103, "NUI_PASSEE", "NUI_COMPTE", "TX_NUIT"},
};

QString codeDe(std::string_view constante)
{
    return QString::fromLatin1(constante.data(), qsizetype(constante.size()));
}

// Of these days, those that the payslip has and that feed a cumul.
std::vector<F_GHRSAL> evenementsDuNombre(ContexteEvaluation& contexte, const NombreDHeures& nombre,
                                         Periode jours)
{
    const F_CUMSAL* cumul = cumulNomme(contexte, codeDe(nombre.constante));
    if (!cumul || (cumul->VB_.ValeurEvt == 0 && joursApprisTard(contexte).debut == 0))
        return {};
    const EvenementsPris pris(*contexte.donnees, *contexte.fiche, contexte.finPeriode);
    std::vector<F_GHRSAL> siens = evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                                        contexte.salarie->SA_No_Salarie, jours);
    std::erase_if(siens, [&](const F_GHRSAL& e) {
        return !pris.estIci(e) || !alimente(*contexte.donnees, e, cumul->VB_Numero);
    });
    return siens;
}

// Of a week across two months, the overtime is that of the last day that he worked.
DayNumber jourDesHeuresSup(ContexteEvaluation& contexte, const F_GHRSAL& heures)
{
    const DayNumber lundi = DonneLundiDeLaSemaine(heures.EV_PeriodeFin);
    return isOfARun(heures) && lundi < DonneDebutDeMois(heures.EV_PeriodeFin)
               ? dernierJourTravaille(contexte, {lundi, heures.EV_PeriodeFin})
               : heures.EV_PeriodeFin.get();
}

// Extra hours count on the last day of the week in which he worked them, and an absence takes its
// part of each.
HeuresParJour heuresDesEvenements(ContexteEvaluation& contexte, const NombreDHeures& nombre,
                                  Periode jours)
{
    HeuresParJour heures;
    if (nombre.heures == Heures::Supplementaires) {
        const Periode payees{jours.debut, std::max(jours.fin, joursDuBulletin(contexte).fin)};
        for (const F_GHRSAL& e : evenementsDuNombre(contexte, nombre, payees)) {
            if (e.EV_PeriodeFin > payees.fin)
                continue;
            if (const DayNumber jour = jourDesHeuresSup(contexte, e); jour <= jours.fin)
                heures[jour] += valeurEvenement(e);
        }
        return heures;
    }
    for (const F_GHRSAL& e : evenementsDuNombre(contexte, nombre, jours)) {
        const Absence absence(contexte, e);
        for (const DayNumber jour : joursDe({std::max(jours.debut, absence.jours().debut),
                                             std::min(jours.fin, absence.jours().fin)}))
            heures[jour] += absence.nombreDuJour(jour);
    }
    return heures;
}

// Those that may have another price than the line. What closed months lost by an absence is put
// right beside it.
HeuresParJour heuresAPart(ContexteEvaluation& contexte, const NombreDHeures& nombre)
{
    const Periode bulletin = joursDuBulletin(contexte);
    const bool change = changeDeContrat(contexte, bulletin);
    const Jours jours = change ? Jours::Tous : Jours::DejaPayes;
    if (!change && contexte.fiche->FP_Salaire_.DateDeCloture == 0)
        return {};
    switch (nombre.heures) {
    case Heures::Absences:
        return change ? heuresDesEvenements(contexte, nombre, bulletin) : HeuresParJour();
    case Heures::Chomees:
        return heuresDesEvenements(contexte, nombre, {PremierJour, bulletin.fin});
    case Heures::Supplementaires:
        return heuresDesEvenements(
            contexte, nombre, {PremierJour, change ? bulletin.fin : addDays(bulletin.debut, -1)});
    case Heures::Complementaires:
        return semainesPayeesEnPlus(contexte, jours);
    case Heures::AuDelaDuPlanning:
        return semainesAuDelaDuPlanning(contexte, jours);
    case Heures::Pesees:
        break;
    }
    return !change && valueOrZero(contexte, codeDe(nombre.passees)) == 0
               ? HeuresParJour()
               : heuresPeseesParContrat(contexte, nombre.ponderation, jours);
}

// The planned overtime that absences of the payslip's days take: its own lines lose it already.
HeuresParJour heuresSupManqueesIci(ContexteEvaluation& contexte, const NombreDHeures& nombre)
{
    HeuresParJour heures;
    if (nombre.heures != Heures::Absences)
        return heures;
    const Periode bulletin = joursDuBulletin(contexte);
    for (const F_GHRSAL& e : evenementsDuNombre(contexte, nombre, bulletin)) {
        for (const auto& [jour, manquees] : heuresSupManquees(contexte, e, bulletin))
            heures[jour] += manquees;
    }
    return heures;
}

// Whether a line has no hour since it takes back as many as its own month has.
bool seCompensent(ContexteEvaluation& contexte, const NombreDHeures& nombre)
{
    constexpr double negligible = 0.005;
    if (joursApprisTard(contexte).debut == 0)
        return false;
    switch (nombre.heures) {
    case Heures::Absences:
    case Heures::Supplementaires: {
        const F_CUMSAL* cumul = cumulNomme(contexte, codeDe(nombre.constante));
        return cumul && std::abs(cumul->VB_.ValeurEvt) < negligible;
    }
    case Heures::Complementaires:
        return std::abs(heuresEnPlus(contexte).heures) < negligible;
    case Heures::AuDelaDuPlanning:
        return true;
    case Heures::Chomees:
        return false;
    case Heures::Pesees:
        break;
    }
    return valueOrZero(contexte, codeDe(nombre.compte)) != 0;
}

// What a constant had in the month of that day, for one that it has now: the company may have given
// it another value since.
double rapportDuMois(ContexteEvaluation& contexte, const CodeConstante& code, DayNumber jour)
{
    const F_CST* constante = contexte.donnees->BSEL_D_LitConstante(code);
    if (!constante)
        return 1;
    const DayNumber fin = DonneFinDeMois(jour);
    const Operand* alors = valeurDatee(*contexte.donnees, *constante, {fin, fin, fin});
    const Operand* maintenant = valeurDatee(*contexte.donnees, *constante, figuresDe(contexte));
    return !alors || !maintenant || alors->isCode() || maintenant->isCode() ||
                   maintenant->value() == 0
               ? 1
               : alors->value() / maintenant->value();
}

// What an hour of a line, whose price is `prix`, costs on another day. That of an hour more has the
// bonuses for his own work, which the hours of their month share.
class PrixDuJour {
public:
    PrixDuJour(ContexteEvaluation& contexte, const NombreDHeures& nombre, double prix, double taux)
        : contexte_(contexte), taux_(taux), prix_(estLeTaux(prix) ? taux : prix),
          prixMoyen_(nombre.heures == Heures::Absences ? prixMoyenDuBulletin(contexte) : 0),
          estChomee_(nombre.heures == Heures::Chomees), tauxPese_(nombre.taux)
    {
        const Operand& base = operandeDeRubrique(*contexte.rubrique, Element::Base);
        if (base.isCode() && base.code().trimmedBytes() == "HS_PRIX")
            primes_ = cumulNomme(contexte, "HS_PRIMES");
    }

    double operator()(DayNumber jour)
    {
        if (prixMoyen_ > 0)
            return prix_ * prixDeLHeure(contexte_, jour) / prixMoyen_;
        if (estChomee_)
            return sousLeContrat(contexte_, contratConvenu(contexte_, jour), [&] {
                const QScopedValueRollback ofThatMonth(contexte_.selonLesContrats,
                                                       figuresDuMoisDe(jour));
                return CALCCST_CalculUneConstante(
                    contexte_, operandeDeRubrique(*contexte_.rubrique, Element::Base));
            });
        const double alors = tauxHoraireDu(contexte_, jour);
        if (alors <= 0)
            return prix_;
        const double base =
            ArrondiDecimales(contexte_.decimales.of(Element::Base),
                             primes_ ? alors + primesParHeure(jour) : prix_ * alors / taux_);
        return !tauxPese_.empty() ? base * rapportDuMois(contexte_, codeDe(tauxPese_), jour) : base;
    }

private:
    // What the law or the company gave in the month of that day, as the minimum wage.
    std::function<std::optional<double>(const F_CST&)> figuresDuMoisDe(DayNumber jour) const
    {
        const DayNumber fin = DonneFinDeMois(jour);
        return [this, fin](const F_CST& constante) -> std::optional<double> {
            const Operand* alors =
                valeurDatee(*contexte_.donnees, constante,
                            {.finPeriode = fin, .jourDePaie = fin, .finEmploi = fin});
            return alors && !alors->isCode() ? std::optional(alors->value()) : std::nullopt;
        };
    }

    bool estLeTaux(double prix) const
    {
        return prix == ArrondiDecimales(contexte_.decimales.of(Element::Base), taux_);
    }

    double primesParHeure(DayNumber jour)
    {
        const Periode mois{DonneDebutDeMois(jour), DonneFinDeMois(jour)};
        if (contient(mois, joursDuBulletin(contexte_).debut))
            return prix_ - taux_;
        const auto [connu, nouveau] = mois_.try_emplace(mois.debut);
        if (nouveau) {
            HistoriqueDePaie paie;
            paie.readEarlier(*contexte_.salarie, mois);
            const double payees = paie.cumul(Cumul::HeuresPeriode, mois);
            const double heures = payees > 0 ? payees : contratDuJour(contexte_, jour).heures;
            connu->second = heures > 0 ? paie.cumul(primes_->VB_Numero, mois) / heures : 0;
        }
        return connu->second;
    }

    ContexteEvaluation& contexte_;
    const double taux_;
    const double prix_;      // before it was rounded, if it is his rate
    const double prixMoyen_; // of an hour of absence
    const bool estChomee_;
    const std::string_view tauxPese_; // of a premium
    const F_CUMSAL* primes_ = nullptr;
    std::map<DayNumber, double> mois_;
};

// Hours beyond a contract whose days nobody told are those of the contract that may have them:
// a part-timer's or a full-timer's. Nothing when both may.
std::optional<double> prixSansJour(ContexteEvaluation& contexte, Heures heures,
                                   PrixDuJour& prixDuJour)
{
    if (heures != Heures::Complementaires && heures != Heures::Supplementaires)
        return std::nullopt;
    std::vector<ContratDuJour> contrats = contratsDuBulletin(contexte);
    std::erase_if(contrats, [&, heures](const ContratDuJour& contrat) {
        return estATempsPartiel(contexte, contrat.heures) != (heures == Heures::Complementaires);
    });
    return contrats.size() == 1 ? std::optional(prixDuJour(contrats.front().jours.fin))
                                : std::nullopt;
}

// Meals, baskets and vouchers, by the days that give them.
struct NombreDeJours {
    std::string_view constante;
    std::string_view tard;   // without any of them, nothing is due
    std::string_view passes; // what is due for closed months
    std::string_view parJour = {};
};

constexpr NombreDeJours nombresDeJours[] = {{"REP_NOMBRE", "REP_TARD", "REP_PASSES", "REP_PAR_JR"},
                                            {"PAN_NOMBRE", "PAN_TARD", "PAN_PASSES"},
                                            {"TIT_NOMBRE", "REP_TARD", "TIT_PASSES"}};

// Those of a closed month have its price.
double ecartDesPrixDesJours(ContexteEvaluation& contexte, const NombreDeJours& nombre, double prix)
{
    const Periode appris = joursDesRepasApprisTard(contexte);
    if (appris.debut == 0 || valueOrZero(contexte, codeDe(nombre.tard)) == 0)
        return 0;
    const double passes =
        valueOrZero(contexte, codeDe(nombre.passes)) *
        (nombre.parJour.empty() ? 1 : valueOrZero(contexte, codeDe(nombre.parJour)));
    const Operand& usuel = operandeDeRubrique(*contexte.rubrique, Element::Base);
    double ecart = 0, ecartDuPremier = 0;
    int tous = 0;
    for (DayNumber mois = DonneDebutDeMois(appris.debut); mois <= appris.fin;
         mois = AjouteMois(mois, 1)) {
        const double sien =
            usuel.isCode() ? prix * (rapportDuMois(contexte, usuel.code(), mois) - 1) : 0;
        const Periode jours{std::max(mois, appris.debut),
                            std::min(DonneFinDeMois(mois), appris.fin)};
        const int repas = joursAvecRepas(contexte, jours) - repasPayes(contexte, jours);
        ecart += repas * sien;
        tous += repas;
        if (mois <= appris.debut)
            ecartDuPremier = sien;
    }
    return passes * (tous == 0 ? ecartDuPremier : ecart / tous);
}

// By how much the overtime of that day was paid more than its hours, as hours: the last ones of the
// week have the highest premium.
double majorationsDuJour(ContexteEvaluation& contexte, DayNumber jour, PostesConnus connus)
{
    constexpr std::array<std::pair<const char*, const char*>, 3> taux{
        {{"H_SUP50", "TX_HS50"}, {"H_SUP25", "TX_HS25"}, {"H_SUP10", "TX_HS10"}}};
    const Periode semaine{DonneLundiDeLaSemaine(jour), DonneDimancheDeLaSemaine(jour)};
    std::vector<F_GHRSAL> evenements = evenementsFinissant(
        contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, semaine);
    std::erase_if(evenements, [&](const F_GHRSAL& e) {
        return isCancelled(e) || (connus == PostesConnus::QuandPayes && !isPaidEvent(contexte, e));
    });
    if (evenements.empty())
        return 0;
    double siennes = heuresDansLaJournee(contexte, jour, connus), apres = 0;
    for (DayNumber autre = addDays(jour, 1); autre <= semaine.fin; autre = addDays(autre, 1))
        apres += heuresDansLaJournee(contexte, autre, connus);
    double majorations = 0;
    for (const auto& [code, pourcentage] : taux) {
        const F_CUMSAL* cumul = cumulNomme(contexte, code);
        double heures = 0;
        for (const F_GHRSAL& e : evenements) {
            if (cumul && alimente(*contexte.donnees, e, cumul->VB_Numero))
                heures += valeurEvenement(e);
        }
        const double desAutres = std::min(apres, std::max(0.0, heures));
        const double duJour = std::clamp(heures - desAutres, 0.0, siennes);
        apres -= desAutres;
        siennes -= duJour;
        if (duJour > 0)
            majorations += duJour * (valueOrZero(contexte, pourcentage) / 100 - 1);
    }
    return majorations;
}

// The 1st of May is paid as much again as its work, with the premium of its overtime (article
// L3133-6).
double heuresSupDuPremierMai(ContexteEvaluation& contexte)
{
    constexpr int mai = 5;
    const Periode bulletin = joursDuBulletin(contexte);
    const DayNumber premier = JourDepuisDate(1, mai, DateDepuisJour(bulletin.fin).annee);
    double majorations = 0;
    if (contient(bulletin, premier))
        majorations = majorationsDuJour(contexte, premier, PostesConnus::Aujourdhui);
    else if (contient(joursApprisTard(contexte), premier))
        majorations = majorationsDuJour(contexte, premier, PostesConnus::Aujourdhui) -
                      majorationsDuJour(contexte, premier, PostesConnus::QuandPayes);
    return majorations == 0 ? 0
                            : majorations * valueOrZero(contexte, "FER_MAI_MX") *
                                  tauxHoraireDu(contexte, premier);
}

double ecartDesHeures(ContexteEvaluation& contexte, const NombreDHeures& connu, double heures,
                      double prix)
{
    const Periode bulletin = joursDuBulletin(contexte);
    const double taux = CALCCST_LitValeurCumul(contexte, Cumul::SalaireHoraire);
    if (taux <= 0 || (heures == 0 && !seCompensent(contexte, connu)))
        return 0;
    constexpr double negligible = 0.005;
    if (heures == 0 && connu.heures == Heures::Absences) // the line has no price then
        prix = prixMoyenDuBulletin(contexte);
    const HeuresParJour aPart = heuresAPart(contexte, connu);
    const HeuresParJour manquees = heuresSupManqueesIci(contexte, connu);
    const bool change = changeDeContrat(contexte, bulletin);
    if (aPart.empty() && manquees.empty() && !change)
        return 0;
    const double total = connu.total.empty() ? heures : valueOrZero(contexte, codeDe(connu.total));
    PrixDuJour prixDuJour(contexte, connu, prix, taux);
    double ecart = 0, datees = 0;
    for (const auto& [jour, siennes] : aPart) {
        datees += siennes;
        if (siennes != 0 && (change || jour < bulletin.debut))
            ecart += siennes * (prixDuJour(jour) - prix);
    }
    for (const auto& [jour, siennes] : manquees)
        ecart -= siennes * prixDuJour(jour);
    if (connu.heures == Heures::Chomees) // the first of a week may have no indemnity
        return datees == 0 ? 0 : ecart * total / datees;
    if (change && total - datees > negligible)
        ecart += (total - datees) *
                 (prixSansJour(contexte, connu.heures, prixDuJour).value_or(prix) - prix);
    if (ecart == 0 || connu.total.empty())
        return ecart;
    // Lines that share their hours share this, but the dearer one has what no hour is left for.
    if (std::abs(total) >= negligible)
        return ecart * heures / total;
    return connu.constante == "HC_25" ? ecart : 0;
}

} // namespace

double ecartDesPrix(ContexteEvaluation& contexte, const FixedText<10>& nombre, double heures,
                    double prix)
{
    if (nombre.trimmedBytes() == "CP_PRIS") {
        const std::optional<double> corriges = indemniteDesCongesCorriges(contexte, heures);
        return corriges ? *corriges - heures * prix : 0;
    }
    if (nombre.trimmedBytes() == "CP_RETIRE")
        return (heures == 0 ? salaireDesCongesDeplaces(contexte) : 0) +
               retenueDesMoisSansTravail(contexte);
    const auto* jours =
        std::ranges::find(nombresDeJours, nombre.trimmedBytes(), &NombreDeJours::constante);
    if (jours != std::end(nombresDeJours))
        return ecartDesPrixDesJours(contexte, *jours, prix);
    const auto* connu =
        std::ranges::find_if(nombres, [code = nombre.trimmedBytes()](const NombreDHeures& each) {
            return each.constante == code;
        });
    if (connu == std::end(nombres) || joursDuBulletin(contexte).debut == 0)
        return 0;
    const double duPremierMai =
        connu->constante == "FER_NOMBRE" && heures != 0 ? heuresSupDuPremierMai(contexte) : 0;
    return ecartDesHeures(contexte, *connu, heures, prix) + duPremierMai;
}

} // namespace ravo
