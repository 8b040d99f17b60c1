// The records of one file that the user has marked, in the order he marked them.
//
// Screens hand each other a pointer to a set, and a null one is legal: it means "no marking". The
// SELECT_ routines accept it; code that owns a set may as well use the members.
#pragma once

#include "core/database/record_file.h"

#include <QString>

#include <deque>
#include <memory>
#include <unordered_set>

namespace ravo {

class EnsembleMarques {
public:
    using Position = std::uint32_t; // a record number

    void add(Position position);
    void remove(Position position);
    void set(Position position, bool marked) { marked ? add(position) : remove(position); }
    // Leaves `modifie` and the read counter alone.
    void clear();

    bool contains(Position position) const { return members_.contains(position); }
    int count() const { return int(order_.size()); }
    bool isEmpty() const { return order_.empty(); }
    const std::deque<Position>& positions() const { return order_; }

    bool modifie = false; // set by every change of the marks
    QString premierCode;  // bounds of the marked range, kept up to date by the list screens
    QString dernierCode;
    int compteurLecture = 0; // rank of the next mark to read

private:
    std::deque<Position> order_;
    std::unordered_set<Position> members_;
};

using PositionMarque = EnsembleMarques::Position;

// Keeps a set that already exists.
void SELECT_CreeEnsemble(std::unique_ptr<EnsembleMarques>& ensemble);
void SELECT_LibereEnsemble(std::unique_ptr<EnsembleMarques>& ensemble);
void SELECT_VideEnsemble(EnsembleMarques* ensemble);

void SELECT_AjouteMarque(EnsembleMarques* ensemble, PositionMarque position);
void SELECT_RetireMarque(EnsembleMarques* ensemble, PositionMarque position);
bool SELECT_EstMarque(const EnsembleMarques* ensemble, PositionMarque position);
int SELECT_Compte(const EnsembleMarques* ensemble);

bool SELECT_EstModifie(const EnsembleMarques* ensemble);
void SELECT_AnnuleModification(EnsembleMarques* ensemble);

// A code is stored cut to 30 characters.
void SELECT_FixePremierCode(EnsembleMarques* ensemble, const QString& code);
void SELECT_FixeDernierCode(EnsembleMarques* ensemble, const QString& code);
QString SELECT_LitPremierCode(const EnsembleMarques* ensemble, int longueur = 30);
QString SELECT_LitDernierCode(const EnsembleMarques* ensemble, int longueur = 30);

// Reads the record of the mark at the read counter. True, without reading, for a null set.
bool SELECT_LitMarque(PositionMarque& position, const RecordFile& fichier,
                      const EnsembleMarques* ensemble);

// Reads the first marked record and unmarks it. Marks of deleted records are dropped on the way.
bool SELECT_PrendPremier(PositionMarque& position, const RecordFile& fichier,
                         EnsembleMarques* ensemble);

// Reads the next marked record that still exists; a position of 0 starts from the first:
//     for (PositionMarque at = 0; SELECT_LitSuivant(at, file, marks);)
bool SELECT_LitSuivant(PositionMarque& position, const RecordFile& fichier,
                       EnsembleMarques* ensemble);

// The mark at the read counter, without reading its record. True for a null set.
bool SELECT_PositionSuivante(PositionMarque& position, EnsembleMarques* ensemble,
                             bool reste = false);

// Moves the first mark, or copies the one at the read counter. False when none is left.
bool SELECT_TransfereMarque(PositionMarque& position, EnsembleMarques* source,
                            EnsembleMarques* cible, bool deplace);
void SELECT_TransfereTout(EnsembleMarques* source, EnsembleMarques* cible, bool deplace);

} // namespace ravo
