// What a user starts is done or is not done, also when the program is killed meanwhile.
#pragma once

#include "core/database/company/bases.h"
#include "core/session/company_processings.h"
#include "core/session/processings.h"
#include "support/database/write_faults.h"

#include <QMap>
#include <QStringList>
#include <gtest/gtest.h>

namespace ravo::test {

// What the files hold of each thing that must stay whole: a session, an employee...
using Holdings = QMap<QString, QStringList>;

// On a server, the processing file has a session of its own, which a copy of the program lacks.
inline void reopenProcessings()
{
    if (GSOC_ModeSQL())
        PRCI_FixeSociete(PRCI_CodeSociete(), PRG_X_OuvreFichierReseau(GSOC_CheminBase()));
}

// Kills the program at each write that `act` leads to, then lets it end.
inline void expectWhole(const std::function<bool()>& act, const std::function<Holdings()>& stored,
                        Writes kind = Writes::Disk)
{
    const Holdings before = stored();
    std::vector<Holdings> found;
    const auto actInACopy = [&] {
        reopenProcessings();
        return act();
    };
    EXPECT_GT(killAtEachWrite(
                  actInACopy, [&] { found.push_back(stored()); }, kind),
              2);
    const Holdings after = stored();
    EXPECT_NE(after, before);
    Holdings all = before;
    all.insert(after);
    for (const Holdings& now : found) {
        all.insert(now);
        for (const QString& thing : all.keys()) {
            const QStringList held = now.value(thing);
            ASSERT_TRUE(held == before.value(thing) || held == after.value(thing))
                << thing.toStdString() << "\n"
                << held.join('\n').toStdString();
        }
    }
}

} // namespace ravo::test
