#include "app/shell/users/colours_screen.h"

#include "core/runtime/interaction.h"
#include "core/runtime/stored_types.h"
#include "core/runtime/texts.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

enum Commande { PremierModele = 71, DernierModele = 79, Appliquer = 200 };
constexpr int textColours = 16;
constexpr int backgrounds = 8;

// A scheme is "F112;S7;...", with a letter for each colour.
void readScheme(int numero, Couleurs& couleurs)
{
    const QString letters = "FSTAMmCBbcL";
    const QString scheme = programText(QString("COUL0%1").arg(numero));
    for (const QString& item : scheme.split(';', Qt::SkipEmptyParts)) {
        if (const qsizetype rank = letters.indexOf(item.front()); rank >= 0)
            couleurs[rank] = item.mid(1).toInt();
    }
}

class ContexteCouleurs : public ContexteEcran {
public:
    bool applied = false;

    explicit ContexteCouleurs(Couleurs& couleurs) : couleurs_(couleurs)
    {
        for (std::size_t rank = 0; rank < couleurs.size(); ++rank) {
            bind(QString("texte%1").arg(rank), texts_[rank]);
            bind(QString("fond%1").arg(rank), backgrounds_[rank]);
        }
        show(couleurs);
        onRequest(1, [this](ScreenCall& call) { return run(call.request); });
    }

private:
    void show(const Couleurs& couleurs)
    {
        for (std::size_t rank = 0; rank < couleurs.size(); ++rank) {
            texts_[rank] = Byte(couleurs[rank] % textColours);
            backgrounds_[rank] = Byte(couleurs[rank] / textColours % backgrounds);
        }
    }

    Couleurs shown() const
    {
        Couleurs couleurs;
        std::ranges::transform(backgrounds_, texts_, couleurs.begin(),
                               [](int fond, int texte) { return fond * textColours + texte; });
        return couleurs;
    }

    ScreenAnswer run(int request)
    {
        Couleurs edited = shown();
        if (request >= PremierModele && request <= DernierModele) {
            readScheme(request - PremierModele + 1, edited);
            show(edited);
            return ScreenAnswer::Redisplay;
        }
        if (edited != couleurs_) {
            const int answer =
                request == Appliquer ? Reponse::Enregistrer : MAIN_AfficheBoite(Boite::Enregistrer);
            if (answer == Reponse::Annuler)
                return ScreenAnswer::Stay;
            if (answer == Reponse::Enregistrer) {
                couleurs_ = edited;
                applied = true;
            }
        }
        return request == Appliquer ? ScreenAnswer::Stay : ScreenAnswer::Close;
    }

    Couleurs& couleurs_;
    std::array<Byte, 11> texts_{};
    std::array<Byte, 11> backgrounds_{};
};

} // namespace

Couleurs& couleursDeLaSession()
{
    static Couleurs couleurs = {112, 112, 7, 32, 112, 7, 112, 112, 2, 32, 7};
    return couleurs;
}

bool DialogueCouleurs(Couleurs& couleurs)
{
    const auto contexte = std::make_shared<ContexteCouleurs>(couleurs);
    OuvreEcran(EcranCouleurs, contexte, {.alwaysModal = true});
    return contexte->applied;
}

} // namespace ravo
