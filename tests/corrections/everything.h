// All that a company holds, as lines that two companies can be compared by: the records of its
// files, without the numbers and the stamps that say how they came to be, and its reports.
#pragma once

#include "core/database/company/bases.h"

#include <QStringList>

#include <map>
#include <set>

namespace ravo::test {

class Everything {
public:
    // Every file of that open set.
    void readFiles(const TDescripteurBase* bases = nullptr);
    void add(const QString& heading, const QStringList& lines);

    // A few lines of each heading that has changed; empty when there is no difference.
    QString differencesFrom(const Everything& other) const;

private:
    QString lineOf(const RecordFile& file) const;
    bool isHowItCame(const TableDescription& table, int field) const;

    std::map<QString, QStringList> lines_;
    std::map<int, QString> employees_;       // the code of each number
    std::set<std::pair<int, int>> counters_; // fields that hold or name a record's counter
};

} // namespace ravo::test
