#include "payroll/plan/standard_plan.h"

#include "database/transaction.h"
#include "datamodel/company/company.h"
#include "datamodel/records/F_ACUMULERGHR.h"
#include "datamodel/records/F_GHR.h"
#include "datamodel/records/F_GROUPE.h"
#include "datamodel/records/F_TAB.h"
#include "datamodel/tables/code_masks.h"
#include "datamodel/tables/funds.h"
#include "datamodel/tables/table_types.h"
#include "payroll/constants/cumul_numbers.h"
#include "payroll/events/event_records.h"
#include "payroll/plan/plan_writer.h"
#include "platform/paths.h"

namespace ravo {

namespace {

constexpr int LastCodeTable = 33;

// The one clause of an entry.
const PlanClause& onlyClause(const PlanEntry& entry, const QString& keyword)
{
    if (entry.clauses.size() != 1 || entry.clauses.front().keyword != keyword)
        entry.refuse("une seule clause est attendue : " + keyword);
    return entry.clauses.front();
}

void writeGroup(PlanWriter& writer, const PlanEntry& entry)
{
    F_GROUPE groupe;
    groupe.GRP_Code = entry.codeWithin(groupe.GRP_Code.capacity);
    groupe.GRP_Intitule = entry.titleWithin(groupe.GRP_Intitule.capacity);
    writer.create(entry, groupe);
}

void writeFund(PlanWriter& writer, const PlanEntry& entry)
{
    F_KES caisse;
    initialiseCaisse(caisse);
    caisse.KE_Code = entry.number(LargestCode);
    caisse.KE_Intitule1 = entry.titleWithin(caisse.KE_Intitule1.capacity);
    for (const PlanClause& clause : entry.clauses) {
        if (clause.keyword == "nom")
            caisse.KE_Intitule2 = clause.words.join(' ');
        else if (clause.keyword == "nature")
            caisse.KE_NatureOrganisme = Byte(clause.choice(
                0, {"urssaf", "chomage", "retraite", "prevoyance", "mutuelle", "autre"}));
        else
            clause.refuseKeyword();
    }
    writer.create(entry, caisse);
}

void writeCode(PlanWriter& writer, const PlanEntry& entry)
{
    F_TAB code;
    const PlanClause table = onlyClause(entry, "table");
    code.TA_TypeTable = Byte(table.integer(0, 0, LastCodeTable));
    const bool nationality = code.TA_TypeTable == TypeTable::Nationalite;
    (nationality ? code.TA_CodeBilanSocial : code.TA_CodeISO2) = table.words.value(1);
    code.TA_Code = codeDeTableComplet(code.TA_TypeTable, entry.codeWithin(code.TA_Code.capacity));
    code.TA_Intitule = entry.titleWithin(code.TA_Intitule.capacity);
    writer.create(entry, code);
}

void writeNature(PlanWriter& writer, const PlanEntry& entry)
{
    F_GHR nature;
    nature.NE_Code = entry.codeWithin(nature.NE_Code.capacity);
    nature.NE_Intitule = entry.titleWithin(nature.NE_Intitule.capacity);
    nature.NE_ImpactDirect = 1;
    nature.NE_BaseDeCalcul.set(OptionNature::SaisieAuReel); // it is entered on the payslip
    for (const PlanClause& clause : entry.clauses) {
        F_ACUMULERGHR cible;
        cible.ACG_Nature = nature.NE_Code;
        if (clause.keyword == "conge") {
            nature.NE_ImprimableBulletin = 1;
            continue;
        }
        if (clause.keyword == "cumul") {
            cible.ACG_Constante = clause.integer(0, 1, LargestCode);
        } else if (clause.keyword == "rubrique") {
            cible.ACG_Type = VersRubrique;
            cible.ACG_Rubrique = writer.item(clause, 0);
            cible.ACG_Element = int(elementAt(clause, 1));
            cible.ACG_Operation = AjouteALaRubrique;
        } else {
            clause.refuseKeyword();
        }
        writer.create(entry, cible);
    }
    writer.create(entry, nature);
}

void addToDefinition(const PlanClause& clause, std::array<TDefinitionHeures, 3>& definition)
{
    for (const auto& [cumul, sign] : signedNumbers(clause)) {
        if (!isSetMember(cumul))
            clause.refuse(QString("le cumul %1 n'existe pas").arg(cumul));
        TDefinitionHeures& range = definition[BSEL_D_ClasseCumul(cumul)];
        (sign > 0 ? range.Plus : range.Moins).set(BSEL_D_IndiceCumul(cumul));
    }
}

void setReverseMode(PlanWriter& writer, const PlanEntry& entry, F_PAI& pai)
{
    auto& modes = pai.PP_CalculEnvers_.Modes;
    if (entry.clauses.size() != 2 || entry.clauses[0].keyword != "mode" ||
        entry.clauses[1].keyword != "rubrique")
        entry.refuse("deux clauses sont attendues : mode et rubrique");
    auto& mode = modes[entry.clauses[0].integer(0, 1, int(modes.size())) - 1];
    mode.Rubrique = writer.item(entry.clauses[1], 0);
    mode.Intitule = entry.titleWithin(mode.Intitule.capacity);
}

void setParameter(PlanWriter& writer, const PlanEntry& entry)
{
    F_PAI& pai = SocieteCourante->DonnePAI().fiche();
    if (entry.code == "calcul-envers") {
        setReverseMode(writer, entry, pai);
    } else if (entry.code == "heures-supplementaires") {
        for (const auto& [cumul, sign] : signedNumbers(onlyClause(entry, "cumuls")))
            BSEL_D_ModifieCumulEnsemble(pai.PP_DefHeuresSup.Ensembles, sign < 0, cumul);
    } else if (entry.code == "heures-absence") {
        addToDefinition(onlyClause(entry, "cumuls"), pai.PP_DefAbsence_);
    } else if (entry.code == "heures-travaillees") {
        addToDefinition(onlyClause(entry, "cumuls"), pai.PP_DefTotalHTrav_);
    } else if (entry.code == "heures-remunerees") {
        addToDefinition(onlyClause(entry, "cumuls"), pai.PP_DefHeuresRemunerees_);
    } else if (entry.code == "epargne-brut") {
        pai.PP_CstBrutEpargne = writer.value(onlyClause(entry, "valeur"), 0);
    } else if (entry.code == "epargne-anciennete") {
        pai.PP_CstAncienneteEpargne = writer.value(onlyClause(entry, "valeur"), 0);
    } else {
        entry.refuse("paramètre inconnu");
    }
}

struct PlanFile {
    const char* name;
    void (*write)(PlanWriter&, const PlanEntry&);
};

ResultatPlan load(const QString& folder, std::initializer_list<PlanFile> files)
{
    Class_PAI& pai = SocieteCourante->DonnePAI();
    pai.Charge();
    try {
        PlanWriter writer(folder);
        Transaction transaction;
        for (const PlanFile& file : files) {
            for (const PlanEntry& entry : writer.entries(file.name))
                file.write(writer, entry);
        }
        writer.checkReferences();
        if (!pai.Sauve() || !transaction.commit())
            throw PlanError(folder, "le plan ne peut être enregistré");
        return {};
    } catch (const PlanError& error) {
        pai.Charge();
        return {QString::fromUtf8(error.what())};
    }
}

} // namespace

QString dossierDuPlanStandard()
{
    return dataFolder() + "plan/";
}

ResultatPlan ChargePlanStandard(const QString& dossier)
{
    return load(dossier, {{"groupes.txt", writeGroup},
                          {"taux.txt", writeConstant},
                          {"constantes.txt", writeConstant},
                          {"cumuls.txt", writeCumul},
                          {"caisses.txt", writeFund},
                          {"rubriques.txt", writeItem},
                          {"natures.txt", writeNature},
                          {"tables.txt", writeCode},
                          {"parametres.txt", setParameter}});
}

ResultatPlan ChargeModelesStandard(const QString& dossier)
{
    return load(dossier, {{"modeles.txt", writeModel}});
}

} // namespace ravo
