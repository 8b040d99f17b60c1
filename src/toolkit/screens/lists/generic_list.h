// A list or a record screen that is described by a few procedures instead of a class of its own.
// Every procedure is optional, but `ouvre`. The third kind, a print, is in toolkit/launcher/.
#pragma once

#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/standard/record_context.h"

namespace ravo {

// The life of a generic screen, after its files are open.
enum class EvenementGenerique {
    Creation,  // the place to bind values and declare handlers
    Init,      // the screen has come to the front
    Affichage, // a list is about to be displayed
    Fin,       // the screen leaves the front: a chooser takes its code here
    Fermeture,
};

// A screen context that tells a procedure of those events.
template <class Contexte>
class EcranGenerique : public Contexte {
public:
    using Procedure = std::function<void(Contexte&, EvenementGenerique)>;

    template <class... Arguments>
    explicit EcranGenerique(Procedure procedure, const Arguments&... arguments)
        : Contexte(arguments...), procedure_(std::move(procedure))
    {
    }

    void init() override
    {
        Contexte::init();
        signal(EvenementGenerique::Init);
    }

    void done() override
    {
        signal(EvenementGenerique::Fin);
        Contexte::done();
    }

    void release() override
    {
        signal(EvenementGenerique::Fermeture);
        Contexte::release();
    }

protected:
    void signal(EvenementGenerique evenement)
    {
        if (procedure_)
            procedure_(*this, evenement);
    }

private:
    Procedure procedure_;
};

enum class ActionListe {
    Creation = 0,
    Modification = 1,
    Suppression = 2,
    Impression = 3,
    Importation = 4,
    Duplication = 5,
    Particuliere = 6, // commands 132 and 232 to 238
    Autre = 255,
};

enum class PositionListe { Depart = 0, Premier = 1, Dernier = 2 };

struct SourceListe {
    ParametresListe parametres;
    ValueRef code = {}; // what the search compares
    ValueRef libelle = {};
};

struct TContexteListeGenerique {
    int ecran = 0;
    int traitement = 0;
    bool modal = true;
    JeuModes modes = {0, 1};
    int ecranRecherche = ContexteListe::ecranRecherche;
    // Those that `action` carries out. 232 to 236 and 238 are offered only with a set of marks.
    std::vector<int> commandes = {Commande::Creer, Commande::Modifier, Commande::Supprimer};

    // Adds the screen's files to the context, and says which one is listed.
    std::function<SourceListe(ContexteListe&)> ouvre;
    // Puts in the buffer the key to open on, or that of an end of the list.
    std::function<void(ContexteListe&, PositionListe)> positionne = {};
    std::function<RowAnswer(ContexteListe&)> filtre = {};
    // With Load and Selected.
    std::function<void(ContexteListe&, RowRequest)> notification = {};
    std::function<void(ContexteListe&, EvenementGenerique)> evenement = {};
    // False refuses, with message 3: the record is still used.
    std::function<bool(ContexteListe&)> testeSuppression = {};
    std::function<void(ContexteListe&, ActionListe, int commande)> action = {};
};

// Answers as OuvreEcran does: Commande::Choisir when a row was chosen.
int LISTE_ExecuteListeGenerique(const TContexteListeGenerique& description);

template <DictionaryRecord R>
struct TContexteFicheGenerique {
    int ecran = 0;
    OptionsFiche options = {};
    bool modal = true;
    JeuModes modes = {0, 1};

    std::function<void(Fiche<R>&, EvenementGenerique)> evenement = {};
    std::function<void(Fiche<R>&)> nouvelle = {};
    // Whether a step to the previous or next record may stop on the one in the file's buffer.
    std::function<Neighbour(Fiche<R>&)> filtre = {};
    // Whether a series may go on to another creation; by default, while the file has room.
    std::function<bool(Fiche<R>&)> peutEcrire = {};
    // Whether something else than the record was changed.
    std::function<bool(Fiche<R>&)> modifiee = {};
};

template <DictionaryRecord R>
class FicheGenerique : public EcranGenerique<Fiche<R>> {
public:
    explicit FicheGenerique(const TContexteFicheGenerique<R>& description)
        : EcranGenerique<Fiche<R>>(description.evenement, description.options),
          description_(description)
    {
        this->signal(EvenementGenerique::Creation);
    }

private:
    void newRecord() override
    {
        if (description_.nouvelle)
            description_.nouvelle(*this);
    }

    Neighbour filter() override
    {
        return description_.filtre ? description_.filtre(*this) : Neighbour::Take;
    }

    bool roomForAnother() override
    {
        return description_.peutEcrire ? description_.peutEcrire(*this)
                                       : Fiche<R>::roomForAnother();
    }

    bool otherChanges() override { return description_.modifiee && description_.modifiee(*this); }

    TContexteFicheGenerique<R> description_;
};

template <DictionaryRecord R>
int LISTE_ExecuteListeGenerique(const TContexteFicheGenerique<R>& description)
{
    return OuvreEcran(description.ecran, std::make_shared<FicheGenerique<R>>(description),
                      {.modes = description.modes, .workspace = !description.modal});
}

} // namespace ravo
