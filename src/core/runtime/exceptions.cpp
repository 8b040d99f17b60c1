#include "core/runtime/exceptions.h"

#include "core/runtime/fatal_errors.h"
#include "core/runtime/interaction.h"
#include "core/runtime/trace.h"

#include <cstdio>
#include <cstdlib>
#include <utility>

namespace ravo {
namespace {

std::function<void()> fatalCleanup;
void (*fatalEnding)(const FatalError&) = nullptr;

} // namespace

SourceError::SourceError(const QString& file, int line, const QString& reason)
    : Error(QString("%1:%2: %3").arg(file, QString::number(line), reason))
{
}

EQNBase::EQNBase(const QString& reason, Kind kind, QString text, CloseRequest window)
    : Error(reason), kind_(kind), text_(std::move(text)), window_(std::move(window))
{
}

QString EQNBase::ComposeMessage() const
{
    return !text_.isEmpty() && text_.back() > '.' ? text_ + '.' : text_;
}

void EQNBase::Traite() const
{
    DEBUGW_EcritTrace(ComposeMessage() + ' ' + reason());
    if (window_)
        window_();
    AfficheMessage();
}

void EQNBase::AfficheMessage() const
{
    interaction().showError({}, ComposeMessage() + (reason().isEmpty() ? "" : '\n' + reason()));
}

EQNTabControl::EQNTabControl(const QString& reason, CloseRequest window, int numero,
                             int infoFichier, int infoChamp)
    : EQNBase(reason, Kind::TabControl,
              QString("Exception Tab Control n° %1 Info file %2 Info Champ %3")
                  .arg(numero)
                  .arg(infoFichier)
                  .arg(infoChamp),
              std::move(window))
{
}

EQNFinSaisie::EQNFinSaisie(const QString& reason, int ecran, int numero)
    : EQNBase(reason, Kind::FinSaisie,
              QString("Exception Fin Saisie n° %1 Ecran  %2").arg(numero).arg(ecran))
{
}

EQNFonctionExterne::EQNFonctionExterne(const QString& reason, int action)
    : EQNBase(reason, Kind::FonctionExterne,
              QString("Exception Fonction Externe action %1").arg(action))
{
}

EQNImpressionFiche::EQNImpressionFiche(const QString& reason)
    : EQNBase(reason, Kind::ImpressionFiche, "Exception Impression Fiche ")
{
}

EQNImpressionSet::EQNImpressionSet(const QString& reason)
    : EQNImpressionFiche(reason, Kind::ImpressionSet, "Exception Impression Set ")
{
}

EQNImportationLigne::EQNImportationLigne(const QString& reason)
    : EQNBase(reason, Kind::Importation, "Exception Importation Ligne ")
{
}

EQNImportationAutres::EQNImportationAutres(const QString& reason)
    : EQNImportationLigne(reason, Kind::Importation, "Exception Importation autres Erreurs ")
{
}

EQNMemory::EQNMemory(const QString& reason, CloseRequest window)
    : EQNBase(reason, Kind::Memoire,
              "Exception, plus de mémoire disponible. Il faut quitter l'application",
              std::move(window))
{
}

void QNEXCEPTION_TraiteException(const std::exception& exception)
{
    if (const auto* ours = dynamic_cast<const EQNBase*>(&exception))
        ours->Traite();
    else if (dynamic_cast<const std::bad_alloc*>(&exception))
        EQNMemory().Traite();
    else
        MessageAvecTrace(QString::fromUtf8(exception.what()));
}

void QNEXCEPTION_Initialise()
{
    std::set_terminate([] {
        try {
            if (const auto pending = std::current_exception())
                std::rethrow_exception(pending);
        } catch (const EQNBase& exception) {
            ASMDIVER_ErreurFatale(exception.ComposeMessage() + ' ' + exception.reason());
        } catch (const std::exception& exception) {
            ASMDIVER_ErreurFatale(QString::fromUtf8(exception.what()));
        } catch (...) {
        }
        std::abort();
    });
}

void setFatalCleanup(std::function<void()> cleanup)
{
    fatalCleanup = std::move(cleanup);
}

void setFatalEnding(void (*ending)(const FatalError&))
{
    fatalEnding = ending;
}

void ASMDIVER_ErreurFatale(const QString& text, int code1, int code2)
{
    DEBUGW_EcritTraceEntiers(text, code1, code2);
    std::fprintf(stderr, "Erreur fatale : %s (%d, %d)\n", qUtf8Printable(text), code1, code2);
    if (const auto cleanup = std::exchange(fatalCleanup, {}))
        cleanup();
    std::fflush(nullptr);
    if (fatalEnding)
        fatalEnding({text, code1, code2});
    // No destructor runs: the state that they would write back is the one in doubt.
    std::_Exit(1);
}

} // namespace ravo
