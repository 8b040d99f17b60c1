#include "core/payroll/events/leave_prices.h"

#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/late_extra_hours.h"
#include "core/payroll/events/leave_without_work.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/calendar.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <map>
#include <ranges>
#include <set>
#include <utility>

namespace ravo {
namespace {

constexpr double negligible = 0.005;

// How many of its days are over by then: those off before the next one that he would have worked
// are.
double joursJusquAu(ContexteEvaluation& contexte, const F_GHRSAL& conge, DayNumber fin)
{
    const double nombre = std::abs(valeurEvenement(conge));
    if (fin < conge.EV_PeriodeDebut || fin >= conge.EV_PeriodeFin)
        return fin < conge.EV_PeriodeDebut ? 0 : nombre;
    F_GHRSAL passe = conge;
    passe.EV_PeriodeFin = fin;
    const int apres =
        joursOuvrablesDuConge(contexte, conge) - joursOuvrablesDuConge(contexte, passe);
    return std::max(0.0, nombre - apres);
}

// At the salary of their time.
double ecartDuConge(ContexteEvaluation& contexte, const F_GHRSAL& conge, DayNumber limite,
                    double salaire)
{
    const Periode jours{conge.EV_PeriodeDebut, conge.EV_PeriodeFin};
    double ecart = 0, avant = 0;
    for (DayNumber debut = jours.debut; debut <= jours.fin && debut < limite;) {
        const ContratDuJour alors = contratConvenu(contexte, debut);
        const DayNumber fin =
            std::min(jours.fin, std::clamp(alors.jours.fin, debut, DonneFinDeMois(debut)));
        const double jusquAlors = joursJusquAu(contexte, conge, fin);
        ecart += (jusquAlors - avant) * (salaireDuMois(alors) - salaire);
        avant = jusquAlors;
        debut = addDays(fin, 1);
    }
    return valeurEvenement(conge) < 0 ? -ecart : ecart;
}

// The monthly salary that prices a day of leave on the payslip.
double salaireDuBulletin(ContexteEvaluation& contexte, bool change)
{
    const auto cumul = [&](int numero) { return CALCCST_LitValeurCumul(contexte, numero); };
    return salaireDuMois(change ? ContratDuJour{{},
                                                cumul(Cumul::HoraireContrat),
                                                cumul(Cumul::SalaireMensuel),
                                                cumul(Cumul::SalaireHoraire)}
                                : contratDuJour(contexte, contexte.finPeriode));
}

double ecartDesConges(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& conges)
{
    if (conges.empty())
        return 0;
    const bool change = changeDeContrat(contexte, joursDuBulletin(contexte));
    const DayNumber limite = change ? addDays(contexte.finPeriode, 1)
                                    : premierJourDeCePrix(contexte, contexte.debutPeriode);
    const double salaire = salaireDuBulletin(contexte, change);
    double ecart = 0;
    for (const F_GHRSAL& conge : conges)
        ecart += ecartDuConge(contexte, conge, limite, salaire);
    return ecart;
}

// What a day costs on a payslip that takes so many, where these constants have these values.
double prixDesConges(ContexteEvaluation& contexte, const std::map<const F_CST*, double>& valeurs,
                     double jours)
{
    const double tous = CALCCST_LitValeurCumul(contexte, Cumul::CongesPris);
    const auto selonLesContrats = contexte.selonLesContrats;
    const QScopedValueRollback known(contexte.evaluees, {});
    const QScopedValueRollback<decltype(contexte.selonLesContrats)> alone(
        contexte.selonLesContrats, [&](const F_CST& constante) {
            const auto sienne = valeurs.find(&constante);
            return sienne != valeurs.end() ? std::optional(sienne->second)
                   : selonLesContrats      ? selonLesContrats(constante)
                                           : std::nullopt;
        });
    CALCCST_EcritValeurCumul(contexte, Cumul::CongesPris, jours);
    const double prix =
        CALCCST_CalculUneConstante(contexte, operandeDeRubrique(*contexte.rubrique, Element::Base));
    CALCCST_EcritValeurCumul(contexte, Cumul::CongesPris, tous);
    return prix;
}

double nombreDe(const std::vector<F_GHRSAL>& conges)
{
    double jours = 0;
    for (const F_GHRSAL& conge : conges)
        jours += valeurEvenement(conge);
    return jours;
}

// The part of each leave that is in that month.
std::vector<F_GHRSAL> partsDuMois(ContexteEvaluation& contexte, std::vector<F_GHRSAL> conges,
                                  Periode mois)
{
    for (F_GHRSAL& conge : conges) {
        const double jours = joursDuMois(contexte, conge, mois);
        conge.EV_PeriodeDebut = std::max(conge.EV_PeriodeDebut.get(), mois.debut);
        conge.EV_PeriodeFin = std::min(conge.EV_PeriodeFin.get(), mois.fin);
        conge.EV_Valeur = jours;
    }
    std::erase_if(conges, [](const F_GHRSAL& e) { return std::abs(e.EV_Valeur) < negligible; });
    return conges;
}

// What the leave of a month is paid, one month after the other: the first days are those that were
// left of the years before.
class CongesDesMois {
public:
    // `reste`: of these years, before the first month.
    CongesDesMois(ContexteEvaluation& contexte, double reste) : contexte_(contexte), reste_(reste)
    {
    }

    // `premier`: 0 for the open month. `ajoutes`: the days that it adds to his leave.
    double indemnite(DayNumber premier, const std::vector<F_GHRSAL>& conges, double ecart,
                     double ajoutes)
    {
        const double jours = nombreDe(conges);
        const double deja = std::exchange(avant_, avant_ + std::max(0.0, jours));
        const double reste = std::exchange(reste_, reste_ + ajoutes);
        if (jours < negligible)
            return 0;
        const QScopedValueRollback month(
            contexte_.moisDesConges,
            std::optional(ContexteEvaluation::MoisDesConges{premier, brut_}));
        const QScopedValueRollback<decltype(contexte_.congesAPart)> alone(contexte_.congesAPart,
                                                                          &conges);
        auto& solde = contexte_.fiche->FP_Conges_.ResteAPrendre;
        const double connu = std::exchange(solde, reste);
        const auto prix = [&](double nombre) {
            return nombre < negligible ? 0 : nombre * prixDUnJour(nombre, ecart / jours, ajoutes);
        };
        const double due = prix(deja + jours) - prix(deja);
        solde = connu;
        return due;
    }

    // What the months before have more for the tenth of the year.
    void ajouteAuBrut(double montant) { brut_ += montant; }
    // That of the months that follow, for a day: nothing when the plan knows it.
    void donneLeDixieme(std::optional<double> dixieme) { dixieme_ = dixieme; }

private:
    double prixDUnJour(double nombre, double ecartParJour, double ajoutes)
    {
        std::map<const F_CST*, double> valeurs;
        const auto give = [&](const char* code, double value) {
            valeurs[contexte_.donnees->BSEL_D_LitConstante(code)] = value;
        };
        give("CP_RET_ECA", nombre * ecartParJour);
        give("CP_HIVER", ajoutes);
        give("CP_OFFERTS", 0);
        for (const char* code : {"CP_DIX_PR", "CP_DIX_P1", "CP_ANC_DIX"}) {
            if (dixieme_)
                give(code, *dixieme_);
        }
        return prixDesConges(contexte_, valeurs, nombre);
    }

    ContexteEvaluation& contexte_;
    double reste_;
    double avant_ = 0;
    double brut_ = 0;
    std::optional<double> dixieme_;
};

} // namespace

std::vector<F_GHRSAL> congesAPayer(ContexteEvaluation& contexte)
{
    return contexte.congesAPart
               ? *contexte.congesAPart
               : absencesPassees(contexte, addDays(contexte.finPeriode, 1), estUnConge);
}

namespace {

struct TempsDeConge {
    double jours = 0;
    double heures = 0; // that he was to work
};

TempsDeConge tempsDe(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& conges)
{
    TempsDeConge temps;
    for (const F_GHRSAL& conge : conges) {
        if (valeurEvenement(conge) <= 0)
            continue;
        const Periode siens = joursComptes(conge);
        temps.jours += valeurEvenement(conge);
        const HeuresPrevues prevues(contexte, siens);
        for (const DayNumber jour : joursDe(siens)) {
            if (jour >= contexte.fiche->FP_Societe_.DateDEmbauche ||
                prevues.dansUnAncienSejour(jour))
                temps.heures += prevues(jour, HeuresPrevues::MemeFermee);
        }
    }
    return temps;
}

} // namespace

double salairePerduDUnJour(ContexteEvaluation& contexte, MoisClos prixDesMoisClos)
{
    if (contexte.fiche->FP_Salaire_.Type != TypeSalaire::Horaire)
        return 0;
    const double taux = valueOrZero(contexte, "ARR_TAUX"); // with the overtime of his contract
    const double prixDuContrat = taux * CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat) /
                                 valueOrZero(contexte, "JOURSMOIS");
    double jours = 0, montant = 0;
    const auto add = [&](const std::vector<F_GHRSAL>& conges, double prix, double sign = 1) {
        const TempsDeConge siens = tempsDe(contexte, conges);
        jours += sign * siens.jours;
        montant += sign * std::max(siens.heures * taux, siens.jours * prix);
    };
    const DayNumber debut = joursDuBulletin(contexte).debut;
    std::vector<F_GHRSAL> siens = congesAPayer(contexte);
    std::set<DayNumber> clos;
    if (!contexte.congesAPart) {
        std::erase_if(siens, [&](const F_GHRSAL& conge) {
            const bool isLate = conge.EV_PeriodeFin < debut;
            for (DayNumber mois = DonneDebutDeMois(conge.EV_PeriodeDebut);
                 isLate && mois <= conge.EV_PeriodeFin; mois = AjouteMois(mois, 1))
                clos.insert(mois);
            return isLate;
        });
    }
    add(siens, prixDuContrat);
    // A day more of a month has what all its leave is worth more.
    for (const DayNumber premier : clos) {
        const Periode mois{premier, DonneFinDeMois(premier)};
        HistoriqueDePaie paie;
        paie.readEarlier(*contexte.salarie, mois);
        const double payes = paie.rubrique(Rubrique::CongesPris, int(Element::Nombre), mois);
        const double prix =
            payes <= 0 || prixDesMoisClos == MoisClos::SelonLeursHeures
                ? prixDuContrat
                : paie.rubrique(Rubrique::CongesPris, int(Element::MontantSalarial), mois) / payes;
        add(congesDuMois(contexte, mois, PostesConnus::Aujourdhui), prix);
        add(congesDuMois(contexte, mois, PostesConnus::QuandPayes), prix, -1);
    }
    return jours <= 0 ? 0 : montant / jours;
}

double heuresDesConges(ContexteEvaluation& contexte, Periode mois)
{
    return tempsDe(contexte, congesDuMois(contexte, mois, PostesConnus::QuandPayes)).heures;
}

double joursDuMois(ContexteEvaluation& contexte, const F_GHRSAL& conge, Periode mois)
{
    const double jours = joursJusquAu(contexte, conge, mois.fin) -
                         joursJusquAu(contexte, conge, addDays(mois.debut, -1));
    return std::copysign(jours, valeurEvenement(conge));
}

std::vector<F_GHRSAL> congesDuMois(ContexteEvaluation& contexte, Periode mois, PostesConnus connus)
{
    std::vector<F_GHRSAL> conges = evenementsConnus(contexte, mois, connus);
    std::erase_if(conges, [&](const F_GHRSAL& e) {
        return isCancelled(e) || !alimente(*contexte.donnees, e, Cumul::CongesPris);
    });
    for (F_GHRSAL& conge : conges) {
        const Periode siens = joursComptes(conge);
        conge.EV_PeriodeDebut = siens.debut;
        conge.EV_PeriodeFin = siens.fin;
    }
    return partsDuMois(contexte, conges, mois);
}

namespace {

// By how much the leave of a closed month costs more than its part of the salary of the payslip.
double ecartDuMois(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& conges, Periode mois,
                   PostesConnus connus)
{
    const std::optional<double> retenue = retenueSansTravail(contexte, mois, connus);
    return retenue ? *retenue * valueOrZero(contexte, "JOURSMOIS") -
                         nombreDe(conges) * salaireDuBulletin(contexte, false)
                   : ecartDesConges(contexte, conges);
}

struct MoisCorrige {
    Periode jours;
    std::vector<F_GHRSAL> avant, apres; // as it was paid, and as it is known
};

std::vector<MoisCorrige> moisCorriges(ContexteEvaluation& contexte, DayNumber ouvert)
{
    std::vector<MoisCorrige> corriges;
    const Periode tard = joursDesCongesAppris(contexte);
    for (DayNumber debut = tard.debut == 0 ? ouvert : DonneDebutDeMois(tard.debut); debut < ouvert;
         debut = AjouteMois(debut, 1)) {
        const Periode mois{debut, DonneFinDeMois(debut)};
        const auto conges = [&](PostesConnus connus) {
            return congesDuMois(contexte, mois, connus);
        };
        corriges.push_back(
            {mois, conges(PostesConnus::QuandPayes), conges(PostesConnus::Aujourdhui)});
    }
    return corriges;
}

// Settles the leave of closed months, from the first one that changed on: what each would have paid
// as it is known now, less what it would as it was known then.
class CongesCorriges {
public:
    // `paie`: of the closed months, whose payslips have paid so many days in all.
    CongesCorriges(ContexteEvaluation& contexte, const HistoriqueDePaie& paie, Periode clos,
                   double payes)
        : contexte_(contexte), annee_(debutAnneeConges(contexte, contexte.finPeriode)),
          parJour_(heuresTapees(contexte) ? 0 : valueOrZero(contexte, "TAUX_JOUR")),
          joursDuSalaire_(valueOrZero(contexte, "JOURSMOIS")),
          ajoutesIci_(valueOrZero(contexte, "CP_HIVER") + valueOrZero(contexte, "CP_OFFERTS")),
          paie_(paie), avant_(contexte, contexte.fiche->FP_Conges_.ResteAPrendre + payes -
                                            paie.cumul(Cumul::CongesSupplementaires, clos)),
          apres_(avant_)
    {
    }

    // What a closed month owes more.
    double du(const MoisCorrige& mois)
    {
        const double ecartDu =
            ecartDuMois(contexte_, mois.apres, mois.jours, PostesConnus::Aujourdhui);
        const double ecartPaye =
            ecartDuMois(contexte_, mois.avant, mois.jours, PostesConnus::QuandPayes);
        const double ajoutes = paie_.cumul(Cumul::CongesSupplementaires, mois.jours);
        const bool change = std::abs(nombreDe(mois.apres) - nombreDe(mois.avant)) > negligible;
        const double enPlus =
            change && estEnHiver(mois.jours) ? std::exchange(ajoutesIci_, 0.0) : 0;
        const DayNumber premier = mois.jours.debut;
        const bool enRend = nombreDe(mois.apres) < nombreDe(mois.avant) - negligible;
        if (premier >= annee_)
            donneLeDixieme(std::nullopt);
        else if (enRend)
            retrouveLeDixieme(mois, ecartPaye, ajoutes);
        const double du = apres_.indemnite(premier, mois.apres, ecartDu, ajoutes + enPlus);
        const double paye = [&] {
            const auto planning = planningConnu(contexte_, PostesConnus::QuandPayes);
            return avant_.indemnite(premier, mois.avant, ecartPaye, ajoutes);
        }();
        const double reste = (du - paye) * (enRend ? partPayee(mois, paye) : 1);
        if (premier >= annee_)
            apres_.ajouteAuBrut(reste - retenue(mois.apres, ecartDu) +
                                retenue(mois.avant, ecartPaye));
        return reste;
    }

    double duMoisOuvert(const std::vector<F_GHRSAL>& conges)
    {
        donneLeDixieme(std::nullopt);
        const std::optional<double> sansTravail = ecartSansTravail(contexte_, conges);
        return apres_.indemnite(
            0, conges, sansTravail ? *sansTravail : ecartDesConges(contexte_, conges), ajoutesIci_);
    }

private:
    // Leave of these months may give days more (article L3141-23).
    static bool estEnHiver(Periode mois)
    {
        constexpr int may = 5, november = 11;
        const int numero = DateDepuisJour(mois.debut).mois;
        return numero < may || numero >= november;
    }

    double paye(const MoisCorrige& mois, Element element) const
    {
        return paie_.rubrique(contexte_.rubrique->RU_Rubrique, int(element), mois.jours);
    }

    // A later payslip may have settled some of its days.
    bool aPayeSesJours(const MoisCorrige& mois) const
    {
        return std::abs(paye(mois, Element::Nombre) - nombreDe(mois.avant)) < negligible &&
               augmenteDepuisSaPaie(contexte_, mois.jours.fin) == 1;
    }

    // What its payslips paid for each euro of what these rules give for the same days: a price may
    // have been typed.
    double partPayee(const MoisCorrige& mois, double indemnite) const
    {
        return indemnite > negligible && aPayeSesJours(mois)
                   ? paye(mois, Element::MontantSalarial) / indemnite
                   : 1;
    }

    // Nothing keeps the tenth of a leave year that is over: what was paid beyond the salary tells
    // it.
    void retrouveLeDixieme(const MoisCorrige& mois, double ecart, double ajoutes)
    {
        constexpr double aCent = 0.01;
        const double jours = nombreDe(mois.avant);
        if (jours < negligible || !aPayeSesJours(mois))
            return;
        CongesDesMois selonLeSalaire = avant_;
        selonLeSalaire.donneLeDixieme(0);
        const double salaire =
            selonLeSalaire.indemnite(mois.jours.debut, mois.avant, ecart, ajoutes) / jours;
        const double prix = paye(mois, Element::MontantSalarial) / jours;
        donneLeDixieme(prix > salaire + aCent ? prix : 0);
    }

    void donneLeDixieme(std::optional<double> dixieme)
    {
        avant_.donneLeDixieme(dixieme);
        apres_.donneLeDixieme(dixieme);
    }

    double retenue(const std::vector<F_GHRSAL>& conges, double ecart) const
    {
        return parJour_ == 0 ? 0 : nombreDe(conges) * parJour_ + ecart / joursDuSalaire_;
    }

    ContexteEvaluation& contexte_;
    const DayNumber annee_;
    const double parJour_, joursDuSalaire_;
    double ajoutesIci_;
    const HistoriqueDePaie& paie_;
    CongesDesMois avant_, apres_;
};

} // namespace

std::optional<double> indemniteDesCongesCorriges(ContexteEvaluation& contexte, double jours)
{
    const DayNumber ouvert = DonneDebutDeMois(joursDuBulletin(contexte).debut);
    const std::vector<MoisCorrige> corriges = moisCorriges(contexte, ouvert);
    if (std::ranges::all_of(corriges,
                            [](const auto& m) { return m.avant.empty() && m.apres.empty(); }))
        return std::nullopt;
    const std::vector<F_GHRSAL> siens =
        partsDuMois(contexte, congesAPayer(contexte), {ouvert, contexte.finPeriode});
    double payes = 0, datees = nombreDe(siens);
    for (const MoisCorrige& mois : corriges) {
        payes += nombreDe(mois.avant);
        datees += nombreDe(mois.apres) - nombreDe(mois.avant);
    }
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    // Once his departure is settled the plan has a price for what is learnt of one month, unless he
    // worked on none of its days.
    const auto aDesConges = [](const MoisCorrige& mois) { return !mois.apres.empty(); };
    const bool estSolde = depart != 0 && depart <= contexte.finPeriode && !soldeSonDepart(contexte);
    const auto aTravaille = [&] { return retenueDesMoisSansTravail(contexte) == 0; };
    if (std::abs(datees - jours) > negligible || // somebody typed some
        ((estSolde || apprendSonDepart(contexte)) && payes > negligible && aTravaille()) ||
        (estSolde && std::ranges::count_if(corriges, aDesConges) < 2 && aTravaille()))
        return std::nullopt;
    const Periode clos{corriges.front().jours.debut, corriges.back().jours.fin};
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, clos);
    CongesCorriges conges(contexte, paie, clos, payes);
    double montant = 0;
    for (const MoisCorrige& mois : corriges)
        montant += conges.du(mois);
    return montant + conges.duMoisOuvert(siens);
}

double ecartDesConges(ContexteEvaluation& contexte)
{
    const std::vector<F_GHRSAL> conges = congesAPayer(contexte);
    const DayNumber debut = joursDuBulletin(contexte).debut;
    std::vector<F_GHRSAL> siens, passes;
    for (F_GHRSAL conge : conges) {
        if (conge.EV_PeriodeDebut < debut) {
            const DayNumber fin = std::min(conge.EV_PeriodeFin.get(), addDays(debut, -1));
            const double avant = joursJusquAu(contexte, conge, fin);
            F_GHRSAL& passe = passes.emplace_back(conge);
            passe.EV_PeriodeFin = fin;
            passe.EV_Valeur = std::copysign(avant, valeurEvenement(conge));
            conge.EV_Valeur = valeurEvenement(conge) - passe.EV_Valeur;
            conge.EV_PeriodeDebut = debut;
        }
        if (conge.EV_PeriodeFin >= debut)
            siens.push_back(conge);
    }
    const std::optional<double> ecart = ecartSansTravail(contexte, siens);
    return ecart ? *ecart + ecartDesConges(contexte, passes) : ecartDesConges(contexte, conges);
}

double salaireDesCongesDeplaces(ContexteEvaluation& contexte)
{
    const bool isMoved = joursApprisTard(contexte).debut != 0 &&
                         CALCCST_LitValeurCumul(contexte, Cumul::CongesPris) == 0 &&
                         !heuresTapees(contexte);
    const double jours = isMoved ? valueOrZero(contexte, "JOURSMOIS") : 0;
    return jours > 0 ? ecartDesConges(contexte) / jours : 0;
}

bool soldeSonDepart(ContexteEvaluation& contexte)
{
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    return depart != 0 && depart <= contexte.finPeriode && valueOrZero(contexte, "CP_DEP_VU") == 0;
}

bool apprendSonDepart(ContexteEvaluation& contexte)
{
    return soldeSonDepart(contexte) &&
           contexte.fiche->FP_Societe_.DateDepart < contexte.debutPeriode;
}

Periode joursDesCongesAppris(ContexteEvaluation& contexte)
{
    const Periode jours = joursApprisTard(contexte);
    if (!apprendSonDepart(contexte))
        return jours;
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    return jours.debut == 0 ? Periode{depart, depart}
                            : Periode{std::min(jours.debut, depart), std::max(jours.fin, depart)};
}

DayNumber moisDesCongesPrisAvant(ContexteEvaluation& contexte)
{
    if (contexte.moisDesConges)
        return contexte.moisDesConges->premier;
    DayNumber dernier = 0;
    for (const F_GHRSAL& conge : congesAPayer(contexte)) {
        if (valeurEvenement(conge) > 0)
            dernier = std::max(dernier, conge.EV_PeriodeFin.get());
    }
    const DayNumber mois = dernier == 0 ? DayNumber(0) : DonneDebutDeMois(dernier);
    return mois < DonneDebutDeMois(joursDuBulletin(contexte).debut) ? mois : DayNumber(0);
}

DayNumber moisDesCongesAppris(ContexteEvaluation& contexte)
{
    // What he leaves untaken has its last months.
    return !contexte.moisDesConges && soldeSonDepart(contexte) ? DayNumber(0)
                                                               : moisDesCongesPrisAvant(contexte);
}

} // namespace ravo
