// A list of the screen, edited as a grid: one row for each record, one column for each field.
//
// Every cell is an ordinary field, whose handler is called with the cell's row current. Unlike in a
// field, the new value is already in the record during Validate, except for checks and choices; a
// refusal puts the old one back. When a changed row is left, the grid's own handler is asked
// GridLeaveRow, then the row request goes to the screen handler: that is where a screen saves it.
#pragma once

#include "core/forms/lists/list_descriptor.h"
#include "toolkit/fields/grids/grid_field.h"

#include <map>

namespace ravo {

class TTableurL : public TTableur0 {
public:
    TTableurL(TMyMDIChild& ecran, const ScreenItem& item);

    // 0 for none.
    void FixeRequeteLigne(int requete) { requeteLigne_ = requete; }

    // These three show at the next redisplay.
    void AjouteColonne(const DescripteurChamp& champ, const QString& title, bool zoom = false);
    void DeplaceColonne(int colonne, int cible);
    // Gives one cell another type, length, value or handler than its column's.
    void SurchargeCellule(Cellule place, const DescripteurChamp& champ);

    // Shows the current row again, from the values that the screen holds now.
    void AfficheLigne();
    // From a column's Display handler: the colours of the cell being shown.
    void ColoreCellule(const QColor& background, const QColor& text = {});
    // And another text than its value, which becomes its tool tip: see constant_values.h.
    void showInPlaceOf(const QString& value, const QString& text);

    void Lie() override;
    void FixeEtat(Answer state) override;
    Answer PeutQuitter(int command = 0) override;
    void AvantCommande() override;

protected:
    Access CelluleSaisissable(Cellule place) override;
    DescripteurChamp& champDe(Cellule place) override;
    bool zoomDe(Cellule place) const override;
    bool PositionneLigne(int ligne) override;
    bool ValideCellule(ValueCopy value, bool typed, int command) override;
    bool ValideLigne() override;
    void ApresChangementLigne() override;

private:
    struct Row {
        RowPosition position;
        std::vector<Answer> states; // of its cells, at the last display
    };

    std::shared_ptr<DescripteurListe> liste() const;
    ScreenItem& colonneDe(int colonne) const { return *columns_[colonne - 1]; }
    void showColumns();
    void bindRow(int ligne);
    GridCell format(Cellule place, Answer& state);
    GridRow formatRow(int ligne, Row& row);
    void formatCell(Cellule place);

    void fill();
    void fillIfAsked();
    void noteListPosition();
    void saveRow();
    Answer ask(FieldCall call);
    void ApresReponse(int ligne, Answer answer);

    std::vector<std::unique_ptr<ScreenItem>> columns_;
    std::map<Cellule, DescripteurChamp> overrides_;
    std::vector<Row> rows_;
    QString unboundValue_;
    GridCell* formatted_ = nullptr;
    std::optional<RowPosition> nextStart_; // where the screen has moved its list
    int requeteLigne_;
    int loadedRow_ = 0;
    bool refillsOnRedisplay_;
    bool filled_ = false;
    bool rowModified_ = false; // the screen's variables hold changes that a reload would lose
    bool commandGiven_ = false;
    bool inHandler_ = false;
    bool fillAsked_ = false;
    bool spared_ = false; // from the redisplay that one of its cells asked for
};

// For the Display handler of a column. It does nothing for any other field.
void ColoreCellule(const DescripteurChamp& champ, const QColor& background,
                   const QColor& text = {});

// The grid of list kind 7, whose fill leaves the list's row count alone, as every fill here does.
using TTableurL2 = TTableurL;

} // namespace ravo
