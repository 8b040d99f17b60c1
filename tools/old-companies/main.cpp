// old-companies FOLDER: writes there a small company as older versions of the program kept it, to
// try by hand what takes them over.
//
//     BRUTE/          raw files, for Fichier > Société de l'ancienne version > Convertir
//     FICHIERS/       record files of version 0.15, for Reprendre
//     ANCIENNE.RVB    a base of version 1.70, to open
//     INSTALLATION/   an installation of version 0.67, for Ravo32 to start on
#include "core/maintenance/company/company_creation.h"
#include "support/sample/old_base.h"
#include "support/sample/old_company.h"
#include "support/sample/old_folder.h"

#include <QCoreApplication>
#include <QDir>

#include <iostream>

using namespace ravo;

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    const QStringList arguments = QCoreApplication::arguments();
    if (arguments.size() != 2 || arguments[1].startsWith('-') || QDir(arguments[1]).exists() ||
        !QDir().mkpath(arguments[1] + "/INSTALLATION")) {
        std::cerr << "usage: old-companies FOLDER, which does not exist yet\n";
        return 2;
    }
    const QString folder = QDir(arguments[1]).absolutePath();
    QDir::setCurrent(folder + "/INSTALLATION");
    test::RecordedInteraction user;
    test::installHere();
    QString path;
    {
        test::MonthCompany company;
        path = company.companyPath();
        test::payThree(company);
        test::writeRawInstallation(folder + "/BRUTE");
        test::writeOwnFormatInstallation(folder + "/FICHIERS");
        test::writeOldBase(folder + "/ANCIENNE.RVB");
    }
    test::writeOldInstallationFiles();
    const bool written = !::testing::UnitTest::GetInstance()->ad_hoc_test_result().Failed();
    return deleteSociete(path) && written ? 0 : 1;
}
