// The multi-column list field: the rows of a list descriptor, under columns that are fields of the
// screen. See "Lists" in data/screens/README.md.
//
// list_field.cpp has the selection and the commands, list_field_rows.cpp the filling,
// list_field_columns.cpp the columns and the search.
#pragma once

#include "core/forms/lists/list_descriptor.h"
#include "core/forms/screen.h"
#include "toolkit/fields/lists/list_column.h"
#include "toolkit/windows/field_control.h"

#include <deque>

class QLabel;
class QLineEdit;

namespace ravo {

class ListModel;
class ListView;
struct ListRow;
struct TProperty;

constexpr int commandeMarquer = 52;
constexpr int commandeDemarquer = 53;
constexpr int commandeOuvrir = 114;

// A list option as a command: below 256 a screen command, otherwise field command `option` - 256.
Command commandOfOption(int option);

// What Enter and a double click send in the running screen's list or tree of that number.
void FixeOptionListeChamp(int numero, int option);

class TList2 : public TEditChamps {
public:
    TList2(TMyMDIChild& ecran, const ScreenItem& item);
    ~TList2() override;

    // The list of that number in the running screen, or null.
    static TList2* find(int numero = 1);

    // --- Rows. They are numbered from 0, as the user sees them.

    int rowCount() const;
    int currentRow() const; // -1 when the list is empty, or no row of it was asked for
    QString text(int row, int column);
    int selectedCount() const;
    std::vector<RowPosition> selectedPositions() const;
    // Selects the row as the user would. False when there is none.
    bool selectRow(int row);
    void selectNone(int near); // until the user does, from that row
    bool selectPosition(RowPosition position);
    // The row shown `offset` places from this one; 0 when there is none.
    RowPosition neighbour(RowPosition position, int offset) const;
    // Makes the selected row the current record again. False when it no longer exists.
    bool RechargeCourante();
    // Tells the user that a command was refused because its row is gone; by default, a beep.
    std::function<void()> reportLigneDisparue;
    // Takes the values of the rows again without looking for new ones.
    enum class Rows { All, Selected };
    void refreshCells(Rows which = Rows::All);

    // --- Commands

    void FixeActivation(Command command) { activation_ = command; }
    void Active();
    void FixeSelectionMultiple(bool multiple);
    // The commands that may run on several selected rows, and what follows the reading of each.
    void AjouteCommandes(const std::vector<int>& commandes);
    const std::vector<int>& Commandes() const { return commandes_; }
    // Those that work on the ticked rows, and take no notice of the selection.
    void FixeCommandesSurMarques(std::vector<int> commandes)
    {
        commandesSurMarques_ = std::move(commandes);
    }
    void FixeProcedureSelection(std::function<void()> procedure);
    // Event MultipleSelection: with command 1, then with command 2 on each selected row.
    bool TraiteSelection();
    // The screen's main list also gets the field commands given while its tree has the focus.
    void setMain() { main_ = true; }
    bool isMain() const { return main_; }

    // --- Columns

    // Ignored beyond 100 columns, and when the list already has that one.
    void AjouteColonne(DescripteurChamp champ, const QString& titre);
    int columnCount() const;
    // Of the column that shows this value; empty when none does.
    QString titleOf(ValueRef value) const;
    // Puts a column of marks (handler 204) in front, unless the list has one.
    void MontreMarques();
    // Names the definitions of the columns that the user may choose from (data/xml/README.md).
    void FixeParametrages(const QStringList& noms);
    bool parametrable() const { return !parametrages_.isEmpty(); }
    void ChoisitParametrage();
    // A click on a title: ascending, then descending. A memory list keeps its order, and only
    // searches that column.
    void TriColonne(int column);
    void MontrePied();
    bool PiedVisible() const;
    void CreeVoletRecherche();
    // For a column's handler, on Display: the look of its cell, or of all those of the row.
    static void FixeAspect(const DescripteurChamp& colonne, CellLook look, bool wholeRow = false);

    ListView& view() const { return *view_; }

    void Actualise() override;
    void Lie() override;
    void FixeEtat(Answer state) override;
    Answer PeutQuitter(int command = 0) override;
    void AvantCommande() override;
    void Notification(int fichier) override;
    void PrendFocus() override;
    bool AccepteFocus() const override { return true; }
    bool usesKey(const QKeyEvent& event) const override;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    // Where the user stands in the list.
    struct Place {
        RowPosition current = 0;
        std::vector<RowPosition> selected;
        int scroll = 0;
    };

    // Runs a walk inside the screen. Nothing while another is under way, or before the list is
    // declared.
    void walking(const std::function<void(DescripteurListe&)>& code);
    std::shared_ptr<DescripteurListe> declared() const;

    void fill(DescripteurListe& liste);
    void chooseStart(DescripteurListe& liste);
    void clearSearch();
    Place place() const;
    void show(DescripteurListe& liste, const Place& wanted);
    void selectionChanged();
    // True when the cell is a mark, which the click has then turned over.
    bool toggleMark(const QModelIndex& cell);
    void announce(DescripteurListe& liste);
    bool reloadCurrent(DescripteurListe& liste);
    void publishSelection();

    std::vector<ListCell> takeCells();
    void load(DescripteurListe& liste, const std::vector<ListRow*>& rows);
    void loadAll(DescripteurListe& liste);
    void loadByWalking(DescripteurListe& liste, const std::vector<ListRow*>& rows);
    void loadAround(DescripteurListe& liste, int first, int last);
    void loadInSight(DescripteurListe& liste);

    void setColumns(std::deque<ListColumn> columns);
    std::vector<TProperty> proprietes() const;
    void AppliqueProprietes(const std::vector<TProperty>& proprietes);
    void restoreLayout();
    void saveLayout() const;
    void rearrange(const std::function<void()>& change);
    void searchTyped(const QString& typed);
    void tellUnknown(const QString& typed);
    void chooseTypedName();
    void updateSearchPane();

    ListModel* model_;
    ListView* view_;
    QLineEdit* search_ = nullptr;
    QLabel* count_ = nullptr;
    QString settingsName_;
    QStringList parametrages_;
    bool noneAsked_ = false;         // after selectNone()
    QString unknown_;                // what was just typed, when no row begins so
    std::deque<ListColumn> propres_; // the screen's, when the user may add those of a record
    Command activation_;
    std::vector<int> commandes_;
    std::vector<int> commandesSurMarques_;
    std::function<void()> procedureSelection_;
    std::shared_ptr<const CellLook> cellLook_; // asked by the handler being called
    std::shared_ptr<const CellLook> rowLook_;
    bool busy_ = false;
    bool filled_ = false;
    bool main_ = false;
    bool published_ = false;
    bool marksShown_ = false;
    bool layoutRead_ = false;
};

// Gives field type 15 its lists and trees; grids stay with the factory that it had.
void registerListFields();

} // namespace ravo
