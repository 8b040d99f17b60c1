// The import of a workbook whose first row has the titles of the list, as a user starts it.
#pragma once

#include "features/import/rules/import_run.h"

#include <QDir>
#include <gmock/gmock.h>

namespace ravo::test {

// Who would be given back what an old file said, for a test that wants to be asked.
inline bool (*anOldFileMayGiveBack)(void* proprietaire, const char* salaries) = nullptr;
// Since when others have a new situation; as a rule from the next payslip on.
inline bool (*situationSince)(void* proprietaire, const char* salaries,
                              DayNumber& depuis) = nullptr;
// Whether new hours of weekly models count in closed months too.
inline bool (*weeksThatArePaid)(void* proprietaire, const char* modeles) = nullptr;

// Answers the lines of the report.
inline QString importWorkbookFile(const char* list, const QString& name,
                                  const char* outcome = " 0 refusée")
{
    QStringList report;
    TParamImportation parametres;
    parametres.fichierImport = name;
    parametres.fichierDefinition = "STANDARD";
    parametres.sourceExcel = 1;
    parametres.mode = ModeImportation::Remplace;
    parametres.codeListe = list;
    parametres.valeurConfirmation = &report;
    parametres.procRapport = [](void* to, const LigneImportation& line) {
        *static_cast<QStringList*>(to) << line.message;
    };
    parametres.procAncien = anOldFileMayGiveBack;
    parametres.procSituation = situationSince;
    parametres.procPasse = weeksThatArePaid;
    const int code = importeDonnees(parametres);
    const bool mayStop =
        code == CodeImportation::Arretee && (anOldFileMayGiveBack || weeksThatArePaid);
    EXPECT_TRUE(code == 0 || mayStop) << report.join('\n').toStdString();
    EXPECT_THAT(report.last().toStdString(), ::testing::HasSubstr(outcome))
        << report.join('\n').toStdString();
    return report.join('\n');
}

inline QString importWorkbook(const char* list, const QString& rows,
                              const char* outcome = " 0 refusée")
{
    const QString name = QDir::current().filePath("classeur.csv");
    QFile file(name);
    EXPECT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(rows.toUtf8());
    file.close();
    return importWorkbookFile(list, name, outcome);
}

} // namespace ravo::test
