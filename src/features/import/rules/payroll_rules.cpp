// The payroll's parameters: constants, items, funds, models and questions.
#include "features/import/rules/record_rules.h"

#include "core/database/file_set.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/datamodel/lines/model_lines.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_ACTE.h"
#include "core/datamodel/records/F_ACTION.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_CHOIX.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_GROUPE.h"
#include "core/datamodel/records/F_GROUPEBMOD.h"
#include "core/datamodel/records/F_MONTANT.h"
#include "core/datamodel/records/F_MONTANTDEF.h"
#include "core/datamodel/records/F_QUESTION.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_REPONSE.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/lookups.h"
#include "core/datamodel/tables/pay_items.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/field_input.h"
#include "core/payroll/calculation/formulas.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/item_elements.h"
#include "core/payroll/calculation/payslip_line.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/constants/constant_files.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/entry/answers.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/entry/question_kinds.h"
#include "core/payroll/parameters/fund_dependents.h"
#include "core/payroll/parameters/item_usage.h"
#include "core/platform/switches.h"
#include "core/runtime/text.h"
#include "features/import/rules/field_checks.h"
#include "features/import/rules/import_journal.h"

#include <QRegularExpression>

namespace ravo {

using namespace ErreurImportation;

namespace {

template <typename R>
R& as(RecordBytes fiche)
{
    return *reinterpret_cast<R*>(fiche.data());
}

// An operand that names no constant is stored, and told.
void avertitOperandes(const FicheLue& ligne, std::initializer_list<const Operand*> operandes)
{
    for (const Operand* operande : operandes) {
        if (!constanteExiste(*operande))
            ligne.avertit(OperandeInconnu);
    }
}

ShortString<5> memo(const ShortString<5>& code)
{
    return foldText(code.text());
}

bool litBase(const File<F_CST>& constantes, const F_CST& suite)
{
    CodeConstante code;
    code.assignBytes(suite.CT_Code.trimmedBytes().substr(2));
    BSEL_D_PoseCleConstante(constantes, code, 0);
    return found(SCHERCHER(constantes, 1));
}

} // namespace

// --- The amounts that the company defines

static int numeroDuMontant(const F_MONTANTDEF& ligne)
{
    const auto montants = openFile<F_MONTANT>();
    PrepareCleMontant(montants, ligne.MDF_CodeDAppartenance, ligne.MDF_CodeMontant);
    return found(SCHERCHER(montants, 1)) ? int(montants->IdMontant) : 0;
}

int verifieRubriqueDeMontant(FicheLue& ligne)
{
    F_MONTANTDEF& definition = ligne.lue<F_MONTANTDEF>();
    definition.MDF_IdMontant = numeroDuMontant(definition);
    if (definition.MDF_IdMontant == 0)
        return MontantInconnu;
    const auto rubriques = openFile<F_RUB>();
    PrepareCleRubrique(rubriques, definition.MDF_CodeRubrique);
    if (!found(SCHERCHER(rubriques, 2)))
        return RubriqueInconnue;
    const bool known =
        definition.MDF_Element <= int(Element::MontantPatronal) &&
        hasElement(rubriques->RU_type, rubriques->RU_Formule, Element(definition.MDF_Element));
    return known ? 0 : int(SansFormule);
}

// The lines that follow it in the file define it anew.
bool completeMontant(FicheLue& ligne)
{
    const int montant = ligne.lue<F_MONTANT>().IdMontant;
    if (ligne.nouvelle() || montant == 0)
        return true;
    const auto lignes = openFile<F_MONTANTDEF>();
    PrepareCleMontantDef(lignes, montant, 0, 0);
    return deleteGroup(lignes, 3,
                       [=](const F_MONTANTDEF& each) { return each.MDF_IdMontant == montant; });
}

// All the cumuls of an amount are in one record.
int verifieCumulDeMontant(FicheLue& ligne)
{
    F_MONTANTDEF& definition = ligne.lue<F_MONTANTDEF>();
    definition.MDF_IdMontant = numeroDuMontant(definition);
    if (definition.MDF_IdMontant == 0)
        return MontantInconnu;
    const auto constantes = openFile<F_CST>();
    BSEL_D_PoseCleConstante(constantes, ligne.texte(2), 0);
    if (!found(SCHERCHER(constantes, 1)))
        return Constante;
    if (constantes->CT_TypeCst != ConstanteCumul)
        return PasUnCumul;
    const bool retranche = definition.MDF_Operation != 0;
    definition.MDF_Operation = 0;
    auto& plus = definition.MDF_EnsConstantesPlus.Ensembles;
    auto& moins = definition.MDF_EnsConstantesMoins.Ensembles;
    BSEL_D_RetireCumulEnsemble(retranche ? plus : moins, constantes->CT_Operande1);
    BSEL_D_AjouteCumulEnsemble(retranche ? moins : plus, constantes->CT_Operande1);
    return 0;
}

// --- Constants. The rows of a scale, and the second condition of a test, follow the constant.

void cleConstante(RecordBytes fiche)
{
    F_CST& constante = as<F_CST>(fiche);
    constante.CT_Code = constante.CT_Code.text().toUpper();
    if (constante.CT_NoOrdre != 0)
        constante.CT_Code = codeDeSuite(constante.CT_Code);
}

static std::optional<F_QUESTION> litQuestion(const ShortString<10>& code)
{
    const auto questions = openFile<F_QUESTION>();
    PrepareCleQuestion(questions, code);
    return found(SCHERCHER(questions, 2)) ? std::optional(*questions) : std::nullopt;
}

static int verifieSuite(FicheLue& ligne, F_CST& suite)
{
    const auto constantes = openFile<F_CST>();
    if (!litBase(constantes, suite))
        return SuiteSansConstante;
    const int type = constantes->CT_TypeCst;
    if (type != ConstanteTest && type != ConstanteBareme)
        return TypeDeConstante;
    if (!ligne.ecriteIci(constantes))
        return SuiteSeule;
    suite.CT_TypeCst = type;
    return 0;
}

static int verifieTypeCumul(FicheLue& ligne, F_CST& constante)
{
    const bool known = !ligne.nouvelle();
    if (constante.CT_TypeCst == ConstanteCumul) {
        return known && ligne.avant<F_CST>().CT_TypeCst == ConstanteCumul &&
                       ligne.avant<F_CST>().CT_Operande1 == constante.CT_Operande1
                   ? 0
                   : int(ConstanteDuPlan);
    }
    constante.CT_TypeCst = ConstanteCumul;
    const auto constantes = openFile<F_CST>();
    if (known)
        constante.CT_Operande1 = ligne.avant<F_CST>().CT_Operande1;
    else if (constante.CT_Operande1 < Cumul::PremierUtilisateur ||
             !BSEL_D_CumulSansConstante(constantes, constante.CT_Operande1))
        constante.CT_Operande1 = BSEL_D_NumeroCumulLibre(constantes);
    return 0;
}

// The first value of these two is a code, which a cell may hold as a number.
static int verifieCodeCite(F_CST& constante)
{
    Operand& cite = constante.CT_Constante1;
    const QString code = cite.isCode() ? cite.code().text() : QString::number(cite.value());
    if (constante.CT_TypeCst == ConstanteReponse) {
        cite = Operand::ofCode(code);
        return litQuestion(code) ? 0 : int(QuestionInconnue);
    }
    const QString nature = codeDeNature()(code);
    cite = Operand::ofCode(nature);
    const auto natures = openFile<F_GHR>();
    PrepareCleNatureEvenement(natures, nature);
    return found(SCHERCHER(natures, 1)) ? 0 : int(NatureEvenement);
}

int verifieConstante(FicheLue& ligne)
{
    static const QRegularExpression form("^[0-9A-Z_]+$");
    F_CST& constante = ligne.lue<F_CST>();
    if (constante.CT_NoOrdre != 0)
        return verifieSuite(ligne, constante);
    const QString code = constante.CT_Code.text();
    if (!form.match(code).hasMatch())
        return CodeDeConstante;

    const int type = constante.CT_TypeCst;
    const int avant = ligne.nouvelle() ? type : int(ligne.avant<F_CST>().CT_TypeCst);
    if (type != avant && !(avant == ConstanteCumul && type == ConstanteCumulUtilisateur))
        return TypeDeConstante;
    if (type < ConstanteCalcul || (type > ConstanteEvenements && type != ConstanteCumulUtilisateur))
        return TypeDeConstante;
    if (type == ConstantePredefinie && !ParametrePresent(u"/DAZED", Qt::CaseInsensitive))
        return ConstanteDuPlan;
    if (type == ConstanteCumul || type == ConstanteCumulUtilisateur) {
        if (const int refus = verifieTypeCumul(ligne, constante))
            return refus;
    }
    constexpr int longueurAvecSuites = 8;
    const bool rows =
        type == ConstanteBareme || (type == ConstanteTest && constante.CT_Operande2 != 0);
    if (rows && (code.size() > longueurAvecSuites || autreDetenteurDesSuites(constante.CT_Code)))
        return CodeTropLong;
    if (type == ConstanteCalcul) {
        // A chain ends at its first missing operator.
        const bool third = constante.CT_Operande1 != 0 && constante.CT_Operande2 != 0;
        if (!third || constante.CT_Operande3 == 0)
            constante.CT_Constante4 = {};
        if (!third) {
            constante.CT_Constante3 = {};
            constante.CT_Operande3 = 0;
        }
        if (constante.CT_Operande1 == 0) {
            constante.CT_Constante2 = {};
            constante.CT_Operande2 = 0;
        }
    }
    if (type == ConstanteReponse || type == ConstanteEvenements) {
        if (const int refus = verifieCodeCite(constante))
            return refus;
    } else {
        avertitOperandes(ligne, {&constante.CT_Constante1, &constante.CT_Constante2,
                                 &constante.CT_Constante3, &constante.CT_Constante4});
    }
    constante.CT_CodeMemo = memo(constante.CT_CodeMemo);
    return 0;
}

bool completeConstante(FicheLue& ligne)
{
    const F_CST& constante = ligne.lue<F_CST>();
    if (constante.CT_NoOrdre == 0)
        return ligne.nouvelle() || supprimeDetail(ligne.avant<F_CST>());
    // The constant knows how many rows follow it.
    const auto constantes = openFile<F_CST>();
    if (!litBase(constantes, constante) || constantes->CT_TypeCst != ConstanteBareme)
        return true;
    constantes->CT_Operande3 = constante.CT_NoOrdre;
    return written(SMODIFIER(constantes));
}

// A constant that is kept as it was gets no more lines.
static int verifieSomme(const FicheLue& ligne, const CodeConstante& code, int type)
{
    const auto constantes = openFile<F_CST>();
    BSEL_D_PoseCleConstante(constantes, code, 0);
    if (!found(SCHERCHER(constantes, 1)) || constantes->CT_TypeCst != type)
        return Constante;
    return ligne.ecriteIci(constantes) || ligne.remplace(code.text().trimmed())
               ? 0
               : int(FicheConservee);
}

int verifieLigneRubriques(FicheLue& ligne)
{
    F_CST_RUBRIQUE& lignes = ligne.lue<F_CST_RUBRIQUE>();
    if (const int refus = verifieSomme(ligne, lignes.CRB_CodeConstante, ConstanteSommeRubriques))
        return refus;
    if (lignes.CRB_CodeRubrique == 0)
        return 0;
    const auto rubriques = openFile<F_RUB>();
    PrepareCleRubrique(rubriques, lignes.CRB_CodeRubrique);
    if (!found(SCHERCHER(rubriques, 2)))
        return RubriqueInconnue;
    const int element = lignes.CRB_Element;
    if (element > int(Element::BaseCotisation) ||
        !hasElement(rubriques->RU_type, rubriques->RU_Formule, Element(element)))
        lignes.CRB_Element = Byte(Element::MontantSalarial);
    return 0;
}

int verifieLigneCumuls(FicheLue& ligne)
{
    const F_CST_CUMUL& lignes = ligne.lue<F_CST_CUMUL>();
    const std::optional<F_CST> cumul = litConstante(lignes.CC_CodeConstanteCumulIndi.text());
    return cumul ? verifieSomme(ligne, lignes.CC_CodeConstante, ConstanteSommeCumuls)
                 : int(Constante);
}

// --- Items

// A contribution's DUCS code is one of its fund's.
static int verifieCodeDucs(const FicheLue& ligne, F_RUB& rubrique)
{
    if (rubrique.RU_Caisse == 0 || rubrique.RU_CodeDUCS.isBlank() ||
        (!ligne.nouvelle() && ligne.avant<F_RUB>().RU_CodeDUCS == rubrique.RU_CodeDUCS &&
         ligne.avant<F_RUB>().RU_Caisse == rubrique.RU_Caisse))
        return 0;
    const QString code = codeDeCaisse(TypeTable::CodeDUCS, rubrique.RU_Caisse,
                                      rubrique.RU_CodeDUCS.text().trimmed());
    const auto codes = openFile<F_TAB>();
    for (const int nominal : {0, 1}) {
        TABLE_PrepareCleComplete(codes, TypeTable::CodeDUCS, rubrique.RU_Caisse, nominal, code,
                                 rubrique.RU_CodeCommunePourCodeDucs);
        if (!hasRecord(SCHERCHER(codes, 2)) || codes->TA_TypeTable != TypeTable::CodeDUCS ||
            codes->TA_Caisse != rubrique.RU_Caisse || codes->TA_Code.text() != code)
            continue;
        rubrique.RU_CodeDUCS = codes->TA_Code.text();
        rubrique.RU_CodeCommunePourCodeDucs = codes->TA_CodeCommune;
        rubrique.RU_TauxNominalPourCodeDucs = codes->TA_TauxNominal;
        return 0;
    }
    return CodeDucsInconnu;
}

int verifieRubrique(FicheLue& ligne)
{
    F_RUB& rubrique = ligne.lue<F_RUB>();
    if (rubrique.RU_type < RubriqueBrut || rubrique.RU_type > RubriqueNet)
        return TypeDeRubriqueAbsent;
    if (rubrique.RU_type == RubriqueCotisation && rubrique.RU_Caisse != 0 &&
        !litCaisse(rubrique.RU_Caisse))
        return CaisseInconnue;
    if (const int refus = verifieCodeDucs(ligne, rubrique))
        return refus;
    if (!ligne.nouvelle()) {
        const F_RUB& avant = ligne.avant<F_RUB>();
        if (avant.RU_type != rubrique.RU_type)
            return TypeDeRubrique;
        if (avant.RU_Formule != rubrique.RU_Formule)
            return FormuleDeRubrique;
        if (avant.RU_gain != rubrique.RU_gain)
            return SensDeRubrique;
        if (rubrique.RU_NoDOrdre == 0)
            rubrique.RU_NoDOrdre = avant.RU_NoDOrdre;
        if (rubrique.RU_NoDOrdre != avant.RU_NoDOrdre)
            return OrdreDeRubrique;
    } else {
        F_RUB defauts{};
        defauts.RU_type = rubrique.RU_type;
        defauts.RU_Formule = rubrique.RU_Formule;
        fixeDefautsDuType(defauts);
        initialiseElements(defauts);
        for (const Element element : elementsDUneRubrique)
            operandeDeRubrique(rubrique, element).flags |=
                operandeDeRubrique(defauts, element).flags;
        defauts.RU_gain = 0; // a deduction
        ligne.complete(defauts);
        const bool given = rubrique.RU_NoDOrdre != 0;
        if (!given)
            rubrique.RU_NoDOrdre = CalculeNumeroOrdreRubrique(rubrique);
        if (!numeroOrdreLibre(rubrique)) {
            if (given)
                return OrdrePris;
            rubrique.RU_NoDOrdre = numeroOrdreApres(rubrique.RU_type, rubrique.RU_NoDOrdre);
        }
    }
    auto& e = rubrique.RU_Elements_;
    if (!ligne.options.montants) {
        static const F_RUB vide{};
        const auto& avant = (ligne.nouvelle() ? vide : ligne.avant<F_RUB>()).RU_Elements_;
        const auto lu = [&](auto element) {
            return e.*element == avant.*element ? &(vide.RU_Elements_.*element) : &(e.*element);
        };
        using E = std::remove_cvref_t<decltype(e)>;
        if (estCalcule({lu(&E::Nombre), lu(&E::BaseDeCalcul), lu(&E::TauxSalarial)}))
            e.MontantSal = avant.MontantSal;
        if (estCalcule({lu(&E::Nombre), lu(&E::BaseDeCalcul), lu(&E::TauxPat)}))
            e.MontantPat = avant.MontantPat;
    }
    for (const Element element : elementsDUneRubrique)
        avertitOperandes(ligne, {&operandeDeRubrique(rubrique, element)});
    rubrique.RU_CodeMemo = memo(rubrique.RU_CodeMemo);
    return 0;
}

bool poseCumuls(F_RUB& rubrique, const QString& numeros, bool soustraits)
{
    static const QRegularExpression separators("[ ,+]+");
    constexpr int dernier = 255;
    const int sens = soustraits ? -1 : 1;
    for (int cumul = 1; cumul <= dernier; ++cumul) {
        if (sensDuCumul(rubrique, cumul) == sens)
            fixeSensDuCumul(rubrique, cumul, 0);
    }
    const QStringList all = numeros.split(separators, Qt::SkipEmptyParts);
    return std::ranges::all_of(
        all, [&](const QString& each) { return fixeSensDuCumul(rubrique, each.toInt(), sens); });
}

bool completeRubrique(FicheLue& ligne)
{
    const F_RUB& rubrique = ligne.lue<F_RUB>();
    const bool stopped =
        !ligne.nouvelle() && ligne.avant<F_RUB>().RU_activite != 0 && rubrique.RU_activite == 0;
    return !stopped || retireRubriquePartout(rubrique);
}

// --- Funds

void prepareCaisse(RecordBytes fiche)
{
    initialiseCaisse(as<F_KES>(fiche));
}

int verifieCaisse(FicheLue& ligne)
{
    F_KES& caisse = ligne.lue<F_KES>();
    if (caisse.KE_Code <= 0)
        return CodeDeCaisse;
    auto& code = caisse.KE_DUCS_.Code;
    static const QRegularExpression form("^[AEL]+$");
    if (!form.match(code.Forme.text()).hasMatch())
        return FormeInvalide;
    code.Longueur = Byte(code.Forme.text().size());
    // The codes on file have the stored form.
    if (!ligne.nouvelle() && ligne.avant<F_KES>().KE_DUCS_.Code.Forme != code.Forme) {
        code = ligne.avant<F_KES>().KE_DUCS_.Code;
        ligne.avertit(FormeConservee);
    }
    prendContact(ligne, &F_KES::KE_CodeContact);
    return 0;
}

bool completeCaisse(FicheLue& ligne)
{
    return reporteCaissePrincipale(ligne.lue<F_KES>());
}

void prepareModele(RecordBytes fiche)
{
    constexpr Byte bulletinStandard = 23;
    as<F_BMOD>(fiche).BM_ChoixTypeBulletin = bulletinStandard;
}

int verifieModele(FicheLue& ligne)
{
    return ligne.lue<F_BMOD>().BM_Code > 0 ? 0 : int(CleInvalide);
}

// A model keeps the groups that the file gives it.
bool completeGroupeDeModele(FicheLue& ligne)
{
    const int modele = ligne.lue<F_GROUPEBMOD>().BM_BulletinModele;
    const auto liens = openFile<F_GROUPEBMOD>();
    PrepareCleGroupeBulletinModele(liens, modele, "");
    return changeGroup(
        liens, 1, [=](const F_GROUPEBMOD& lien) { return lien.BM_BulletinModele == modele; },
        [&](const F_GROUPEBMOD&) { return ligne.ecriteIci(liens) || written(SDETRUIRE(liens)); });
}

// The constants that it groups, by their codes.
int verifieGroupe(FicheLue& ligne)
{
    static const QRegularExpression separateurs("[ ,+]+");
    const QStringList codes = ligne.texte(2).toUpper().split(separateurs, Qt::SkipEmptyParts);
    EnsembleCumuls ensemble{};
    for (const QString& code : codes) {
        const std::optional<F_CST> constante = litConstante(code);
        if (!constante || constante->CT_TypeCst != ConstanteCumul)
            return constante ? int(PasUnCumul) : int(OperandeInconnu);
        BSEL_D_AjouteCumulEnsemble(ensemble, constante->CT_Operande1);
    }
    if (!codes.isEmpty())
        ligne.lue<F_GROUPE>().GRP_EnsConstantes.Ensembles = ensemble;
    return 0;
}

// --- The items of a payslip model: its lines are keyed by its counter, not by its code

bool completeLigneModele(FicheLue& ligne)
{
    const F_COTMOD& lue = ligne.lue<F_COTMOD>();
    TBaseF& files = ligne.owner.files();
    const auto modeles = files.add<F_BMOD>();
    const auto rubriques = files.add<F_RUB>();
    PrepareCleBulletinModele(modeles, lue.CM_NumMod);
    PrepareCleRubrique(rubriques, lue.CM_Numero);
    if (!found(SCHERCHER(modeles, 1)) || !found(SCHERCHER(rubriques, 2)))
        return false;
    const int compteur = BMOD_DonneCompteurNumero(modeles);
    if (!Lire_Mod_0(files, compteur))
        return false;
    Class_BulletinModele& lignes = Get_PBulletinModele(files);
    const auto store = [&]<typename R>(R* line, auto& elements) {
        if (!line)
            return false;
        const auto take = [](Operand& to, const Operand& from) {
            if (from.isEntered())
                to = from;
        };
        elements(*line, take);
        return BMOD_X_Ecr_rub_Mod(lignes, *line) && Ecrire_Mod_0(files, compteur);
    };
    F_COTMOD calculee = lue;
    auto& typed = calculee.CM_Rubrique_;
    if (!ligne.options.montants) {
        if (estCalcule({&typed.Elt.Nombre, &typed.Elt.BaseDeCalcul, &typed.Elt.TauxSalarial}))
            typed.Elt.MontantSal = {};
        if (estCalcule({&typed.Elt.Nombre, &typed.Elt.BaseDeCalcul, &typed.Elt.TauxPat}))
            typed.Elt.MontantPat = {};
    }
    if (rubriques->RU_type == RubriqueCotisation) {
        const auto fill = [&](F_COTMOD& line, auto take) {
            auto& to = line.CM_Rubrique_;
            to.ModeActive = 1;
            take(to.Elt.Nombre, typed.Elt.Nombre);
            take(to.Elt.BaseDeCalcul, typed.Elt.BaseDeCalcul);
            take(to.Elt.TauxSalarial, typed.Elt.TauxSalarial);
            take(to.Elt.MontantSal, typed.Elt.MontantSal);
            take(to.Elt.TauxPat, typed.Elt.TauxPat);
            take(to.Elt.MontantPat, typed.Elt.MontantPat);
            take(to.Plafond, typed.Plafond);
            take(to.Plancher, typed.Plancher);
            take(to.RapportTB, typed.RapportTB);
            take(to.RapportTC, typed.RapportTC);
            take(to.Base, typed.Base);
        };
        return store(BMOD_X_Free_rub_Mod<F_COTMOD>(lignes, lue.CM_Numero), fill);
    }
    const auto fill = [&](F_BNSMOD& line, auto take) {
        auto& to = line.RM_Rubrique_;
        to.ModeActive = 1;
        take(to.EltNombre, typed.Elt.Nombre);
        take(to.EltBaseDeCalcul, typed.Elt.BaseDeCalcul);
        take(to.EltTauxSal, typed.Elt.TauxSalarial);
        take(to.EltMontantSal, typed.Elt.MontantSal);
    };
    return store(BMOD_X_Free_rub_Mod<F_BNSMOD>(lignes, lue.CM_Numero), fill);
}

// --- Questions

void prepareQuestion(RecordBytes fiche)
{
    as<F_QUESTION>(fiche).QUEST_EnActivite = 1;
}

// What the answer goes to: an item, or a constant that holds a value of its own.
static int verifieLien(F_QUESTION& question)
{
    const QString code = question.QUEST_Entite.text().trimmed();
    const int type = question.QUEST_TypeDeLaQuestion;
    if (code.isEmpty())
        return type == TypeReponse::Rubrique || type == TypeReponse::Constante ? int(CleAbsente)
                                                                               : 0;
    if (type == TypeReponse::Rubrique || (type != TypeReponse::Constante && !code[0].isLetter())) {
        const auto rubriques = openFile<F_RUB>();
        PrepareCleRubrique(rubriques, code.toInt());
        return found(SCHERCHER(rubriques, 2)) ? 0 : int(RubriqueInconnue);
    }
    const std::optional<F_CST> constante = litConstante(code);
    if (!constante)
        return Constante;
    question.QUEST_Entite = constante->CT_Code.text();
    const int nature = question.QUEST_NatureDeLaQuestion;
    const int wanted = nature == NatureQuestion::Societe    ? ConstanteValeur
                       : nature == NatureQuestion::Bulletin ? ConstanteCumul
                                                            : int(constante->CT_TypeCst);
    return constante->CT_TypeCst == wanted ? 0 : int(CleInvalide);
}

int verifieQuestion(FicheLue& ligne)
{
    F_QUESTION& question = ligne.lue<F_QUESTION>();
    if (question.QUEST_Code.text().startsWith('$'))
        return QuestionReservee;
    if (!ligne.nouvelle()) {
        const F_QUESTION& avant = ligne.avant<F_QUESTION>();
        if (avant.QUEST_NatureDeLaQuestion != question.QUEST_NatureDeLaQuestion ||
            avant.QUEST_TypeDeLaQuestion != question.QUEST_TypeDeLaQuestion)
            return QuestionDifferente;
    }
    question.QUEST_NoOrdre = 0;
    return verifieLien(question);
}

// Its choices follow it in the file.
bool completeQuestion(FicheLue& ligne)
{
    if (ligne.nouvelle())
        return true;
    const ShortString<10> code = ligne.lue<F_QUESTION>().QUEST_Code;
    const auto choix = openFile<F_CHOIX>();
    PrepareCleChoix(choix, code, 0);
    for (const F_CHOIX& each : recordsFromKey(choix, 1)) {
        if (each.QUEST_CODE != code)
            break;
        if (!written(SDETRUIRE(choix)))
            return false;
    }
    return true;
}

int verifieChoix(FicheLue& ligne)
{
    constexpr int dernier = 299;
    const F_CHOIX& choix = ligne.lue<F_CHOIX>();
    if (!litQuestion(choix.QUEST_CODE))
        return QuestionInconnue;
    return choix.CHOIX_IndiceChoix >= 0 && choix.CHOIX_IndiceChoix <= dernier ? 0
                                                                              : int(NumeroDeChoix);
}

// As an answer sheet shows it. Nothing for a text that is no answer to that question.
static std::optional<double> valeurDeReponse(const F_QUESTION& question, const QString& texte)
{
    switch (question.QUEST_TypeDeLaQuestion) {
    case TypeReponse::NonOui: {
        const QString word = foldText(texte);
        const bool yes = word == "OUI" || word == "1";
        return yes || word == "NON" || word == "0" ? std::optional<double>(yes) : std::nullopt;
    }
    case TypeReponse::Choix: {
        const auto choix = openFile<F_CHOIX>();
        PrepareCleChoix(choix, question.QUEST_Code, 0);
        for (const F_CHOIX& each : recordsFromKey(choix, 1)) {
            if (each.QUEST_CODE != question.QUEST_Code)
                break;
            if (each.CHOIX_IntituleReponse.text() == texte ||
                QString::number(each.CHOIX_IndiceChoix) == texte)
                return each.CHOIX_IndiceChoix;
        }
        return std::nullopt;
    }
    case TypeReponse::Date: {
        const std::optional<DayNumber> date = parseDate(texte);
        return date ? std::optional<double>(*date) : std::nullopt;
    }
    case TypeReponse::Valeur:
    case TypeReponse::Rubrique:
    case TypeReponse::Constante:
        return parseNumber(texte);
    default:
        return 0;
    }
}

// Stored, and passed on to what the question is linked to.
static int enregistreReponse(FicheLue& ligne, const F_QUESTION& question, ValeurReponse valeur)
{
    TBaseF& files = ligne.owner.files();
    const QString matricule = ligne.lue<F_REPONSE>().SA_Matricule;
    const auto salaries = files.add<F_SAL>();
    const auto fiche = files.add<F_RENSSAL>();
    const bool ofEmployee = !isBlank(matricule);
    if (ofEmployee) {
        if (!found(ChercheSalarie(salaries, matricule)) ||
            !LIRE_SAL(files, salaries->SA_No_Salarie, LireSal::Tout))
            return SalarieInconnu;
        const auto rubriques = openFile<F_RUB>();
        PrepareCleRubrique(rubriques, EntierDepuisChaine(question.QUEST_Entite));
        if (found(SCHERCHER(rubriques, 2)) &&
            !activeRubrique(Get_PBulletinSalarie(files), rubriques))
            return BulletinPlein;
    }
    TGestionReponses reponses(ligne.owner, NiveauReponses(question.QUEST_NatureDeLaQuestion));
    reponses.ConstruitLignes(matricule);
    const auto own = std::ranges::find_if(reponses.lignes, [&](const LigneReponse& each) {
        return each.question.QUEST_Code == question.QUEST_Code;
    });
    if (own == reponses.lignes.end())
        return ReponseImpossible;
    own->valeur = std::move(valeur);
    if (!own->modifiee())
        return 0;
    if (!reponses.EnregistreReponses(matricule))
        return EcritureRefusee;
    if (!ofEmployee || question.QUEST_Entite.isBlank())
        return 0;
    remetACalculer(fiche);
    return enregistreSalarie(files) ? 0 : int(EcritureRefusee);
}

int verifieReponse(FicheLue& ligne)
{
    const F_REPONSE& reponse = ligne.lue<F_REPONSE>();
    const std::optional<F_QUESTION> question = litQuestion(reponse.QUEST_Code);
    const int nature = question ? int(question->QUEST_NatureDeLaQuestion) : NatureQuestion::Toutes;
    const bool asked = nature == NatureQuestion::Societe || nature == NatureQuestion::Salarie ||
                       nature == NatureQuestion::Bulletin;
    if (!asked || (nature == NatureQuestion::Societe) != reponse.SA_Matricule.isBlank())
        return QuestionInconnue;
    if (question->QUEST_EnActivite == 0)
        return QuestionInactive;
    const std::optional<double> valeur = valeurDeReponse(*question, ligne.texte(2));
    if (!valeur)
        return ReponseImpossible;
    const auto stored = openFile<F_REPONSE>();
    PrepareCleReponse(stored, reponse.SA_Matricule, reponse.QUEST_Code);
    const QString designation = (reponse.QUEST_Code.text() + ' ' + reponse.SA_Matricule.text());
    if (found(SCHERCHER(stored, 1)) && !ligne.remplace(designation.simplified()))
        return FicheConservee;
    const bool text = question->QUEST_TypeDeLaQuestion == TypeReponse::Texte;
    return enregistreReponse(ligne, *question, {*valeur, text ? ligne.texte(2) : QString()});
}

int verifieAction(FicheLue& ligne)
{
    return !ligne.nouvelle() && ligne.avant<F_ACTION>().ACTION_NatureDAction !=
                                    ligne.lue<F_ACTION>().ACTION_NatureDAction
               ? int(ActionDifferente)
               : 0;
}

// What an action does. The line may also describe the action itself.
int verifieDetailDAction(FicheLue& ligne)
{
    enum Nature { SurLaPaie = 0, AlEmbauche = 11 };
    enum Cible { UnModele = 0, UneConstante = 3 };
    const F_ACTE& acte = ligne.lue<F_ACTE>();
    const auto actions = openFile<F_ACTION>();
    PrepareCleAction(actions, acte.ACTION_Code);
    const bool exists = found(SCHERCHER(actions, 2));
    F_ACTION action = exists ? F_ACTION(*actions) : F_ACTION();
    const LigneDeFiche& lue = ligne.autre(F_ACTION::table());
    const int nature = action.ACTION_NatureDAction;
    lue.poseDans(octetsDe(action));
    if (exists && action.ACTION_NatureDAction != nature)
        return ActionDifferente;
    const int cible = acte.ACTE_TypeDacte;
    const bool known = action.ACTION_NatureDAction == SurLaPaie    ? cible >= 2 && cible <= 4
                       : action.ACTION_NatureDAction == AlEmbauche ? cible <= 2
                                                                   : false;
    if (!known)
        return CibleDAction;
    const QString code = acte.ACTE_CodeEntite.text().trimmed();
    if (cible == UneConstante) {
        if (!litConstante(code))
            return Constante;
    } else if (cible == UnModele) {
        const auto modeles = openFile<F_BMOD>();
        PrepareCleBulletinModele(modeles, code.toInt());
        if (!found(SCHERCHER(modeles, 1)))
            return Modele;
    } else if (const int rubrique = code.toInt(); rubrique != 0) {
        const auto rubriques = openFile<F_RUB>();
        PrepareCleRubrique(rubriques, rubrique);
        if (!found(SCHERCHER(rubriques, 2)))
            return RubriqueInconnue;
    }
    if (exists && action == *actions)
        return 0;
    if (!exists)
        action.ACTION_Code = acte.ACTION_Code;
    *actions = action;
    return written(exists ? SMODIFIER(actions) : SCREER(actions)) ? 0 : int(EcritureRefusee);
}

// An action keeps the details that the file gives it.
bool completeDetailDAction(FicheLue& ligne)
{
    const ShortString<10> action = ligne.lue<F_ACTE>().ACTION_Code;
    const auto actes = openFile<F_ACTE>();
    PrepareCleActe(actes, action, 0, "");
    return changeGroup(
        actes, 1, [&](const F_ACTE& acte) { return acte.ACTION_Code == action; },
        [&](const F_ACTE&) { return ligne.ecriteIci(actes) || written(SDETRUIRE(actes)); });
}

} // namespace ravo
