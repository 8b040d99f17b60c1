// The base of every screen that lists the records of a file (docs/lists.md).
//
//     struct ListeBanques : ContexteListe {
//         File<F_BANQUE> banque = files().add<F_BANQUE>();
//         explicit ListeBanques(ModeListe mode)
//         {
//             FSS_L_InitContexteListe({.fichier = banque, .mode = mode});
//             FSS_L_DeclareRecherche(banque->Code, banque->Nom);
//             onListCommand({Commande::Creer, Commande::Modifier}, ouvreBanque);
//         }
//     };
//
// list_context.cpp has the rows and the commands, list_context_search.cpp the search and the marks.
#pragma once

#include "core/forms/lists/list_descriptor.h"
#include "core/forms/lists/search_criteria.h"
#include "core/forms/marks/marked_set.h"
#include "toolkit/screens/lists/list_commands.h"
#include "toolkit/screens/standard/processing_screen.h"

#include <map>

class QTimer;

namespace ravo {

class TList2;
struct OptionsFiche;

enum class ModeListe {
    Gestion = 0,
    Choix = 1, // Enter chooses the row and closes; no deletion
    ChoixAvecSuppression = 2,
};

struct ParametresListe {
    // The list opens on the record that the buffer holds, or on the key that was put in it.
    RecordFile fichier;
    int index = 1;
    ModeListe mode = ModeListe::Gestion;
    // With a set, which must outlive the screen, the list shows a column of marks.
    EnsembleMarques* marques = nullptr;
    bool inverse = false;      // the set holds the rows that are not ticked
    bool choixCoche = false;   // choosing with nothing ticked ticks the selected rows
    bool sansCreation = false; // a choosing list offers neither creation nor modification
    int numero = 1;            // the NoListe of its field
    int requete = 0;           // the stored request that loads the file in SQL mode
};

class ContexteListe : public ContexteStandard {
public:
    static constexpr int ecranRecherche = 279;

    ContexteListe();
    ~ContexteListe() override;

    // --- Declarations, for the constructor

    void FSS_L_InitContexteListe(ParametresListe parametres);
    // The code is a text or a number. Either may be left empty.
    void FSS_L_DeclareRecherche(ValueRef code, ValueRef libelle, int ecran = ecranRecherche);
    // The byte of the listed record that holds its confidentiality level.
    void FSS_L_FixeDroitListe(ValueRef niveau);

    enum class Needs {
        Row,     // nothing happens on an empty list
        Rows,    // the same, and it may run on each of several selected rows
        Marks,   // it runs once, on the ticked rows, however many are selected
        Nothing, // such as a creation
    };
    // The action runs with the selected row in the buffer. Afterwards the list is shown again on
    // that row, on the record that a record screen wrote, or on the next one after a deletion.
    // A standard command that is not declared is taken off the menus; by default each has its
    // usual needs, and any other needs a row.
    void onListCommand(int commande, std::function<void()> action);
    void onListCommand(int commande, Needs needs, std::function<void()> action);
    // For a command that opens a record: on the selected row, on a copy of it or, to create, on
    // none. The options also say whether to create a series, and whether the user may only look.
    using OuvreFiche = std::function<void(const OptionsFiche& options)>;
    void onListCommand(int commande, OuvreFiche ouvre);
    void onListCommand(std::initializer_list<int> commandes, const OuvreFiche& ouvre);
    // For a screen command that works on the ticked rows, as Needs::Marks says of a list's.
    void needMarks(int commande) { surMarques_.push_back(commande); }

    // --- Services

    const RecordFile& fichierListe() const { return liste_->fichier; }
    ModeListe modeListe() const { return parametres_.mode; }
    int nbLignes() const { return liste_->nbLignes; }
    // Null while the screen is closed, or when it shows no plain list.
    TList2* checkListe() const;
    // Whether the user asked to create several records in a row.
    bool FSS_L_OptionSerie() const { return serie_; }

    // Lists another file, or the same in another order, from the next redisplay.
    void changeSource(RecordFile fichier, int index);
    // Orders the rows by this key of the record in the buffer; without one, by the index.
    void sortBy(std::function<QString()> cle) { liste_->cleDeTri = std::move(cle); }
    // The record in the buffer becomes the one that the list comes back to.
    void FSS_L_GardePosition();
    // Goes back to it; to the next key when it is gone, and past the end to the last record.
    void FSS_L_PositionneListe();
    // Whether the record in the buffer is a row, the user's filter included.
    bool isLigne();

    // Ticks or unticks the record in the buffer, whichever way the set works.
    void markLigne(bool cochee);
    bool ligneCochee() const;
    // Counts the marks again and redisplays family 1, where a screen shows those counts.
    void FSS_L_AfficheCompteurs();

    // Bound as 230/12 and 230/13.
    int nbMarques = 0;
    int nbCochees = 0;

    void followRecord(const RecordFile& file) override;
    std::optional<RecordNumber> neighbour(const RecordFile& file, RecordNumber from,
                                          bool forward) override;

    // An override calls these.
    void init() override;
    void done() override;
    void suspend(bool suspended) override;

protected:
    enum class Bord { Debut, Fin };

    // Whether the record in the buffer is a row. A list of a range of keys answers Stop outside it.
    virtual RowAnswer acceptLigne() { return RowAnswer::Accept; }
    // A list of a range puts the key of that end in the buffer, and answers true.
    virtual bool prepareCle(Bord) { return false; }
    // Computes what the columns show beside the record. It may not run for every row.
    virtual void loadLigne() {}
    // Another row is selected, or none is left. The standard commands have just been enabled.
    virtual void ligneChoisie() {}
    // Whether the user may tick the record in the buffer.
    virtual bool canMark() { return true; }
    // The row procedure, which calls the first four.
    virtual RowAnswer FSS_L_TraiteRequete(RowRequest requete);
    // Handler 10, which runs the declared commands.
    virtual Answer FSS_L_ProcListe(FieldCall& call);

    void FSS_L_MajMenuListe();

private:
    enum class GenreRecherche { Aucune, Recherche, Filtre };
    struct ListCommand {
        Needs needs;
        OuvreFiche action;
    };

    RowAnswer filtre();
    bool offers(int commande) const { return commandes_.contains(commande); }
    bool lists(const RecordFile& file) const;
    void prepareControle(TList2& controle);
    void composeMenu();
    void startPolling();
    static Needs needsOf(int commande);
    Answer FSS_L_ExecuteCommandeListe(int commande);
    void forEachSelected(int commande, const std::function<void()>& action);
    ScreenAnswer choose();

    void declareImport();
    void declareMarques();
    void markSelection(bool cochee);
    ScreenAnswer FSS_L_MarqueTout(bool cochee, bool lignesSeules);

    ScreenAnswer FSS_L_CommandeRecherche(int commande);
    bool askCriteres(GenreRecherche genre);
    void showCreated();
    bool findNext();
    bool FSS_L_RechercheDepuisDebut();
    bool FSS_L_CritereRecherche() const;

    ParametresListe parametres_;
    std::shared_ptr<DescripteurListe> liste_;
    std::vector<std::uint8_t> cle_; // the record to come back to
    RecordNumber suspendue_ = 0;    // where the file stood when a screen opened over the list
    std::map<int, ListCommand> commandes_;
    std::vector<int> surMarques_;
    bool serie_ = false;
    std::unique_ptr<QTimer> minuterie_;

    int ecranRecherche_ = 0; // none declared
    ValueRef code_;
    ValueRef libelle_;
    CriteresRecherche criteres_;
    GenreRecherche genre_ = GenreRecherche::Aucune;
    // The file's last record when the user began to create one.
    std::optional<RecordNumber> derniere_;
};

// Runs a choosing list modally, under the rights of a processing. Answers it, with its file on the
// chosen record, or null when the user chose nothing.
template <class Liste, class... Arguments>
std::shared_ptr<Liste> chooseInList(int traitement, int ecran, Arguments&&... arguments)
{
    std::shared_ptr<Liste> liste;
    const auto create = [&] {
        return liste = std::make_shared<Liste>(std::forward<Arguments>(arguments)...);
    };
    const int result = EXECUTE2_OuvreEcran(traitement, ecran, create, {.alwaysModal = true});
    return result == Commande::Choisir ? liste : nullptr;
}

// What the front list calls every few seconds to learn of other workstations' changes. It starts
// as pollEngineChanges.
void setListPoll(std::function<void()> poll);

} // namespace ravo
