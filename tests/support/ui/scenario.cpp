#include "support/ui/scenario.h"

#include "core/forms/screen_reader.h"
#include "core/forms/user_settings.h"
#include "support/core/dialog_check.h"
#include "support/ui/program_fiber.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/boxes.h"
#include "toolkit/windows/frame.h"
#include "toolkit/windows/layout/containers.h"
#include "toolkit/windows/layout/screen_body.h"

#include <QAbstractItemView>
#include <QCheckBox>
#include <QElapsedTimer>
#include <QPlainTextEdit>
#include <QRadioButton>
#include <QTabBar>
#include <QTest>
#include <QTextEdit>
#include <QThread>

namespace ravo::test {

namespace {

constexpr int mostNestedWindows = 100;

QString plain(QString text)
{
    return text.section('\t', 0, 0).remove('&').remove("...").remove(u'…').trimmed();
}

[[noreturn]] void fail(const QString& reason)
{
    throw std::runtime_error(reason.toStdString());
}

QString labelOf(const TEditChamps& field)
{
    return plain(field.accessibleName().contains('/') ? field.accessibleName() : field.caption());
}

bool standsUnder(const TEditChamps& field, const QString& title)
{
    for (const QWidget* widget = &field; widget; widget = widget->parentWidget()) {
        const auto* heading = widget->findChild<QLabel*>({}, Qt::FindDirectChildrenOnly);
        if (dynamic_cast<const TContainerElastic*>(widget) && heading && heading->text() == title)
            return true;
    }
    return false;
}

template <class Widget>
Widget* visibleChild(const QWidget& parent)
{
    for (Widget* child : parent.findChildren<Widget*>()) {
        if (child->isVisibleTo(&parent) && child->window() == parent.window())
            return child;
    }
    return nullptr;
}

QAbstractButton* buttonNamed(const QWidget& parent, const QString& label)
{
    const QString name = label.section('#', 0, 0);
    int rank = std::max(label.section('#', 1).toInt(), 1);
    for (QAbstractButton* button : parent.findChildren<QAbstractButton*>()) {
        if (button->isVisible() &&
            (plain(button->text()) == name || plain(button->toolTip()) == name) && --rank == 0)
            return button;
    }
    return nullptr;
}

// A check box or a radio button may be wider than the part that reacts.
QPoint hotSpot(const QWidget& widget)
{
    const bool hasIndicator = widget.inherits("QCheckBox") || widget.inherits("QRadioButton");
    return hasIndicator ? QPoint(8, widget.height() / 2) : widget.rect().center();
}

QString rowText(const QModelIndex& row)
{
    QStringList cells;
    for (int column = 0; column < row.model()->columnCount(row.parent()); ++column)
        cells << row.siblingAtColumn(column).data().toString().trimmed();
    return cells.join('|');
}

void collectRows(QAbstractItemModel& model, const QModelIndex& parent, QModelIndexList& rows)
{
    while (!parent.isValid() && model.canFetchMore(parent))
        model.fetchMore(parent);
    for (int row = 0; row < model.rowCount(parent); ++row) {
        rows << model.index(row, 0, parent);
        if (!model.inherits("QAbstractTableModel"))
            collectRows(model, QModelIndex(rows.last()), rows);
    }
}

} // namespace

class Scenario::Interaction : public WindowInteraction {
public:
    explicit Interaction(Scenario& scenario) : scenario_(scenario) {}

    int showMessage(const BoxMessage& message) override
    {
        expectNoTransaction(message.text());
        messages.push_back(message.number);
        if (scenario_.fiber_ && scenario_.fiber_->inProgram())
            return WindowInteraction::showMessage(message);
        ADD_FAILURE() << "a box outside Scenario::run: " << message.text().toStdString();
        return Reponse::Non;
    }
    void showError(const QString&, const QString& text) override
    {
        expectNoTransaction(text);
        errors << text;
    }
    void beep() override { ++beeps; }
    std::optional<QString> chooseFile(const FileRequest&) override
    {
        if (scenario_.files.empty())
            return scenario_.file;
        const QString next = scenario_.files.front();
        scenario_.files.pop_front();
        return next;
    }
    std::optional<QString> askPassword(const QString&) override { return scenario_.password; }

    std::vector<int> messages;
    QStringList errors;
    int beeps = 0;

private:
    Scenario& scenario_;
    InteractionScope scope_{*this};
};

Scenario::Scenario(const FrameMaker& makeFrame) : interaction_(std::make_unique<Interaction>(*this))
{
    setScreenObserver([](TMyMDIChild& ecran) {
        for (const QString& defect : wiringDefects(ecran))
            ADD_FAILURE() << "screen " << ecran.NumeroEcran() << ": " << defect.toStdString();
    });
    frame_ = makeFrame ? makeFrame() : std::make_unique<TMDIWindow>();
    frame_->show();
    frame_->activateWindow();
    fiber_ = std::make_unique<ProgramFiber>();
}

Scenario::~Scenario()
{
    // Whatever the program still asks for is given up. It could go on asking for another answer.
    files.clear();
    file.reset();
    password.reset();
    for (int attempt = 0; attempt < mostNestedWindows; ++attempt) {
        QWidget* popup = QApplication::activePopupWidget();
        QWidget* modal = QApplication::activeModalWidget();
        const std::vector<TMyMDIChild*> screens = TMyMDIChild::openScreens();
        if (popup || (modal && !dynamic_cast<ScreenHost*>(modal)))
            run([window = popup ? popup : modal] { window->close(); });
        else if (!screens.empty())
            run([last = screens.back()] { last->FermeEcran(resultatNonModal); });
        else
            break;
    }
    fiber_.reset();
    frame_.reset();
    setScreenObserver({});
    setScreenOverrideFolder({});
    EcritConfiguration();
    for (const QString& error : interaction_->errors)
        ADD_FAILURE() << "error box: " << error.toStdString();
}

void Scenario::run(std::function<void()> code)
{
    fiber_->run(std::move(code));
}

void Scenario::defineScreen(int numero, const QByteArray& xml)
{
    const QString folder = QDir::current().filePath("screens");
    writeFile(QString("%1/%2.xml").arg(folder).arg(numero), xml);
    setScreenOverrideFolder(folder);
}

void Scenario::open(int numero, std::shared_ptr<ContexteEcran> contexte, ScreenOptions options)
{
    result_.reset();
    run([=, this]() mutable { result_ = OuvreEcran(numero, std::move(contexte), options); });
}

TMyMDIChild& Scenario::screen() const
{
    if (!TMyMDIChild::active())
        fail("no screen is open; errors: " + interaction_->errors.join("; "));
    return *TMyMDIChild::active();
}

int Scenario::screenNumber() const
{
    return EcranActif() ? EcranActif()->NumeroEcran() : 0;
}

QWidget& Scenario::frontWindow() const
{
    if (QWidget* popup = QApplication::activePopupWidget())
        return *popup;
    if (QWidget* modal = QApplication::activeModalWidget())
        return *modal;
    return TMyMDIChild::active() ? static_cast<QWidget&>(screen()) : *frame_;
}

QWidget& Scenario::keyboard() const
{
    QWidget& front = frontWindow();
    return front.focusWidget() && front.focusWidget()->isVisible() ? *front.focusWidget() : front;
}

TEditChamps* Scenario::findField(const QString& label) const
{
    const QString name = label.section('#', 0, 0);
    int rank = std::max(label.section('#', 1).toInt(), 1);
    for (TEditChamps* field : screen().fields()) {
        const bool named =
            labelOf(*field) == name || (labelOf(*field) == name.section('/', 1) &&
                                        standsUnder(*field, name.section('/', 0, 0)));
        if (named && field->isVisibleTo(&screen()) && --rank == 0)
            return field;
    }
    return nullptr;
}

TEditChamps& Scenario::field(const QString& label) const
{
    if (TEditChamps* found = findField(label))
        return *found;
    QStringList labels;
    for (const TEditChamps* field : screen().fields())
        labels << labelOf(*field);
    fail(QString("screen %1 shows no \"%2\", only: %3. %4")
             .arg(screenNumber())
             .arg(label, labels.join(", "), boxText()));
}

bool Scenario::shows(const QString& label) const
{
    return findField(label);
}

bool Scenario::enabled(const QString& label) const
{
    return field(label).isEnabled() && field(label).editable();
}

QString Scenario::focusedLabel() const
{
    const TEditChamps* focused = screen().focusedField();
    return focused ? labelOf(*focused) : QString();
}

QString Scenario::text(const QString& label) const
{
    const TEditChamps& shown = field(label);
    if (const auto* combo = visibleChild<QComboBox>(shown))
        return combo->currentText();
    if (const auto* edit = visibleChild<QLineEdit>(shown))
        return edit->text();
    if (const auto* memo = visibleChild<QPlainTextEdit>(shown))
        return memo->toPlainText();
    if (const auto* rich = visibleChild<QTextEdit>(shown))
        return rich->toPlainText();
    if (const auto* check = visibleChild<QCheckBox>(shown))
        return check->isChecked() ? "1" : "0";
    for (const QRadioButton* radio : shown.findChildren<QRadioButton*>()) {
        if (radio->isChecked())
            return plain(radio->text());
    }
    const auto* sentence = qobject_cast<QLabel*>(shown.editor());
    return sentence ? sentence->text() : QString();
}

QString Scenario::boxText() const
{
    QStringList sentences;
    for (const QLabel* label : frontWindow().findChildren<QLabel*>()) {
        if (const auto* sentence = dynamic_cast<const TStatic2*>(label);
            sentence && sentence->isVisible())
            sentences << sentence->text();
    }
    return sentences.join('\n');
}

void Scenario::click(QWidget& widget, QPoint at, Qt::KeyboardModifiers modifiers)
{
    run([=, target = QPointer(&widget)] {
        const QPoint spot = at.isNull() ? hotSpot(*target) : at;
        QTest::mousePress(target, Qt::LeftButton, modifiers, spot);
        if (target)
            QTest::mouseRelease(target, Qt::LeftButton, modifiers, spot);
    });
}

void Scenario::click(const QString& label)
{
    if (QAbstractButton* button = buttonNamed(frontWindow(), label))
        return click(*button);
    for (QTabBar* bar : frontWindow().findChildren<QTabBar*>()) {
        for (int tab = 0; tab < bar->count() && bar->isVisible(); ++tab) {
            if (bar->isTabVisible(tab) && plain(bar->tabText(tab)) == label)
                return click(*bar, bar->tabRect(tab).center());
        }
    }
    QWidget* target = &field(label);
    while (target->focusProxy())
        target = target->focusProxy();
    const auto* area = qobject_cast<QAbstractScrollArea*>(target);
    click(area ? *area->viewport() : *target);
}

void Scenario::press(Qt::Key key, Qt::KeyboardModifiers modifiers)
{
    run([=, this] { QTest::keyClick(&keyboard(), key, modifiers); });
}

void Scenario::type(const QString& text)
{
    for (const QChar character : text) {
        const auto key = Qt::Key(character.toUpper().unicode());
        run([=, this] {
            QTest::sendKeyEvent(QTest::Click, &keyboard(), key, QString(character), {});
        });
    }
}

void Scenario::fill(const QString& label, const QString& text)
{
    const QPointer wanted = &field(label);
    if (screen().focusedField() != wanted)
        click(label);
    if (!wanted || screen().focusedField() != wanted)
        fail(QString("\"%1\" cannot be entered. %2").arg(label, boxText()));
    press(Qt::Key_A, Qt::ControlModifier);
    if (text.isEmpty())
        press(Qt::Key_Backspace);
    type(text);
    press(Qt::Key_Tab);
}

void Scenario::choose(const QString& label, const QString& choice)
{
    TEditChamps& chooser = field(label);
    if (QAbstractButton* radio = buttonNamed(chooser, choice))
        return click(*radio);
    auto* combo = visibleChild<QComboBox>(chooser);
    const int index = combo ? combo->findText(choice) : -1;
    if (index < 0 || !combo->isEnabled())
        fail(QString("\"%1\" does not offer \"%2\"").arg(label, choice));
    run([&chooser, combo, index] {
        if (!chooser.ecran().moveFocusTo(chooser))
            return;
        combo->setCurrentIndex(index);
        emit combo->activated(index);
    });
}

void Scenario::command(const QString& text)
{
    QList<QAction*> actions = frontWindow().findChildren<QAction*>();
    if (!QApplication::activeModalWidget()) {
        for (QAction* action : frame_->findChildren<QAction*>()) {
            if (!TMyMDIChild::containing(qobject_cast<QWidget*>(action->parent())))
                actions << action;
        }
    }
    for (QAction* action : actions) {
        if (plain(action->text()) == text && action->isVisible() && action->isEnabled() &&
            !action->menu())
            return run([action] { action->trigger(); });
    }
    fail(QString("no enabled command \"%1\" in screen %2. %3")
             .arg(text)
             .arg(screenNumber())
             .arg(boxText()));
}

void Scenario::command(Command command)
{
    run([&ecran = screen(), command] { ecran.TraiteCommande(command); });
}

void Scenario::switchTo(TMDIChildDeBase& ecran)
{
    run([&ecran] { ecran.bringForward(); });
}

QAbstractItemView& Scenario::list() const
{
    for (const TEditChamps* field : {screen().focusedField(), screen().body().firstList()}) {
        if (!field)
            continue;
        for (QAbstractItemView* view : field->findChildren<QAbstractItemView*>()) {
            if (view->isVisible() && !view->inherits("QHeaderView"))
                return *view;
        }
    }
    fail(QString("screen %1 has no list. %2").arg(screenNumber()).arg(boxText()));
}

QStringList Scenario::rows() const
{
    QModelIndexList all;
    collectRows(*list().model(), {}, all);
    QStringList texts;
    for (const QModelIndex& row : all)
        texts << rowText(row);
    return texts;
}

QString Scenario::currentRow() const
{
    const QModelIndex row = list().currentIndex();
    return row.isValid() ? rowText(row) : QString();
}

void Scenario::selectRow(const QString& cell, Qt::KeyboardModifiers modifiers)
{
    QAbstractItemView& view = list();
    QModelIndexList all;
    collectRows(*view.model(), {}, all);
    for (const QModelIndex& row : all) {
        const int column = int(rowText(row).split('|').indexOf(cell));
        if (column < 0)
            continue;
        const QPersistentModelIndex target = row.siblingAtColumn(column);
        run([&] { view.scrollTo(target); });
        if (!target.isValid()) // the list was filled again meanwhile
            return selectRow(cell, modifiers);
        return click(*view.viewport(), view.visualRect(target).center(), modifiers);
    }
    // A long list reads the rows in sight, and some around them.
    const QStringList read = rows();
    constexpr int step = 50;
    for (qsizetype row = 0; row < all.size(); row += step)
        run([&] { view.scrollTo(all[row]); });
    run([&] { view.scrollToBottom(); });
    if (rows() != read)
        return selectRow(cell, modifiers);
    fail(QString("no row has \"%1\": %2").arg(cell, rows().join(", ")));
}

bool Scenario::waitFor(const std::function<bool()>& condition, int milliseconds)
{
    QElapsedTimer clock;
    for (clock.start(); !condition(); run([] {})) {
        if (clock.hasExpired(milliseconds))
            return false;
        QThread::msleep(10);
    }
    return true;
}

const std::vector<int>& Scenario::messages() const
{
    return interaction_->messages;
}

int Scenario::beeps() const
{
    return interaction_->beeps;
}

QStringList Scenario::takeErrors()
{
    return std::exchange(interaction_->errors, {});
}

void Scenario::picture(const QString& path) const
{
    frontWindow().window()->grab().save(path);
}

} // namespace ravo::test
