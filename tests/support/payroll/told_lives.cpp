#include "support/payroll/told_lives.h"

#include "support/payroll/mark_printed.h"

namespace ravo::test {
namespace {

// Whether there was anything to tell.
bool tell(const std::vector<Employe>& employes, int mois, bool apres)
{
    bool some = false;
    for (const Employe& employe : employes) {
        SCOPED_TRACE(employe.matricule.toStdString());
        for (const Fait& fait : employe.recit) {
            if (fait.mois != mois || fait.apresLeCalcul != apres)
                continue;
            fait.geste(employe.matricule);
            some = true;
        }
    }
    return some;
}

} // namespace

void ToldLives::play(std::vector<Employe>& employes, int months)
{
    for (int mois = 1; mois <= months; ++mois) {
        tell(employes, mois, false);
        endTelling(mois);
        calculate(employes);
        if (tell(employes, mois, apresLeCalcul))
            calculate(employes, {.ignorerCalcules = true});
        markAllPrinted();
        ASSERT_TRUE(closeMois().moisCloture) << mois;
        endClosing(mois);
        ASSERT_TRUE(mois == months || openNextMonth());
    }
}

void ToldLives::calculate(std::vector<Employe>& employes, const OptionsCalcul& options)
{
    FileOwner owner;
    CalculParLot calcul(owner, lot, options);
    for (const F_SAL& salarie : records(owner.files().add<F_SAL>(), 1)) {
        const QString matricule = salarie.SA_Matricule.text().trimmed();
        calcul.BCAL_G_CalculeSalarie();
        const auto his = std::ranges::find(employes, matricule, &Employe::matricule);
        his->remarques << lot.anomalies;
    }
    EXPECT_TRUE(calcul.finish().echecs.isEmpty());
}

} // namespace ravo::test
