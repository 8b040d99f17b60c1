// The input grids, in which events are typed by the dozen: the catalogue of their columns, the
// user's menu of them, and the lines that he has typed and not validated yet.
#pragma once

#include "core/database/file_set.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_PARFOR_GHR_PGRI.h"
#include "core/datamodel/work_records/F_GHRSALGS.h"

#include <QStringList>

namespace ravo {

struct F_GHR;
struct F_SAL;

// InfosEntete: what all the lines share.
enum EnTeteDeGrille { EnTeteNature = 0, EnTeteSalarie };

// --- Columns

// The two lowest are those that a grid of the other kind has at first.
constexpr int ColonneObligatoire = 254;
constexpr int ColonneFacultative = 255;

struct ColonneDeGrille {
    int numero = 0;
    int classe = ColonneFacultative;
    QString titre;
    bool operator==(const ColonneDeGrille&) const = default;
};

// Writes the program's file from its source. Throws on a failure.
void installCatalogueDesColonnes();
std::vector<ColonneDeGrille> catalogueDesColonnes();
std::vector<ColonneDeGrille> colonnesParDefaut(int enTete);
std::vector<ColonneDeGrille> colonnesDe(const F_PARFOR_GHR_PGRI& grille);
// False, and nothing changes, when they are too many.
bool setColonnes(F_PARFOR_GHR_PGRI& grille, const std::vector<ColonneDeGrille>& colonnes);

// --- The user's menu

constexpr int PlacesAuMenu = 26;
// 0 for a free place.
int grilleDuMenu(int place);
std::optional<int> placeAuMenu(int grille);
// Nothing happens when the menu is full.
void metsAuMenu(int grille, bool present);
// Takes a grid that is gone off the menu, and deletes every user's files for it.
void oublieGrille(int grille);

// Those of any user that have complete lines up to that day: their titles.
QStringList grillesCompletes(DayNumber jusquAu);

// --- Lines

struct LigneDeGrille {
    RecordNumber position = 0; // in the work file
    ShortString<10> matricule;
    F_GHRSAL evenement;
};

// The user's lines of one grid, which last from one session to the next in a file of his own. What
// answers false could not write that file.
class LignesDeGrille {
public:
    explicit LignesDeGrille(const F_PARFOR_GHR_PGRI& grille);
    // The file goes once it is empty.
    ~LignesDeGrille();
    explicit operator bool() const { return fichier_.isOpen(); }

    std::vector<LigneDeGrille> lignes;
    // That of every line, in a grid that asks for it once.
    Periode periode;

    // A line for each employee whom the grid selects and the user may see, or for each of the
    // grid's natures. Those in which nobody typed follow these as they now are; those taken off
    // stay off.
    [[nodiscard]] bool propose(const F_GHR& nature, int droit);
    [[nodiscard]] bool propose(const F_SAL& salarie);

    // The user doesn't want this one, or it has its event: it isn't proposed again while others
    // wait.
    [[nodiscard]] bool takeOff(RecordNumber position);
    [[nodiscard]] bool add(LigneDeGrille ligne);
    [[nodiscard]] bool reecrit(LigneDeGrille& ligne);
    [[nodiscard]] bool remove(const std::function<bool(const LigneDeGrille&)>& visee);

    bool complete(const LigneDeGrille& ligne) const;
    // The user typed something in it, beyond what the header and the nature gave.
    bool isBegun(const LigneDeGrille& ligne) const;

    struct Bilan {
        int evenements = 0;
        // Who was left out, and why: his lines stay. Then whose events are doubtful.
        QStringList refus;
    };
    // Turns the complete lines into events, an employee at a time, and drops the others.
    [[nodiscard]] bool validate(int droit, Bilan& bilan);

private:
    bool open();
    bool dropValidated();
    bool takeOffAll(const std::function<bool(const LigneDeGrille&)>& visee);
    bool propose(const std::vector<LigneDeGrille>& proposees);
    F_GHRSAL evenementDe(const LigneDeGrille& ligne) const;
    bool validateSalarie(FileOwner& fichiers, const QString& matricule, int droit, Bilan& bilan);

    const F_PARFOR_GHR_PGRI grille_;
    const QString nom_;
    File<F_GHRSALGS> fichier_;
    std::vector<LigneDeGrille> retirees_; // taken off: cancelled, in the file
};

} // namespace ravo
