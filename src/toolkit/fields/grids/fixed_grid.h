// A grid of texts with a fixed number of rows and columns, which the screen fills and reads itself.
// Its own handler is asked Enter for each cell, and Validate with the text of the cell being left.
#pragma once

#include "toolkit/fields/grids/grid_field.h"

#include <optional>

namespace ravo {

struct FormeGrille {
    struct Axe {
        int nombre = 1;
        std::optional<QStringList> titres; // none: no header
    };
    Axe colonnes;
    Axe lignes;

    // "C=3;A;B;C;L=2;X;Y;". As titles, "TJ;" gives the days of a month, "TM;" the months and "N;"
    // a blank header.
    static FormeGrille read(QString description);
};

class TTableur2 : public TTableur0 {
public:
    TTableur2(TMyMDIChild& ecran, const ScreenItem& item);

    void FixeTexte(Cellule place, const QString& text);
    void ColoreCellule(Cellule place, const QColor& background, const QColor& text = {});
    // Called when the user has gone to another cell, which he may be there to read only: Enter then
    // answers LockCell.
    std::function<void(Cellule)> deplacee;
    // During Enter, the cell that is asked about; otherwise the active one.
    Cellule CelluleDemandee() const { return asked_.value_or(CelluleActive()); }

    void Vide();
    // After row `position`, or at the end. Answers the number of the new row.
    int AjouteLigne(int position = -1);

protected:
    Access CelluleSaisissable(Cellule place) override;
    DescripteurChamp& champDe(Cellule place) override;
    bool ValideCellule(ValueCopy value, bool typed, int command) override;
    void ApresDeplacement() override;

private:
    DescripteurChamp cellFormat_;
    QString cellText_;
    std::optional<Cellule> asked_;
};

} // namespace ravo
