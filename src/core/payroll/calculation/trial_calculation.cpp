#include "core/payroll/calculation/trial_calculation.h"

#include "core/database/transaction.h"
#include "core/database/write_turn.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/payroll/calculation/payslip_calculation.h"
#include "core/payroll/constants/owner_files.h"
#include "core/runtime/amounts.h"

namespace ravo {

SansQuestions::SansQuestions() : screens_(ecransDuCalcul())
{
    const auto noAnswer = [this](const QString&, DayNumber) {
        asked_ = true;
        return false;
    };
    const auto noValue = [this](const QString&, DayNumber) {
        asked_ = true;
        return std::optional<double>();
    };
    ecransDuCalcul() = {.montreAnomalie = {},
                        .confirme = noAnswer,
                        .enterValeur = noValue,
                        .confirmeDate = noAnswer};
}

bool computeEssai(FileOwner& fichiers, const std::function<bool()>& avant)
{
    const BSEL_D_ChargeConstantesLocales plan(fichiers);
    if (ownerFile<F_SAL>(fichiers)->SA_MiseEnSommeil)
        return false;

    const WithoutWaiting atOnce;
    Transaction undone;
    if (undone.failed() || (avant && !avant()))
        return false;
    SansQuestions silence;
    ContexteLot silent;
    const F_RENSSAL& fiche = *employeeSet(fichiers).add<F_RENSSAL>();
    const DemandeCalcul demande{
        .lot = &silent, .dates = datesDePaie(fiche), .typeBulletin = fiche.FP_TypeDuBulletin};
    return !SUPERCAL_CalculeBulletinSalarie(fichiers, demande).ecritureRefusee &&
           !undone.failed() && !silence.asked();
}

std::vector<std::pair<int, double>> montantsDuBulletin(TBaseF& set)
{
    std::vector<std::pair<int, double>> montants;
    const auto add = [&](int code, std::initializer_list<double> values) {
        for (const double value : values) {
            const double rounded = ArrondiDecimales(parametresPaie().PP_NbDecimales_Montant, value);
            if (rounded != 0)
                montants.emplace_back(code, rounded);
        }
    };
    const Class_BulletinSalarie& bulletin = Get_PBulletinSalarie(set);
    for (const F_BNSSAL* ligne : bulletin.lignes<F_BNSSAL>())
        add(ligne->RB_Numero, {ligne->RB_Rub_.Valeur_MontantSal});
    for (const F_COTSAL* ligne : bulletin.lignes<F_COTSAL>()) {
        const auto& valeurs = ligne->CB_Rub_.Valeurs_;
        add(ligne->CB_Numero, {valeurs.BaseDeCalcul, valeurs.MontantSal, valeurs.MontantPat});
    }
    for (const F_CUMSAL* cumul : Get_PCumulSalarie(set).lignes<F_CUMSAL>())
        add(cumul->VB_Numero, {cumul->VB_.ValeurCum_.Intermediaire});
    return montants;
}

} // namespace ravo
