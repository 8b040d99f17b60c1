// A base carries the description of its own tables, so that a later program can still read it and
// upgrade it. The description is text, one line of tab-separated values for each table ("T"), field
// ("F") and index ("I").
#pragma once

#include "core/database/dictionary.h"

#include <deque>
#include <memory>
#include <string>
#include <vector>

namespace ravo {

// Two dictionaries lay their records out alike when their descriptions are equal.
std::string describeTables(const Dictionary& dictionary);

class StoredDictionary {
public:
    // Null when the description is not sound. The tag is that of `program`.
    static std::unique_ptr<StoredDictionary>
    parse(std::string description, const Dictionary& program, int id, std::uint32_t version);

    const Dictionary& dictionary() const { return dictionary_; }

private:
    struct Table {
        TableDescription description;
        std::vector<FieldDescription> fields;
        std::vector<IndexDescription> indexes;
        std::deque<std::vector<KeySegment>> segments;
    };
    using Values = std::vector<std::string_view>;

    bool addTable(const Values& values);
    bool addField(const Values& values);
    bool addIndex(const Values& values);

    std::string description_; // the names point into it
    std::deque<Table> tables_;
    std::vector<const TableDescription*> list_;
    Dictionary dictionary_;
};

} // namespace ravo
