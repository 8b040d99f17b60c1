// Plays the user: real key and mouse events in real windows, offscreen. Each call returns when the
// program waits for him again, also when that is inside a modal screen or a box.
//
//     Scenario user;
//     user.run([] { ouvreListeDesBanques(); });
//     user.command("Créer");
//     user.fill("Code", "BNP");
//     user.press(Qt::Key_Escape);
//     EXPECT_THAT(user.boxText(), Says("enregistrer"));
//     user.click("Enregistrer");
//
// Labels are given without "&". A field of a <Tableau> is "row/title". When a label is used twice,
// "Group title/label" or "label#2" tells which. What cannot be found throws, and so fails the test.
// So do an error box that the test does not take, and a screen with an unbound field or a missing
// handler.
#pragma once

#include "support/core/sandbox.h"
#include "toolkit/windows/screen_window.h"

#include <QStringList>

#include <deque>
#include <gmock/gmock.h>

class QAbstractItemView;

namespace ravo {
class TMDIWindow;
}

namespace ravo::test {

class ProgramFiber;

class Scenario {
public:
    using FrameMaker = std::function<std::unique_ptr<TMDIWindow>()>;

    // Shows an empty frame, or the one given, and installs the real boxes.
    explicit Scenario(const FrameMaker& makeFrame = {});
    // Closes whatever is still open. Declare the scenario after what its screens use.
    ~Scenario();

    // --- Starting things

    // Runs program code. It may still be waiting in a modal screen when this returns.
    void run(std::function<void()> code);
    // Gives a screen number this file for the length of the test.
    void defineScreen(int numero, const QByteArray& xml);
    void open(int numero, std::shared_ptr<ContexteEcran> contexte, ScreenOptions options = {});
    // What the last open() answered; none while its modal screen is open.
    std::optional<int> result() const { return result_; }

    // --- Acting

    // A field, a button, a radio choice, a tab or a tool.
    void click(const QString& label);
    void click(QWidget& widget, QPoint at = {}, Qt::KeyboardModifiers modifiers = {});
    void type(const QString& text);
    void press(Qt::Key key, Qt::KeyboardModifiers modifiers = {});
    // Goes to a field, replaces its text and leaves it with Tab.
    void fill(const QString& label, const QString& text);
    // In a combo, or in a group of radio buttons.
    void choose(const QString& label, const QString& choice);
    // A menu item or tool of the front screen or of the frame, by its text; it must be enabled.
    void command(const QString& text);
    void command(Command command);
    void switchTo(TMDIChildDeBase& ecran);
    // Clicks the row of the list that has a cell with this text.
    void selectRow(const QString& cell, Qt::KeyboardModifiers modifiers = {});
    // Lets timers run until the condition holds; false after the delay.
    bool waitFor(const std::function<bool()>& condition, int milliseconds = 10000);

    // --- Looking

    TMDIWindow& frame() const { return *frame_; }
    // The front screen: a box, a modal screen or the active window.
    TMyMDIChild& screen() const;
    int screenNumber() const; // 0 when none is open
    TEditChamps& field(const QString& label) const;
    bool shows(const QString& label) const;
    bool enabled(const QString& label) const;
    // What a field shows; "1" or "0" for a check box.
    QString text(const QString& label) const;
    QString focusedLabel() const;
    // The list of the focused field, else the screen's first; a row is its cells joined by "|".
    QAbstractItemView& list() const;
    QStringList rows() const;
    QString currentRow() const;
    // The sentences of the front screen.
    QString boxText() const;
    // The numbers of the messages shown so far.
    const std::vector<int>& messages() const;
    int beeps() const;
    QStringList takeErrors();
    // Saves a picture of the front window.
    void picture(const QString& path) const;

    // What the next file dialogs answer, one after the other; then each of them answers `file`.
    std::deque<QString> files;
    std::optional<QString> file;
    // What the next password prompt answers.
    std::optional<QString> password;

private:
    class Interaction;

    TEditChamps* findField(const QString& label) const;
    QWidget& frontWindow() const;
    QWidget& keyboard() const;

    std::unique_ptr<Interaction> interaction_;
    std::unique_ptr<TMDIWindow> frame_;
    std::unique_ptr<ProgramFiber> fiber_;
    std::optional<int> result_;
};

MATCHER_P(Says, words, "")
{
    return arg.contains(QString(words), Qt::CaseInsensitive);
}

} // namespace ravo::test
