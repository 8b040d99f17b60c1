// A picture named by the field's value, such as an employee's photograph. It never changes the
// value; a picture that cannot be read leaves the field empty.
#pragma once

#include "toolkit/windows/field_control.h"

#include <QColor>
#include <QImage>
#include <QPixmap>

namespace ravo {

// Null for a file that is no picture, or only the beginning of one.
QImage readWholePicture(const QByteArray& file);

class TPicture : public TEditChamps {
public:
    // The attribute Genre.
    enum class Genre {
        Fichier = 0,      // fitted to the field
        Image = 1,        // of the icon theme, fitted to the field
        Icone = 3,        // of the icon theme, centred
        Panneau = 4,      // a panel of one colour
        ImageBis = 5,     // same as Image
        TailleReelle = 6, // a file; the field takes its size
        Coin = 7,         // a file, unscaled, from the top left corner
    };

    TPicture(TMyMDIChild& ecran, const ScreenItem& item);

    // "%12" stands for the text "IM0012"; ".\" for the product folder.
    static QString ResoutNom(const QString& value);

    void AfficheDonnee() override;
    bool AccepteFocus() const override { return false; }
    bool focusOnClick() const override { return false; }

    void FixeCouleur(const QColor& colour);
    const QPixmap& picture() const { return picture_; }

protected:
    void setEditable(bool) override {}
    void paintEvent(QPaintEvent* event) override;

private:
    QRect placeIn(const QRect& area) const;

    Genre genre_;
    QPixmap picture_;
    QColor colour_;
    QString loaded_; // the name and date of what picture_ holds
};

} // namespace ravo
