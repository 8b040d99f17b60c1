#include "features/import/rules/kinds/pay/taken_over_pay.h"

#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/seniority.h"
#include "core/payroll/remarks/past_elsewhere.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

// Of what he has been paid so far, what his last payslip would have gone by: his gross pay and his
// contributions. Income tax and advances were settled each month.
auto totauxDe(const ContexteEvaluation& contexte)
{
    std::vector<F_COTSAL> cotisations;
    for (const F_COTSAL* line : contexte.bulletin->lignes<F_COTSAL>())
        cotisations.push_back(*line);
    const auto brut = [&](int numero) {
        const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(*contexte.cumuls, numero);
        return cumul ? cumul->VB_.ValeurCum_ : TValeursPeriodes();
    };
    return std::tuple(cotisations, brut(Cumul::Brut), brut(Cumul::BrutConges));
}

} // namespace

bool PaieReprise::write(ContexteEvaluation& contexte, const std::vector<TravailDeLigne>& travaux,
                        const std::function<void()>& faitLesTravaux)
{
    const auto totaux = totauxDe(contexte);
    std::vector<MoisRepris::Ligne> mois;
    for (const TravailDeLigne& each : travaux) {
        if (each.mois)
            mois.push_back(*each.mois);
    }
    Passe& passe = passes_[lu_.matricule];
    if (!compteLesHeuresReduites(contexte, false) || !compteSelonLesLignes(contexte, false) ||
        !passe.mois.remplace(contexte, mois))
        return false;
    faitLesTravaux();
    QStringList totauxDates;
    if (!dateLesTotaux(contexte, totauxDates) || !soldeLeBrutDesConges(contexte) ||
        !compteLesHeuresReduites(contexte, true) || !compteSelonLesLignes(contexte, true))
        return false;
    passe.ligne = lu_.journal.ligne;
    passe.salarie = contexte.salarie->SA_No_Salarie;
    passe.defauts = defautsDuPasse(contexte, Reprise::EnCours) + totauxDates;
    // Who came back has a past that precedes his hiring, as his seniority tells. It may begin after
    // that past: his seasons add up without the months between them (article L1244-2).
    const DayNumber embauche = contexte.fiche->FP_Societe_.DateDEmbauche;
    const bool estRevenu = isBefore(debutDeLAnciennete(*contexte.fiche), embauche);
    const auto before = std::ranges::find_if(
        mois, [&](const MoisRepris::Ligne& each) { return isBefore(each.jours.fin, embauche); });
    if (embauche != 0 && !estRevenu && before != mois.end() &&
        avantSonRetour(*contexte.fiche).FP_Societe_.DateDepart == 0)
        passe.defauts << programText(u"IMDEMB").arg(FormateDate(before->jours.fin),
                                                    FormateDate(embauche));
    passe.apresSonDepart |= departDejaPaye(*contexte.fiche) && totauxDe(contexte) != totaux;
    return true;
}

// Many people may lack the same part, which one line tells.
void PaieReprise::finish()
{
    struct Defaut {
        int ligne = 0;
        QStringList matricules;
    };
    std::map<QString, Defaut> defauts;
    for (const auto& [matricule, passe] : passes_) {
        QStringList textes = passe.defauts + passe.mois.remarques(lu_.donnees, passe.salarie);
        if (passe.apresSonDepart)
            textes << programText(u"IMDPAR");
        for (const QString& defaut : textes) {
            Defaut& seen = defauts[defaut];
            seen.ligne = std::max(seen.ligne, passe.ligne);
            seen.matricules << matricule.trimmed();
        }
    }
    for (const auto& [texte, defaut] : defauts)
        lu_.journal.noteEnsemble(texte, defaut.ligne, defaut.matricules);
}

} // namespace ravo
