// The print job, through which every list, payslip and export leaves the program.
//
//     IMPRESS_FixeLectureFiche(0, [&](DemandeFiche mode) { ... return ReponseFiche::Prete; });
//     IMPRESS_FixeChoixBlocs(0, [&] { return Blocs{1}; });
//     IMPRESS_LanceEdition("CAISSES", [&](const DescripteurChamp& champ) { return ...; });
//
// The setters serve the next job only. Field handlers are those of the current HandlerTable, called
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

// Runs a mask, or resumes the job that `travail` holds. A job keeps the level callbacks that it
// started with, so what they capture must live as long as it does.
// `masque` is a name, then options: ";L66" least lines per page, ";TTitre" title of the dialog.
ResultatEdition IMPRESS_LanceEdition(TravailEdition& travail, const QString& masque,
                                     const FieldBinder& champs);
// For a job that is never suspended.
ResultatEdition IMPRESS_LanceEdition(const QString& masque, const FieldBinder& champs);

// What the job that ended last has produced.
const Livraison& IMPRESS_DerniereLivraison();

// --- The next job

void IMPRESS_FixeLectureFiche(int niveau, LectureFiche lecture);
void IMPRESS_FixeChoixBlocs(int niveau, ChoixBlocs choix);
void IMPRESS_FixeNiveaux(const std::map<int, NiveauEdition>& niveaux);
void IMPRESS_FixeRepetition(int niveau, Repetition repetition);
LectureFiche IMPRESS_DonneLectureFiche(int niveau);
ChoixBlocs IMPRESS_DonneChoixBlocs(int niveau);

// An empty or unknown code lets the user choose. The usual codes are in output/printers.h.
void IMPRESS_FixeDestination(const QString& code, const QString& fichier = {});
// `nomDonne`: the file name is used as it stands, without asking the user.
void IMPRESS_FixeOptionsFichier(bool ajout, bool nomDonne);
// Receives the lines of a file destination whose name "is given" but empty.
void IMPRESS_FixeSortieExport(QIODevice* sortie);
// Both write that file, and neither ask nor show anything.
void IMPRESS_FixeSortiePDF(const QString& fichier);
void IMPRESS_FixeSortieSpool(const QString& fichier);

void IMPRESS_FixeParametresImpression(const ParametresImpression& parametres);
// Those set for the next job; when none is, those that the last job ran with.
ParametresImpression IMPRESS_DonneParametresImpression();
void IMPRESS_FixeOptionSortie(bool autorise, bool valeur);
void IMPRESS_AutoriseOptionSortie(bool autorise);
void IMPRESS_AutoriseOptionSortie5(bool autorise);
void IMPRESS_AutoriseExportTableur(bool autorise);
void IMPRESS_AutoriseExportTexte(bool autorise);

void IMPRESS_FixeObjetPage(FabriqueImpression fabrique);
void IMPRESS_FixeOEMParDefaut(bool oem);
// The date that the mask prints as {date}; 0 is today.
void IMPRESS_FixeDateJob(DayNumber date);

// Shows the user how the job goes. The choice of the destination comes before, the preview after.
struct SuiviEdition {
    std::function<void(const std::function<void()>& pages)> autour; // calls `pages` once
    std::function<bool(int page)> avance; // after each record; false gives up the job
};
void IMPRESS_FixeSuivi(SuiviEdition suivi);

// Puts back, when it ends, all that was set for the next job: for a job run in between.
class IMPRESS_SauveParametres {
public:
    IMPRESS_SauveParametres();
    ~IMPRESS_SauveParametres();

private:
    std::unique_ptr<struct JobRequest> saved_;
};

// --- A job under way

QString IMPRESS_DonneNomFichier(const TravailEdition& travail);
// The job goes on with that mask from its next page. Without `travail`: the running job.
void IMPRESS_ChangeMasque(const QString& masque, TravailEdition* travail = nullptr);
// From the handler of a field that has a cell of its own: what a page shows behind and in it.
// Colours are 0xRRGGBB.
void IMPRESS_ColoreChamp(int fond, int texte = 0);

} // namespace ravo
