// The tables of codes for loans and training, and the indicators of the social report.
#include "core/datamodel/records/F_BIL.h"
#include "core/datamodel/records/F_TABGRH.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/indicators/indicators.h"
#include "core/payroll/plan/plan_writer.h"

namespace ravo {

void writeHrCode(PlanWriter& writer, const PlanEntry& entry)
{
    F_TABGRH code;
    if (entry.clauses.empty() || entry.clauses.front().keyword != "table")
        entry.refuse("la première clause doit être table");
    code.TG_TypeTable = Byte(entry.clauses.front().integer(0, 0, TypeTableGRH::MotifRefusReport));
    code.TG_Table = codeGRHComplet(code.TG_TypeTable, entry.codeWithin(code.TG_Table.capacity));
    code.TG_Intitule = entry.titleWithin(code.TG_Intitule.capacity);
    auto& infos = code.TG_;
    const std::map<QString, Byte*> flags = {
        {"retenu", &infos.ImpactPaie},   {"paliers", &infos.Paliers},
        {"baremes", &infos.UtilBaremes}, {"differentiel", &infos.Differentiel},
        {"collectif", &infos.TypeCout},  {"deductible", &infos.Deductible}};
    const std::map<QString, Real*> values = {{"tva", &infos.TauxTVA}, {"taux", &infos.TauxHT}};
    const std::map<QString, ValueRef> texts = {{"cerfa", infos.CodeCerfa},
                                               {"absence", infos.NatureAbsenceSociete},
                                               {"hors-travail", infos.NatureHorsTempsTravail}};
    const std::map<QString, std::pair<int, ValueRef>> codes = {
        {"domaine", {TypeTableGRH::Domaine, infos.Domaine}},
        {"groupe", {TypeTableGRH::RegroupementNatures, infos.CodeRegroupement}}};
    const std::map<QString, Byte*> kinds = {{"calcul", &infos.TypeCalcul},
                                            {"statut", &infos.TypeStatutSouhait}};
    for (const PlanClause& clause : entry.clauses | std::views::drop(1)) {
        if (const auto flag = flags.find(clause.keyword); flag != flags.end()) {
            *flag->second = 1;
        } else if (const auto value = values.find(clause.keyword); value != values.end()) {
            *value->second = clause.value(0).value();
        } else if (const auto text = texts.find(clause.keyword); text != texts.end()) {
            text->second.setText(clause.word(0));
        } else if (const auto linked = codes.find(clause.keyword); linked != codes.end()) {
            linked->second.second.setText(codeGRHComplet(linked->second.first, clause.word(0)));
        } else if (const auto kind = kinds.find(clause.keyword); kind != kinds.end()) {
            *kind->second = Byte(clause.integer(0, 0, 4));
        } else if (clause.keyword == "automatique") {
            Byte* const where[] = {&infos.CreationAutoStages, &infos.CreationAutoSessions,
                                   &infos.CreationAutoParticipants};
            for (int i = 0; i < clause.words.size(); ++i)
                *where[clause.choice(i, {"stages", "sessions", "participants"})] = 1;
        } else if (clause.keyword == "montants") {
            const bool step = code.TG_TypeTable == TypeTableGRH::Palier;
            (step ? infos.MontantInfPal : infos.MontantInfBar) = clause.value(0).value();
            (step ? infos.MontantSupPal : infos.MontantSupBar) = clause.value(1).value();
        } else if (clause.keyword == "mois") {
            infos.DureeMois = Int16(clause.integer(0, 1, 600));
        } else {
            clause.refuseKeyword();
        }
    }
    writer.create(entry, code);
}

void writeIndicator(PlanWriter& writer, const PlanEntry& entry)
{
    using namespace FormuleIndicateur;
    F_BIL indicateur;
    indicateur.IB_Code = codeIndicateur(entry.codeWithin(indicateur.IB_Code.capacity));
    indicateur.IB_Intitule = entry.titleWithin(indicateur.IB_Intitule.capacity);
    indicateur.IB_Imprimable = 1;
    indicateur.IB_Formule = Titre;
    for (const PlanClause& clause : entry.clauses) {
        const int formule =
            int(QStringList{"effectif", "somme", "effectif-paye", "somme-payee", "titre", "societe"}
                    .indexOf(clause.keyword));
        if (formule >= 0) {
            indicateur.IB_Formule = Byte(formule);
            if (formule <= SommePayee && !clause.words.isEmpty())
                indicateur.IB_Valeur = writer.value(clause, 0);
        } else if (clause.keyword == "expression") {
            indicateur.IB_Expression = clause.word(0);
        } else if (clause.keyword == "souligne") {
            indicateur.IB_Souligne = 1;
        } else if (clause.keyword == "monetaire") {
            indicateur.IB_Valeur.flags |= OperandeMonetaire;
        } else {
            clause.refuseKeyword();
        }
    }
    writer.create(entry, indicateur);
}

} // namespace ravo
