#include "toolkit/screens/lists/generic_list.h"

#include "core/forms/lists/file_position.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"

namespace ravo {

namespace {

bool needsMarks(int commande)
{
    return (commande >= 232 && commande <= 236) || commande == 238;
}

ActionListe actionOf(int commande)
{
    static const std::map<int, ActionListe> actions = {
        {Commande::Creer, ActionListe::Creation},
        {Commande::Modifier, ActionListe::Modification},
        {Commande::Supprimer, ActionListe::Suppression},
        {Commande::Imprimer, ActionListe::Impression},
        {Commande::Importer, ActionListe::Importation},
        {Commande::Dupliquer, ActionListe::Duplication},
        {132, ActionListe::Particuliere},
        {237, ActionListe::Particuliere},
    };
    if (actions.contains(commande))
        return actions.at(commande);
    return needsMarks(commande) ? ActionListe::Particuliere : ActionListe::Autre;
}

class ListeGenerique : public EcranGenerique<ContexteListe> {
public:
    explicit ListeGenerique(const TContexteListeGenerique& description)
        : EcranGenerique(description.evenement), description_(description)
    {
        const SourceListe source = description_.ouvre(*this);
        if (description_.positionne)
            description_.positionne(*this, PositionListe::Depart);
        FSS_L_InitContexteListe(source.parametres);
        if (source.code || source.libelle)
            FSS_L_DeclareRecherche(source.code, source.libelle, description_.ecranRecherche);
        for (const int commande : description_.commandes) {
            if (description_.action && (source.parametres.marques || !needsMarks(commande)))
                declareAction(commande);
        }
        signal(EvenementGenerique::Creation);
    }

private:
    void declareAction(int commande)
    {
        const ActionListe action = actionOf(commande);
        const auto run = [this, action, commande] {
            if (action == ActionListe::Suppression && !mayDelete())
                MAIN_AfficheMessage(Boite::Information, MessageStandard::FicheUtilisee);
            else
                description_.action(*this, action, commande);
        };
        if (needsMarks(commande))
            onListCommand(commande, Needs::Marks, run);
        else if (action == ActionListe::Particuliere || action == ActionListe::Autre)
            onListCommand(commande, Needs::Nothing, run);
        else
            onListCommand(commande, run);
    }

    bool mayDelete()
    {
        const FileBookmark bookmark(fichierListe());
        return !description_.testeSuppression || description_.testeSuppression(*this);
    }

    void notify(RowRequest requete)
    {
        if (description_.notification)
            description_.notification(*this, requete);
    }

    RowAnswer acceptLigne() override
    {
        return description_.filtre ? description_.filtre(*this) : RowAnswer::Accept;
    }

    bool prepareCle(Bord bord) override
    {
        if (description_.positionne) {
            description_.positionne(*this, bord == Bord::Debut ? PositionListe::Premier
                                                               : PositionListe::Dernier);
        }
        return bool(description_.positionne);
    }

    void loadLigne() override { notify(RowRequest::Load); }
    void ligneChoisie() override { notify(RowRequest::Selected); }

    Answer FSS_L_ProcListe(FieldCall& call) override
    {
        if (call.displaying())
            signal(EvenementGenerique::Affichage);
        return ContexteListe::FSS_L_ProcListe(call);
    }

    TContexteListeGenerique description_;
};

} // namespace

int LISTE_ExecuteListeGenerique(const TContexteListeGenerique& description)
{
    return EXECUTE2_OuvreEcran(description.traitement, description.ecran,
                               [&] { return std::make_shared<ListeGenerique>(description); },
                               {.modes = description.modes, .workspace = !description.modal});
}

} // namespace ravo
