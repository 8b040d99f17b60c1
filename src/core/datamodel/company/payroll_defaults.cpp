// The payroll parameters that a new company starts with.
#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company_labels.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/company/run_mode.h"
#include "core/datamodel/helpers/record_creation.h"
#include "core/datamodel/records/F_CPG.h"
#include "core/forms/input_masks.h"
#include "core/runtime/calendar.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

namespace Label {
constexpr int FirstItemMemo = 120;
constexpr int FirstConstantMemo = 140;
constexpr int FirstPaymentMode = 155;
constexpr int FirstLanguage = 190;
constexpr int FirstAdvance = 200;
} // namespace Label

constexpr int cumulHeuresContrat = 81;
constexpr int cumulHeuresPeriode = 82;
constexpr int bulletinStandard = 12;
// Every item of the standard plan, which a payslip may come to have over the year, and others.
constexpr int grossAndNetLines = 120, contributionLines = 80;
constexpr int optionsAlwaysActive = 0x8600;

template <typename Texts>
void fillWithLabels(Texts& texts, int firstLabel, std::size_t from = 0)
{
    for (std::size_t i = from; i < texts.size(); ++i)
        texts[i] = LibelleCodeC(firstLabel + int(i));
}

template <typename Texts>
void fillWithMemoCodes(Texts& codes, int firstLabel)
{
    for (auto& code : codes)
        code = ConvertitCasse(LibelleCodeC(firstLabel++));
}

void setMask(F_PAI& pai, int numero, const QString& forme, int justification, char numerique = ' ')
{
    FixeStructureMasque(pai.PP_.Masque[numero - 1], int(forme.size()), forme, justification,
                        numerique);
}

void defaultPeriod(F_PAI& pai)
{
    pai.PP_AnneeEnCours = DonneAnneeSurQuatreChiffres(DonneDateDuJour());
    pai.PP_DebutAnnee = 1;
    pai.PP_FinAnnee = 12;
    pai.PP_MoisEnCours = 1;
    pai.PP_Mois_Ouvert = 1;
    pai.PP_CompteurCloture = 0;
}

void defaultCurrencies(F_PAI& pai)
{
    pai.PP_MonnaieTenuePaie.Code = LibelleCodeC(LibelleMonnaie::CodeEuro);
    pai.PP_MonnaieTenuePaie.Intitule = LibelleCodeC(LibelleMonnaie::NomDeLEuro);
    pai.PP_MonnaieEquivalence.Code = LibelleCodeC(LibelleMonnaie::CodeFranc);
    pai.PP_MonnaieEquivalence.Intitule = LibelleCodeC(LibelleMonnaie::NomDuFranc);
    pai.PP_TauxdeConversion = 6.55957F;
    pai.PP_MonnaieDeCotation = pai.PP_MonnaieTenuePaie.Code;
    pai.PP_CentiemeMonnaie = pai.PP_CentiemeDEquivalence =
        LibelleCodeC(LibelleMonnaie::CentimeDuFranc);
}

void defaultCodeMasks(F_PAI& pai)
{
    using namespace NumeroMasque;
    for (const int numero : {Departement, Service, Unite})
        setMask(pai, numero, "AAAA", 0);
    setMask(pai, Categorie, "EE", 1);
    setMask(pai, Etablissement, "EEEE", 1);
    setMask(pai, Matricule, "EEEE", 1);
}

void defaultAccountMasks(F_PAI& pai, const F_PAI* precedent)
{
    using namespace NumeroMasque;
    const QString forme =
        precedent ? precedent->PP_.Masque[CompteGeneral - 1].Forme.text() : "EEEEEEEE";
    setMask(pai, CompteGeneral, forme, 0, '0');
    setMask(pai, CompteAuxiliaire, "AAAAAAAA", 0);
    setMask(pai, CompteAnalytique, "AAAAAAAA", 0);
    pai.PP_GeneralAttente.clear();
    pai.PP_AnalytiqueAttente.clear();
}

void defaultCalculation(F_PAI& pai)
{
    pai.PP_MoisClotureConges = 5;
    pai.PP_Regularisation = 1;
    pai.PP_Plafond_Abat = 7622.451;
    pai.PP_RapportTB = 4.0;
    pai.PP_RapportTC = 8.0;
    pai.PP_MaxiBNSSal = pai.PP_MaxiBNSMod = grossAndNetLines;
    pai.PP_MaxiCOTSal = pai.PP_MaxiCOTMod = contributionLines;
    pai.PP_NbDecimales_Constante = pai.PP_NbDecimales_Taux = 3;
    pai.PP_NbDecimales_Nombre = pai.PP_NbDecimales_Base = pai.PP_NbDecimales_Montant = 2;
    pai.PP_DefTotalHTrav_[0].Plus.set(cumulHeuresPeriode);
    pai.PP_DefHeuresRemunerees_ = pai.PP_DefTotalHTrav_;
    pai.PP_SupressionSal = 0;
    // Or a second payslip of the month would replace the duplicate of the first.
    pai.PP_TypeDeCloture = 1;
    pai.PP_Imp_Entete = 1;
    fillWithLabels(pai.PP_ModePAiement, Label::FirstPaymentMode);
}

void defaultOptions(F_PAI& pai)
{
    fillWithMemoCodes(pai.PP_MemoConstante_.Table, Label::FirstConstantMemo);
    fillWithMemoCodes(pai.PP_MemoRubrique_.Table, Label::FirstItemMemo);
    pai.PP_DefAbsence_[0].Plus.set(cumulHeuresContrat);
    pai.PP_DefAbsence_[0].Moins.set(cumulHeuresPeriode);
    pai.PP_FormatAAAAMMJJ = 1;
    pai.PP_Gestion_RapportTBTC = 0;
    pai.PP_ReportConges = 1;
    pai.PP_GestionDuplicatas = 1;
    pai.PP_Gestion_Anciennete = 1;
    pai.PP_TypeBulletin = bulletinStandard;
    pai.PP_HistoriquesAuto = pai.PP_HistoriquesNon = {};
    pai.PP_PNMPour6 = pai.PP_PNMPourAvantage = 1;
    pai.PP_DossierBTP = 0;
}

} // namespace

// The text "GEN" reads "<account>;<title>;<D, C or M>".
bool Class_PAI::createDefaultAccount() const
{
    constexpr Byte defaultAccountFlag = 0x80;
    const std::vector<KeyedText> texts = programTextsWithPrefix(u"GEN");
    const File<F_CPG> comptes = openFile<F_CPG>(Base());
    if (texts.empty() || !comptes)
        return true;

    const QStringList parts = texts.front().text.split(u';');
    DefinitMasqueSaisie(NumeroMasque::CompteGeneral, NumeroMasque::CompteGeneral);
    F_CPG compte;
    compte.CG_Compte = MASQUE_Applique(NumeroMasque::CompteGeneral, false, parts.value(0));
    compte.CG_Intitule = parts.value(1);
    compte.CG_IntituleAbrege = parts.value(1);
    compte.CG_Sens = std::max(QStringView(u"DCM").indexOf(parts.value(2).left(1)), qsizetype(0));
    compte.ZR_CG_Caracteristique = defaultAccountFlag;
    return createIfMissing(comptes, compte);
}

bool Class_PAI::ValeursParDefaut(ModeDefauts mode, const F_PAI* precedent)
{
    const bool creation = mode == ModeDefauts::Creation;
    const bool complete = creation || mode == ModeDefauts::Complement;
    const bool newAccounts = creation || mode == ModeDefauts::ComptesRepris;

    if (mode != ModeDefauts::Complement)
        defaultPeriod(record_);
    if (creation) {
        defaultCodeMasks(record_);
        defaultCalculation(record_);
    }
    if (complete) {
        defaultCurrencies(record_);
        defaultOptions(record_);
    }
    if (newAccounts)
        defaultAccountMasks(record_, precedent);
    if (mode == ModeDefauts::ComptesConserves)
        DefinitMasqueSaisie(NumeroMasque::CompteGeneral, NumeroMasque::CompteGeneral);

    constexpr std::size_t advancesOfThePlan = 5;
    fillWithLabels(record_.PP_Tab_Acomptes, Label::FirstAdvance, complete ? 0 : advancesOfThePlan);
    fillWithLabels(record_.PP_Tab_Langue, Label::FirstLanguage);
    FixeStructureMasque(record_.PP_Beneficiaire, 10, "AAAAAAAAAA", 0);
    record_.PP_DerNoPret = 0;
    record_.PP_MaxiCumul = 650;
    record_.PP_MaxiCumul2 = 20;
    record_.PP_OptionsActives |= optionsAlwaysActive;
    record_.PP_DossierLumane = 0;

    if (EstModeTraitementLot())
        return true;
    Transaction transaction(databaseOf(Base()));
    return (!newAccounts || createDefaultAccount()) && Sauve() && transaction.commit();
}

} // namespace ravo
