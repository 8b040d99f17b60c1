// Shows who holds entries in a processing file, and clears those that a stopped program left.
#pragma once

#include <QString>

namespace ravo {

class RecordFile;

enum {
    EcranChoixSocieteConnexions = 2041,
    EcranConnexionsSociete = 2042,
    EcranMesConnexions = 2043
};

// In words, for a user of the processing file of that folder; empty when he has no entry there.
QString connectionState(const RecordFile& file, const QString& folder, const QString& code);

// Freeing a program that still runs lifts what protects its work, so that is asked about first.
bool confirmFreeing(const RecordFile& file, const QString& folder, const QString& code);

// For the administrator: the users of a company, which he first chooses unless it is given.
void OuvreEcranUtilisateursConnectes(const QString& companyPath = {});

// From the login screen, for a user who has proved who he is.
void openOwnConnexions(const QString& code);

} // namespace ravo
