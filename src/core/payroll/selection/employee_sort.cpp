#include "core/payroll/selection/employee_sort.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/forms/marks/marked_set.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/selection/generator_evaluation.h"
#include "core/payroll/selection/work_file.h"
#include "core/runtime/interaction.h"
#include "core/runtime/text_forms.h"

#include <algorithm>

namespace ravo {
namespace {

class EmployeeSort {
public:
    EmployeeSort(FileOwner& owner, const F_SEL& selection, const DemandeTri& demande)
        : owner_(owner), selection_(selection), demande_(demande), generator_(demande.selectionGA),
          sortedByGenerator_(generator_ && !generator_->tris().empty()),
          work_(sortedByGenerator_ ? createWorkFile(sortValueFields(*generator_))
                                   : createWorkFile(selection))
    {
        if (generator_)
            evaluator_.emplace(*generator_);
        if (sortedByGenerator_) {
            placeKinds_ = affectationKinds(generator_->tris());
            return;
        }
        for (const Critere& critere : criteresDe(selection_)) {
            if (isCritereDAffectation(critere.No))
                placeKinds_.push_back(critere.No);
        }
    }

    RecordFile run()
    {
        const File<F_SAL> current = ownerFile<F_SAL>(owner_);
        if (!current)
            return {};
        const File<F_SAL> salaries =
            demande_.candidats.salaries ? demande_.candidats.salaries : current;
        const std::optional<Critere> range = bornesDesMatricules(selection_, generator_);
        const QString lastMatricule = range ? foldText(borneSuperieure(*range)) : QString();

        const FileCounts counts = SFINFO(salaries);
        if (counts.failed)
            return {};
        Progress progress("Tri des salariés", counts.used);
        PrepareCleSalarie(salaries, range ? range->BorneInf.text() : QString());
        for (const F_SAL& record : recordsFromKey(salaries, 1)) {
            const F_SAL salarie = record;
            if (range && foldText(salarie.SA_Matricule.text()) > lastMatricule)
                break;
            *current = salarie;
            progress.step();
            hidden_ = !visible_.contient(salarie.SA_Confidentialite);
            const bool taken = (!hidden_ || demande_.horsNiveau) &&
                               (!demande_.filtre || demande_.filtre(salarie)) && take(salarie);
            if (taken && hidden_)
                ++*demande_.horsNiveau;
            else if (taken)
                SELECT_AjouteMarque(demande_.marques, salarie.NoEnreg);
            // A filter may have looked at somebody else.
            if (salaries.recordNumber() != salarie.NoEnreg)
                readRecord(salaries, salarie.NoEnreg);
        }
        return salaries.status() == Status::Failed || failed_ ? RecordFile() : work_;
    }

private:
    bool take(const F_SAL& salarie)
    {
        const F_SAL copy = copyTri(owner_, salarie, selection_);
        places_.clear();
        const Periode& periode = demande_.periode;
        if (periode.debut == 0 || periode.fin == 0) {
            store(copy);
            return !places_.empty();
        }

        storePastPlaces(copy);
        if (isCalculated(salarie) && EstDansMoisDePaie(periode.debut, periode.fin))
            store(copy);
        return !places_.empty();
    }

    void storePastPlaces(F_SAL copy)
    {
        const File<F_HAFF> affectations = demande_.candidats.affectations
                                              ? demande_.candidats.affectations.as<F_HAFF>()
                                              : history_.add<F_HAFF>();
        PrepareCleHistoAffectation(affectations, copy.SA_No_Salarie, demande_.periode.debut, 0);
        for (const F_HAFF& past : recordsOf(affectations, 1, &F_HAFF::SA_No_Salarie)) {
            if (past.HA_Date > demande_.periode.fin)
                break;
            takeAffectation(copy, past);
            store(copy);
        }
        failed_ |= affectations.status() == Status::Failed;
    }

    // At most once for each place that the selection tells apart.
    void store(const F_SAL& copy)
    {
        if (!sortedByGenerator_ && !TRIS_SalarieDansCriteres(copy, selection_))
            return;
        QStringList place;
        for (const int genre : placeKinds_)
            place << valeurDuCritere(copy, genre);
        if (std::ranges::find(places_, place) != places_.end())
            return;
        if (hidden_) {
            places_.push_back(place);
            return;
        }

        *work_.as<F_SAL>() = copy;
        const RecordBytes sortValues = work_.buffer().subspan(sizeof(F_SAL));
        if (evaluator_ && !evaluator_->EvalueSelectionGA(copy, sortValues))
            return;
        if (written(SCREER(work_)))
            places_.push_back(place);
        else
            failed_ = true;
    }

    FileOwner& owner_;
    const F_SEL selection_;
    const DemandeTri& demande_;
    const SelectionGA* generator_;
    const bool sortedByGenerator_;
    const RecordFile work_;
    const NiveauxVisibles visible_{demande_.fonction};
    std::optional<EvaluateurGA> evaluator_;
    std::vector<int> placeKinds_;
    std::vector<QStringList> places_; // those of the employee in hand that are in the file
    TBaseF history_;
    bool hidden_ = false; // he is only counted
    bool failed_ = false; // somebody may be missing
};

} // namespace

std::optional<Critere> bornesDesMatricules(const F_SEL& selection, const SelectionGA* generator)
{
    const bool sortedByGenerator = generator && !generator->tris().empty();
    const Critere last = dernierCritere(sortedByGenerator ? F_SEL() : selection);
    return isCritereDAffectation(last.No) ? std::nullopt : std::optional(last);
}

F_SAL copyTri(FileOwner& owner, const F_SAL& salarie, const F_SEL& selection)
{
    F_SAL copy = salarie;
    if (dernierCritere(selection).No != GenreCritere::NomDeNaissance)
        return copy;

    const File<F_RENSSAL> fiche = ownerFile<F_RENSSAL>(owner);
    if (fiche->SA_No_Salarie != salarie.SA_No_Salarie)
        LIRE_SAL(employeeSet(owner), salarie.SA_No_Salarie, LireSal::Fiche);
    if (!fiche->FP_Identite_.NomJeuneFille.isBlank())
        copy.SA_Nom = fiche->FP_Identite_.NomJeuneFille;
    return copy;
}

RecordFile TRIS_TrieSalaries(FileOwner& owner, const F_SEL& selection, const DemandeTri& demande)
{
    const Sablier sablier;
    SocieteCourante->DonnePAI().Charge();
    return EmployeeSort(owner, selection, demande).run();
}

} // namespace ravo
