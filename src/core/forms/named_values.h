// The values that screens and print masks ask for by name:
//
//     total                     given by bind("total", total)
//     F_COL.CO_Intitule         a field of the record given by bindRecord(convention)
//     ancien.FP_Arret[0].Debut  the same for bindRecord("ancien", fiche); the path is that of C++
#pragma once

#include "core/database/dictionary.h"
#include "core/forms/field_descriptor.h"

#include <QHash>

#include <optional>

namespace ravo {

// Where the path of a name leads in a record; none when it leads to no single value.
std::optional<FieldDescription> fieldOfName(const TableDescription& table, const QString& name);
// What precedes the path; empty for a name that has none.
QString recordOfName(const QString& name);

// What is bound must outlive its users. A print that has no screen passes std::cref() of one as its
// FieldBinder.
class NamedValues {
public:
    void bind(const QString& name, ValueRef value) { values_[name] = value; }

    // Without a name, that of its type.
    template <DictionaryRecord R>
    void bindRecord(R& record, const QString& name = {})
    {
        add(name, {&R::table(), {reinterpret_cast<std::uint8_t*>(&record), sizeof record}});
    }

    // Empty for an unknown name.
    ValueRef operator()(const DescripteurChamp& champ) const;

private:
    struct Record {
        const TableDescription* table = nullptr;
        std::span<std::uint8_t> bytes;
    };

    void add(const QString& name, Record record);

    QHash<QString, ValueRef> values_;
    QHash<QString, Record> records_;
    // A print asks again for each of its rows.
    mutable QHash<QString, ValueRef> fieldsFound_;
};

} // namespace ravo
