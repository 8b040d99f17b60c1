// The output of the running job, for field handlers and record callbacks that write to it
// themselves or that behave by destination. With no job running, nothing is written.
#pragma once

#include "core/printing/mask/mask_descriptor.h"
#include "core/printing/output/printers.h"
#include "core/runtime/stored_types.h"

namespace ravo {

class LineWriter;

// Both pad or cut to `largeur`. A text is a cell on a sheet; a segment never is.
void PRINT2_EcritTexte(const QString& texte, int largeur);
void PRINT2_EcritSegment(const QString& texte, int largeur);
void PRINT2_EcritMontant(int largeur, int decimales, bool signe, NumberAlignment cadrage,
                         bool milliers, double montant);
void PRINT2_EcritDate(DayNumber jour, int largeur);
void PRINT2_FinLigne();
void PRINT2_FinPage(bool sansSautDePage = false);

// Silent mode: masks run, handlers included, and nothing is written. "/DAZED" shows it all.
void PRINT2_MasqueLigneEtat(bool masque);
bool PRINT2_EstMasque();

// The type of the running job's destination; with none running, of the last one.
DestinationType GenreDestination();

// True while a job writes characters rather than drawn pages. Set outside a job, it makes the
// graphic printer a text printer until it is cleared.
bool QNPRINT_ModeCaractere();
void QNPRINT_FixeModeCaractere(bool mode);

// Makes a writer the one that these functions reach, for its own lifetime.
class CurrentWriter {
public:
    explicit CurrentWriter(LineWriter& writer);
    ~CurrentWriter();
    CurrentWriter(const CurrentWriter&) = delete;

private:
    LineWriter* outer_;
};

} // namespace ravo
