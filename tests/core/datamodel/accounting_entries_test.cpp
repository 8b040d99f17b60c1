// Putting a new line among those of an accounting document.
#include "core/datamodel/records/F_ANA.h"
#include "core/datamodel/records/F_ECR.h"
#include "core/datamodel/records/F_MOD.h"
#include "core/datamodel/records/F_SEL.h"
#include "core/datamodel/tables/accounting_entries.h"
#include "support/company/company_fixture.h"
#include "support/core/sandbox.h"
#include "support/database/sql_server.h"

#include <QDir>

#include <gmock/gmock.h>

namespace ravo::test {
namespace {

class AccountingEntries : public CompanyTest {
protected:
    static constexpr int document = 7;

    void fill()
    {
        addLine(document - 1, 2, "P");
        addLine(document, 1, "A");
        addLine(document, 2, "B");
        addLine(document, 3, "C");
        addLine(document, rangEcritureProvisoire(), "N");
        addLine(document + 1, 2, "S");
    }

    // Each record that hangs on the line bears its name.
    void addLine(int lien, int rang, const QString& name)
    {
        create<F_ECR>([&](F_ECR& ecriture) {
            ecriture.ZR_EG_NoLien = lien;
            ecriture.ZR_EG_NoLigne = rang;
            ecriture.EG_Libelle = name;
        });
        for (int twice = 0; twice < 2; ++twice) {
            create<F_MOD>([&](F_MOD& montant) {
                montant.MO_NoLien = lien;
                montant.MO_NoLigne = rang;
                montant.MO_CodeElement = name;
            });
        }
        create<F_ANA>([&](F_ANA& part) {
            part.ZR_EA_NoLien = lien;
            part.ZR_EA_NoLigne = rang;
            part.CA_Compte = name;
        });
        create<F_SEL>([&](F_SEL& selection) {
            selection.SE_NoLien = lien;
            selection.SE_NoLigne = rang;
            selection.SE_Utilisateur = name;
        });
    }

    bool moveTo(int rang)
    {
        const auto ecritures = openFile<F_ECR>();
        ecritures->ZR_EG_NoLien = document;
        return UTILGA_DeplaceEcriture(ecritures, openFile<F_MOD>(), openFile<F_ANA>(),
                                      openFile<F_SEL>(), rang);
    }

    // As "P2 A1 B2", in the order of the index. The four files must agree.
    QString ranks()
    {
        QStringList lines, montants, parts, selections;
        for (const F_ECR& each : all<F_ECR>())
            lines << each.EG_Libelle.text() + QString::number(each.ZR_EG_NoLigne);
        for (const F_MOD& each : all<F_MOD>())
            montants << each.MO_CodeElement.text() + QString::number(each.MO_NoLigne);
        for (const F_ANA& each : all<F_ANA>())
            parts << each.CA_Compte.text() + QString::number(each.ZR_EA_NoLigne);
        for (const F_SEL& each : all<F_SEL>())
            selections << each.SE_Utilisateur.text() + QString::number(each.SE_NoLigne);
        montants.removeDuplicates();
        EXPECT_THAT((std::vector{montants, parts, selections}), ::testing::Each(lines));
        return lines.join(' ');
    }

    void insertsOnce()
    {
        fill();
        const QString before = ranks();
        EXPECT_FALSE(moveTo(0));
        EXPECT_EQ(ranks(), before);

        ASSERT_TRUE(moveTo(2));
        EXPECT_TRUE(moveTo(1)) << "no line is provisional any more";
        reopen();
        EXPECT_EQ(ranks(), "P2 A1 N2 B3 C4 S2");
        EXPECT_EQ(all<F_ANA>()[2].EA_Libelle.text(), "N");
    }
};

TEST_F(AccountingEntries, ANewLinePushesTheNextOnesBackWithWhatHangsOnThem)
{
    insertsOnce();
}

TEST_F(AccountingEntries, ADeletedDocumentTakesItsLinesAndNoOther)
{
    fill();
    create<F_ENT>([](F_ENT& piece) { piece.PC_NoLien = document; });
    const auto pieces = openFile<F_ENT>();
    ASSERT_TRUE(hasRecord(SPREMIERE(pieces, 1)));
    EXPECT_TRUE(ECR_SupprimePiece(pieces, openFile<F_ECR>(), openFile<F_MOD>(), openFile<F_ANA>(),
                                  openFile<F_SEL>()));
    EXPECT_EQ(ranks(), "P2 S2");
    EXPECT_TRUE(all<F_ENT>().empty());
}

TEST_F(AccountingEntries, AJournalNumbersItsFolios)
{
    create<F_JNL>([](F_JNL& journal) { journal.JL_Code = "OD"; });
    const auto journaux = openFile<F_JNL>();
    EXPECT_EQ(ECR_DonneNumeroFolioSuivant(journaux, "OD"), 1);
    EXPECT_EQ(ECR_DonneNumeroFolioSuivant(journaux, "OD"), 2);
    EXPECT_EQ(ECR_DonneNumeroFolioSuivant(journaux, "XX"), std::nullopt);
    EXPECT_TRUE(ECR_RazNumeroFolio(journaux, "OD"));
    EXPECT_EQ(ECR_DonneNumeroFolioSuivant(journaux, "OD"), 1);
}

class AccountingEntriesOnAServer : public SqlServer, public AccountingEntries {};

TEST_F(AccountingEntriesOnAServer, MoveTheSame)
{
    insertsOnce();
}

TEST_F(AccountingEntriesOnAServer, DoNotMoveWhenTheRequestFails)
{
    QDir().mkpath("REQUETES");
    writeFile("REQUETES/SQL79.TXT", "UPDATE T_ABSENTE SET Rang = %1");
    fill();
    const QString before = ranks();
    EXPECT_FALSE(moveTo(2));
    EXPECT_EQ(ranks(), before);
    EXPECT_EQ(user.errors.size(), 1);
}

} // namespace
} // namespace ravo::test
