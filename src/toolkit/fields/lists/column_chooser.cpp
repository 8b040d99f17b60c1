#include "toolkit/fields/lists/column_chooser.h"

#include "core/forms/lists/list_descriptor.h"
#include "core/runtime/interaction.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_window.h"

namespace ravo {

namespace {

constexpr int groupeContexte = 202;

enum Commande {
    Valider = 1,
    Ajouter = 180,
    Retirer = 181,
    ToutAjouter = 182,
    ToutRetirer = 183,
    Monter = 184,
    Descendre = 185,
    ParDefaut = 186,
};

QString typeLabel(FieldKind kind)
{
    switch (kind) {
    case FieldKind::Text:
        return "Texte";
    case FieldKind::Date:
        return "Date";
    case FieldKind::Enumeration:
        return "Choix";
    case FieldKind::Constant:
        return "Constante";
    default:
        return "Nombre";
    }
}

class EcranChoixColonnes : public ContexteEcran {
public:
    explicit EcranChoixColonnes(ChoixColonnes choix) : choix(std::move(choix))
    {
        declareSide(disponibles_, this->choix.available());
        declareSide(choisies_, this->choix.chosen());
        onRequest(1, [this](ScreenCall& call) { return execute(call.request); });
    }

    ChoixColonnes choix;

private:
    struct Side {
        int numero;
        int row = 0;
        QString label = {};
        QString type = {};
    };

    void declareSide(Side& side, const TListProperty& properties)
    {
        bind(groupeContexte, 10 * side.numero + 1, side.label);
        bind(groupeContexte, 10 * side.numero + 2, side.type);
        const auto row = [this, &side, &properties](RowRequest request) {
            if (request == RowRequest::Current) {
                SAISVARS_FixeNbLignesListe(side.numero, int(properties.size()));
                LigneCouranteMemoire = side.row + 1;
            } else if (request == RowRequest::Load) {
                side.label = properties[LigneCouranteMemoire - 1].longName;
                side.type = typeLabel(properties[LigneCouranteMemoire - 1].champ.TypeChamp);
            } else if (request == RowRequest::Selected) {
                side.row = LigneCouranteMemoire - 1;
                enableButtons();
            }
            return RowAnswer::Accept;
        };
        handlers().addList(side.numero, std::make_shared<DescripteurListe>(DescripteurListe{
                                            .numero = side.numero, .procLigne = row}));
    }

    void enableButtons() const
    {
        TMyMDIChild& window = *TMyMDIChild::current();
        window.AutoriseBouton(Ajouter, TList2::find(disponibles_.numero)->rowCount() > 0);
        window.AutoriseBouton(ToutAjouter, !choix.available().empty());
        for (const int button : {Retirer, ToutRetirer, Valider})
            window.AutoriseBouton(button, !choix.chosen().empty());
        for (const int button : {Monter, Descendre})
            window.AutoriseBouton(button, choix.chosen().size() > 1);
    }

    ScreenAnswer execute(int commande)
    {
        if (commande < Ajouter || commande > ParDefaut)
            return ScreenAnswer::Close;
        if (!move(commande))
            bip_erreur();
        return ScreenAnswer::Redisplay;
    }

    bool move(int commande)
    {
        int& chosen = choisies_.row;
        switch (commande) {
        case Ajouter:
            chosen = int(choix.chosen().size());
            return choix.add(disponibles_.row);
        case Retirer:
            return choix.remove(chosen);
        case Monter:
        case Descendre: {
            const int other = chosen + (commande == Monter ? -1 : 1);
            const bool moved = choix.swap(chosen, other);
            chosen = moved ? other : chosen;
            return moved;
        }
        case ToutAjouter:
            choix.addAll();
            return true;
        case ToutRetirer:
            choix.removeAll();
            return true;
        default:
            choix.reset();
            return true;
        }
    }

    Side disponibles_{1};
    Side choisies_{2};
};

} // namespace

std::optional<TListProperty> ListeChamps_Choisir(TListProperty colonnes,
                                                 const QStringList& precedent)
{
    if (colonnes.empty())
        return std::nullopt;
    ChoixColonnes choix(std::move(colonnes));
    if (!precedent.isEmpty())
        choix.restore(precedent);

    const auto ecran = std::make_shared<EcranChoixColonnes>(std::move(choix));
    if (OuvreEcran(ecranChoixColonnes, ecran, {.alwaysModal = true}) != Valider)
        return std::nullopt;
    return ecran->choix.chosen();
}

} // namespace ravo
