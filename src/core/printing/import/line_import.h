// The import engine, the mirror of a print job: it reads a file record by record, converts each
// field into the caller's own value, and calls him at the end of each record.
//
//     IMPORTE_LanceImportation({.format = "SALARIES", .fichier = path, .champs = binder,
//                               .finDeFiche = [&](bool refusee) { ...; return
//                               SuiteImport::Continuer; }});
//
// Field handlers are those of the current HandlerTable. They get FieldEvent::Print4 before the
// conversion, where any answer but Yes skips the field, and Print5 after it, where No refuses the
// record. A blank field leaves its value as it was. Values are bound again for each record.
#pragma once

#include "core/printing/import/import_format.h"
#include "core/printing/standard_report.h"

namespace ravo {

// The answers of the end-of-record callback.
namespace SuiteImport {
constexpr int Continuer = 1;
constexpr int Arreter = 99;
constexpr int Suspendre = 128; // added: the run returns to its caller, and goes on at the next call
} // namespace SuiteImport

// The engine's own errors, beside the ImportError of a conversion. Their texts are "RAP<nnn>".
namespace ErreurImport {
constexpr int TypeInconnu = 20;
constexpr int LigneIncomplete = 21;
constexpr int TexteTropLong = 22;
constexpr int TexteEnTrop = 23; // after the last field; the record is taken without it
constexpr int BorneDuRapport = 255;
} // namespace ErreurImport

struct DemandeImportation {
    QString format{};
    std::optional<FormatImport> formatLivre{}; // when the installation has no file of that name
    QString fichier{};                         // in code page 1252, or 850 if the format says so
    bool tabulations = false;                  // a field also ends at a tab
    bool parLignes = false;                    // even if the format has a single layout
    FieldBinder champs{};
    // A record that ends before such a field is refused. Others are merely left out.
    std::function<bool(const DescripteurChamp&)> obligatoire{};
    // A field that is not blank is about to be read. One that it refuses is passed over.
    std::function<bool(const DescripteurChamp&)> accepte{};
    // A field that is not blank has its value, and its handler has not seen it yet.
    std::function<void(const DescripteurChamp&)> champLu{};
    std::function<int(bool refusee)> finDeFiche{};

    // The errors go to RAPPORT_Ecrit.
    bool rapport = false;
    // For a caller in a transaction, where nothing may open: these two get the lines of the report
    // and the reason of a failure, in place of the user.
    std::function<void(const LigneRapport&, int erreur)> recoitRapport{};
    std::function<void(const QString& raison)> recoitEchec{};
};

// On a failure the user has been told why.
enum class ResultatImportation {
    NonLancee = 0, // no record was read
    Faite = 1,     // or stopped, or suspended, by the caller
    Echouee = 3,   // in the middle: undo it
};

class ImportRun;

// Holds a run while it is suspended.
class TravailImportation {
public:
    TravailImportation();
    ~TravailImportation();

    explicit operator bool() const { return run != nullptr; }

    std::unique_ptr<ImportRun> run;
};

// Starts a run, or resumes the one that `travail` holds, which keeps its own request.
ResultatImportation IMPORTE_LanceImportation(TravailImportation& travail,
                                             DemandeImportation demande = {});
// For a run that is never suspended.
ResultatImportation IMPORTE_LanceImportation(DemandeImportation demande);

// --- For the handlers and the end-of-record callback

// Puts a line in the report. It refuses a field only when it is set before the conversion.
void IMPORTE_FixeErreur(int code);
// The characters of the field being read, and the title that its format gives it.
QString IMPORTE_TexteDuChamp();
QString IMPORTE_TitreDuChamp();
int IMPORTE_NombreDeFiches();
// The key of the record's layout; empty when none was found.
QString IMPORTE_CleDeLaFiche();

} // namespace ravo
