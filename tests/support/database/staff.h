// An open company whose one file holds agents, for the tests of lists and marks.
#pragma once

#include "core/database/record_file.h"
#include "support/staff/F_AGENT.h"

#include <QStringList>

namespace ravo::test {

class Staff {
public:
    // One agent for each name, with the codes A, B, C...
    explicit Staff(const QStringList& names = {});
    ~Staff();

    RecordNumber hire(const F_AGENT& agent);
    // Codes 000001 and up; dates and salaries come in no order.
    void hireMany(int count);
    // Through a variable of its own, as another workstation would.
    void dismiss(const QString& code);
    RecordNumber numberOf(const QString& code) const;
    QString codes() const; // all of them, end to end

    // Puts `file` on that agent.
    void goTo(const QString& code) const;

    File<F_AGENT> file;

private:
    File<F_AGENT> other_;
};

} // namespace ravo::test
