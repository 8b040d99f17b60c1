// Zoom lists: a value picked from, or checked against, a table kept in an XML file. File names are
// relative to the XML folder: "ZOOM\S41_G01_00_006.xml" (see data/xml/README.md).
#pragma once

#include "core/forms/handlers.h"
#include "core/forms/lists/list_descriptor.h"

#include <QStringList>

#include <optional>

namespace ravo {

class ContexteEcran;

// What a caller may change in a zoom.
class TExterne {
public:
    virtual ~TExterne() = default;

    virtual int NumeroEcran() const;
    // Whether a row, given as one text for each column, is offered.
    virtual bool Filtre(const QStringList& /*valeurs*/) { return true; }
    // The screen is starting: a screen of the caller's own binds its other fields here.
    virtual void Demarre(ContexteEcran& /*zoom*/) {}
    // Follows the zoom's own treatment of each request; `valeurs` is the row loaded last.
    virtual void Requete(RowRequest, const QStringList& /*valeurs*/) {}
};

struct DemandeZoom {
    QString fichier;
    QString titre = {};
    TExterne* externe = nullptr;
};

// Shows the list on the row whose key is `cle`, and answers the selected columns of the row that
// the user chose. Nothing when he chose none, or when the file cannot be read, which he is told.
std::optional<QStringList> ChoisitDansListeXML(const DemandeZoom& demande, const QString& cle);

// For a field's handler. On the zoom command, the field takes the chosen values put end to end.
Answer ZoomListeXML(FieldCall& call, const DemandeZoom& demande);
// The same for a code that has its label beside it: the field takes the first chosen value, and
// `complement` the third, or the second when the row has no more.
Answer ZoomCodeLibelleXML(FieldCall& call, const DemandeZoom& demande, QString& complement);

// Shows nothing. Answers the selected columns of the row whose key is `valeur`, provided that the
// one at rank `colonne` among them (from 0) equals it.
std::optional<QStringList> ChercheValeurListeXML(const DemandeZoom& demande, const QString& valeur,
                                                 int colonne = 0);

} // namespace ravo
