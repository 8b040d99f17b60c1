// What all grids share: the cell cursor and the editing of a cell, from the keyboard and the mouse.
// A kind of grid says whether a cell may be entered and what becomes of its new value.
// Rows and columns count from 1; a zoom button is part of its cell, not a column.
//
// grid_field.cpp has the moves and the editing, grid_input.cpp the keys and the clicks.
#pragma once

#include "toolkit/fields/grids/grid_view.h"
#include "toolkit/windows/field_control.h"

#include <set>

class QToolButton;

namespace ravo {

class ValueEdit;

enum class ModeGrille {
    Cellules = 0, // typing edits the current cell
    Lignes = 2,   // rows are selected; Return or a double click starts editing one
};

class TTableur0 : public TEditChamps {
public:
    int NbLignes() const { return view_->rowCount(); }
    int NbColonnes() const { return view_->columnCount(); }
    // Row 0 when the grid is empty.
    Cellule CelluleActive() const { return cursor_; }
    const GridCell& cellule(Cellule place) const { return view_->cell(place); }
    GridView& view() const { return *view_; }

    // Goes there as a click does; false when the current cell or row refuses to be left.
    bool AtteintCellule(Cellule place);

    void FixeModeFonctionnement(ModeGrille mode);
    void FixeColonnesFigees(int count) { view_->freezeColumns(count); }
    // What a double action sends: screen command n, or field command n - 256.
    void FixeCommande(int commande) { commande_ = commande; }

    // A locked cell can be reached with the arrows but not changed, until the grid is filled again.
    void VerrouilleCellule(Cellule place) { locked_.insert(place); }
    void VerrouilleLigne(int ligne);
    bool CelluleVerrouillee(Cellule place) const { return locked_.contains(place); }

    // During GridNotified, the title that was clicked: its column or its row, the other being 0.
    Cellule CelluleNotifiee() const { return notified_; }

    Answer PeutQuitter(int command = 0) override;
    bool holdsInput() override { return editing() || editingRow_; }
    void PrendFocus() override;
    bool AccepteFocus() const override { return true; }
    bool usesKey(const QKeyEvent& event) const override;

protected:
    enum class Access { Refused, Locked, Open };

    TTableur0(TMyMDIChild& ecran, const ScreenItem& item, int commande);

    // Asks the handler, after making the row the current one.
    virtual Access CelluleSaisissable(Cellule place) = 0;
    // The cell's format and, once its row is current, its value.
    virtual DescripteurChamp& champDe(Cellule place) = 0;
    virtual bool zoomDe(Cellule) const { return false; }
    // Makes a row current for the screen; false when it no longer exists.
    virtual bool PositionneLigne(int /*ligne*/) { return true; }
    // Submits a value for the current cell: its own when `typed` is false.
    virtual bool ValideCellule(ValueCopy value, bool typed, int command) = 0;
    // The current row is about to be left.
    virtual bool ValideLigne() { return true; }
    virtual void ApresChangementLigne() {}
    virtual void ApresDeplacement() {}

    void setEditable(bool) override {}
    bool eventFilter(QObject* watched, QEvent* event) override;

    // The value being submitted comes from the Delete key, and not from a typed zero.
    bool clearing() const { return clearing_; }
    bool readOnly() const;
    bool editing() const;
    bool focused() const;
    // After the rows were replaced. Typing under way survives only on the same record.
    void resumeAt(int ligne, bool sameRecord);
    void unlockAll() { locked_.clear(); }
    // Runs one user action inside the screen. One that comes while another runs is dropped.
    void operate(const std::function<void()>& action);
    // Validates what is being typed, then the row. Refused typing is dropped.
    bool finishEditing();

private:
    enum class Unedited { Ignored, Validated };

    Access accessOf(Cellule place);
    std::optional<Cellule> search(Cellule from, int direction, Access least);
    void arrive(Cellule place);
    void arriveNear(Cellule place);
    bool leaveCell(Unedited unedited);
    bool goTo(Cellule place);
    void goToRow(int ligne);
    void goAlongRow(int from, int direction);
    bool goToNextOpenCell(int direction);
    void showCursor();

    void startEditing(const QString& firstCharacters = {});
    void stopEditing();
    void editRowOrActivate(int colonne);
    void clearCell();
    void paste();
    void store(int value);
    void offerChoices();
    void chooseByLetter(const QString& letter);
    void zoom();
    void placeEditor();
    void activate();
    void notify(Cellule title);

    bool rowSelected() const { return mode_ == ModeGrille::Lignes && !editingRow_; }
    bool pressKey(const QKeyEvent& event);
    bool pressMoveKey(const QKeyEvent& event);
    bool pressEditKey(const QKeyEvent& event);
    void pressTabOrReturn(const QKeyEvent& event);
    void click(Cellule place, Qt::MouseButton button);
    void doubleClick(Cellule place);

    GridView* view_;
    ValueEdit* cellEditor_;
    QToolButton* zoomButton_;
    Cellule cursor_{0, 1};
    Access access_ = Access::Refused; // of the cell under the cursor
    int wantedColumn_ = 1;            // kept while passing rows where it cannot be entered
    std::set<Cellule> locked_;
    Cellule notified_;
    ModeGrille mode_ = ModeGrille::Cellules;
    int commande_;
    bool editingRow_ = false;
    bool busy_ = false;
    bool clearing_ = false;
    bool entered_ = false; // the user has been in the grid
};

} // namespace ravo
