// The print job, through which every list, payslip and export leaves the program.
//
//     const auto read = [&](DemandeFiche mode) { ... return ReponseFiche::Prete; };
//     IMPRESS_LanceEdition(
//         "CAISSES", [&](const DescripteurChamp& champ) { return ...; },
//         {.levels = {{0, {read, [&] { return Blocs{1}; }}}}});
//
// Field handlers are those of the current HandlerTable, called
// with FieldEvent::Print3: Yes prints the value, No leaves it blank, Disabled crosses it out.
#pragma once

#include "core/forms/field_descriptor.h"
#include "core/printing/print_levels.h"
#include "core/printing/print_settings.h"

#include <map>

class QIODevice;

namespace ravo {

enum class ResultatEdition {
    NonLancee = 0, // cancelled in a dialog, or no such mask
    Faite = 1,     // or suspended
    Arretee = 3,   // the user has been told why
};

class PrintJob;

// Holds a job while it is suspended. Destroying it abandons the job and what it has written.
class TravailEdition {
public:
    TravailEdition();
    TravailEdition(TravailEdition&&) noexcept;
    TravailEdition& operator=(TravailEdition&&) noexcept;
    ~TravailEdition();

    explicit operator bool() const { return job != nullptr; }

    std::unique_ptr<PrintJob> job;
};

// Shows the user how the job goes. The choice of the destination comes before, the preview after.
struct SuiviEdition {
    std::function<void(const std::function<void()>& pages)> autour{}; // calls `pages` once
    std::function<bool(int page)> avance{}; // after each record; false gives up the job
};

struct JobOptions {
    std::map<int, NiveauEdition> levels{};
    OutputChoice output{};
    // Receives the lines of a file destination whose name "is given" but empty.
    QIODevice* exportDevice = nullptr;
    FabriqueImpression factory{};
    bool oemByDefault = false;
    DayNumber date = 0; // which the mask prints as {date}; 0 is today
    SuiviEdition follower{};
};

// The pages go to that file, a PDF or a spool file, and the job neither asks nor shows anything.
OutputChoice pagesTo(ModeSortie mode, const QString& fileName);

// Runs a mask, or resumes the job that `travail` holds. A job keeps the options that it started
// with, so what its callbacks capture must live as long as it does.
// `masque` is a name, then options: ";L66" least lines per page, ";TTitre" title of the dialog.
ResultatEdition IMPRESS_LanceEdition(TravailEdition& travail, const QString& masque,
                                     const FieldBinder& champs, JobOptions options = {});
// For a job that is never suspended.
ResultatEdition IMPRESS_LanceEdition(const QString& masque, const FieldBinder& champs,
                                     JobOptions options = {});

// What the job that ended last has produced.
const Livraison& IMPRESS_DerniereLivraison();
// What it ran with, as the user may have changed it.
ParametresImpression IMPRESS_DonneParametresImpression();

// --- A job under way

QString IMPRESS_DonneNomFichier(const TravailEdition& travail);
// The job goes on with that mask from its next page. Without `travail`: the running job.
void IMPRESS_ChangeMasque(const QString& masque, TravailEdition* travail = nullptr);
// From the handler of a field that has a cell of its own: what a page shows behind and in it.
// Colours are 0xRRGGBB.
void IMPRESS_ColoreChamp(int fond, int texte = 0, std::optional<int> contour = {});

} // namespace ravo
