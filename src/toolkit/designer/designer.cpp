#include "toolkit/designer/designer.h"

#include "core/platform/code_pages.h"
#include "core/platform/switches.h"
#include "core/printing/form/form_reading.h"
#include "core/printing/form/form_writing.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "toolkit/designer/commands.h"
#include "toolkit/designer/dialogs/object_dialog.h"
#include "toolkit/designer/dialogs/page_dialogs.h"
#include "toolkit/designer/form_output.h"
#include "toolkit/designer/view/position_panel.h"
#include "toolkit/designer/view/ruler.h"
#include "toolkit/designer/view/work_area.h"
#include "toolkit/screens/bars/menu_builder.h"

#include <QGridLayout>
#include <QKeyEvent>
#include <QMenu>
#include <QToolBar>

namespace ravo {

namespace {

namespace command = form_command;

constexpr int AlignmentMenu = 7406;

const std::map<int, std::optional<FormKind>> Tools{
    {command::SelectionTool, std::nullopt},
    {command::TextTool, FormKind::Text},
    {command::VariableTool, FormKind::Variable},
    {command::LineTool, FormKind::Line},
    {command::FrameTool, FormKind::Frame},
    {command::PictureTool, FormKind::Picture},
    {command::ColumnTool, FormKind::Column},
    {command::PageBreakTool, FormKind::PageBreak},
    {command::RoundedFrameTool, FormKind::RoundedFrame}};

QPoint directionOf(int key)
{
    return {(key == Qt::Key_Right) - (key == Qt::Key_Left),
            (key == Qt::Key_Down) - (key == Qt::Key_Up)};
}

bool isReturn(int key)
{
    return key == Qt::Key_Return || key == Qt::Key_Enter;
}

int clipboardCommandOf(const QKeyEvent& event)
{
    const bool control = event.modifiers() & Qt::ControlModifier;
    const bool shift = event.modifiers() & Qt::ShiftModifier;
    switch (event.key()) {
    case Qt::Key_Insert:
        return control ? command::Copy : shift ? command::Paste : 0;
    case Qt::Key_Delete:
        return shift ? command::Cut : command::Delete;
    case Qt::Key_C:
        return control ? command::Copy : 0;
    case Qt::Key_V:
        return control ? command::Paste : 0;
    case Qt::Key_X:
        return control ? command::Cut : 0;
    default:
        return 0;
    }
}

QAction* actionFor(const LigneMenu& row, QWidget& owner, const std::function<void(int)>& run)
{
    auto* action = new QAction(&owner);
    dressAction(*action, row);
    QObject::connect(action, &QAction::triggered, &owner,
                     [run, number = row.command.number] { run(number); });
    return action;
}

} // namespace

TFormulaire::TFormulaire(const DesignerOptions& options)
    : options_(options),
      zone_(new TZoneTravail(*this)), rulers_{new TRegleGraphique(*this, Qt::Horizontal),
                                              new TRegleGraphique(*this, Qt::Vertical)},
      alignmentBar_(new QToolBar), positions_(new TToolWindowPosition)
{
    alignmentBar_->setOrientation(Qt::Vertical);
    alignmentBar_->setIconSize({22, 22});
    for (const LigneMenu& row : commandRows(AlignmentMenu))
        alignmentBar_->addAction(actionFor(row, *alignmentBar_, [this](int n) { Commande(n); }));

    auto* grid = new QGridLayout(this);
    grid->setContentsMargins({});
    grid->setSpacing(0);
    grid->addWidget(rulers_[0], 0, 1);
    grid->addWidget(rulers_[1], 1, 0);
    grid->addWidget(zone_, 1, 1);
    grid->addWidget(alignmentBar_, 1, 2);
    grid->addWidget(positions_, 1, 3);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    setFocusProxy(zone_);
    Nouveau();
}

// The work area reads the form, which goes before the child widgets do.
TFormulaire::~TFormulaire()
{
    stateChanged = {};
    delete zone_;
}

void TFormulaire::refresh()
{
    zone_->Reorganise();
}

void TFormulaire::showSelection()
{
    const ObjectRanks ranks = selection();
    if (ranks.empty())
        positions_->clear();
    else
        positions_->AffichePositions(
            boundsOf(*currentBand(), ranks),
            ranks.size() == 1 ? fromCp1252(currentBand()->objects[ranks[0]].object.name) : "");
    for (QAction* action : alignmentBar_->actions())
        action->setEnabled(ranks.size() > 1);
    for (TRegleGraphique* ruler : rulers_)
        ruler->update();
    if (stateChanged)
        stateChanged();
}

void TFormulaire::SuitSouris(QPoint at)
{
    for (TRegleGraphique* ruler : rulers_)
        ruler->SuitSouris(at);
    if (selection().empty())
        positions_->AffichePositions({at, QSize(0, 0)}, {});
}

void TFormulaire::setForm(Form form)
{
    stored_ = form_ = std::move(form);
    pastes_ = 0;
    zone_->Vide();
    ChoisitOutil({});
    refresh();
}

void TFormulaire::Nouveau()
{
    Form form = newForm();
    if (!options_.showsNumbers)
        form.page.display &= ~FormPage::Numbers;
    form.page.margins = usualPrinterMargins().value_or(form.page.margins);
    setForm(form);
}

bool TFormulaire::Charge(const QString& name)
{
    FormReading reading = readFormFile(name);
    if (!reading) {
        const bool mask = reading.status == FormReading::CompiledMask;
        interaction().showError(programText(u"FORATT"),
                                programText(u"FORLEC") + name +
                                    (mask ? u'\n' + programText(u"FORMSQ") : QString()));
        return false;
    }
    setForm(std::move(reading.form));
    if (arguments().value(0) == "OLDVERSION") {
        for (FormBand& band : form_.bands)
            band.position = band.flags = 0;
        refresh();
    }
    return true;
}

bool TFormulaire::Enregistre(const QString& name)
{
    if (!writeOrTell(name, formFile(form_)))
        return false;
    markSaved();
    return true;
}

const std::map<int, TFormulaire::Entry>& TFormulaire::commandTable()
{
    static const std::map<int, Entry> table = [] {
        using namespace form_command;
        using F = TFormulaire;
        std::map<int, Entry> all;
        const auto add = [&](int number, Needs needs, auto run, auto... arguments) {
            all[number] = {needs, [=](F& f) { std::invoke(run, f, arguments...); }};
        };
        const auto centre = [](F& f, Qt::Orientation axis) {
            Centre(*f.currentBand(), f.selection(), axis, f.form_.page);
        };
        const auto align = [](F& f, Alignment alignment) {
            Aligne(*f.currentBand(), f.selection(), alignment, f.form_.page);
        };
        const auto toggle = [](QWidget* tool) { tool->setHidden(!tool->isHidden()); };

        using enum Needs;
        add(Properties, Selection, &F::editSelection, ObjectAspect::All);
        add(form_command::Position, Selection, &F::editSelection, ObjectAspect::Position);
        add(Colours, Selection, &F::editTogether, ObjectAspect::Colours, Attributes::Colours);
        add(Frame, Selection, &F::editTogether, ObjectAspect::Frame, Attributes::Frame);
        add(Justification, Selection, &F::editTogether, ObjectAspect::Justification,
            Attributes::Justification);
        add(Font, Selection, &F::editFont);
        add(VariableData, Selection, &F::editData);
        add(CentreAcross, Selection, centre, Qt::Horizontal);
        add(CentreDown, Selection, centre, Qt::Vertical);
        add(FitWidth, Selection, &F::fitToText, Qt::Horizontal);
        add(FitHeight, Selection, &F::fitToText, Qt::Vertical);
        add(InsertRow, Selection, &F::changeSpace, Qt::Vertical, false);
        add(InsertColumn, Selection, &F::changeSpace, Qt::Horizontal, false);
        add(RemoveRow, Selection, &F::changeSpace, Qt::Vertical, true);
        add(RemoveColumn, Selection, &F::changeSpace, Qt::Horizontal, true);
        add(Repeat, Selection, &F::Repete);
        for (int number = FirstAlignment; number <= LastAlignment; ++number)
            add(number, Selection, align,
                Alignment(int(Alignment::Left) + number - FirstAlignment));

        add(Cut, Band, &F::Coupe);
        add(Copy, Band, &F::Copie);
        add(Paste, Band, &F::Colle);
        add(Delete, Band, &F::Supprime);
        add(BandProperties, Band, [](F& f) { editBand(*f.currentBand()); });
        add(DeleteBand, Band, &F::SupprimeBande);
        add(ObjectList, Band, &F::listObjects);
        for (const auto& [number, kind] : Tools)
            add(number, Band, &F::ChoisitOutil, kind);

        add(AddHeader, Nothing, &F::AjouteBande, BandKind::Header);
        add(AddBlock, Nothing, &F::AjouteBande, BandKind::Block);
        add(AddJoin, Nothing, &F::AjouteBande, BandKind::Join);
        add(PageSetup, Nothing, [](F& f) { MiseEnPageFormulaire(f.form_); });
        add(Print, Nothing, [](F& f) { printForm(f.form_, &f); });
        add(Export, Nothing, [](F& f) { exportForm(f.form_); });
        add(ToggleAlignmentBar, Nothing, [=](F& f) { toggle(f.alignmentBar_); });
        add(TogglePositions, Nothing, [=](F& f) { toggle(f.positions_); });
        return all;
    }();
    return table;
}

std::vector<int> TFormulaire::commands()
{
    std::vector<int> numbers;
    for (const auto& [number, entry] : commandTable())
        numbers.push_back(number);
    return numbers;
}

bool TFormulaire::available(int command) const
{
    const auto entry = commandTable().find(command);
    if (entry == commandTable().end() || (command == command::AddHeader && form_.hasHeader()))
        return false;
    const Needs needs = entry->second.needs;
    return needs == Needs::Selection ? zone_->hasSelection()
                                     : needs == Needs::Nothing || !form_.bands.empty();
}

std::optional<bool> TFormulaire::checked(int command) const
{
    if (Tools.contains(command))
        return Tools.at(command) == tool_;
    if (command == command::ToggleAlignmentBar)
        return !alignmentBar_->isHidden();
    if (command == command::TogglePositions)
        return !positions_->isHidden();
    return std::nullopt;
}

void TFormulaire::Commande(int command)
{
    if (!available(command))
        return;
    zone_->endDrag();
    commandTable().at(command).run(*this);
    refresh();
}

void TFormulaire::ChoisitOutil(std::optional<FormKind> kind)
{
    tool_ = kind;
    pendingVariable_.reset();
    zone_->viewport()->setCursor(kind ? Qt::CrossCursor : Qt::ArrowCursor);
    showSelection();
}

void TFormulaire::prepareVariable(const MaskDescriptor& data, const QString& label)
{
    ChoisitOutil(FormKind::Variable);
    pendingVariable_.emplace();
    pendingVariable_->data = MaskDescriptor(data).setCode("01");
    pendingVariable_->object.text = toCp1252(label.left(FormObject::TextLimit));
}

void TFormulaire::MargesImprimante()
{
    form_.page.margins = askPrinterMargins(form_.page.orientation).value_or(form_.page.margins);
    refresh();
}

FormBand* TFormulaire::currentBand()
{
    return form_.bands.empty() ? nullptr : &form_.bands[zone_->currentBand()];
}

ObjectRanks TFormulaire::selection() const
{
    return zone_->selection();
}

void TFormulaire::TermineSelection()
{
    zone_->select(zone_->currentBand(), {});
}

bool TFormulaire::usesKey(const QKeyEvent& event) const
{
    if (event.modifiers() & Qt::AltModifier)
        return isReturn(event.key());
    if (event.key() == Qt::Key_Escape)
        return tool_ || zone_->hasSelection();
    return isReturn(event.key()) || !directionOf(event.key()).isNull() ||
           clipboardCommandOf(event) != 0;
}

void TFormulaire::pressKey(const QKeyEvent& event)
{
    const int key = event.key();
    const QPoint direction = directionOf(key);
    const bool selected = zone_->hasSelection();
    if (const int command = clipboardCommandOf(event)) {
        if (selected || key != Qt::Key_Delete)
            Commande(command);
    } else if (isReturn(key) && event.modifiers() & Qt::AltModifier) {
        Commande(command::Properties);
    } else if (isReturn(key) && tool_ && currentBand()) {
        CreeObjet(zone_->currentBand(),
                  {twipsOfTenths(form_.page.margins[FormObject::LeftSide]), 0});
    } else if (direction.isNull()) {
        ChoisitOutil({});
        TermineSelection();
    } else if (selected && event.modifiers() & Qt::ShiftModifier) {
        stepColours(direction);
    } else if (selected) {
        stepSelection(direction, event.modifiers() & Qt::ControlModifier);
    }
    refresh();
}

void TFormulaire::showMenu(QPoint globalPosition)
{
    int chosen = 0;
    QMenu menu;
    fillMenu(menu, zone_->hasSelection() ? options_.selectionMenu : options_.bandMenu,
             [&](const LigneMenu& row) {
                 return actionFor(row, menu, [&](int number) { chosen = number; });
             });
    menu.exec(globalPosition);
    if (chosen != 0 && menuChosen)
        menuChosen(chosen);
    else
        Commande(chosen);
}

} // namespace ravo
