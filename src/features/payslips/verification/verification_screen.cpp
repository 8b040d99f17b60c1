#include "features/payslips/verification/verification_screen.h"

#include "core/payroll/constants/period_totals.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/runtime/amounts.h"
#include "core/runtime/texts.h"
#include "toolkit/launcher/launcher.h"

namespace ravo {

namespace {

constexpr int droitVerification = commandeVerificationCumuls * 100;
constexpr int groupeVerification = 210;

class VerificationDesCumuls : public ContexteEdition {
public:
    explicit VerificationDesCumuls(RecordNumber only = 0)
    {
        masque = "VERIFCUM";
        avecCompteRendu = true;
        traitement.unique = only != 0 && found(readRecord(salarie, only));
        bind(groupeVerification, 1, mends_);
        FIN_STD_DeclareFinCommande(Commande::Lancer, [this](CommandCall& call) {
            run();
            // The user who has found gaps will want to mend them.
            if (withGaps_ > mended_)
                call.result = ScreenAnswer::Stay;
        });
    }

private:
    void run()
    {
        checked_ = withGaps_ = mended_ = 0;
        DonneesDePaie donnees;
        SalarieEnPaie employee(*this, donnees);
        sousProgression([&] {
            parcourt([&] {
                compteRendu.resultat(check(employee));
                return true;
            });
        });
        compteRendu.conclusion(programText(u"VCUFIN").arg(checked_).arg(withGaps_).arg(mended_));
    }

    // Answers how it ended for him.
    QString check(SalarieEnPaie& employee)
    {
        const auto untreated = [](QStringView why) {
            return programText(u"VCUNON").arg(programText(why));
        };
        const RecordLock lock(salarie);
        if (!lock || !employee.read())
            return untreated(lock.status() == Status::Locked ? u"BULVER" : u"BULILL");

        ++checked_;
        const std::vector<EcartDeCumul> gaps = VERIFCUM_ChercheEcarts(employee);
        const std::vector<EcartDeCumul> ofLines = ecartsDesLignes(employee);
        for (const EcartDeCumul& gap : ofLines)
            compteRendu.detail(programText(u"VCUSOM").arg(gap.libelle, formatAmount(gap.enregistre),
                                                          formatAmount(gap.historique)));
        if (gaps.empty() && ofLines.empty())
            return programText(u"VCUOK");
        ++withGaps_;
        for (const EcartDeCumul& gap : gaps)
            compteRendu.detail(programText(u"VCUECA").arg(gap.libelle, formatAmount(gap.enregistre),
                                                          formatAmount(gap.historique)));
        if (!mends_ || gaps.empty())
            return programText(u"VCUNB").arg(gaps.size() + ofLines.size());
        if (!VERIFCUM_RegulariseSalarie(employee) || !employee.write())
            return untreated(u"BULECR");
        mended_ += ofLines.empty(); // those are the user's to correct
        return programText(u"VCUCOR").arg(gaps.size());
    }

    bool mends_ = false;
    int checked_ = 0;
    int withGaps_ = 0;
    int mended_ = 0;
};

} // namespace

void VERIFCUM_Lance()
{
    LanceEcranEdition<VerificationDesCumuls>(ecranVerificationCumuls, droitVerification);
}

void VERIFCUM_VerifieSalarie(const F_SAL& salarie)
{
    LanceEcranEdition<VerificationDesCumuls>(ecranVerificationCumuls, droitVerification,
                                             RecordNumber(salarie.NoEnreg));
}

} // namespace ravo
