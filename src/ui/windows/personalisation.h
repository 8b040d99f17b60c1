// What the user changes in a screen for himself: he hides, moves, renames and colours fields and
// renames tabs. It is kept in his screen-settings file and applies while "EcranPerso" is on.
#pragma once

#include <QColor>
#include <QRect>
#include <QString>

#include <optional>

class QWidget;

namespace ravo {

class TCustomOngletFP;
class TEditChamps;
class TMyMDIChild;

struct TInfosPersonnalisation {
    QRect place = {}; // empty: the field stays where the layout puts it
    bool hidden = false;
    QColor colour = {};
    QString text = {};

    // "x;y;width;height;[$M;]colour;[text;]"
    QString toText() const;
    static std::optional<TInfosPersonnalisation> fromText(QString text);
};

TInfosPersonnalisation personalisationOf(const TEditChamps& field);
// Stores it and applies it.
void personalise(TEditChamps& field, const TInfosPersonnalisation& infos);
void renameTabs(TMyMDIChild& ecran, TCustomOngletFP& tabs, const QStringList& names);

// Applies what is stored to a screen that has just been built.
void applyPersonalisation(TMyMDIChild& ecran);

// The right-click menu of a field, its label or a tab bar. False when it is not on offer.
bool offerPersonalisation(TMyMDIChild& ecran, QWidget& clicked, const QPoint& globalPosition);

} // namespace ravo
