#include "core/database/engine_errors.h"

#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/runtime/trace.h"

#include <cstring>
#include <utility>

namespace ravo {

namespace {

constexpr int titleText = 1020;
thread_local int lastCode = 0;
thread_local bool lostServerTold = false;

std::unique_ptr<TQNErreurTirex>& reporter()
{
    static auto current = std::make_unique<TQNErreurTirex>();
    return current;
}

// A code's text has the number of its unsigned 16-bit form.
QString textOf(int code)
{
    return DonneTexte(std::uint16_t(code)).replace("\\n", "\n");
}

QString titleFor(ErrorKind kind, int code)
{
    if (!ModeDeveloppeur())
        return DonneTexte(titleText, "Ravo");
    const char* origin = kind == ErrorKind::System   ? "Erreur MS : "
                         : kind == ErrorKind::Engine ? "Erreur Tirex : "
                                                     : "Erreur Inconnue : ";
    return origin + QString::number(code);
}

QString systemText(int code)
{
    if (code == EngineError::FileNotFound)
        return textOf(code);
    return QString::fromLocal8Bit(std::strerror(EngineError::SystemBase - code));
}

} // namespace

void TQNErreurTirex::Signale(ErrorKind kind, int code, const QString& text)
{
    if (code >= 0)
        return;
    QString message = QString::number(code) + " : " + text;
    CompleteMessage(message, code);
    interaction().showError(titleFor(kind, code), message);
}

TQNErreurTirex& ErreurMoteur()
{
    return *reporter();
}

std::unique_ptr<TQNErreurTirex> FixeErreurMoteur(std::unique_ptr<TQNErreurTirex> next)
{
    return std::exchange(reporter(), next ? std::move(next) : std::make_unique<TQNErreurTirex>());
}

int TIREX_ControleRetour(int code)
{
    if (code >= 0)
        return code;
    lastCode = code;
    if (code == EngineError::Disconnected && std::exchange(lostServerTold, true))
        return code;
    TQNErreurTirex& errors = ErreurMoteur();
    const bool ordinary = code >= -2712 && code <= -2000;
    const bool aboutRights = code >= -2999 && code <= -2950;
    if (code <= EngineError::SystemBase) {
        errors.Signale(ErrorKind::System, code, systemText(code));
    } else if (ordinary || aboutRights) {
        const QString text = textOf(code);
        if (ordinary ? errors.Affichage : !text.isEmpty())
            errors.Signale(ErrorKind::Engine, code, text);
    } else if (code != EngineError::NotABase) {
        errors.Signale(ErrorKind::Engine, code, QString::number(code));
    }
    return code;
}

void setLostServerTold(bool told)
{
    lostServerTold = told;
}

int TIREX_DernierRetour()
{
    return lastCode;
}

} // namespace ravo
