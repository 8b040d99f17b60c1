#include "features/das/rules/das_amounts.h"

#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/item_totals.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/documents/paid_items.h"
#include "core/runtime/amounts.h"

namespace ravo {
namespace {

using D = F_DAS;

constexpr int montantSalarial = 3;
constexpr int montantPatronal = 5;
constexpr int lesDeuxMontants = ColonneRubrique::MontantGlobal;

enum class Rubriques { Cotisations, Autres, Toutes };

// An amount that the items marked with a bit add to, or subtract from.
struct Regle {
    Rubriques rubriques;
    char ensemble;
    int bit;
    int colonne;
    Real D::*champ;
    int taux = 0; // only the items of this tax rate
    int sens = 1; // -1 when the mark "adds" is the one that subtracts
};

constexpr Regle regles[] = {
    {Rubriques::Cotisations, 'A', 0, 1, &D::DS_TotalImposable, 1},
    {Rubriques::Cotisations, 'A', 0, 1, &D::DS_BaseImposableTaux1, 2},
    {Rubriques::Cotisations, 'A', 0, 1, &D::DS_BaseImposableTaux2, 3},
    {Rubriques::Toutes, 'A', 1, montantSalarial, &D::DS_RetenueSource},
    {Rubriques::Cotisations, 'B', 6, lesDeuxMontants, &D::DS_ImputPlafondEpargneRetraite},
    {Rubriques::Autres, 'B', 6, montantSalarial, &D::DS_ImputPlafondEpargneRetraite},
    {Rubriques::Autres, 'A', 5, montantSalarial, &D::DS_Expatriation},
    {Rubriques::Autres, 'A', 4, montantSalarial, &D::DS_FraisProfessionnels},
    {Rubriques::Autres, 'A', 3, montantSalarial, &D::DS_ChequesVacances},
    {Rubriques::Autres, 'B', 1, montantSalarial, &D::DS_RetenueSurSalaire},
    {Rubriques::Autres, 'B', 2, montantSalarial, &D::DS_NonDeduites},
    {Rubriques::Autres, 'B', 4, montantSalarial, &D::DS_RevenusDActivite, 0, -1},
    {Rubriques::Autres, 'B', 5, montantSalarial, &D::DS_AutresRevenusNetsImp},
    {Rubriques::Autres, 'G', 18, montantSalarial, &D::DS_SommesProvenantDUnCET},
};

constexpr int bitBrute = 7;
constexpr int bitPlafonnee = 6;
constexpr int casGeneral = 1;
constexpr int dernierCas = 7;
constexpr int autresRevenus = 5; // the special case that two kinds of items share

bool isCotisation(const F_RUB& rubrique)
{
    return rubrique.RU_type == RubriqueCotisation;
}

int sensDe(const F_RUB& rubrique, char ensemble, int bit)
{
    return sensDeclare(rubrique, Declaration(ensemble), bit);
}

void add(Real& total, int sens, const F_RUB& rubrique, int colonne, const PaieDAS& paie)
{
    if (sens != 0)
        total += sens * paie.rubrique(rubrique, colonne);
}

// The last rates that he paid.
double tauxDuCas(const F_RUB& rubrique, const PaieDAS& paie)
{
    const auto rate = [](const LignePayee& ligne, Element element) {
        return ligne.valeurs[std::size_t(element)];
    };
    const LignePayee* ligne =
        paie.paie.derniereLigne(rubrique.RU_Rubrique, paie.periode, [&](const LignePayee& each) {
            return rate(each, Element::TauxSalarial) != 0 || rate(each, Element::TauxPatronal) != 0;
        });
    if (!ligne)
        return 0;
    const double salarial = rate(*ligne, Element::TauxSalarial);
    const double patronal = rate(*ligne, Element::TauxPatronal);
    if (!rubrique.RU_PartSalariale)
        return patronal;
    return rubrique.RU_PartPatronal ? salarial + patronal : salarial;
}

// The social-security bases. An item of an accident risk declares that risk, not them.
void addBases(D& das, const F_RUB& rubrique, const PaieDAS& paie)
{
    if (rubrique.RU_DASRisque)
        return;
    const int capped = sensDe(rubrique, 'A', bitPlafonnee);
    if (rubrique.RU_BaseCSG) {
        add(das.DS_BaseCsg, capped, rubrique, 1, paie);
        return;
    }
    add(das.DS_Assiette, sensDe(rubrique, 'A', bitBrute), rubrique, ColonneRubrique::BaseCotisation,
        paie);
    if (capped == 0)
        return;
    const int cas = rubrique.RU_das_cas;
    if (cas <= casGeneral || cas > dernierCas) {
        add(das.DS_BaseDAS, capped, rubrique, 1, paie);
    } else {
        auto& part = das.DS_CasPart_[cas - casGeneral - 1];
        add(part.RemPlafonne, capped, rubrique, 1, paie);
        part.Taux = tauxDuCas(rubrique, paie);
    }
}

// A letter for each kind of benefit that he had.
void addBenefit(D& das, const F_RUB& rubrique, const PaieDAS& paie)
{
    constexpr QStringView lettres = u"NLVTA";
    if (sensDuCumul(rubrique, Cumul::AvantagesEnNature) == 0 ||
        rubrique.RU_das_avnat >= lettres.size() || paie.rubrique(rubrique, montantSalarial) == 0)
        return;
    const QString kinds = das.DS_NAvantagesNature;
    if (!kinds.contains(lettres[rubrique.RU_das_avnat]))
        das.DS_NAvantagesNature = kinds + lettres[rubrique.RU_das_avnat];
}

int sensDe(const TDefinitionHeures& ensemble, int indice)
{
    return ensemble.Plus.test(indice) ? 1 : ensemble.Moins.test(indice) ? -1 : 0;
}

void round(Real& value)
{
    value = ArrondiDecimales(0, value) + 0.0; // never "-0"
}

} // namespace

double PaieDAS::cumuls(const std::function<int(int)>& sens) const
{
    double sum = 0;
    for (const BulletinPaye& bulletin : paie.bulletins()) {
        if (!filtre(bulletin.affectation))
            continue;
        for (const auto& [numero, valeur] : bulletin.cumuls)
            sum += sens(numero) * valeur;
    }
    return sum;
}

double PaieDAS::heures(const std::function<int(int)>& sens) const
{
    double sum = 0;
    for (const BulletinPaye& bulletin : paie.bulletins()) {
        if (filtre(bulletin.affectation))
            sum += heuresDuBulletin(fichiers, bulletin, sens);
    }
    return sum;
}

void DAS_X2_CumuleRubriquesSalarie(F_DAS& das, const PaieDAS& paie, std::span<const F_RUB> items,
                                   const F_DAS0& parametres)
{
    for (const F_RUB& rubrique : items) {
        const bool cotisation = isCotisation(rubrique);
        // Not by their cumul, which months paid by another program lack.
        add(das.DS_VAvantagesNature, sensDuCumul(rubrique, Cumul::AvantagesEnNature), rubrique,
            montantSalarial, paie);
        for (const Regle& regle : regles) {
            if (regle.rubriques != Rubriques::Toutes &&
                (regle.rubriques == Rubriques::Cotisations) != cotisation)
                continue;
            if (regle.taux == 0 || rubrique.RU_DasTaux == regle.taux)
                add(das.*regle.champ, regle.sens * sensDe(rubrique, regle.ensemble, regle.bit),
                    rubrique, regle.colonne, paie);
        }
        if (cotisation) {
            addBases(das, rubrique, paie);
            continue;
        }
        auto& part = das.DS_CasPart_[autresRevenus];
        add(part.RemPlafonne, sensDe(rubrique, 'D', 20), rubrique, montantSalarial, paie);
        add(part.Taux, sensDe(rubrique, 'D', 23), rubrique, montantSalarial, paie);
        // Exempt overtime: the mark of its amount, or that of the days of rest sold.
        const int amount = sensDe(rubrique, 'G', 7);
        add(das.DS_RemunerationHSEtHCExo, amount != 0 ? amount : sensDe(rubrique, 'G', 8), rubrique,
            montantSalarial, paie);
        addBenefit(das, rubrique, paie);
    }
    das.DS_Deduites = paie.cumul(Cumul::NetImposable);
    das.DS_RevenusDActivite += das.DS_Deduites;
    das.DS_NonDeduites += paie.cumuls([&](int n) { return sensNonDeduit(parametres, n); });
    das.DS_HeureSalarie = paie.heures([&](int numero) {
        const int classe = BSEL_D_ClasseCumul(numero);
        return classe == CumulHorsClasse
                   ? 0
                   : sensDe(parametres.D0_DefCode1200_[classe], BSEL_D_IndiceCumul(numero));
    });
    das.DS_MoisPlusEt1200 = "00";
}

void DAS_X2_CodeAbsenceMontant(F_DAS& das)
{
    const auto none = [](std::initializer_list<double> values) {
        return std::ranges::all_of(values, [](double each) { return std::abs(each) < 0.5; });
    };
    const bool paid = !none({das.DS_Deduites, das.DS_Expatriation, das.DS_VAvantagesNature});
    const bool notDeducted = !none({das.DS_NonDeduites});
    const bool gross = !none({das.DS_Assiette});
    const bool capped =
        !none({das.DS_BaseDAS}) || std::ranges::any_of(das.DS_CasPart_, [&](const auto& part) {
            return !none({part.RemPlafonne, part.Taux});
        });
    das.DS_CodeAbsenceMontant = !gross && !capped && !paid ? "A"
                                : !capped && !paid         ? "D"
                                : !paid && !notDeducted    ? "I"
                                : !paid                    ? "K"
                                : !gross && !capped        ? "S"
                                : !capped                  ? "P"
                                                           : " ";
}

void DAS_X2_ArrondiSalarie(F_DAS& das)
{
    for (Real D::*const amount :
         {&D::DS_BaseDAS, &D::DS_Assiette, &D::DS_NonDeduites, &D::DS_Deduites, &D::DS_Expatriation,
          &D::DS_VAvantagesNature, &D::DS_FraisProfessionnels, &D::DS_ChequesVacances,
          &D::DS_TotalImposable, &D::DS_BaseImposableTaux1, &D::DS_BaseImposableTaux2,
          &D::DS_RetenueSource, &D::DS_BaseCsg, &D::DS_AutresRevenusNetsImp,
          &D::DS_RevenusDActivite, &D::DS_RetenueSurSalaire, &D::DS_ImputPlafondEpargneRetraite,
          &D::DS_RemunerationHSEtHCExo, &D::DS_SommesProvenantDUnCET})
        round(das.*amount);
    for (auto& part : das.DS_CasPart_)
        round(part.RemPlafonne);
    round(das.DS_CasPart_[autresRevenus].Taux);
}

std::bitset<groupesDeRisque> DAS_X2_CumuleEtablissement(StatistiquesDAS& site, const PaieDAS& paie,
                                                        std::span<const F_RUB> items, bool apprenti)
{
    constexpr std::pair<int, Real F_DAS2::*> taxables[] = {
        {1, &F_DAS2::DE_BaseImposable_TACDA},
        {2, &F_DAS2::DE_BaseImposable_FPCCDD},
        {3, &F_DAS2::DE_BaseImposable_FPC_Moins10},
        {20, &F_DAS2::DE_ContribSupplDApprentissage},
    };
    std::bitset<groupesDeRisque> groups;
    for (const F_RUB& rubrique : items) {
        if (!isCotisation(rubrique) || !paie.paie.contient(rubrique.RU_Rubrique, paie.periode))
            continue;
        const int group = rubrique.RU_DASRisque;
        if (group >= 1 && group <= groupesDeRisque) {
            groups.set(group - 1);
            if (!apprenti) {
                TGroupeRisque& totals = site.groupes[group - 1];
                add(totals.Assiette, sensDe(rubrique, 'A', bitBrute), rubrique,
                    ColonneRubrique::BaseCotisation, paie);
                add(totals.BaseDAS2, sensDe(rubrique, 'A', bitPlafonnee), rubrique, 1, paie);
            }
        }
        site.taxeSurSalaires += sensDe(rubrique, 'A', 0) * paie.rubrique(rubrique, montantPatronal);
        for (const auto& [element, base] : taxables)
            site.fiche.*base +=
                sensDe(rubrique, 'G', element) *
                paie.paie.assietteDue(rubrique.RU_Rubrique, paie.periode, paie.filtre);
    }
    return groups;
}

double DAS_X2_HeuresTravaillees(const PaieDAS& paie, const F_DAS0& parametres)
{
    constexpr int first = 80;
    constexpr int last = 128;
    return paie.heures([&](int numero) {
        return numero >= first && numero <= last ? sensDe(parametres.D0_DefHeureAT_[0], numero) : 0;
    });
}

void DAS_X2_MoyennesEtablissement(StatistiquesDAS& site)
{
    constexpr int uneDecimale = 1;
    for (int rang = 0; rang < groupesDeRisque; ++rang) {
        TGroupeRisque& group = site.groupes[rang];
        const int sum = group.Trimestre1 + group.Trimestre2 + group.Trimestre3 + group.Trimestre4;
        group.Moyenne = std::int16_t(sum == 0 ? 0 : std::max(1, sum / 4));
        if (site.salaries[rang] != 0)
            group.Hebdo = ArrondiDecimales(uneDecimale, site.heures[rang] / site.salaries[rang]);
        round(group.BaseDAS2);
        round(group.Assiette);
        round(group.TotalTravaillees);
    }
    for (Real F_DAS2::*const base :
         {&F_DAS2::DE_BaseImposable_TACDA, &F_DAS2::DE_BaseImposable_FPC_Moins10,
          &F_DAS2::DE_BaseImposable_FPCCDD, &F_DAS2::DE_ContribSupplDApprentissage})
        round(site.fiche.*base);
}

} // namespace ravo
