// The engine's error codes, and the reporter that shows them to the user.
#pragma once

#include <QString>

#include <memory>

namespace ravo {

// Negative codes. Below -3000, the code is -3000 minus an error number of the system.
namespace EngineError {
inline constexpr int NoDictionary = -2000;
inline constexpr int WrongVersion = -2001;
inline constexpr int BaseNotOpen = -2013;
inline constexpr int Damaged = -2017;
inline constexpr int ReplacedTable = -2019;
inline constexpr int ValueOutOfRange = -2199;
inline constexpr int UnknownIndex = -2374;
inline constexpr int DeleteOfMissingRecord = -2409;
inline constexpr int RewriteOfMissingRecord = -2410;
inline constexpr int CounterExhausted = -2416;
inline constexpr int UnknownFile = -2426;
inline constexpr int BaseInUse = -2501;
inline constexpr int OthersConnected = -2502;
inline constexpr int TooManyLocks = -2503;
inline constexpr int OutOfMemory = -2600;
inline constexpr int DuplicateKey = -2608;
inline constexpr int NoServerUpgrade = -2701;
inline constexpr int Busy = -2702;
inline constexpr int Disconnected = -2704;
inline constexpr int AccessDenied = -2706;
inline constexpr int DiskFull = -2708;
inline constexpr int InputOutput = -2709;
inline constexpr int StatementRefused = -2712;
inline constexpr int NotABase = -2722; // never reported: the opening has its own message
inline constexpr int SystemBase = -3000;
inline constexpr int FileNotFound = -3002;
} // namespace EngineError

enum class ErrorKind { System = 1, Engine = 2, Unknown = 3 };

class TQNErreurTirex {
public:
    virtual ~TQNErreurTirex() = default;

    virtual void CompleteMessage(QString& /*message*/, int /*code*/) {}
    // Shows "code : text" in a message box.
    virtual void Signale(ErrorKind kind, int code, const QString& text);
    virtual void FixeFiltre(bool filtre) { Filtre = filtre; }
    virtual void FixeAffichage(bool affichage) { Affichage = affichage; }
    virtual void Vide() {}
    virtual bool EstDetourne() const { return false; }
    virtual void RetireDetournement() {}

    bool Affichage = true; // when false, codes -2712 to -2000 are not reported
    bool Filtre = false;   // for subclasses
};

TQNErreurTirex& ErreurMoteur();
// Installs another reporter (null: a plain one) and gives back the one that it replaces.
std::unique_ptr<TQNErreurTirex> FixeErreurMoteur(std::unique_ptr<TQNErreurTirex> reporter);

// Reports a negative code, and answers the code.
int TIREX_ControleRetour(int code);
// The last negative code that went through TIREX_ControleRetour.
int TIREX_DernierRetour();

// Once a server is lost every verb fails, so Disconnected is reported only while the user has not
// been told. Each new command of his, and each new session, starts afresh.
void setLostServerTold(bool told);

} // namespace ravo
