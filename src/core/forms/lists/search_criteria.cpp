#include "core/forms/lists/search_criteria.h"

#include "core/runtime/text_forms.h"

namespace ravo {

bool matchesPattern(const QString& text, const QString& pattern)
{
    const QString field = foldText(text).trimmed();
    QString wanted = foldText(pattern).trimmed();
    const bool anywhere = wanted.startsWith('*');
    if (anywhere)
        wanted.remove(0, 1);
    const bool atStart = wanted.endsWith('*');
    if (atStart)
        wanted.chop(1);

    if (wanted.isEmpty())
        return false;
    if (anywhere)
        return field.contains(wanted);
    return atStart ? field.startsWith(wanted) : field == wanted;
}

bool CriteresRecherche::matches(const ValueRef& recordCode, const ValueRef& recordLabel) const
{
    if (!code.trimmed().isEmpty())
        return matchesPattern(recordCode.text(), code);
    if (numero != 0)
        return recordCode.integer() == numero;
    return !hasLibelle() || matchesPattern(recordLabel.text(), libelle);
}

} // namespace ravo
