// The documents attached to an employee, an interview or a training wish. They are references: no
// file is ever copied, moved or deleted.
#pragma once

#include <QString>

namespace ravo {

enum class ProprietaireDocuments { Salarie = 1, Entretien = 102, Souhait = 120 };

struct DemandeDocuments {
    ProprietaireDocuments proprietaire = ProprietaireDocuments::Salarie;
    int numero = 0;           // for an employee, his SA_CompteurNumero
    QString designation = {}; // completes the title
    bool consultation = false;
};

// Modal. An employee's documents change at once. The others are marked, for their owner's screen to
// confirm or undo (datamodel/links/marked_records.h); true when it has that to do.
bool PIECESJOINTES_GereDocuments(const DemandeDocuments& demande);

void registerDocuments();

} // namespace ravo
