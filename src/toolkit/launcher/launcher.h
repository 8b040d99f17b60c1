// The launcher of the batches that work on a selection of employees (docs/batches.md), and of the
// reports on employees, whose options screen derives from it (report_screen.h).
//
//     struct EcranCumuls : ContexteEdition {
//         EcranCumuls()
//         {
//             edition.masque = "CUMULS";
//             edition.onLevel(0, lectureDesSalaries());
//         }
//     };
//     LanceEcranEdition<EcranCumuls>(ecran, fonction);
//
// Command 1 calls its test procedure, makes the selection, stands on the first employee, prints or
// opens the run report, calls its end procedure, which is where a batch works, and ends the report.
#pragma once

#include "core/payroll/selection/hand_selection.h"
#include "core/payroll/selection/processing_context.h"
#include "core/report-objects/report.h"
#include "toolkit/launcher/progress.h"
#include "toolkit/launcher/run_report.h"
#include "toolkit/screens/standard/standard_context.h"

namespace ravo {

namespace Commande {
constexpr int Lancer = 1;
constexpr int ChoisirCriteres = 229;
constexpr int ChoisirSalaries = 230;
constexpr int RevoirSalaries = 231;
} // namespace Commande

// "janvier 2026", or so many months later.
QString nomDuMoisDePaie(int decalage = 0);
// "d'avril 2026", "de mai 2026".
QString duMoisDePaie(int decalage = 0);

class ContexteEdition : public ContexteStandard {
    std::optional<ContexteTraitement> ownSelection_;

public:
    // With a selection of its own, or on that of a report object, which outlives it.
    explicit ContexteEdition(ContexteTraitement* selection = nullptr);

    // `salarie` is one of its files, and stands on the employee being processed.
    ContexteTraitement& traitement;
    File<F_SAL> salarie;

    // --- The options that screens and masks know as group 201

    int nbSalaries = 0;           // 1: of the run
    int premierePage = 1;         // 2
    Day dateDePaie;               // 3
    Day debutPeriode;             // 4
    Day finPeriode;               // 5
    int seulSalarie = 0;          // proposed alone: his record number
    bool avecCompteRendu = false; // 6: open while the batch works
    Day debutSelection;           // 7 and 8: only the employees paid between these days, while
    Day finSelection;             // option 9, traitement.avecPeriode, is set (reports/payes.xml)

    // --- What a run does

    // What several companies print is one document, unless the run must know what became of each
    // one's pages. The user is asked once where they go.
    bool unSeulDocument = true;

    QString masque;                // of the run report
    TObjetEdition edition{*this};  // printed when it has a mask
    bool lanceSansSalarie = false; // an empty selection does not stop the run
    bool choixVide = false;        // it is often for a few: the list to tick begins with nobody
    bool lanceAussitot = false;    // command 1 runs as soon as the screen shows
    bool relance = false;          // set during a run: another one follows it
    // Asks the user what the run needs to know; false gives it up. A run on several companies asks
    // once, as nobody answers while it works.
    std::function<bool()> confirme;
    // Called for each employee before anything is printed; answering true gives up the run.
    std::function<bool()> pourChaqueSalarie;
    // After a print or a run report, even one that failed.
    std::function<void(ResultatEdition)> apresImpression;

    // Who may be selected. When the user asks for one employee by hand it may tell him why not.
    void setFiltre(SelectionManuelle::Acceptation filtre);
    // After a change of an option on which the filter depends.
    void selectionModifiee() { traitement.aReconstruire = true; }

    // The record callback that goes through the selection, one employee for each record.
    LectureFiche lectureDesSalaries(bool unParPage = false);

    // --- For the end procedure of a batch

    CompteRendu compteRendu{*this};
    Progression progression{*this};

    // Runs `travail` under a progress screen, which it keeps alive with avance().
    void sousProgression(const std::function<void()>& travail, int ecran = ecranProgression);
    // Shows the employee being processed, one of `total`. False when the user has asked to stop.
    bool avance(const F_SAL& courant, int total);
    // Calls `etape` on each selected employee, until it answers false. A user who asks to stop must
    // confirm, after `avantQuestion` has committed what is pending. True when all were reached.
    bool parcourt(const std::function<bool()>& etape,
                  const std::function<void()>& avantQuestion = {});

    // --- The commands

    ScreenAnswer ExecuteEcranEdition();
    ScreenAnswer LibereSelectionEdition();
    ScreenAnswer AfficheEvenementsEdition(SelectionManuelle::Mode mode);

    void init() override;

protected:
    virtual bool buildSelection();
    virtual ScreenAnswer runOnCompany();
    // When a plan is open: on each of the companies marked for it.
    ScreenAnswer runOnCompanies();

    // What a run that shows a last box of its own adds to it: see ditHorsNiveau.
    QString horsNiveau();

    bool pickedByHand_ = false;

private:
    bool acceptsNonCalcules();
    void sayWhoIsHidden();
    void declareOptions();
    Answer changesSelectionBound(FieldCall& call);
    void declareSelectionFields();
    void describeSelection();
    const std::map<int, int>& situation();
    void forgetPicked();
    bool visitEmployees();
    ResultatEdition print();

    SelectionManuelle::Acceptation filtre_;
    bool started_ = false;
    QString selectionText_;
    QString monthText_;
    std::optional<std::map<int, int>> situation_; // counted once
    QString situationText_;
    QString missingText_;
    QString companiesText_;
};

// Checks the right, then makes the context and opens its screen. Each employee also needs the right
// of `fonction` that his confidentiality names; 0 checks nothing.
void LanceEcranEdition(int ecran, int fonction,
                       const std::function<std::shared_ptr<ContexteEdition>()>& cree);

template <std::derived_from<ContexteEdition> Contexte, class... Arguments>
void LanceEcranEdition(int ecran, int fonction, Arguments&&... arguments)
{
    LanceEcranEdition(ecran, fonction, [&] {
        return std::make_shared<Contexte>(std::forward<Arguments>(arguments)...);
    });
}

} // namespace ravo
