// Failures of the framework, and the fatal exit. "Not found" and "locked" are statuses, never
// these.
#pragma once

#include <QString>

#include <functional>
#include <stdexcept>

namespace ravo {

// An exception whose reason is a text for the user.
class Error : public std::runtime_error {
public:
    explicit Error(const QString& reason) : std::runtime_error(reason.toStdString()) {}
    QString reason() const { return QString::fromUtf8(what()); }
};

// A fault in one of the text sources of data/: "file:line: reason".
class SourceError : public Error {
public:
    SourceError(const QString& file, int line, const QString& reason);
};

class EQNBase : public Error {
public:
    enum class Kind {
        TabControl,
        FinSaisie,
        FonctionExterne,
        ImpressionFiche,
        ImpressionSet,
        Importation,
        Memoire,
    };

    // Asks the window that failed to close; it must post the request, not close at once.
    using CloseRequest = std::function<void()>;

    EQNBase(const QString& reason, Kind kind, QString text = {}, CloseRequest window = {});

    Kind Genre() const { return kind_; }
    void FixeFenetre(CloseRequest window) { window_ = std::move(window); }

    // What the user reads, with its final full stop.
    QString ComposeMessage() const;

    // Closes the window and tells the user.
    void Traite() const;

protected:
    virtual void AfficheMessage() const;

private:
    Kind kind_;
    QString text_;
    CloseRequest window_;
};

struct EQNTabControl : EQNBase {
    EQNTabControl(const QString& reason, CloseRequest window, int numero, int infoFichier,
                  int infoChamp);
};

struct EQNFinSaisie : EQNBase {
    EQNFinSaisie(const QString& reason, int ecran, int numero);
};

struct EQNFonctionExterne : EQNBase {
    EQNFonctionExterne(const QString& reason, int action);
};

struct EQNImpressionFiche : EQNBase {
    explicit EQNImpressionFiche(const QString& reason);

protected:
    using EQNBase::EQNBase;
};

struct EQNImpressionSet : EQNImpressionFiche {
    explicit EQNImpressionSet(const QString& reason);
};

struct EQNImportationLigne : EQNBase {
    explicit EQNImportationLigne(const QString& reason);

protected:
    using EQNBase::EQNBase;
};

struct EQNImportationAutres : EQNImportationLigne {
    explicit EQNImportationAutres(const QString& reason);
};

struct EQNMemory : EQNBase {
    explicit EQNMemory(const QString& reason = {}, CloseRequest window = {});
};

// Tells the user of an exception that no caller handled.
void QNEXCEPTION_TraiteException(const std::exception& exception);

// Makes an exception that leaves main() a fatal error instead of an abort.
void QNEXCEPTION_Initialise();

// Says why on standard error and in the trace, then ends the program with exit code 1.
[[noreturn]] void ASMDIVER_ErreurFatale(const QString& text, int code1 = 0, int code2 = 0);

// What a fatal error still does before it ends the program. It runs at most once.
void setFatalCleanup(std::function<void()> cleanup);

} // namespace ravo
