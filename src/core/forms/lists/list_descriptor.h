// What a screen tells of a list: where its rows come from and who fills in their values.
//
// A list, tree or grid never reads its rows itself. It asks the navigation procedure for one move
// at a time; that procedure questions the screen's row procedure, which filters the records and
// puts the current row's values where the columns are bound.
#pragma once

#include "core/database/record_file.h"

#include <QString>

#include <array>
#include <cstdint>
#include <functional>
#include <vector>

namespace ravo {

// A record number, or the row number (from 1) of a memory list.
using RowPosition = std::uint32_t;

// The current row of the memory list being walked, from 1. A row procedure reads it on Load, and
// may set it on Current to choose the row that the list opens on.
inline int LigneCouranteMemoire = 1;

enum class RowRequest {
    Filter = 0, // is the record in the buffer a row?
    BeforeMove = 1,
    Load = 2,       // put the current row's values where the columns are bound
    NodeChosen = 3, // trees
    Selected = 4,   // the selected row changed, or the list is empty
    Next = 5,       // 5 to 9 are Filter for the record that a move first lands on;
    Previous = 6,   // answering Reject to them only brings Filter for the same record
    First = 7,
    Last = 8,
    Current = 9,   // also opens the walk of a memory list
    Moved = 10,    // notifying memory lists: a walk reached a new row
    Reloaded = 11, // notifying memory lists: a node was made current again
    Refresh = 12,  // the list is about to be filled again
};

enum class RowAnswer {
    Reject = 0,
    Accept = 1,
    Seek = 2,    // go on from the key that the procedure has put in the buffer
    Stop = 3,    // this record and those beyond are out of range
    Handled = 4, // to NodeChosen: the tree's field handler need not be called
};

constexpr RowAnswer acceptIf(bool accepted)
{
    return accepted ? RowAnswer::Accept : RowAnswer::Reject;
}

using ProcLigne = std::function<RowAnswer(RowRequest)>;

enum class ListOperation {
    Open = 0, // makes a row current; the row count is then 0 for an empty list
    Previous = 1,
    Next = 2,
    Hold = 3,
    Take = 4, // the current row goes into the slot
    Home = 71,
    Up = 72,
    PageUp = 73,
    End = 79,
    Down = 80,
    PageDown = 81,
    NotifyReload = 248,
    Load = 249,
    SavePosition = 250,
    RestorePosition = 251,
    BackToSlot = 254,
    Close = 255,
    AnnounceSelection = 256,
    Refresh = 512,
};

enum class MoveResult {
    None = 0, // no row that way: the row of the slot is current again
    Moved = 1,
    MovedInWindow = 2,
    Failed = 3, // the row could not be read again
};

// A walk remembers a few rows, in slots numbered from 1, to be able to come back to them.
constexpr int maxWindowSize = 25;

struct AppelNavigation {
    ListOperation operation;
    int slot = 2;
    int windowSize = 3;
    RowPosition position = 0; // given to RestorePosition, answered by SavePosition
    int firstRow = 0;         // answered: the number of the window's first row
};

struct DescripteurListe;
using ProcNavigation = std::function<MoveResult(DescripteurListe&, AppelNavigation&)>;

struct DescripteurListe {
    int numero = 1;                 // the NoListe of the field
    RecordFile fichier = {};        // none for a memory list
    int ligneCourante = 1;          // for a file list, the index that it is walked by
    int nbLignes = 0;               // given by a memory list; counted at each fill of a file list
    ProcLigne procLigne = {};       // none: every record is a row
    ProcNavigation navigation = {}; // none: the standard one, of files or of memory
    // Orders the rows of a file otherwise than an index can: the key of the record in the buffer.
    std::function<QString()> cleDeTri = {};

    // A tree has one list for each level. A node names its children's by key; the root's key is 0.
    std::vector<DescripteurListe> niveaux = {};
    int cle = 0;

    int colonne = 0; // the selected column of a grid, from 1

    // The state of the walk, for navigation procedures.
    std::array<RowPosition, maxWindowSize + 2> fenetre = {};
    int blocages = 0;
};

// Declares a list for the running screen. A number declared again hides the earlier one.
DescripteurListe& SAISVARS_DeclareListe(DescripteurListe liste);

// The list of that number for the running screen, or null. With an unknown number, the routines
// below answer 0 and change nothing.
DescripteurListe* SAISVARS_Liste(int numero);

int SAISVARS_NbLignesListe(int numero);
void SAISVARS_FixeNbLignesListe(int numero, int nbLignes);
void SAISVARS_IncrementeNbLignes(int numero);
void SAISVARS_DecrementeNbLignes(int numero);
int SAISVARS_LigneCouranteListe(int numero);
void SAISVARS_FixeLigneCouranteListe(int numero, int ligne);
RecordFile SAISVARS_SourceListe(int numero);
void SAISVARS_FixeSourceListe(int numero, RecordFile fichier);
int SAISVARS_ColonneListe(int numero);

} // namespace ravo
