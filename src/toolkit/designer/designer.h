// The form designer: it owns a form, shows it and runs the commands that change it. Its hosts look
// after the form's name and ask whether to save.
//
// designer.cpp has the widget and the command table, designer_editing.cpp the edits.
#pragma once

#include "core/printing/form/editing.h"

#include <QWidget>

#include <map>

class QKeyEvent;
class QToolBar;

namespace ravo {

class TRegleGraphique;
class TToolWindowPosition;
class TZoneTravail;
enum class ObjectAspect;

struct DesignerOptions {
    // The user types what a variable prints, and sees the properties of a new one.
    bool editsVariables = true;
    // A new band is a block band, made without a dialog, and shows the page's margins.
    bool blockBandsOnly = false;
    bool scalableFontsOnly = false;
    bool showsNumbers = true;
    // The right-click menus.
    int selectionMenu = 7410;
    int bandMenu = 7411;
};

// For the report generator, which defines the variables. Its menus send its own commands.
constexpr DesignerOptions TQNFormulaire{.editsVariables = false,
                                        .blockBandsOnly = true,
                                        .scalableFontsOnly = true,
                                        .showsNumbers = false,
                                        .selectionMenu = 7412,
                                        .bandMenu = 7413};

class TFormulaire : public QWidget {
public:
    explicit TFormulaire(const DesignerOptions& options = {});
    ~TFormulaire() override;

    // --- What the host is told

    // Once for each variable, the cells of columns included, after it has joined the form.
    std::function<void(TObjetItem& variable)> variableAdded;
    // What a variable is, in any form. A copy (paste, repetition) comes with it, and still has the
    // field number of its source, which may be in another form: the second gives it one of this
    // form's, or refuses it.
    std::function<QString(const TObjetItem& variable)> describeVariable;
    std::function<bool(TObjetItem& copy, const QString& description)> adoptVariable;
    std::function<void(const TObjetItem& variable)> variableRemoved;
    // The choice made in a right-click menu. Without a handler it goes to Commande().
    std::function<void(int command)> menuChosen;
    // available() or checked() may answer otherwise.
    std::function<void()> stateChanged;

    // --- The form

    // After a change made through it, call refresh().
    Form& form() { return form_; }
    const DesignerOptions& options() const { return options_; }
    void refresh();
    bool modified() const { return form_ != stored_; }

    // These signal no variable, and leave the form unmodified.
    void setForm(Form form);
    void Nouveau();
    // On failure the user is told, and nothing changes.
    bool Charge(const QString& name);
    bool Enregistre(const QString& name);
    // For a host that writes formFile(form()) itself.
    void markSaved() { stored_ = form_; }

    // --- Commands (commands.h)

    static std::vector<int> commands();
    bool available(int command) const;
    // None for a command that is neither a tool nor a switch.
    std::optional<bool> checked(int command) const;
    // Does nothing unless the command is available.
    void Commande(int command);

    // The next click in a band makes an object of this kind; with none, it selects.
    void ChoisitOutil(std::optional<FormKind> kind);
    std::optional<FormKind> tool() const { return tool_; }
    // Chooses the variable tool, for a variable with this descriptor and this label.
    void prepareVariable(const MaskDescriptor& data, const QString& label);
    void CreeObjet(int band, QPoint at);
    void AjouteBande(BandKind kind);
    // Asks for a printer, and takes its margins.
    void MargesImprimante();

    // --- The selection

    // Null when the form has no band.
    FormBand* currentBand();
    ObjectRanks selection() const;
    std::vector<TObjetItem*> selectedVariables();
    void TermineSelection();

    // --- For the work area and the field

    TZoneTravail& zone() const { return *zone_; }
    bool usesKey(const QKeyEvent& event) const;
    void pressKey(const QKeyEvent& event);
    void showMenu(QPoint globalPosition);
    // Where the pointer is in the current band.
    void SuitSouris(QPoint at);
    void showSelection();

private:
    enum class Needs { Nothing, Band, Selection };
    struct Entry {
        Needs needs;
        std::function<void(TFormulaire&)> run;
    };
    static const std::map<int, Entry>& commandTable();

    void forEachSelected(const std::function<void(TObjetItem&)>& change);
    std::vector<TObjetItem> selectedOrAll();
    void append(std::vector<TObjetItem> items);
    void appendCopies(std::vector<TObjetItem> items, QStringList descriptions);
    QStringList describe(const std::vector<TObjetItem>& items) const;
    void remove(const ObjectRanks& ranks);
    void announceRemoval(TObjetItem& item);

    void editSelection(ObjectAspect aspect);
    void editObject(int rank, ObjectAspect aspect);
    void editColumn(int rank);
    void editTogether(ObjectAspect aspect, Attributes group);
    void editFont();
    void editData();
    void listObjects();
    int fittingWidth(const TObjetItem& item) const;
    void fitToText(Qt::Orientation axis);
    void changeSpace(Qt::Orientation axis, bool removing);
    void Repete();
    void Copie();
    void Colle();
    void Supprime();
    void Coupe();
    void SupprimeBande();
    void stepSelection(QPoint direction, bool resizing);
    void stepColours(QPoint direction);

    DesignerOptions options_;
    Form form_;
    Form stored_;
    std::optional<FormKind> tool_;
    std::optional<TObjetItem> pendingVariable_;
    int pastes_ = 0; // since the last copy

    TZoneTravail* zone_;
    std::array<TRegleGraphique*, 2> rulers_;
    QToolBar* alignmentBar_;
    TToolWindowPosition* positions_;
};

} // namespace ravo
