// The marks of a standard list, and its search by code or by label.
#include "core/forms/lists/file_position.h"
#include "core/forms/lists/list_walk.h"
#include "core/forms/marks/shared_selection.h"
#include "core/runtime/interaction.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/lists/search_screen.h"
#include "toolkit/windows/hint.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {

using namespace Commande;

namespace {

enum Compteur { NbMarques = 12, NbCochees = 13 };
constexpr int familleCompteurs = 1;

} // namespace

// --- Marks

void ContexteListe::declareMarques()
{
    bind(groupeRecherche, NbMarques, nbMarques);
    bind(groupeRecherche, NbCochees, nbCochees);
    onField(procMarqueLigne, [this](FieldCall& call) {
        call.value.setText(ligneCochee() ? u"*" : u" ");
        return Answer::Yes;
    });
    if (!parametres_.marques)
        return;
    for (const int commande : {ToutMarquer, ToutDemarquer, MarquerLignes, DemarquerLignes}) {
        FIN_STD_DeclareCommande(commande, [this, commande] {
            return FSS_L_MarqueTout(commande == ToutMarquer || commande == MarquerLignes,
                                    commande == MarquerLignes || commande == DemarquerLignes);
        });
    }
}

bool ContexteListe::ligneCochee() const
{
    const EnsembleMarques* marques = parametres_.marques;
    return marques && marques->contains(fichierListe().recordNumber()) != parametres_.inverse;
}

void ContexteListe::markLigne(bool cochee)
{
    if (parametres_.marques)
        parametres_.marques->set(fichierListe().recordNumber(), cochee != parametres_.inverse);
}

// All the selected rows at once: the list is then displayed only one time.
void ContexteListe::markSelection(bool cochee)
{
    TList2* controle = checkListe();
    if (!parametres_.marques || !controle)
        return;
    bool refused = false;
    {
        const FileBookmark bookmark(fichierListe());
        for (const RowPosition position : controle->selectedPositions()) {
            if (!readAt(fichierListe(), position))
                continue;
            if (cochee && !canMark())
                refused = true;
            else
                markLigne(cochee);
        }
    }
    if (refused)
        bip_erreur();
    GBITMAP_VideSelection(*this);
    controle->refreshCells(TList2::Rows::Selected);
    FSS_L_TraiteRequete(RowRequest::Selected); // the commands on ticks, and their counts
}

ScreenAnswer ContexteListe::FSS_L_MarqueTout(bool cochee, bool lignesSeules)
{
    const RecordFile& fichier = fichierListe();
    const FileBookmark bookmark(fichier);
    const Sablier waiting;
    // What is typed in the search box of the list hides rows too.
    const TList2* controle = checkListe();
    const auto isShown = [&] {
        return isLigne() && (!controle || controle->neighbour(fichier.recordNumber(), 0) != 0);
    };
    for (Status read = SPREMIERE(fichier, 0); hasRecord(read); read = SAVANCER(fichier, 0)) {
        if ((!lignesSeules || isShown()) && (!cochee || canMark()))
            markLigne(cochee);
    }
    return ScreenAnswer::Redisplay;
}

void ContexteListe::FSS_L_AfficheCompteurs()
{
    nbMarques = SELECT_Compte(parametres_.marques);
    nbCochees = parametres_.inverse ? std::max(nbLignes() - nbMarques, 0) : nbMarques;
    ReappliqueModes(*this, {familleCompteurs});
}

// --- Search

void ContexteListe::FSS_L_DeclareRecherche(ValueRef code, ValueRef libelle, int ecran)
{
    code_ = code;
    libelle_ = libelle;
    ecranRecherche_ = ecran;
    for (const int commande :
         {Rechercher, RechercherSuivant, Filtrer, FiltrerANouveau, ToutAfficher}) {
        FIN_STD_DeclareCommande(commande,
                                [this, commande] { return FSS_L_CommandeRecherche(commande); });
    }
}

bool ContexteListe::FSS_L_CritereRecherche() const
{
    return criteres_.matches(code_, libelle_);
}

ScreenAnswer ContexteListe::FSS_L_CommandeRecherche(int commande)
{
    derniere_.reset();
    if (commande == ToutAfficher) {
        genre_ = GenreRecherche::Aucune;
        return ScreenAnswer::Redisplay;
    }
    const bool filtre = commande == Filtrer || commande == FiltrerANouveau;
    const GenreRecherche genre = filtre ? GenreRecherche::Filtre : GenreRecherche::Recherche;
    const bool asks = commande == Rechercher || commande == Filtrer || criteres_.isEmpty();
    if (asks && !askCriteres(genre))
        return ScreenAnswer::Stay;

    const bool goesOn = !asks && !filtre && genre_ == GenreRecherche::Recherche;
    genre_ = criteres_.isEmpty() ? GenreRecherche::Aucune : genre;
    if (genre_ != GenreRecherche::Aucune && !(goesOn && findNext()) &&
        !FSS_L_RechercheDepuisDebut()) {
        genre_ = GenreRecherche::Aucune;
        bip_erreur();
        if (const TList2* controle = checkListe())
            showHint(*controle, "Aucune ligne ne correspond à cette recherche.");
    }
    return ScreenAnswer::Redisplay;
}

bool ContexteListe::askCriteres(GenreRecherche genre)
{
    const TList2* controle = checkListe();
    const auto criteres = askSearchCriteria({ecranRecherche_, criteres_, code_, libelle_,
                                             genre == GenreRecherche::Filtre,
                                             controle ? controle->titleOf(code_) : QString(),
                                             controle ? controle->titleOf(libelle_) : QString()});
    criteres_ = criteres.value_or(criteres_);
    return criteres.has_value();
}

// These two leave the file on the row found, or else where it was.
bool ContexteListe::findNext()
{
    FileBookmark bookmark(fichierListe());
    const RecordNumber depart = fichierListe().recordNumber();
    const bool trouve = ListWalk(*liste_).find(
        [&] { return fichierListe().recordNumber() != depart && FSS_L_CritereRecherche(); });
    if (trouve)
        bookmark.dismiss();
    return trouve;
}

bool ContexteListe::FSS_L_RechercheDepuisDebut()
{
    FileBookmark bookmark(fichierListe());
    SPREMIERE(fichierListe(), liste_->ligneCourante);
    const bool trouve = ListWalk(*liste_).find([this] { return FSS_L_CritereRecherche(); });
    if (trouve)
        bookmark.dismiss();
    return trouve;
}

} // namespace ravo
