// What the program asks of the import library, and how it is told of the outcome.
#pragma once

#include "core/workstation/library_session.h"

namespace ravo {

// The module is gone when the report is printed: who keeps a line copies its characters.
struct LigneImportation {
    // A warning leaves the line imported; what is known stood there before, and changes nothing.
    // Others are about employees whom no line names. The last line of a report is its summary.
    enum Genre : Byte { Avertissement = 1, Refus = 2, Bilan = 3, Connue = 4, Autres = 5 };

    Genre genre = Bilan;
    Int32 numero = 0; // of the line of the file, from 1
    ShortString<40> colonne;
    ShortString<10> cle;  // the code of its record
    bool salarie = false; // which is an employee
    QString message;
};

// What becomes of an employee who exists already.
namespace ModeImportation {
enum : Byte { Conserve = 0, Remplace = 1, Demande = 2 };
}

struct TParamImportation {
    EnteteLibrairie entete;
    StoredPath<255> fichierImport;
    Byte optionRapport = 1;
    Byte historiques = 1; // an employee who changes leaves his former values in his histories
    Byte mode = ModeImportation::Conserve;
    Byte anciennete = 0;           // the seniorities are counted again from his dates
    Byte remplaceVentilations = 0; // breakdowns and accounting models lose what the file leaves out
    Byte toujoursCreer = 0;        // an event that comes again is another one
    StoredPath<255> fichierDefinition; // the name of a format of "imports"
    Byte montants = 0;                 // an amount is taken even beside a number, a base or a rate
    void (*procRapport)(void* proprietaire, const LigneImportation& ligne) = nullptr;
    // Whether that employee may be changed. Without it, nobody may.
    bool (*procConfirmation)(void* proprietaire, const char* salarie) = nullptr;
    // From which day the new situation of those employees counts; 0 when it corrects what was
    // declared of them until now. False stops the import. Without it, it is such a correction.
    bool (*procSituation)(void* proprietaire, const char* salaries, DayNumber& depuis) = nullptr;
    void* valeurConfirmation = nullptr; // the owner that the procedures get
    Byte cleRib = 0;                    // a wrong key of an employee's RIB is put right
    Byte sourceExcel = 0;               // a workbook, whose first sheet has
    ShortString<10> codeListe;          // the columns of this list of the format
    // After each line; false stops the import and undoes it.
    bool (*procProgression)(void* proprietaire, int lignes, int total) = nullptr;
    // Whether those employees are the same people under another name. False stops the import.
    bool (*procNoms)(void* proprietaire, const char* salaries) = nullptr;
    // Whether a file that seems to be an old one gives those employees back what it said then.
    // False stops the import.
    bool (*procAncien)(void* proprietaire, const char* salaries) = nullptr;
    // Whether the new hours of those weekly models count in closed months too. False stops the
    // import.
    bool (*procPasse)(void* proprietaire, const char* modeles) = nullptr;
};

constexpr const char* librairieImportation = "VAKOLIN.DLL";
using ImportationDeDonneesPAIE_t = std::int16_t(TParamImportation*);
using GetNoVersionDLLImport_t = std::int16_t();

namespace CodeImportation {
constexpr int FichierAbsent = 41;
constexpr int NonLancee = 42; // the file or its format cannot be read
constexpr int Annulee = 43;   // a failure undid everything
constexpr int Arretee = 44;   // the user did
constexpr int Occupee = 45;   // by another processing
constexpr int Importation = 0x1000;
} // namespace CodeImportation

} // namespace ravo
