// The constants and the amounts that a company defines.
#include "core/database/file_set.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_MONTANT.h"
#include "core/datamodel/records/F_MONTANTDEF.h"
#include "core/datamodel/records/F_QUESTION.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/constants/constant_files.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/platform/switches.h"
#include "core/runtime/text_forms.h"
#include "features/import/rules/kinds/records/field_checks.h"
#include "features/import/rules/kinds/records/record_rules.h"
#include "features/import/rules/kinds/records/replaced_lines.h"
#include "features/import/rules/report.h"

#include <QRegularExpression>

namespace ravo {

using namespace ErreurImportation;

namespace {

bool readBase(const File<F_CST>& constantes, const F_CST& suite)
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

int verifyRubriqueDeMontant(FicheLue& ligne)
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
    const F_MONTANT& montant = ligne.lue<F_MONTANT>();
    const int numero = montant.IdMontant;
    if (ligne.nouvelle() || numero == 0)
        return true;
    return remplaceGroupe<F_MONTANTDEF>(
        ligne, 3,
        [=](const File<F_MONTANTDEF>& lignes) { PrepareCleMontantDef(lignes, numero, 0, 0); },
        [=](const F_MONTANTDEF& each) {
            return each.MDF_IdMontant == numero || numeroDuMontant(each) == numero;
        });
}

// All the cumuls of an amount are in one record.
int verifyCumulDeMontant(FicheLue& ligne)
{
    F_MONTANTDEF& definition = ligne.lue<F_MONTANTDEF>();
    definition.MDF_IdMontant = numeroDuMontant(definition);
    if (definition.MDF_IdMontant == 0)
        return MontantInconnu;
    int cumul = 0;
    if (const int refus = readCumul(ligne.texte(2), cumul))
        return refus;
    const bool retranche = definition.MDF_Operation != 0;
    definition.MDF_Operation = 0;
    auto& plus = definition.MDF_EnsConstantesPlus.Ensembles;
    auto& moins = definition.MDF_EnsConstantesMoins.Ensembles;
    BSEL_D_RetireCumulEnsemble(retranche ? plus : moins, cumul);
    BSEL_D_AjouteCumulEnsemble(retranche ? moins : plus, cumul);
    return 0;
}

// An operand that names no constant is stored, and told.
void avertitOperandes(const FicheLue& ligne, std::initializer_list<const Operand*> operandes)
{
    for (const Operand* operande : operandes) {
        if (!constanteExiste(*operande))
            ligne.avertit(OperandeInconnu);
    }
}

// --- Constants. The rows of a scale, and the second condition of a test, follow the constant.

void cleConstante(RecordBytes fiche)
{
    F_CST& constante = ficheDe<F_CST>(fiche);
    constante.CT_Code = constante.CT_Code.text().toUpper();
    if (constante.CT_NoOrdre != 0)
        constante.CT_Code = codeDeSuite(constante.CT_Code);
}

static int verifySuite(FicheLue& ligne, F_CST& suite)
{
    const auto constantes = openFile<F_CST>();
    if (!readBase(constantes, suite))
        return SuiteSansConstante;
    const int type = constantes->CT_TypeCst;
    if (type != ConstanteTest && type != ConstanteBareme)
        return TypeDeConstante;
    if (!ligne.ecriteIci(constantes))
        return SuiteSeule;
    suite.CT_TypeCst = type;
    // Those of a scale have the comparison of the constant.
    return type == ConstanteBareme || hasKnownOperators(suite) ? 0 : int(HorsDesBornes);
}

// Lets an import write the constants of the payroll plan.
static bool ecritLePlan()
{
    return ParametrePresent(u"/DAZED", Qt::CaseInsensitive);
}

static int verifyTypeCumul(FicheLue& ligne, F_CST& constante)
{
    const bool known = !ligne.nouvelle();
    if (constante.CT_TypeCst == ConstanteCumul) {
        if (ecritLePlan())
            return 0;
        return known && ligne.avant<F_CST>().CT_TypeCst == ConstanteCumul &&
                       ligne.avant<F_CST>().CT_Operande1 == constante.CT_Operande1
                   ? 0
                   : int(ConstanteDuPlan);
    }
    constante.CT_TypeCst = ConstanteCumul;
    constante.CT_Operande1 = known ? int(ligne.avant<F_CST>().CT_Operande1)
                                   : BSEL_D_NumeroCumulLibre(nullptr, constante.CT_Operande1);
    return known || isSetMember(constante.CT_Operande1) ? 0 : int(PlusDeCumul);
}

// The first value of these two is a code, which a cell may hold as a number.
static int verifyCodeCite(F_CST& constante)
{
    Operand& cite = constante.CT_Constante1;
    const QString code = cite.isCode() ? cite.code().text() : QString::number(cite.value());
    if (constante.CT_TypeCst == ConstanteReponse) {
        cite = Operand::ofCode(code);
        return readQuestion(code) ? 0 : int(QuestionInconnue);
    }
    const QString nature = codeDeNature()(code);
    cite = Operand::ofCode(nature);
    const auto natures = openFile<F_GHR>();
    PrepareCleNatureEvenement(natures, nature);
    return found(SCHERCHER(natures, 1)) ? 0 : int(NatureEvenement);
}

// The item of a sum may stand on the constant itself, with its element.
static int verifyRubriqueCitee(const F_CST& constante)
{
    const Operand& rubrique = constante.CT_Constante1;
    if (rubrique.isCode() || rubrique.value() == 0)
        return 0;
    const auto rubriques = openFile<F_RUB>();
    PrepareCleRubrique(rubriques, int(rubrique.value()));
    if (!found(SCHERCHER(rubriques, 2)))
        return RubriqueInconnue;
    const int element = lowByte(constante.CT_Operande1);
    return element <= int(Element::BaseCotisation) &&
                   hasElement(rubriques->RU_type, rubriques->RU_Formule, Element(element))
               ? 0
               : int(SansFormule);
}

int verifyConstante(FicheLue& ligne)
{
    static const QRegularExpression form("^[0-9A-Z_]+$");
    F_CST& constante = ligne.lue<F_CST>();
    if (constante.CT_NoOrdre != 0)
        return verifySuite(ligne, constante);
    const QString code = constante.CT_Code.text();
    if (!form.match(code).hasMatch())
        return CodeDeConstante;

    const int type = constante.CT_TypeCst;
    const int avant = ligne.nouvelle() ? type : int(ligne.avant<F_CST>().CT_TypeCst);
    if (type != avant && !(avant == ConstanteCumul && type == ConstanteCumulUtilisateur))
        return TypeDeConstante;
    if (type < ConstanteCalcul || (type > ConstanteEvenements && type != ConstanteCumulUtilisateur))
        return TypeDeConstante;
    if (type == ConstantePredefinie && !ecritLePlan())
        return ConstanteDuPlan;
    if (type == ConstanteCumul || type == ConstanteCumulUtilisateur) {
        if (const int refus = verifyTypeCumul(ligne, constante))
            return refus;
    }
    if (type == ConstanteSommeRubriques) {
        if (const int refus = verifyRubriqueCitee(constante))
            return refus;
    }
    if (!hasKnownOperators(constante))
        return HorsDesBornes;
    constexpr int longueurAvecSuites = 8;
    const bool rows =
        type == ConstanteBareme || (type == ConstanteTest && constante.CT_Operande2 != 0);
    if (rows && ((ligne.nouvelle() && code.size() > longueurAvecSuites) ||
                 autreDetenteurDesSuites(constante.CT_Code)))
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
        if (const int refus = verifyCodeCite(constante))
            return refus;
    } else {
        avertitOperandes(
            ligne, {&constante.CT_Constante1, &constante.CT_Constante3, &constante.CT_Constante4});
        // That of a sum holds the letters of its period.
        if (type != ConstanteSommeCumuls && type != ConstanteSommeRubriques)
            avertitOperandes(ligne, {&constante.CT_Constante2});
    }
    constante.CT_CodeMemo = foldText(constante.CT_CodeMemo.text());
    return 0;
}

// Whether a line that the file has for a constant defines it further.
static bool precise(const F_CST& constante, int numero, RecordBytes ligne)
{
    if (numero == F_CST_RUBRIQUE::table().number())
        return ficheDe<F_CST_RUBRIQUE>(ligne).CRB_CodeConstante == constante.CT_Code;
    if (numero == F_CST_CUMUL::table().number())
        return ficheDe<F_CST_CUMUL>(ligne).CC_CodeConstante == constante.CT_Code;
    if (numero != F_CST::table().number())
        return false;
    const F_CST& suite = ficheDe<F_CST>(ligne);
    return suite.CT_NoOrdre != 0 &&
           (suite.CT_Code == constante.CT_Code || suite.CT_Code == codeDeSuite(constante.CT_Code));
}

// The defaults by model are in no line.
static bool remetLeDetail(const F_CST& avant, const DetailConstante& detail, bool refusee)
{
    const auto constantes = openFile<F_CST>();
    BSEL_D_PoseCleConstante(constantes, avant.CT_Code, 0);
    if (!found(SCHERCHER(constantes, 1)))
        return true;
    const DetailConstante donne = readDetail(*constantes);
    const bool rows = constantes->CT_TypeCst == ConstanteBareme
                          ? donne.bareme.size() > DetailConstante::MinLignesBareme
                          : hasSuites(*constantes) && !donne.incomplet;
    if (refusee || !(rows || !donne.rubriques.empty() || !donne.cumuls.empty())) {
        if (constantes->CT_TypeCst == ConstanteBareme) {
            constantes->CT_Operande3 = avant.CT_Operande3;
            if (!written(SMODIFIER(constantes)))
                return false;
        }
        return writeDetail(*constantes, detail);
    }
    DetailConstante complet = donne;
    complet.defauts = detail.defauts;
    return detail.defauts.empty() || writeDetail(*constantes, complet);
}

bool completeConstante(FicheLue& ligne)
{
    const F_CST& constante = ligne.lue<F_CST>();
    if (constante.CT_NoOrdre == 0) {
        if (ligne.nouvelle())
            return true;
        const F_CST avant = ligne.avant<F_CST>();
        ligne.remplaceDetail({.estALui = std::bind_front(precise, avant),
                              .remets = std::bind_front(remetLeDetail, avant, readDetail(avant))});
        return deleteDetail(avant);
    }
    // The constant knows how many rows follow it.
    const auto constantes = openFile<F_CST>();
    if (!readBase(constantes, constante) || constantes->CT_TypeCst != ConstanteBareme)
        return true;
    constantes->CT_Operande3 = constante.CT_NoOrdre;
    return written(SMODIFIER(constantes));
}

// A constant that is kept as it was gets no more lines.
static int verifySomme(const FicheLue& ligne, const CodeConstante& code, int type)
{
    const auto constantes = openFile<F_CST>();
    BSEL_D_PoseCleConstante(constantes, code, 0);
    if (!found(SCHERCHER(constantes, 1)) || constantes->CT_TypeCst != type)
        return Constante;
    return ligne.ecriteIci(constantes) || ligne.remplace(code.text().trimmed())
               ? 0
               : int(FicheConservee);
}

int verifyLigneRubriques(FicheLue& ligne)
{
    F_CST_RUBRIQUE& lignes = ligne.lue<F_CST_RUBRIQUE>();
    if (const int refus = verifySomme(ligne, lignes.CRB_CodeConstante, ConstanteSommeRubriques))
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

int verifyLigneCumuls(FicheLue& ligne)
{
    const F_CST_CUMUL& lignes = ligne.lue<F_CST_CUMUL>();
    const std::optional<F_CST> cumul = readConstante(lignes.CC_CodeConstanteCumulIndi.text());
    return cumul ? verifySomme(ligne, lignes.CC_CodeConstante, ConstanteSommeCumuls)
                 : int(Constante);
}

} // namespace ravo
