#include "core/payroll/payslips/outdated_payslips.h"

#include "core/database/write_turn.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/payroll/calculation/trial_calculation.h"
#include "core/payroll/constants/history_sums.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/runtime/amounts.h"

namespace ravo {

namespace {

// What is paid, withheld, declared or totalled. A calculation may add lines that come to nothing.
std::vector<std::pair<int, double>> amountsOf(FileOwner& fichiers)
{
    std::vector<std::pair<int, double>> amounts;
    const auto add = [&](int code, std::initializer_list<double> values) {
        for (const double value : values) {
            const double rounded = ArrondiDecimales(parametresPaie().PP_NbDecimales_Montant, value);
            if (rounded != 0)
                amounts.emplace_back(code, rounded);
        }
    };
    const Class_BulletinSalarie& bulletin = Get_PBulletinSalarie(fichiers);
    for (const F_BNSSAL* ligne : bulletin.lignes<F_BNSSAL>())
        add(ligne->RB_Numero, {ligne->RB_Rub_.Valeur_MontantSal});
    for (const F_COTSAL* ligne : bulletin.lignes<F_COTSAL>()) {
        const auto& valeurs = ligne->CB_Rub_.Valeurs_;
        add(ligne->CB_Numero, {valeurs.BaseDeCalcul, valeurs.MontantSal, valeurs.MontantPat});
    }
    for (const F_CUMSAL* cumul : Get_PCumulSalarie(fichiers).lignes<F_CUMSAL>())
        add(cumul->VB_Numero, {cumul->VB_.ValeurCum_.Intermediaire});
    return amounts;
}

} // namespace

bool BulletinsPerimes::estPerime(RecordNumber salarie)
{
    constexpr int longestGroupInMs = 500;
    if (group_ && (group_->failed() || groupAge_.hasExpired(longestGroupInMs)))
        termine();
    if (!group_) {
        const WithoutWaiting atOnce;
        group_.emplace();
        groupAge_.start();
    }
    const auto lu = essai_.files().add<F_SAL>();
    if (!found(readRecord(lu, salarie)) || !estCalcule(*lu) ||
        !LIRE_SAL(essai_.files(), lu->SA_No_Salarie, LireSal::Tout))
        return false;
    const auto stored = amountsOf(essai_);
    const F_RENSSAL& fiche = *essai_.files().add<F_RENSSAL>();
    return calculeUnEssai(essai_,
                          {.dates = datesDePaie(fiche), .typeBulletin = fiche.FP_TypeDuBulletin}) &&
           amountsOf(essai_) != stored;
}

bool BulletinsPerimes::remetACalculer(RecordNumber salarie)
{
    const auto lu = essai_.files().add<F_SAL>();
    if (!found(readRecord(lu, salarie)))
        return false;
    termine();
    const RecordLock lock(lu);
    if (!lock || !LIRE_SAL(essai_.files(), lu->SA_No_Salarie, LireSal::Fiche))
        return false;
    ravo::remetACalculer(*essai_.files().add<F_RENSSAL>());
    return bool(enregistreSalarie(essai_.files(), LireSal::Fiche));
}

} // namespace ravo
