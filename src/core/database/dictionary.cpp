#include "core/database/dictionary.h"

#include <QByteArrayView>

#include <algorithm>

namespace ravo {

namespace {

bool sameName(std::string_view a, std::string_view b)
{
    return a.size() == b.size() && QByteArrayView(a).compare(b, Qt::CaseInsensitive) == 0;
}

template <typename Predicate>
const TableDescription* findTable(const Dictionary& dictionary, Predicate matches)
{
    const auto table = std::ranges::find_if(dictionary.tables, matches);
    return table == dictionary.tables.end() ? nullptr : *table;
}

} // namespace

const FieldDescription* TableDescription::field(std::string_view fieldName) const
{
    const auto match = std::ranges::find_if(
        fields, [&](const FieldDescription& field) { return sameName(field.name, fieldName); });
    return match == fields.end() ? nullptr : &*match;
}

bool sameLayout(const TableDescription& a, const TableDescription& b)
{
    const auto sameField = [](const FieldDescription& x, const FieldDescription& y) {
        return x.name == y.name && x.type == y.type && x.offset == y.offset && x.size == y.size &&
               x.counter == y.counter;
    };
    const auto sameSegment = [](KeySegment x, KeySegment y) {
        return x.field == y.field && x.descending == y.descending;
    };
    const auto sameIndex = [&](const IndexDescription& x, const IndexDescription& y) {
        return x.unique == y.unique && std::ranges::equal(x.segments, y.segments, sameSegment);
    };
    return &a == &b ||
           (a.bufferSize == b.bufferSize && std::ranges::equal(a.fields, b.fields, sameField) &&
            std::ranges::equal(a.indexes, b.indexes, sameIndex));
}

const TableDescription* Dictionary::byStructure(int structure) const
{
    return findTable(*this, [&](const auto* table) { return table->structure == structure; });
}

const TableDescription* Dictionary::byNumber(int number) const
{
    if (number >= TableDescription::firstStructureNumber)
        return byStructure(number - TableDescription::firstStructureNumber);
    return findTable(*this, [&](const auto* table) { return table->number() == number; });
}

const TableDescription* Dictionary::byName(std::string_view name) const
{
    if (name.empty())
        return nullptr;
    return findTable(*this, [&](const auto* table) {
        return sameName(table->name, name) || sameName(table->logicalName, name);
    });
}

} // namespace ravo
