#include "toolkit/screens/waiting_screen.h"

#include "core/session/processings.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"

#include <QTimer>

namespace ravo {
namespace {

using namespace std::chrono_literals;

constexpr auto retryDelay = 2s;
constexpr int maxTries = 200;
constexpr int traitementIncompatible = 2;
constexpr int groupe = 200;
enum Commande { Obtenu = 1, Abandon = 2, Liberer = 4 };
enum Handler { Activite = 1, Arret = 2 };

class ContexteAttente : public ContexteEcran {
public:
    explicit ContexteAttente(Attente& attente) : attente_(attente)
    {
        bind(groupe, 2, attente.codeDetenteur);
        bind(groupe, 3, attente.nomDetenteur);
        bind(groupe, 4, attente.activite);
        visibleIf(Activite, [this] { return !attente_.activite.isEmpty(); });
        visibleIf(Arret, [this] { return attente_.detenteurArrete; });
        onRequest(1, [this](ScreenCall& call) {
            if (call.request != Liberer)
                return ScreenAnswer::Close;
            freeStoppedHolder(attente_);
            return attente_.retry() ? ScreenAnswer::Close : ScreenAnswer::Redisplay;
        });
        timer_.callOnTimeout([this] { tick(); });
    }

    void init() override { timer_.start(retryDelay); }
    void done() override { timer_.stop(); }

    // The user may have gone for a coffee: he must not believe that it was done.
    bool expired() const { return tries_ >= maxTries; }

private:
    void tick()
    {
        if (++tries_ >= maxTries)
            ecran().postCommand({Command::Request, Abandon});
        else if (attente_.retry())
            ecran().postCommand({Command::Request, Obtenu});
        else
            ecran().Reaffiche();
    }

    Attente& attente_;
    QTimer timer_;
    int tries_ = 0;
};

void wait(int ecran, Attente& attente)
{
    const auto contexte = std::make_shared<ContexteAttente>(attente);
    OuvreEcran(ecran, contexte, {.alwaysModal = true});
    if (contexte->expired())
        SignaleTraitementIndisponible(traitementIncompatible);
}

} // namespace

void installWaitingScreen()
{
    setEcranAttente(wait);
    for (const int ecran : {EcranAttente, EcranAttenteSociete}) {
        declareScreenSample(ecran, [ecran] {
            Attente attente{"MDU", "Marie Dupont", [] { return false; }, "Clôturer le mois",
                            ecran == EcranAttenteSociete};
            wait(ecran, attente);
        });
    }
}

} // namespace ravo
