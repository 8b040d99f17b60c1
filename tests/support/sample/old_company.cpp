#include "support/sample/old_company.h"

#include "core/maintenance/installation/installation.h"

#include <QDir>

namespace ravo::test {
namespace {

constexpr int gross = 9901;
constexpr int contribution = 9902;

} // namespace

void installHere()
{
    install({QDir::currentPath(), [] { return QString(); }});
}

void payThree(MonthCompany& company)
{
    company.defineItem(gross, RubriqueBrut, FormuleMontant,
                       [](F_RUB& item) { item.RU_Elements_.MontantSal = Operand::ofValue(2000); });
    company.defineItem(contribution, RubriqueCotisation, FormuleBaseParTaux, [](F_RUB& item) {
        item.RU_Elements_.BaseDeCalcul = Operand::ofValue(2000);
        item.RU_Elements_.TauxSalarial = Operand::ofValue(10);
    });
    for (const char* code : {"0001", "0002", "0003"}) {
        company.hire(code, QString("NOM %1").arg(code), [](F_RENSSAL& fiche) {
            fiche.FP_Salaire_.Type = 4; // his pay is only what his lines say
            fiche.FP_Banque._CFONB_[0] = {"30002", "00550", "0000157841Z", "25"};
        });
        company.select(code);
        company.line(gross);
        company.line(contribution);
        company.save();
    }
    company.runMonths(1);
}

OldCompany::OldCompany()
{
    installHere();
    reopen();
    payThree(*this);
}

void OldCompany::expectTwoThousand(const QStringList& codes)
{
    for (int i = 0; i < int(codes.size()); ++i) {
        ASSERT_NE(select(codes[i]), 0) << codes[i].toStdString();
        const QString name = QString("NOM 000%1").arg(i + 1);
        EXPECT_EQ(fiche().FP_Identite_.Nom.text(), name);
        EXPECT_EQ(files().add<F_SAL>()->SA_Nom.text(), name);
        const TRibCFONB& bank = fiche().FP_Banque._CFONB_[0];
        EXPECT_EQ(bank.NumeroCompte.text() + bank.Cle.text(), "0000157841Z25");
        const ResultatCalcul result = calculate();
        ASSERT_TRUE(result) << result.anomalies.join('\n').toStdString();
        EXPECT_EQ(cumul(Cumul::NetAPayer), 1800);
    }
}

} // namespace ravo::test
