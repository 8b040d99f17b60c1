#include "features/dadsu/rules/generation/amounts.h"

#include "core/payroll/calculation/item_totals.h"

namespace ravo {
namespace {

using P = F_TDU_PERIODE;
using T = TotauxPeriode;
using R = RegleMontant;

constexpr unsigned annuelles = 1 << GenreDADSU::Complete | 1 << GenreDADSU::TDS;
constexpr unsigned avecChomage = annuelles | 1 << GenreDADSU::Mensuelle;
constexpr int tous = 0xFFFF;

// The marks are those of the "RUD" texts of the item's screen.
// clang-format off
const RegleMontant regles[] = {
    {R::Cotisations, 'V', 0, 1, &P::BaseChomage, nullptr, avecChomage},
    {R::Cotisations, 'D', 5, 1, &P::BaseCRDS},
    {R::Cotisations, 'B', 6, 252, &P::EpargneRetraite},
    {R::Cotisations, 'D', 10, 1, &P::BaseForfaitSocial, nullptr, annuelles},
    {R::Cotisations, 'D', 17, 250, &P::BruteRetraitePublique, nullptr, tous, R::Publique},
    {R::Cotisations, 'D', 18, 1, &P::PlafonneeRetraitePublique, nullptr, tous, R::Publique},
    {R::Cotisations, 'D', 21, 250, &P::Traitement, nullptr, tous, R::Fonctionnaire},
    {R::Cotisations, 'D', 19, 250, &P::BruteCongesBTP},
    {R::Cotisations, 'D', 24, 1, &P::BaseIntemperies},
    {R::Cotisations, 'D', 25, 1, &P::BaseOPPBTP},
    {R::Cotisations, 'G', 11, 5, &P::DeductionPatronale},
    {R::Cotisations, 'G', 10, 3, &P::ReductionSalariale},
    {R::Cotisations, 'A', 0, 1, nullptr, &T::basesTaxeNormale, tous, R::Aucune, &F_RUB::RU_DasTaux, 1},
    {R::Cotisations, 'A', 0, 1, nullptr, &T::basesTaxeMajoree, tous, R::Aucune, &F_RUB::RU_DasTaux, 2},
    {R::Cotisations, 'A', 0, 1, nullptr, &T::basesTaxeSecond, tous, R::Aucune, &F_RUB::RU_DasTaux, 3},
    {R::Cotisations, 'A', 0, 5, nullptr, &T::montantTaxe, tous, R::Aucune, &F_RUB::RU_DasTaux, 1},
    {R::Cotisations, 'A', 0, 5, nullptr, &T::montantTaxe, tous, R::Aucune, &F_RUB::RU_DasTaux, 2},
    {R::Cotisations, 'A', 0, 5, nullptr, &T::montantTaxe, tous, R::Aucune, &F_RUB::RU_DasTaux, 3},

    {R::Autres, 'G', 0, 3, &P::TitresRestaurant, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeAutresSommesExonerees, 0},
    {R::Autres, 'G', 0, 3, &P::TransportPublic, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeAutresSommesExonerees, 1},
    {R::Autres, 'G', 0, 3, &P::TransportPersonnel, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeAutresSommesExonerees, 2},
    {R::Autres, 'G', 0, 3, &P::CompteEpargneTemps, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeAutresSommesExonerees, 3},
    {R::Autres, 'G', 0, 3, &P::AutreSommeExoneree, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeAutresSommesExonerees, 4},
    {R::Autres, 'D', 26, 3, &P::Participation, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeDEpargneSalariale, 0},
    {R::Autres, 'D', 26, 3, &P::Interessement, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeDEpargneSalariale, 1},
    {R::Autres, 'D', 26, 3, &P::Abondement, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeDEpargneSalariale, 2},
    {R::Autres, 'D', 26, 3, &P::Dividende, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeDEpargneSalariale, 3},
    {R::Autres, 'D', 26, 3, &P::PrimePartage, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeDEpargneSalariale, 4},
    {R::Autres, 'D', 29, 0, &P::ActionsNombre, nullptr, annuelles, R::Aucune, &F_RUB::RU_Formule, 1},
    {R::Autres, 'D', 29, 1, &P::ActionsValeur, nullptr, annuelles, R::Aucune, &F_RUB::RU_Formule, 1, 100},
    {R::Autres, 'G', 15, 0, &P::OptionsNombre, nullptr, annuelles},
    {R::Autres, 'G', 15, 1, &P::OptionsValeur, nullptr, annuelles},
    {R::Autres, 'G', 14, 3, &P::GainActions, nullptr, annuelles},
    {R::Autres, 'G', 18, 3, &P::Preretraite, nullptr, annuelles},
    {R::Autres, 'W', 30, 3, &P::AutresIndemnites, nullptr, annuelles},
    {R::Autres, 'W', 27, 3, &P::IndemniteAutreLegale, nullptr, annuelles},
    {R::Autres, 'D', 30, 3, &P::MiseALaRetraite, nullptr, annuelles},
    {R::Autres, 'D', 31, 3, &P::DepartVolontaire, nullptr, annuelles},
    {R::Autres, 'V', 6, 3, &P::IndemniteLicenciement, nullptr, annuelles},
    {R::Autres, 'V', 10, 3, &P::IndemniteRetraite, nullptr, annuelles},
    {R::Autres, 'G', 9, 0, &P::HeuresSupNombre, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeDeRemunerationHS, 0, 100},
    {R::Autres, 'G', 9, 0, &P::ComplementairesNombre, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeDeRemunerationHS, 1, 100},
    {R::Autres, 'G', 9, 0, &P::ChoisiesNombre, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeDeRemunerationHS, 2, 100},
    {R::Autres, 'G', 9, 0, &P::ForfaitHeuresNombre, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeDeRemunerationHS, 3, 100},
    {R::Autres, 'G', 9, 0, &P::ForfaitJoursNombre, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeDeRemunerationHS, 4, 100},
    {R::Autres, 'G', 9, 0, &P::AutresHeuresNombre, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeDeRemunerationHS, 25, 100},
    {R::Autres, 'G', 7, 3, &P::HeuresSupMontant, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeDeRemunerationHS, 0},
    {R::Autres, 'G', 7, 3, &P::ComplementairesMontant, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeDeRemunerationHS, 1},
    {R::Autres, 'G', 7, 3, &P::ChoisiesMontant, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeDeRemunerationHS, 2},
    {R::Autres, 'G', 7, 3, &P::ForfaitHeuresMontant, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeDeRemunerationHS, 3},
    {R::Autres, 'G', 7, 3, &P::ForfaitJoursMontant, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeDeRemunerationHS, 4},
    {R::Autres, 'G', 7, 3, &P::AutresHeuresMontant, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeDeRemunerationHS, 25},
    {R::Autres, 'G', 8, 3, &P::JoursRachetes, nullptr, annuelles},
    {R::Autres, 'G', 16, 3, nullptr, &T::preavis, 1 << GenreDADSU::Mensuelle, R::Depart},
    {R::Autres, 'B', 1, 3, &P::RetenueAvantages},
    {R::Autres, 'B', 2, 3, nullptr, &T::complementFiscal},
    {R::Autres, 'D', 2, 3, &P::CongesPlafonnes},
    {R::Autres, 'A', 5, 3, &P::Expatriation},
    {R::Autres, 'D', 20, 3, &P::Intemperies},
    {R::Autres, 'A', 4, 3, &P::FraisProfessionnels},
    {R::Autres, 'A', 3, 3, &P::ChequesVacances},
    {R::Autres, 'D', 6, 0, nullptr, &T::heuresChomage},
    {R::Autres, 'B', 6, 3, &P::EpargneRetraite},
    {R::Autres, 'D', 1, 3, &P::Impatriation},
    {R::Autres, 'D', 3, 3, nullptr, &T::fondsCompensation, tous, R::FondsCompensation},
    {R::Autres, 'D', 21, 3, &P::Traitement, nullptr, tous, R::Fonctionnaire},
    {R::Autres, 'D', 22, 3, &P::BaseCongesBTP},
    {R::Autres, 'D', 23, 3, &P::IndemniteCongesBTP},

    {R::Cotisations, 'D', 27, 5, &P::RetraiteSupplementaire, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeFinanceAvantagesPart, 0},
    {R::Cotisations, 'D', 27, 5, &P::PrevoyanceFinancee, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeFinanceAvantagesPart, 1},
    {R::Cotisations, 'D', 27, 5, &P::ChequesEmploi, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeFinanceAvantagesPart, 2},
    {R::Cotisations, 'D', 27, 5, &P::AutreAvantageFinance, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeFinanceAvantagesPart, 3},
    {R::Autres, 'D', 27, 3, &P::RetraiteSupplementaire, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeFinanceAvantagesPart, 0},
    {R::Autres, 'D', 27, 3, &P::PrevoyanceFinancee, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeFinanceAvantagesPart, 1},
    {R::Autres, 'D', 27, 3, &P::ChequesEmploi, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeFinanceAvantagesPart, 2},
    {R::Autres, 'D', 27, 3, &P::AutreAvantageFinance, nullptr, annuelles, R::Aucune, &F_RUB::RU_TypeFinanceAvantagesPart, 3},
    {R::Toutes, 'B', 4, 3, nullptr, &T::aDeduire},
    {R::Toutes, 'A', 1, 3, &P::RetenueSource},
};
// clang-format on

// The two social-security bases and that of the CSG share their marks. An item of an accident risk
// declares that risk, not them.
const RegleMontant baseBrute{R::Cotisations, 'A', 7, 250, &P::BaseBrute};
const RegleMontant basePlafonnee{R::Cotisations, 'A', 6, 1, &P::BasePlafonnee};
const RegleMontant baseCsg{R::Cotisations, 'A', 6, 1, &P::BaseCSG};

// Monthly allowances are marked by their kind alone.
const RegleMontant indemnites{R::Autres, 0, 0, 3};
constexpr int derniereIndemnite = 4;

bool applies(const RegleMontant& regle, const SituationPeriode& situation)
{
    if (!(regle.genres >> situation.genre & 1))
        return false;
    switch (regle.condition) {
    case RegleMontant::Publique:
        return situation.retraitePublique;
    case RegleMontant::Fonctionnaire:
        return situation.retraitePublique && situation.fonctionnaire;
    case RegleMontant::FondsCompensation:
        return situation.retraitePublique && situation.fondsCompensation;
    case RegleMontant::Depart:
        return situation.parti;
    default:
        return true;
    }
}

Real& allowance(F_TDU_PERIODE& periode, int kind)
{
    return kind == derniereIndemnite ? periode.IndemniteMensuelle4
                                     : periode.IndemnitesMensuelles[kind - 1];
}

} // namespace

int UGENUTIL_ModeBaseDAS(const F_RUB& rubrique)
{
    constexpr int bits = 0b11000000;
    if (rubrique.RU_DASRisque || !((rubrique.RU_DASEnPlus | rubrique.RU_DASEnMoins) & bits))
        return 0;
    return rubrique.RU_BaseCSG ? 2 : 1;
}

RubriqueDeclaree::RubriqueDeclaree(const F_RUB& item) : rubrique(item)
{
    const auto mark = [this](const RegleMontant& regle) {
        if (const int sens = sensDeclare(rubrique, Declaration(regle.ensemble), regle.bit))
            marques_.push_back({&regle, sens});
    };
    if (const int mode = isCotisation() ? UGENUTIL_ModeBaseDAS(rubrique) : 0) {
        mark(baseBrute);
        mark(mode == 2 ? baseCsg : basePlafonnee);
    }
    const auto kind = isCotisation() ? RegleMontant::Cotisations : RegleMontant::Autres;
    for (const RegleMontant& regle : regles) {
        if (regle.rubriques & kind && (!regle.detail || rubrique.*regle.detail == regle.valeur))
            mark(regle);
    }
    const int allowanceKind = rubrique.RU_TypeDIndemnitesVerseesM;
    if (rubrique.RU_type == RubriqueBrut && allowanceKind >= 1 &&
        allowanceKind <= derniereIndemnite)
        marques_.push_back({&indemnites, 1});
}

bool RubriqueDeclaree::isCotisation() const
{
    return rubrique.RU_type == RubriqueCotisation;
}

void RubriqueDeclaree::add(MontantsPeriode& montants, const HistoriqueDePaie& paie,
                           const Periode& jours, const SituationPeriode& situation) const
{
    for (const auto& [regle, sens] : marques_) {
        if (!applies(*regle, situation))
            continue;
        const double sum =
            sens * regle->facteur * paie.rubrique(rubrique.RU_Rubrique, regle->colonne, jours);
        if (regle->champ)
            montants.periode.*regle->champ += sum;
        else if (regle->total)
            montants.totaux.*regle->total += sum;
        else
            allowance(montants.periode, rubrique.RU_TypeDIndemnitesVerseesM) += sum;
    }
}

} // namespace ravo
