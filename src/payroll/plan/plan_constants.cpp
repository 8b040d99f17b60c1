// The constants and cumuls of a plan.
#include "datamodel/records/F_CST.h"
#include "datamodel/records/F_CST_RUBRIQUE.h"
#include "datamodel/records/F_GROUPE.h"
#include "payroll/constants/constant_definition.h"
#include "payroll/constants/constant_rules.h"
#include "payroll/constants/cumul_numbers.h"
#include "payroll/plan/plan_writer.h"

namespace ravo {

namespace {

constexpr int LeaveYear = 1; // its closing mode, CT_Operande3
constexpr int LastControlCumul = 29;
constexpr int LastPredefinedValue = 201;

F_CST named(const PlanEntry& entry)
{
    F_CST constante;
    constante.CT_Code = entry.codeWithin(constante.CT_Code.capacity);
    constante.CT_Intitule = entry.titleWithin(constante.CT_Intitule.capacity);
    return constante;
}

void readChain(PlanWriter& writer, const PlanClause& clause, F_CST& c)
{
    clause.expectWords(3, 7);
    c.CT_TypeCst = ConstanteCalcul;
    c.CT_Constante1 = writer.value(clause, 0);
    const std::array operators{&c.CT_Operande1, &c.CT_Operande2, &c.CT_Operande3};
    const std::array values{&c.CT_Constante2, &c.CT_Constante3, &c.CT_Constante4};
    for (int step = 0; 2 * step + 1 < clause.words.size(); ++step) {
        *operators[step] =
            int(Operateur::Plus) + clause.choice(2 * step + 1, {"+", "-", "*", "/", "div", "mod"});
        *values[step] = writer.value(clause, 2 * step + 2);
    }
}

void readTest(PlanWriter& writer, const PlanClause& clause, F_CST& c)
{
    clause.expectWords(7, 7);
    c.CT_TypeCst = ConstanteTest;
    c.CT_Constante1 = writer.value(clause, 0);
    c.CT_Operande1 =
        int(Comparaison::Inferieur) + clause.choice(1, {"<", "<=", ">", ">=", "=", "<>"});
    c.CT_Constante2 = writer.value(clause, 2);
    clause.choice(3, {"alors"});
    c.CT_Constante3 = writer.value(clause, 4);
    clause.choice(5, {"sinon"});
    c.CT_Constante4 = writer.value(clause, 6);
}

void readPredefined(const PlanClause& clause, F_CST& c)
{
    clause.expectWords(1, 2);
    c.CT_TypeCst = ConstantePredefinie;
    c.CT_CodeOperateur = clause.integer(0, 0, LastPredefinedValue);
    c.CT_Operande1 = clause.words.size() > 1 ? clause.integer(1, 0, LargestCode) : 0;
}

void readDate(PlanWriter& writer, const PlanClause& clause, F_CST& c)
{
    clause.expectWords(2, 5);
    c.CT_TypeCst = ConstanteDate;
    c.CT_Operande1 = clause.integer(0, 0, int(FonctionDate::OccurrencesDuJour));
    const std::array values{&c.CT_Constante1, &c.CT_Constante2, &c.CT_Constante3, &c.CT_Constante4};
    for (int index = 1; index < clause.words.size(); ++index)
        *values[index - 1] = writer.value(clause, index);
}

void readItemSum(PlanWriter& writer, const PlanEntry& entry, const PlanClause& clause, F_CST& c)
{
    clause.expectWords(2, 2);
    c.CT_TypeCst = ConstanteSommeRubriques;
    c.CT_CodeOperateur = int(PeriodeConstante::Intermediaire);
    c.CT_Constante2 = Operand::ofCode(u"AA"); // the current period of the current year

    F_CST_RUBRIQUE ligne;
    BSEL_D_PoseCleRubriqueConstante(ligne, c.CT_Code, writer.item(clause, 0));
    ligne.CRB_Element = Byte(elementAt(clause, 1));
    ligne.CRB_Operation = LigneAjoutee;
    ligne.CRB_MontantsACumuler = MontantIntermediaire;
    writer.create(entry, ligne);
}

void readRule(PlanWriter& writer, const PlanEntry& entry, const PlanClause& clause, F_CST& c)
{
    if (c.CT_TypeCst != 0)
        clause.refuse("la constante a déjà une règle");
    if (clause.keyword == "valeur") {
        clause.expectWords(1, 1);
        c.CT_TypeCst = ConstanteValeur;
        c.CT_Constante1 = writer.value(clause, 0);
    } else if (clause.keyword == "calcul") {
        readChain(writer, clause, c);
    } else if (clause.keyword == "si") {
        readTest(writer, clause, c);
    } else if (clause.keyword == "predefinie") {
        readPredefined(clause, c);
    } else if (clause.keyword == "date") {
        readDate(writer, clause, c);
    } else if (clause.keyword == "prevu") {
        clause.expectWords(1, 1);
        c.CT_TypeCst = ConstanteEvenements;
        c.CT_CodeOperateur = int(PeriodeConstante::Evenements);
        c.CT_Constante1 = Operand::ofCode(clause.word(0));
    } else if (clause.keyword == "controle") {
        c.CT_TypeCst = ConstanteCumulControle;
        c.CT_Operande1 = clause.integer(0, 0, LastControlCumul);
    } else if (clause.keyword == "rubrique") {
        readItemSum(writer, entry, clause, c);
    } else {
        clause.refuseKeyword();
    }
}

void addToGroup(PlanWriter& writer, const PlanEntry& entry, const QString& groupe, int cumul)
{
    const auto groupes = writer.file<F_GROUPE>();
    PrepareCleGroupe(*groupes, groupe);
    if (!found(SCHERCHER(groupes, 1)))
        entry.refuse("groupe inconnu : " + groupe);
    BSEL_D_AjouteCumulEnsemble(groupes->GRP_EnsConstantes.Ensembles, cumul);
    if (!written(SMODIFIER(groupes)))
        entry.refuse("le groupe " + groupe + " ne peut être écrit");
}

} // namespace

void writeConstant(PlanWriter& writer, const PlanEntry& entry)
{
    F_CST constante = named(entry);
    for (const PlanClause& clause : entry.clauses) {
        if (clause.keyword == "memo") {
            constante.CT_CodeMemo = clause.word(0);
        } else if (clause.keyword == "arrondi") {
            constante.CT_Arrondi = Byte(clause.integer(0, 0, 4) + 1);
            if (clause.words.size() > 1)
                constante.CT_MethodeArrondi = Byte(clause.choice(1, {"bas", "haut"}) + 1);
        } else {
            readRule(writer, entry, clause, constante);
        }
    }
    if (constante.CT_TypeCst == 0)
        entry.refuse("la constante n'a pas de règle");
    writer.create(entry, constante);
}

void writeCumul(PlanWriter& writer, const PlanEntry& entry)
{
    F_CST constante = named(entry);
    constante.CT_TypeCst = ConstanteCumul;
    constante.ZR_CT_FlagInfosGenerales = MarqueConstante::Protegee; // the calculation relies on it
    constante.CT_CodeMemo = "CUMUL";
    QStringList groupes{"KELM"};
    for (const PlanClause& clause : entry.clauses) {
        if (clause.keyword == "cumul") {
            constante.CT_Operande1 = clause.integer(0, 1, LargestCode);
        } else if (clause.keyword == "defaut") {
            constante.CT_Constante1 = writer.value(clause, 0);
            constante.CT_Constante1.flags = Operand::Entered;
        } else if (clause.keyword == "remise") {
            constante.CT_Operande2 |= OptionCumul::RemisALaCloture;
        } else if (clause.keyword == "annee-conges") {
            constante.CT_Operande3 = LeaveYear;
        } else if (clause.keyword == "groupe") {
            groupes << clause.word(0);
        } else {
            clause.refuseKeyword();
        }
    }

    const auto constantes = writer.file<F_CST>();
    BSEL_D_PoseCleTypeNumero(*constantes, ConstanteCumul, constante.CT_Operande1);
    if (!isSetMember(constante.CT_Operande1) || found(SCHERCHER(constantes, 2)))
        entry.refuse("numéro de cumul absent, hors limites ou déjà pris");
    writer.create(entry, constante);
    for (const QString& groupe : groupes)
        addToGroup(writer, entry, groupe, constante.CT_Operande1);
}

} // namespace ravo
