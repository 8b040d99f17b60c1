#include "core/payroll/periods/history_purge.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/employee_deletion.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/FWF_CONGE.h"
#include "core/datamodel/records/F_CONTACT.h"
#include "core/datamodel/records/F_DUCS1.h"
#include "core/datamodel/records/F_ENTREVAL.h"
#include "core/datamodel/records/F_FORMATION.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOM.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_HVAN.h"
#include "core/datamodel/records/F_PARTICIPANT.h"
#include "core/datamodel/records/F_PRET.h"
#include "core/datamodel/records/F_SOUHAIT.h"
#include "core/datamodel/records/F_STAGE.h"
#include "core/datamodel/records/F_VERSEMENT.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/payslips/duplicates.h"
#include "core/runtime/dates.h"

#include <QSet>

namespace ravo {

namespace {

// Dates sort with their sign.
constexpr DayNumber beforeAllDays = std::numeric_limits<DayNumber>::min();
constexpr int employeesPerCommit = 50;

// The records of the employee on whom the owner's F_SAL stands, up to a date.
class EmployeePurge {
public:
    EmployeePurge(FileOwner& owner, DayNumber limit)
        : owner_(owner), salarie_(*owner.files().add<F_SAL>()), limit_(limit)
    {
    }

    bool duplicates()
    {
        return forEachPayslip([this](const F_HAFF& bulletin) {
            return SupprimeDuplicataCloture(numero_, bulletin.HA_No_Cloture);
        });
    }

    bool administrativeHistories()
    {
        return std::ranges::all_of(
            std::views::iota(0, TypeHistorique::Commentaire + 1), [&](int kind) {
                const RecordFile file =
                    HST_PrepareCle(owner_, kind, salarie_.SA_Matricule, beforeAllDays);
                return file &&
                       deleteGroup(file.as<TeteHistorique>(), 1, [&](const TeteHistorique& h) {
                           return h.SA_Matricule == salarie_.SA_Matricule && h.Entite == kind &&
                                  h.Date <= limit_;
                       });
            });
    }

    // The lines and comments go only together with a payslip.
    bool payslips()
    {
        bool deleted = false;
        const bool done = duplicates() && forEachPayslip([&](const F_HAFF&) {
                              deleted = true;
                              return written(SDETRUIRE(file<F_HAFF>()));
                          });
        return done && byDate(&F_HCUM::HU_Date) && byDate(&F_VERSEMENT::VE_DateBulletin, 1) &&
               (!deleted || (byDate(&F_HBNS::HB_Date) && byDate(&F_HCOT::HC_Date) && comments()));
    }

    bool clearClosingMarksUnlessPaid()
    {
        const auto bulletins = file<F_HAFF>();
        PrepareCleHistoAffectation(*bulletins, numero_, beforeAllDays, 0);
        if (salarie_.SA_Cloture == 0 ||
            (hasRecord(SCHERCHER(bulletins, 1)) && bulletins->SA_No_Salarie == numero_))
            return true;
        if (!LIRE_SAL(owner_.files(), numero_, LireSal::Fiche))
            return false;
        file<F_RENSSAL>()->FP_Salaire_.Clot = 0;
        return bool(saveSalarie(owner_.files(), LireSal::Fiche));
    }

private:
    template <DictionaryRecord R>
    File<R> file()
    {
        return owner_.files().add<R>();
    }

    template <typename Change>
    bool forEachPayslip(const Change& change)
    {
        const auto bulletins = file<F_HAFF>();
        PrepareCleHistoAffectation(*bulletins, numero_, beforeAllDays, 0);
        const auto old = [this](const F_HAFF& bulletin) {
            return bulletin.SA_No_Salarie == numero_ && bulletin.HA_Date <= limit_;
        };
        return changeGroup(bulletins, 1, old, change);
    }

    // By an index that starts with the employee and the date.
    template <DictionaryRecord R>
    bool byDate(Day R::*date, int index = 2)
    {
        const File<R> history = file<R>();
        SVIDER(history);
        history->SA_No_Salarie = numero_;
        (*history).*date = beforeAllDays;
        return deleteGroup(history, index, [&](const R& record) {
            return record.SA_No_Salarie == numero_ && record.*date <= limit_;
        });
    }

    bool comments()
    {
        const auto commentaires = file<F_HCOM>();
        PrepareCleHistoCommentaire(*commentaires, numero_, 0, beforeAllDays, 0, 0);
        return changeGroup(
            commentaires, 1, [this](const F_HCOM& c) { return c.SA_No_Salarie == numero_; },
            [&](const F_HCOM& c) {
                return c.HM_Date > limit_ || written(SDETRUIRE(commentaires));
            });
    }

    FileOwner& owner_;
    const F_SAL& salarie_;
    const int numero_ = salarie_.SA_No_Salarie;
    const DayNumber limit_;
};

// The indemnity of a fixed-term contract is worked out from all its payslips, and so they stay
// until he has left.
DayNumber lastPayslipToPurge(const F_SAL& salarie, const F_RENSSAL& fiche, DayNumber limit)
{
    const DayNumber start = debutDuContrat(fiche);
    const bool runs = salarie.SA_Etat_Paie != EtatPaie::Parti && start != 0 && isFixedTerm(fiche);
    return runs ? std::min(limit, addDays(start, -1)) : limit;
}

bool purgeBreakdowns(DayNumber limit)
{
    const auto ventilations = openFile<F_HVAN>();
    for (const F_HVAN& line : records(ventilations, 1)) {
        if (line.KE_DateEffet <= limit && !written(SDETRUIRE(ventilations)))
            return false;
    }
    return true;
}

// The declarations to the funds stay, and are all that is left of what they declare.
bool markDeclarations(DayNumber limit)
{
    const auto declarations = openFile<F_DUCS1>();
    for (const F_DUCS1& declaration : records(declarations, 1)) {
        if (isBefore(limit, PeriodeDUCS(declaration).debut))
            continue;
        declarations->ZR_D1_FlagInfosGenerales |= bulletinsPurges;
        if (!written(SMODIFIER(declarations)))
            return false;
    }
    return true;
}

template <DictionaryRecord... Records>
QSet<QString> matriculesIn()
{
    QSet<QString> matricules;
    const auto collect = [&](const auto& file) {
        for (const auto& record : records(file, 1))
            matricules << record.SA_Matricule;
    };
    (collect(openFile<Records>()), ...);
    return matricules;
}

QSet<QString> matriculesInUse()
{
    QSet<QString> used = matriculesIn<F_PARTICIPANT, F_CONTACT, FWF_CONGE, F_SOUHAIT, F_STAGE,
                                      F_ENTREVAL, F_FORMATION>();
    for (const F_PRET& pret : records(openFile<F_PRET>(), 1)) {
        if (pret.PR_Pretdebloque)
            used << pret.SA_Matricule;
    }
    return used;
}

} // namespace

BornesPurge bornesDePurge()
{
    return {addDays(DonneDatesPeriodeCourante(-1).debut, -1),
            addDays(DonneDatesPeriodeCourante().debut, -1)};
}

BilanPurge purgeHistoriques(const DemandePurge& demande)
{
    FileOwner owner;
    const auto salaries = owner.files().add<F_SAL>();
    const int total = SFINFO(salaries).used;
    BilanPurge bilan;
    bool stopped = false;
    int count = 0;

    Transaction transaction;
    if (!demande.duplicatasSeuls &&
        !(notePurge(demande.limite) && markDeclarations(demande.limite)))
        return {.erreur = true};
    for (const F_SAL& salarie : records(salaries, 1)) {
        stopped = demande.avancement && !demande.avancement(salarie, total);
        if (stopped)
            break;
        const RecordLock lock(salaries);
        if (lock.status() == Status::Locked) {
            bilan.verrouilles << salarie.SA_Matricule;
            continue;
        }
        EmployeePurge purge(owner, demande.limite);
        bool purged = lock && (demande.duplicatasSeuls ? purge.duplicates()
                                                       : purge.administrativeHistories());
        if (purged && !demande.duplicatasSeuls) {
            purged = bool(LIRE_SAL(owner.files(), salarie.SA_No_Salarie, LireSal::Fiche));
            const DayNumber last =
                lastPayslipToPurge(salarie, *owner.files().add<F_RENSSAL>(), demande.limite);
            if (last != demande.limite)
                bilan.cddEnCours << salarie.SA_Matricule;
            purged = purged && EmployeePurge(owner, last).payslips() &&
                     purge.clearClosingMarksUnlessPaid();
        }
        if (!purged || (++count % employeesPerCommit == 0 && !transaction.commitAndContinue()))
            return {.erreur = true};
    }
    bilan.erreur = !(stopped || demande.duplicatasSeuls || purgeBreakdowns(demande.limite)) ||
                   !transaction.commit();
    bilan.terminee = !stopped && !bilan.erreur;
    return bilan;
}

std::optional<int> BOUV_G_PurgeSortants()
{
    const DayNumber yearStart = DonneDatesPeriodeCourante().debut;
    const auto bulletins = openFile<F_HAFF>();
    const auto wasPaidThisYear = [&](const F_SAL& salarie) {
        PrepareCleHistoAffectation(*bulletins, salarie.SA_No_Salarie, yearStart, 0);
        for (const F_HAFF& bulletin : recordsFromKey(bulletins, 1))
            return bulletin.SA_No_Salarie == salarie.SA_No_Salarie &&
                   bulletin.HA_Date != DateSansFin;
        return false;
    };
    FileOwner owner;
    TBaseF& set = owner.files();
    const auto fiche = set.add<F_RENSSAL>();
    const QSet<QString> used = matriculesInUse();
    int deleted = 0;
    for (const F_SAL& salarie : records(set.add<F_SAL>(), 1)) {
        if (salarie.SA_Etat_Paie != EtatPaie::Parti || used.contains(salarie.SA_Matricule))
            continue;
        if (!LIRE_SAL(set, salarie.SA_No_Salarie, LireSal::Fiche))
            return std::nullopt;
        if (!fiche->FP_Societe_.SalarieASupprimer || wasPaidThisYear(salarie))
            continue;
        if (!EmployeePurge(owner, DateSansFin).duplicates() ||
            !SupprimeDuplicataCloture(salarie.SA_No_Salarie, numeroDuplicataEnAttente(*fiche)) ||
            !SupprimeSalarie(set, salarie, HistoriquesDePaie::Supprimes))
            return std::nullopt;
        ++deleted;
    }
    if (deleted != 0 && !markDeclarations(addDays(yearStart, -1)))
        return std::nullopt;
    return deleted;
}

} // namespace ravo
