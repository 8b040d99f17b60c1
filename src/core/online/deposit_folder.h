// Leaves files for the program that declares them. No such program takes them by itself: whoever
// has one points it at this folder (docs/online-services.md describes what is there).
//
//     TCallMutualisation depot(TCallMutualisation::lisGUID(stamp), GenreDepot::Arrets);
//     const Depot remis = depot.EnvoiFichier(file, company);   // then keep depot.TexteGUID()
#pragma once

#include "core/runtime/stored_types.h"

#include <QString>
#include <QUuid>

namespace ravo {

// The kinds of exchange, which the name of a file ends with.
enum class GenreDepot { Arrets = 1, Periode = 2, Attestations = 3 };

struct Depot {
    QString chemin; // empty when the file was not left
    QString raison; // then why

    explicit operator bool() const { return !chemin.isEmpty(); }
};

class TCallMutualisation {
public:
    // A company that has no identifier yet gets one, to be kept with its parameters.
    TCallMutualisation(const QUuid& echange, GenreDepot genre);

    // Null unless the text is a GUID, with its braces.
    static QUuid lisGUID(const QString& texte) { return QUuid::fromString(texte); }
    QString TexteGUID() const { return echange_.toString(); }

    // The settings "Depot/Dossier" and "Depot/Programme"; by default "TRANSFERT/DEPOT" and none.
    static QString dossier();
    // Starts that program, or else shows the folder. False when neither could be done.
    static bool openApplication();

    // Copies the file there, with a small description beside it, and never over an earlier one.
    Depot EnvoiFichier(const QString& fichier, const QString& societe) const;
    // The day that the other program has written in "<GUID>-<kind>.retour"; 0 for none.
    DayNumber DateRetour() const;

private:
    QString name() const;

    const QUuid echange_;
    const GenreDepot genre_;
};

} // namespace ravo
