#include "core/payroll/events/time_batch.h"

#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/events/event_run.h"
#include "core/payroll/events/period_rules.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "core/session/company_processings.h"

#include <algorithm>

namespace ravo {

namespace {

constexpr int LargestGroup = 200;
constexpr int LongestGroupInMs = 500;
constexpr int LabelLocked = 499;

// What the open payslip can see of the events, whichever records hold it.
QStringList seenByPayslip(ContexteEvaluation& contexte)
{
    const auto& salaire = contexte.fiche->FP_Salaire_;
    QStringList seen;
    for (const F_GHRSAL& e :
         evenementsValides(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                           salaire.DebutPeriodePaie, salaire.FinPeriodePaie)) {
        if (isCancelled(e))
            continue;
        seen << QString("%1 %2 %3 %4 %5 %6")
                    .arg(e.NE_CodeNature.text())
                    .arg(e.EV_PeriodeDebut.get())
                    .arg(e.EV_PeriodeFin.get())
                    .arg(e.EV_Valeur.get(), 0, 'f')
                    .arg(isValued(e))
                    .arg(e.EV_Commentaire.text());
    }
    seen.sort();
    return seen;
}

} // namespace

LotDeTemps::LotDeTemps(FileOwner& fichiers, ContexteLot* lot)
    : fichiers_(fichiers), lot_(lot), donnees_(fichiers)
{
}

IssueTemps LotDeTemps::process(const TravailDeTemps& travail)
{
    if (!group_) {
        group_.emplace();
        groupAge_.start();
    }
    anomalies_.clear();
    const IssueTemps issue = run(travail);
    if (issue == IssueTemps::Fait)
        uncommitted_ << ownerFile<F_SAL>(fichiers_)->SA_Matricule;
    if (group_->failed() || uncommitted_.size() >= LargestGroup ||
        groupAge_.hasExpired(LongestGroupInMs))
        commit();
    return issue;
}

IssueTemps LotDeTemps::run(const TravailDeTemps& travail)
{
    const auto salarie = ownerFile<F_SAL>(fichiers_);
    const RecordLock lock(salarie);
    if (!lock)
        return lock.status() == Status::Locked ? IssueTemps::Verrouille : IssueTemps::Echec;

    Transaction savepoint;
    TBaseF& set = employeeSet(fichiers_);
    if (!LIRE_SAL(set, salarie->SA_No_Salarie, LireSal::Tout))
        return IssueTemps::Echec;
    ContexteEvaluation contexte(fichiers_, lot_);
    const Periode mois = EVT_PeriodeEnregistrement();
    EVT_InitContexteEvaluation(contexte, mois.fin, mois);
    const F_SAL before = *salarie;
    const F_RENSSAL ficheBefore = *contexte.fiche;
    contexte.fiche->FP_Salaire_.EtaPaie = before.SA_Etat_Paie; // the short record has the last word
    const QStringList seen = isCalculated(before) ? seenByPayslip(contexte) : QStringList();

    const bool wanted = travail(contexte);
    if (isCalculated(before) && seenByPayslip(contexte) != seen)
        setBackToCalculate(*contexte.fiche);
    anomalies_ = contexte.anomalies;
    constexpr int lines = LireSal::Cumuls | LireSal::Bulletin;
    const auto store = [&] {
        return *contexte.fiche == ficheBefore ? ecrire_Sal_0(set, before.SA_No_Salarie, lines)
                                              : saveSalarie(set);
    };
    if (wanted && !contexte.ecritureRefusee && store() && savepoint.commit())
        return IssueTemps::Fait;
    *salarie = before;
    *contexte.fiche = ficheBefore;
    return wanted || contexte.ecritureRefusee ? IssueTemps::Echec : IssueTemps::Ecarte;
}

void LotDeTemps::commit()
{
    if (!group_ || group_->commit())
        faits_ += int(uncommitted_.size());
    else
        perdus_ << uncommitted_;
    group_.reset();
    uncommitted_.clear();
}

QString raisonDuRefus(IssueTemps issue, const QStringList& anomalies)
{
    if (issue == IssueTemps::Verrouille)
        return LibelleCodeC(LabelLocked);
    return anomalies.isEmpty() ? programText(u"TPSECH") : anomalies.join(" ; ");
}

bool editTemps(FileOwner& fichiers, const TravailDeTemps& travail)
{
    LotDeTemps lot(fichiers);
    const IssueTemps issue = lot.process(travail);
    lot.commit();
    if (lot.nbFaits() == 1)
        return true;
    if (issue == IssueTemps::Verrouille)
        MAIN_AfficheMessage(Boite::Information, MessageStandard::SalarieVerrouille,
                            parQuelAutrePoste());
    else
        MAIN_AfficheBoite(Boite::Information, programText(u"TPSECH"), lot.anomalies().join(u'\n'));
    return false;
}

} // namespace ravo
