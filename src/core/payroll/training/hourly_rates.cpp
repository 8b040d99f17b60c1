#include "core/payroll/training/hourly_rates.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/roundings.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/forms/decimals.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/training/replaced_group.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

namespace ravo {

namespace {

constexpr int uniteCategorie = 3;

// The cumul that a label names, and the one that stands in for it in a month where it is 0.
struct CumulNomme {
    int numero = 0;
    int secours = 0;

    double dans(const HistoriqueDePaie& paie, const Periode& mois) const
    {
        const double value = numero ? paie.cumul(numero, mois) : 0;
        return value != 0 || secours == 0 ? value : paie.cumul(secours, mois);
    }
};

int cumulDuLibelle(int libelle)
{
    const QString code = LibelleCodeC(libelle).trimmed();
    if (code.isEmpty())
        return 0;
    const auto constantes = openFile<F_CST>();
    BSEL_D_PoseCleConstante(*constantes, code, 0);
    return found(SCHERCHER(constantes, 1)) ? int(constantes->CT_Operande1) : 0;
}

CumulNomme named(int libelle, int secours)
{
    return {cumulDuLibelle(libelle), cumulDuLibelle(secours)};
}

// What stands for the gross pay, on which the charges were due.
constexpr int libelleBrut = 976;

struct Remuneration {
    double TauxHoraires::*salaire;
    double TauxHoraires::*charges;
    int libelleSalaire;
    int libelleCharges;
};
constexpr Remuneration remunerations[] = {
    {&TauxHoraires::salaire, &TauxHoraires::charges, 971, 972},
    {&TauxHoraires::salaireDeductible, &TauxHoraires::chargesDeductibles, 973, 974}};

// The gains that each month has again, as a seniority premium or a car, and whether they add to the
// gross pay: what was typed for them stays from one payslip to the next.
std::map<int, int> rubriquesPermanentes()
{
    std::map<int, int> permanentes;
    const auto rubriques = openFile<F_RUB>();
    PrepareCleRubriqueType(*rubriques, RubriqueBrut, 0);
    for (const F_RUB& rubrique : recordsOf(rubriques, 1, &F_RUB::RU_type)) {
        const Operand& montant = operandeDeRubrique(rubrique, Element::MontantSalarial);
        if (montant.flags & IndicateurElement::Conserve)
            permanentes[rubrique.RU_Rubrique] = sensDuCumul(rubrique, Cumul::Brut);
    }
    return permanentes;
}

// Of the months that have a rate.
class Moyenne {
public:
    void add(double taux)
    {
        somme_ += taux;
        mois_ += taux != 0;
    }
    double value() const { return mois_ == 0 ? 0 : somme_ / mois_; }

private:
    double somme_ = 0;
    int mois_ = 0;
};

double arrondi(double taux)
{
    return ArrondiSelonDecimales(GenreDecimales::Montants, taux);
}

void add(F_PARCAL& somme, const TauxHoraires& taux, double poids)
{
    somme.FC_TauxSal_Budgete += poids * taux.salaire;
    somme.FC_TauxSal_Deductible += poids * taux.salaireDeductible;
    somme.FC_TauxPat_Budgete += poids * taux.charges;
    somme.FC_TauxPat_Deductible += poids * taux.chargesDeductibles;
}

} // namespace

TauxHoraires tauxHoraires(const F_SAL& salarie, const Periode& periode)
{
    TauxHoraires taux;
    if (periode.debut == 0 || periode.fin == 0 || isBefore(periode.fin, periode.debut))
        return taux;
    const CalendarDate de = DateDepuisJour(periode.debut);
    const CalendarDate a = DateDepuisJour(periode.fin);
    const int mois = 12 * (a.annee - de.annee) + a.mois - de.mois + 1;
    HistoriqueDePaie paie;
    paie.read(salarie, periodOfMonths(de.mois, de.annee, mois));

    const CumulNomme heures = named(970, 986), brut = named(libelleBrut, libelleBrut);
    const std::map<int, int> permanentes = rubriquesPermanentes();
    for (const Remuneration& une : remunerations) {
        const CumulNomme salaire = named(une.libelleSalaire, 0);
        const auto paye = [&](const Periode& un) {
            double somme = salaire.dans(paie, un);
            if (somme == 0)
                return brut.dans(paie, un);
            for (const auto& [rubrique, sens] : permanentes)
                somme += sens * paie.rubrique(rubrique, int(Element::MontantSalarial), un);
            return somme;
        };
        const CumulNomme charges = named(une.libelleCharges, 987);
        Moyenne salaires, chargees;
        for (int m = 0; m < mois; ++m) {
            const Periode un = periodOfMonths(de.mois + m, de.annee, 1);
            const double travaille = heures.dans(paie, un);
            const double heure = travaille == 0 ? 0 : paye(un) / travaille;
            const double total = brut.dans(paie, un);
            salaires.add(heure);
            chargees.add(total <= 0 ? 0 : heure * charges.dans(paie, un) / total);
        }
        taux.*une.salaire = salaires.value();
        taux.*une.charges = chargees.value();
    }
    return taux;
}

std::vector<EffectifPrevu> categoriesDeSalaries()
{
    std::vector<EffectifPrevu> categories;
    const auto unites = openFile<F_ORG>();
    PrepareCleOrganisation(*unites, uniteCategorie, "");
    for (const F_ORG& unite : recordsOf(unites, 1, &F_ORG::OR_Type))
        categories.push_back({unite.OR_Code, unite.OR_Intitule});
    return categories;
}

TauxHoraires tauxPondere(int periode, const std::vector<EffectifPrevu>& effectifs)
{
    TauxHoraires moyenne;
    int total = 0;
    for (const EffectifPrevu& effectif : effectifs)
        total += effectif.effectif;
    if (total == 0)
        return moyenne;
    for (const F_PARCAL& taux : tauxDeLaPeriode(periode)) {
        const auto sien =
            std::ranges::find(effectifs, taux.FC_CodeCategorie, &EffectifPrevu::categorie);
        if (sien == effectifs.end())
            continue;
        const double part = double(sien->effectif) / total;
        moyenne.salaire += part * taux.FC_TauxSal_Budgete;
        moyenne.salaireDeductible += part * taux.FC_TauxSal_Deductible;
        moyenne.charges += part * taux.FC_TauxPat_Budgete;
        moyenne.chargesDeductibles += part * taux.FC_TauxPat_Deductible;
    }
    return moyenne;
}

std::vector<F_PARCAL> tauxDeLaPeriode(int periode)
{
    const auto fichier = openFile<F_PARCAL>();
    PrepareCleParametreCalcul(*fichier, Byte(periode), "");
    return readGroupe(fichier, 1,
                      [&](const F_PARCAL& taux) { return taux.FC_CodePeriode == periode; });
}

bool writeTauxDeLaPeriode(int periode, std::vector<F_PARCAL>& taux)
{
    const auto fichier = openFile<F_PARCAL>();
    PrepareCleParametreCalcul(*fichier, Byte(periode), "");
    return replaceGroupe(
        fichier, 1, [&](const F_PARCAL& t) { return t.FC_CodePeriode == periode; }, taux);
}

std::optional<std::vector<F_PARCAL>> computeTauxDeLaPeriode(int periode, const Periode& dates,
                                                            const std::function<bool()>& avance)
{
    std::vector<F_PARCAL> taux;
    for (const EffectifPrevu& categorie : categoriesDeSalaries()) {
        F_PARCAL& sien = taux.emplace_back();
        sien.FC_CodePeriode = Byte(periode);
        sien.FC_CodeCategorie = categorie.categorie;
    }
    std::vector<int> comptes(taux.size());
    const auto salaries = openFile<F_SAL>();
    for (const F_SAL& salarie : records(salaries, 1)) {
        const auto sien =
            std::ranges::find(taux, salarie.OR_Categorie, &F_PARCAL::FC_CodeCategorie);
        if (salarie.SA_Etat_Paie != EtatPaie::Parti && sien != taux.end()) {
            add(*sien, tauxHoraires(salarie, dates), 1);
            ++comptes[sien - taux.begin()];
        }
        if (!avance())
            return std::nullopt;
    }
    for (std::size_t i = 0; i < taux.size(); ++i) {
        for (Real F_PARCAL::*champ :
             {&F_PARCAL::FC_TauxSal_Budgete, &F_PARCAL::FC_TauxSal_Deductible,
              &F_PARCAL::FC_TauxPat_Budgete, &F_PARCAL::FC_TauxPat_Deductible})
            taux[i].*champ = comptes[i] == 0 ? 0 : arrondi(taux[i].*champ / comptes[i]);
        limitTauxDeductibles(taux[i]);
    }
    return taux;
}

void limitTauxDeductibles(F_PARCAL& taux)
{
    taux.FC_TauxSal_Deductible =
        std::min<double>(taux.FC_TauxSal_Deductible, taux.FC_TauxSal_Budgete);
    taux.FC_TauxPat_Deductible =
        std::min<double>(taux.FC_TauxPat_Deductible, taux.FC_TauxPat_Budgete);
}

} // namespace ravo
