// A screen as its XML file describes it (see data/screens/README.md).
#pragma once

#include "core/forms/field_descriptor.h"

#include <QHash>
#include <QString>

#include <vector>

namespace ravo {

// One element of a screen: a field, or a piece of layout that holds others.
struct ScreenItem {
    enum Kind {
        Champ,    // a field of any type; the children of a list are its columns
        Texte,    // a sentence that no handler changes
        Groupe,   // titled block
        Ligne,    // side by side on one row
        Tableau,  // rows whose fields line up under titles
        Colonnes, // each child is a column
        Bloc,     // untitled block
        Boutons,  // row of buttons at the foot
        Onglets,  // tabs; the children are pages
        Pages,    // one page at a time, chosen by a field
        Page,
        Separation, // children parted by bars that the user drags
        Volet,      // block that folds
        Espace,
        Trait,
    };

    Kind kind = Bloc;
    int id = 0;   // its key in the user's settings: the ID attribute, else drawn from its value
    QString text; // a field's label, a column's or a block's title, a button's caption
    DescripteurChamp champ;
    QHash<QString, QString> attributes; // all of them, as written
    std::vector<ScreenItem> children;

    bool has(const QString& name) const { return attributes.contains(name); }
    QString attribute(const QString& name) const { return attributes.value(name); }
    int number(const QString& name, int otherwise = 0) const;
    bool flag(const QString& name, bool otherwise = false) const;
};

struct EnteteEcran {
    int HelpEcran = 0;
    int EcranPere = 0;
    int EcranFils = 0;
    int ExitEcran = 1; // the number of the screen handler
    bool EmpileEcran = false;
    int MsgClose = 2; // the command that Esc and the close box send; negative: they do nothing
    bool EcranPersonalisable = true;
    QString ToolbarName;
    QString StatusbarName;
};

struct ScreenDescription {
    int numero = 0;
    QString file;
    EnteteEcran entete;
    ScreenItem root; // its text is the title, its attributes those of <Ecran>
};

} // namespace ravo
