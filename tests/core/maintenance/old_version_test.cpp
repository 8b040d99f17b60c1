// Companies of the program's first versions, taken over from their old installation.
#include "core/maintenance/old-version/old_import.h"

#include "core/database/company/bases.h"
#include "core/database/own-format/own_files.h"
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/records/F_AMORTIS.h"
#include "core/datamodel/records/F_BILCUM.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_HST_ADRESSE.h"
#include "core/datamodel/records/F_PARCAL.h"
#include "core/datamodel/records/F_PARFOR_GHR_PGEN.h"
#include "core/datamodel/records/F_PARFOR_GHR_PGRI.h"
#include "core/datamodel/records/F_PRET.h"
#include "core/datamodel/records/F_PSC.h"
#include "core/maintenance/company/company_creation.h"
#include "core/maintenance/upgrade/structure_upgrade.h"
#include "core/payroll/payslips/duplicate_store.h"
#include "core/runtime/files.h"
#include "support/core/sandbox.h"
#include "support/database/write_faults.h"
#include "support/sample/old_company.h"
#include "support/sample/old_folder.h"

#include <QDir>
#include <QDirIterator>
#include <gmock/gmock.h>

namespace ravo::test {
namespace {

// Every file of a folder, by name.
std::map<QString, QByteArray> filesOf(const QString& folder)
{
    std::map<QString, QByteArray> files;
    QDirIterator each(folder, QDir::Files, QDirIterator::Subdirectories);
    while (each.hasNext()) {
        const QString path = each.next();
        files[path] = contentOf(path);
    }
    return files;
}

class OldInstallation : public OldCompany {
protected:
    const QString folder = QDir::currentPath() + "/ANCIENNE";

    // Takes the only company of the installation, which is left as it was.
    bool take(FormatAncien format)
    {
        const auto before = filesOf(folder);
        const auto companies = societesAnciennes(folder, format);
        if (companies.size() != 1)
            return false;
        EXPECT_EQ(companies[0].nom, "Ancienne société");
        EXPECT_EQ(companies[0].dossier, folder + "/SOC1/");
        closeCompany();
        const bool taken = MOULV3_ImporteAncienneVersion(companies[0], format, "REPRISE.RVB");
        EXPECT_TRUE(filesOf(folder) == before);
        return taken;
    }

    // From now on the fixture's company is the one that was taken.
    void openTaken()
    {
        ASSERT_TRUE(RenameF("REPRISE.RVB", companyPath(), true));
        reopen();
        EXPECT_EQ(all<F_PSC>(0)[0].PS_NoVersion.text(), "2.09  ");
        EXPECT_EQ(VER_X_MiseAJourStructure(), ResultatMiseAJour::RienAFaire);
    }

    static QByteArray journal() { return contentOf("REPRISE_MAJ370.TXT"); }
};

TEST_F(OldInstallation, OfRecordFilesAtVersion015PaysAndCloses)
{
    writeOwnFormatInstallation(folder);
    ASSERT_TRUE(take(FormatAncien::Fichiers)) << journal().toStdString();
    openTaken();
    expectTwoThousand();
    runMonths(1);
    EXPECT_EQ(totalsOf("0002", Cumul::Brut).Annee, 4000);
}

TEST_F(OldInstallation, OfRawFilesPaysAndCloses)
{
    writeRawInstallation(folder);
    ASSERT_TRUE(take(FormatAncien::Bruts)) << journal().toStdString();
    openTaken();
    std::map<QString, Operand> constants;
    for (const F_CST& constant : all<F_CST>())
        constants[constant.CT_Code.text()] = constant.CT_Constante1;
    EXPECT_EQ(constants["PRIME"].value(), 12.5);
    EXPECT_EQ(constants["TP_AT"].value(), 2.3);
    EXPECT_EQ(constants["PLAFOND_SS"].code().text(), "PLAFOND");
    const DayNumber month = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    for (const F_RENSSAL& each : all<F_RENSSAL>())
        EXPECT_EQ(each.FP_Salaire_.DebutPeriodePaie, month);
    expectTwoThousand({"   1", "   2", "   3"});
    runMonths(1);
    EXPECT_EQ(totalsOf("   2", Cumul::Brut).Annee, 4000);
}

// He left last year, and his second entry is on the first of next month.
TEST_F(OldInstallation, WhoComesBackLaterIsNotPaidBefore)
{
    writeRawInstallation(folder);
    const QString path = folder + "/SOC1/QJ4" + oldCode;
    const DayNumber retour = SocieteCourante->DonnePAI().DonneMoisDePaie().fin + 1;
    QByteArray staff = contentOf(path);
    constexpr int places = 4, heads = 80, firstExit = 364;
    const DayNumber stays[] = {JourDepuisDate(30, 11, 2025), retour};
    staff.replace(places * heads + firstExit, sizeof stays, reinterpret_cast<const char*>(stays),
                  sizeof stays);
    writeFile(path, staff);
    ASSERT_TRUE(take(FormatAncien::Bruts)) << journal().toStdString();
    openTaken();
    const F_RENSSAL first = all<F_RENSSAL>()[0];
    EXPECT_EQ(first.FP_Societe_.DateDEmbauche, retour);
    EXPECT_EQ(first.FP_Salaire_.EtaPaie, 0);
}

// Files that later versions split, and values that changed their place, in the layouts of 1.50.
TEST_F(OldInstallation, OfVersion150KeepsWhatItsFilesHeldTogether)
{
    writeOwnFormatInstallation(folder, {}, "1.50  ");
    const auto path = [&](const char* number) { return folder + "/SOC1/ZOK" + number + oldCode; };
    {
        // Histories of every kind: employee, kind, date, then what that kind keeps.
        OwnFile histories(path("28"), 300);
        Block address(300);
        address.string(0, 10, "0001");
        address.byte(11, 0);
        address.word(12, 5000);
        address.string(14, 32, "3 rue des Lilas");
        histories.add(address.bytes());
        Block unknown(300);
        unknown.string(0, 10, "0001");
        unknown.byte(11, 99);
        histories.add(unknown.bytes());
    }
    {
        // Two loans of the same number, with an instalment each.
        OwnFile loans(path("88"), sizeof(F_PRET) - 4),
            instalments(path("87"), sizeof(F_AMORTIS) - 4);
        for (const char* employee : {"0001", "0002"}) {
            Block loan(sizeof(F_PRET) - 4);
            loan.word(0, 7);
            loan.string(2, 10, employee);
            loans.add(loan.bytes());
            F_AMORTIS instalment;
            instalment.PR_NoPret = 7;
            instalment.SA_Matricule = employee;
            instalment.AP_NoEcheance = 1;
            instalments.add(
                {reinterpret_cast<const char*>(&instalment) + 4, sizeof instalment - 4});
        }
    }
    {
        // A plan's entry grid, whose lines were where more columns are now.
        Block grid(864);
        grid.byte(0, 8);
        grid.string(3, 30, "Grille");
        grid.word(95, 2);
        grid.byte(97, 200);
        OwnFile(path("80"), 864).add(grid.bytes());
    }
    ASSERT_TRUE(take(FormatAncien::Fichiers)) << journal().toStdString();
    EXPECT_TRUE(journal().contains("historique de genre inconnu"));
    openTaken();

    const auto addresses = all<F_HST_ADRESSE>();
    ASSERT_EQ(addresses.size(), 1u);
    EXPECT_EQ(addresses[0].AA_Date, 5000);
    EXPECT_EQ(addresses[0].AA_Adr.Rue1.text(), "3 rue des Lilas");
    std::map<QString, int> loans;
    for (const F_PRET& loan : all<F_PRET>())
        loans[loan.SA_Matricule] = loan.PR_NoPret;
    EXPECT_EQ(loans, (std::map<QString, int>{{"0001", 8}, {"0002", 9}}));
    for (const F_AMORTIS& instalment : all<F_AMORTIS>())
        EXPECT_EQ(instalment.PR_NoPret, loans[instalment.SA_Matricule]);
    const auto grids = all<F_PARFOR_GHR_PGRI>();
    ASSERT_EQ(grids.size(), 1u);
    EXPECT_EQ(grids[0].GG_.Gril_.Intitule.text(), "Grille");
    EXPECT_EQ(grids[0].GG_.Gril_.Lig_.Nb, 0);
}

// What stood elsewhere at 1.10, and what has no place today.
TEST_F(OldInstallation, OfVersion110KeepsWhatHasMovedSince)
{
    setParameters([](F_PAI& pay) {
        const ShortString<15> axis = "Chantier";
        std::memcpy(reinterpret_cast<Byte*>(&pay) + 4 + 1165, &axis, sizeof axis);
    });
    writeOwnFormatInstallation(folder, {}, "1.10  ");
    const auto path = [&](const char* number) { return folder + "/SOC1/ZOK" + number + oldCode; };
    // An indicator for the current month, the one before and the ninth before.
    Block indicator(97);
    indicator.word(0, 1);
    indicator.string(2, 4, "I1");
    for (const auto& [kind, value, amount] :
         {std::tuple{7, 8, 10.0}, {16, 25, 20.0}, {24, 89, 30.0}}) {
        indicator.byte(kind, 1);
        indicator.real(value, amount);
    }
    OwnFile(path("61"), 97).add(indicator.bytes());
    Block rates(45);
    rates.string(1, 10, "CADRES");
    OwnFile(path("79"), 45).add(rates.bytes());
    OwnFile(path("70"), 20).add(QByteArray(20, 'x'));
    writeFile(folder + "/SOC1/duplic/00010004.ABC", "janvier");
    writeFile(folder + "/SOC1/duplic/0000005.ABC/0001@012.ABC", "en cours");

    ASSERT_TRUE(take(FormatAncien::Fichiers)) << journal().toStdString();
    ASSERT_TRUE(openBases(nullptr, "REPRISE.RVB"));
    EXPECT_EQ(readDuplicata(1, 4), "janvier");
    EXPECT_EQ(readDuplicata(1, 2), "en cours");
    closeCompany();
    EXPECT_TRUE(journal().contains("ZOK70.ABC : gardé tel quel"));
    EXPECT_TRUE(QFile::exists("REPRISE.SOCIETE/ZOK70.ABC"));
    openTaken();
    std::map<QDate, double> months;
    for (const F_BILCUM& month : all<F_BILCUM>())
        months[toQDate(month.BC_DateDebut)] = month.BC_CalculValeur;
    EXPECT_EQ(months, (std::map<QDate, double>{
                          {{2025, 5, 1}, 30}, {{2026, 1, 1}, 20}, {{2026, 2, 1}, 10}}));
    ASSERT_EQ(all<F_PARCAL>().size(), 1u);
    EXPECT_EQ(all<F_PARCAL>()[0].FC_CodeCategorie.text(), "CADRES");
    EXPECT_EQ(all<F_PARFOR_GHR_PGEN>()[0].PG_.GHR_ParametresGeneraux.TitresAffectations[0].text(),
              "Chantier");
}

// Each leaves no company, and says why.
TEST_F(OldInstallation, ThatIsDamagedGivesNoCompany)
{
    writeRawInstallation(folder);
    const QString head = folder + "/SOC1/QJ0.ABC", staff = folder + "/SOC1/QJ4.ABC";
    const QByteArray whole = contentOf(head);
    const SocieteAncienne company = societesAnciennes(folder, FormatAncien::Bruts).at(0);
    const auto state = [&](qsizetype offset, const QByteArray& bytes) {
        writeFile(head, QByteArray(whole).replace(offset, bytes.size(), bytes));
        return MOULV3_Identite(company, FormatAncien::Bruts).etat;
    };
    EXPECT_EQ(state(194, "1/70"), IdentiteAncienne::AutreVersion);
    EXPECT_EQ(state(248, QByteArray("\x99\0", 2)),
              IdentiteAncienne::Illisible); // above its capacity
    EXPECT_EQ(state(0, "A"), IdentiteAncienne::Lue);

    writeFile(staff, contentOf(staff).chopped(1));
    EXPECT_FALSE(take(FormatAncien::Bruts));
    EXPECT_FALSE(QFile::exists("REPRISE.RVB"));
    EXPECT_TRUE(journal().contains("QJ4.ABC : fichier absent ou coupé"));
}

// The parameters, or one of the files that hold the employees.
TEST_F(OldInstallation, ThatLacksAFileGivesNoCompany)
{
    writeOwnFormatInstallation(folder);
    for (const char* number : {"07", "04", "10", "52", "54"}) {
        const QString name = QString("ZOK%1.ABC").arg(number), path = folder + "/SOC1/" + name;
        ASSERT_TRUE(QFile::rename(path, path + "~"));
        EXPECT_FALSE(take(FormatAncien::Fichiers)) << number;
        EXPECT_FALSE(QFile::exists("REPRISE.RVB"));
        EXPECT_TRUE(journal().contains(name.toUtf8() + " : fichier manquant")) << number;
        ASSERT_TRUE(QFile::rename(path + "~", path));
    }
}

TEST_F(OldInstallation, ADamagedIndexHidesNobody)
{
    writeOwnFormatInstallation(folder);
    const QString staff = folder + "/SOC1/ZOK04.ABC";
    const int matricule[] = {1};
    ASSERT_EQ(SAJOUTERINDEX(staff, matricule), Status::None);
    QByteArray bytes = contentOf(staff);
    for (qsizetype block = bytes.size() - 1024; block > 0; block -= 1024) {
        if (bytes.mid(block, 2) == QByteArray::fromHex("0003")) // the entries of its root
            bytes.replace(block, 2, QByteArray::fromHex("0001"));
    }
    writeFile(staff, bytes);
    ASSERT_TRUE(take(FormatAncien::Fichiers)) << journal().toStdString();
    openTaken();
    EXPECT_EQ(all<F_SAL>().size(), 3u);
}

TEST_F(OldInstallation, AFailureAtAnyWriteLeavesNoCompany)
{
    writeOwnFormatInstallation(folder);
    failSomeWrites([this] { return take(FormatAncien::Fichiers); },
                   [] { EXPECT_FALSE(QFile::exists("REPRISE.RVB")); });
}

} // namespace
} // namespace ravo::test
