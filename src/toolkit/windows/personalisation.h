// What the user changes in a screen for himself: he hides, moves and colours fields, sentences and
// tab controls, and renames fields and tabs. It is kept in his screen-settings file and applies
// while "EcranPerso" is on.
#pragma once

#include <QColor>
#include <QRect>
#include <QString>

#include <optional>
#include <vector>

class QWidget;

namespace ravo {

class TCustomOngletFP;
class TEditChamps;
class TMyMDIChild;
class TStatic2;

struct TInfosPersonnalisation {
    QRect place = {}; // empty: the field stays where the layout puts it
    bool hidden = false;
    QColor colour = {};
    QString text = {};

    // "x;y;width;height;[$M;]colour;[text;]"
    QString toText() const;
    static std::optional<TInfosPersonnalisation> fromText(QString text);
};

// A field, a sentence or a tab control.
struct ElementEcran {
    ElementEcran(TEditChamps& field);
    ElementEcran(TMyMDIChild& ecran, TStatic2& sentence);
    ElementEcran(TMyMDIChild& ecran, TCustomOngletFP& tabs);

    TEditChamps* field() const;

    TMyMDIChild* ecran;
    QWidget* widget;
    int id;
    QString name; // what the user knows it by
};

// Those of every page, without the invisible fields.
std::vector<ElementEcran> elementsOf(TMyMDIChild& ecran);

TInfosPersonnalisation personalisationOf(const ElementEcran& element);
// Stores it and applies it.
void personalise(const ElementEcran& element, const TInfosPersonnalisation& infos);
void renameTabs(TMyMDIChild& ecran, TCustomOngletFP& tabs, const QStringList& names);

// Applies what is stored to a screen that has just been built.
void applyPersonalisation(TMyMDIChild& ecran);

// The right-click menu of a field, its label, a sentence or a tab bar. False when it is not on
// offer.
bool offerPersonalisation(TMyMDIChild& ecran, QWidget& clicked, const QPoint& globalPosition);

} // namespace ravo
