// Every print that concerns one employee or a selection of them goes through one entry.
#pragma once

#include "core/datamodel/employee/administrative_documents.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/runtime/dates.h"

#include <set>
#include <vector>

namespace ravo {

// The numbers of the prints are those of their masks and of the callers' requests.
namespace ImpressionSalarie {
constexpr int Fiches = 0;
constexpr int Entrees = 1;
constexpr int Sorties = 2;
constexpr int Registre = 3;
constexpr int Liste = 4;
constexpr int FichierListe = 5;
constexpr int FichierFiches = 6;
constexpr int Chomage = 10;
constexpr int Maladie = 11;
constexpr int Certificat = 12;
constexpr int Solde = 13;
constexpr int Embauche = 16;
constexpr int Accident = 19;
} // namespace ImpressionSalarie

enum class ModeDocument {
    Demande,  // asks what a new document starts from, and what to do with the one that is kept
    Conserve, // shows the one that is kept
};

// The rights are checked here, at the employee's confidentiality level.
void ImprimeDocumentSalarie(int genre, const F_SAL& salarie,
                            ModeDocument mode = ModeDocument::Demande);
struct SerieDeDocuments {
    bool prolongation = false; // on the form for a stoppage that goes on
    // Of each employee, when the papers are about departures: whoever left twice is there twice.
    std::vector<DayNumber> departs = {};
    // Those of them whose paper is owed: one that lacks is prepared and kept.
    std::set<int> dus = {};
};
// In one go, those that were kept for these employees.
void printDocumentsConserves(int genre, const std::vector<int>& salaries,
                             const SerieDeDocuments& serie = {});
// 0 for what is no document.
int droitDuDocument(int genre);
// Where it is kept; the work certificate is not.
GenreDocument fichierDuDocument(int genre);

// The record sheets, the lists and the register; on that employee only, if one is given.
void startFichesSalaries(int genre = ImpressionSalarie::Fiches, const F_SAL* salarie = nullptr);
// The documents of one kind that are dated in a period.
void startDocumentsDePeriode();

void registerEmployeePrints();

} // namespace ravo
