#include "core/maintenance/sample/sample_readers.h"

#include "core/datamodel/records/TRibCFONB.h"
#include "core/forms/field_input.h"
#include "core/forms/input_masks.h"

namespace ravo::sample {

void read(const PlanEntry& entry, const Readers& readers)
{
    for (const PlanClause& clause : entry.clauses) {
        if (!readers.contains(clause.keyword))
            clause.refuseKeyword();
        readers.at(clause.keyword)(clause);
    }
}

DayNumber dateAt(const PlanClause& clause, int index)
{
    const std::optional<DayNumber> day = parseDate(clause.word(index));
    if (!day)
        clause.refuse("une date est attendue");
    return *day;
}

Reader into(ValueRef field)
{
    return [field](const PlanClause& clause) {
        const QString text = clause.words.join(' ');
        if (field.isText() && text.size() > field.capacity())
            clause.refuse("le texte est trop long");
        else if (field.isText())
            field.setText(text);
        else if (field.type() == ValueRef::Type::Day)
            field.setNumber(dateAt(clause, 0));
        else
            field.setNumber(clause.value(0).value());
    };
}

QString inMask(int mask, const QString& code)
{
    return MASQUE_Applique(mask, false, code, 255);
}

Reader codeInto(int mask, ValueRef field)
{
    return [=](const PlanClause& clause) { field.setText(inMask(mask, clause.word(0))); };
}

Reader accountInto(TRibCFONB& rib)
{
    return [&rib](const PlanClause& clause) {
        rib.CodeBanque = clause.word(0);
        rib.CodeGuichet = clause.word(1);
        rib.NumeroCompte = clause.word(2);
        rib.Cle = clause.word(3);
    };
}

void require(bool done, const PlanEntry& entry)
{
    if (!done)
        entry.refuse("ne peut être écrit");
}

} // namespace ravo::sample
