// How the core reaches the user. The program installs windows behind this interface; batch tools
// keep the default, which writes on standard error; tests install a recorder.
#pragma once

#include <QString>

#include <array>
#include <optional>

namespace ravo {

// The message-box screens that everybody uses, and their answers.
namespace Boite {
constexpr int Avertissement = 120; // answers 0, or Annuler
constexpr int Information = 124;
constexpr int Enregistrer = 125; // "save the changes?": Enregistrer, Abandonner or Annuler
constexpr int Question = 128;    // Oui or Non
constexpr int Fiche = 1319;      // refusals of record screens
} // namespace Boite

namespace Reponse {
constexpr int Enregistrer = 1;
constexpr int Abandonner = 2;
constexpr int Annuler = 3;
constexpr int Oui = 15;
constexpr int Non = 16;
} // namespace Reponse

struct BoxMessage {
    int box = Boite::Information;
    int number = 0; // 0 when the lines were prepared by the caller
    std::array<QString, 3> lines;

    QString text() const; // the lines that are not empty, one under the other
};

struct FileRequest {
    enum Kind { Open, Save, Folder };
    Kind kind = Open;
    QString title;
    QString start;  // proposed file or folder
    QString filter; // as "Sociétés (*.RVB);;Tous les fichiers (*)"
};

// The base class is the behaviour with no display: nobody answers, so questions are declined.
class UserInteraction {
public:
    virtual ~UserInteraction() = default;

    virtual int showMessage(const BoxMessage& message);
    virtual void showError(const QString& caption, const QString& text);
    virtual void beep() {}
    virtual std::optional<QString> chooseFile(const FileRequest&) { return std::nullopt; }
    virtual std::optional<QString> askPassword(const QString& /*prompt*/) { return std::nullopt; }
    virtual void setBusy(bool /*busy*/) {}

    // False when the user asks to stop. A total of 0 is unknown.
    virtual bool showProgress(const QString& /*label*/, int /*done*/, int /*total*/)
    {
        return true;
    }
    virtual void endProgress() {}
};

UserInteraction& interaction();

// Installs an interaction for its own lifetime.
class InteractionScope {
public:
    explicit InteractionScope(UserInteraction& installed);
    ~InteractionScope();
    InteractionScope(const InteractionScope&) = delete;

private:
    UserInteraction* previous_;
};

// The wait cursor, for the guard's lifetime.
class Sablier {
public:
    Sablier();
    ~Sablier();
    Sablier(const Sablier&) = delete;
};

// Progress of a long operation that has no screen of its own.
class Progress {
public:
    Progress(QString label, int total) : label_(std::move(label)), total_(total) {}
    ~Progress() { interaction().endProgress(); }
    Progress(const Progress&) = delete;

    // False when the user asks to stop.
    bool step() { return interaction().showProgress(label_, ++done_, total_); }

private:
    QString label_;
    int total_;
    int done_ = 0;
};

// Shows message "AB<number>" in a box screen, "%1" replaced by `parameter`; answers its button.
int MAIN_AfficheMessage(int box, int number, const QString& parameter = {});

// Shows the caller's own lines in a box screen.
int MAIN_AfficheBoite(int box, const QString& line1 = {}, const QString& line2 = {},
                      const QString& line3 = {});

// The three lines of a numbered message, for reports and for boxes that add a line of their own.
BoxMessage numberedMessage(int box, int number, const QString& parameter = {});

// The numbered error box; `detail` says on a further line what failed and for whom.
void MERREUR(int number, const QString& detail = {});

// The one beep of every refused input.
void bip_erreur();

void MessageAvecTrace(const QString& text);

} // namespace ravo
