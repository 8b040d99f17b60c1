// The questions of the pay assistant, with their groups.
#include "core/datamodel/records/F_CHOIX.h"
#include "core/datamodel/records/F_GROUPE.h"
#include "core/datamodel/records/F_QUESTION.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/plan/plan_writer.h"

namespace ravo {

// An entry with no clause is a group.
void writeQuestion(PlanWriter& writer, const PlanEntry& entry)
{
    if (entry.clauses.empty()) {
        F_GROUPE groupe;
        groupe.GRP_Code = entry.code;
        groupe.GRP_Intitule = entry.title;
        writer.create(entry, groupe);
        return;
    }
    F_QUESTION question;
    question.QUEST_Code = entry.code;
    question.QUEST_Intitule = entry.title;
    question.QUEST_EnActivite = 1;
    int choices = 0;
    for (const PlanClause& clause : entry.clauses) {
        if (clause.keyword == "niveau") {
            question.QUEST_NatureDeLaQuestion = Byte(clause.integer(0, 0, 12));
        } else if (clause.keyword == "groupe") {
            question.QUEST_Groupe = clause.word(0);
        } else if (clause.keyword == "type") {
            question.QUEST_TypeDeLaQuestion = Byte(clause.integer(0, 0, 6));
        } else if (clause.keyword == "lien") {
            question.QUEST_Entite = clause.word(0);
        } else if (clause.keyword == "element") {
            question.QUEST_ELEM = Byte(clause.integer(0, 0, 11));
        } else if (clause.keyword == "choix") {
            F_CHOIX choix;
            PrepareCleChoix(choix, entry.code, ++choices);
            choix.CHOIX_IntituleReponse = clause.words.join(' ');
            writer.create(entry, choix);
        } else {
            clause.refuseKeyword();
        }
    }
    writer.create(entry, question);
}

} // namespace ravo
