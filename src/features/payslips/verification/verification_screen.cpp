#include "features/payslips/verification/verification_screen.h"

#include "core/payroll/employees/past_elsewhere.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/payroll/payslips/cumul_check.h"
#include "core/payroll/periods/period_totals.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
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
        const int ofPayslips = compareWithLines(employee);
        if (gaps.empty() && ofPayslips != 0) {
            ++withGaps_;
            return programText(u"VCUNB").arg(ofPayslips);
        }
        if (gaps.empty())
            return programText(u"VCUOK");
        ++withGaps_;
        for (const EcartDeCumul& gap : gaps)
            compteRendu.detail(programText(u"VCUECA").arg(gap.libelle, formatAmount(gap.enregistre),
                                                          formatAmount(gap.historique)));
        if (!mends_)
            return programText(u"VCUNB").arg(int(gaps.size()) + ofPayslips);
        if (!VERIFCUM_RegulariseSalarie(employee) || !employee.write())
            return untreated(u"BULECR");
        ++mended_;
        return programText(u"VCUCOR").arg(gaps.size());
    }

    // The closed payslips that somebody has corrected: a line, and not what it feeds.
    int compareWithLines(const SalarieEnPaie& employee)
    {
        int found = 0;
        for (const F_HAFF& bulletin :
             bulletinsClotures(employee.donnees, employee.salarie->SA_No_Salarie)) {
            if (bulletin.HA_ModiFiche_.date == 0 || isRepris(bulletin))
                continue;
            const std::vector<LigneCloturee> stored = cumulsDuBulletin(employee.donnees, bulletin);
            for (const LigneCloturee& wanted : cumulsSelonLesLignes(employee.donnees, bulletin)) {
                const auto own = std::ranges::find(stored, wanted.code, &LigneCloturee::code);
                const auto amount = [](const LigneCloturee& cumul) {
                    return formatAmount(cumul.valeurs[int(Element::MontantSalarial)]);
                };
                compteRendu.detail(programText(u"VCUBUL").arg(
                    wanted.libelle, FormateDate(bulletin.HA_Date), amount(*own), amount(wanted)));
                ++found;
            }
        }
        return found;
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
