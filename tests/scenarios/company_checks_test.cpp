// The two checks of a company's data, from the menus.
#include "new_company.h"

#include "core/database/company/bases.h"
#include "core/datamodel/records/F_ENF.h"
#include "core/datamodel/records/F_ETA.h"
#include "support/print/printed_pdf.h"

#include <QFile>

namespace ravo::test {
namespace {

constexpr int warningBox = 121;

class CompanyChecks : public ProgramTest {
protected:
    using ProgramTest::ProgramTest;

    // Answers the error list.
    QString checkCoherence()
    {
        user.command("Vérifier la cohérence des données");
        user.click("Contrôler");
        EXPECT_TRUE(user.waitFor(
            [this] { return user.screenNumber() == 0 || user.screenNumber() == warningBox; },
            60000));
        if (user.screenNumber() == 0)
            return {};
        const QString box = user.boxText();
        user.press(Qt::Key_Return);
        QFile list(box.mid(box.indexOf(u'/')).trimmed());
        EXPECT_TRUE(list.open(QIODevice::ReadOnly)) << box.toStdString();
        return QString::fromUtf8(list.readAll());
    }

    // Answers the impossible values in the print of every file.
    QStringList checkValues()
    {
        const PrintedPdf pdf;
        user.command("Contrôler les fichiers");
        user.click("Contrôler");
        EXPECT_TRUE(user.waitFor([this] { return user.screenNumber() == 0; }, 120000));
        EXPECT_THAT(pdf.text(), Holds("Valeurs de la société"));
        return pdf.text().split(u'\n').filter("Valeur impossible");
    }

    void expectSound()
    {
        EXPECT_EQ(checkCoherence(), QString());
        EXPECT_EQ(checkValues().join(u'\n'), QString());
    }
};

TEST_F(CompanyChecks, FindNothingInTheSampleNorInANewCompany)
{
    expectSound();
    NewCompany company(user);
    company.create();
    company.createModel();
    expectSound();
}

TEST_F(CompanyChecks, FindWhatIsWrong)
{
    const File<F_ETA> establishments = openFile<F_ETA>();
    SPREMIERE(establishments, 1);
    establishments->CO_Convention = "ABSENTE";
    establishments->ET_Adr.Rue1 = "À l'angle d’Île-aux-Cœurs [n° 2_b] @";
    establishments->ET_Adr.Commune = "Angers\x02";
    establishments->ET_DeductionTVA = 1e10F;
    establishments->ET_TaxeSurSalaire = 2;
    establishments->ET_TypeDas = 99;
    ASSERT_TRUE(written(SMODIFIER(establishments)));
    EXPECT_THAT(checkCoherence(), Holds("la convention collective ABSENTE n'existe pas"));
    const QStringList impossible = checkValues();
    EXPECT_EQ(impossible.size(), 4);
    EXPECT_THAT(impossible.join(u'\n'), Holds("Taxe sur les salaires : 2"));
}

class AnnualCompanyChecks : public CompanyChecks {
protected:
    AnnualCompanyChecks() : CompanyChecks(SampleCompany::Annual) {}
};

TEST_F(AnnualCompanyChecks, FindNothing)
{
    expectSound();
}

} // namespace
} // namespace ravo::test
