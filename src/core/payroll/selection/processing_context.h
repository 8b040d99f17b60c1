// How a batch or a report goes through its selection.
//
//     ContexteTraitement traitement(owner);       // a member of the screen's context
//     traitement.tri.filtre = ...;
//     if (PrepareSelectionTraitement(traitement))
//         for (bool more = PasseAuPremierSalarie(traitement); more;
//              more = PasseAuSalarieSuivant(traitement))
//             ...                                 // the owner's F_SAL stands on the employee
#pragma once

#include "core/payroll/selection/sort_environment.h"

#include <bitset>

namespace ravo {

enum class GenreEntite { Salaries = 1, Postes = 2, Competences = 3, EmploisTypes = 4 };
enum class EtapeParcours { Premier = 1, Suivant = 2 };

struct ContexteTraitement {
    // Reads the payroll parameters again and gives the owner the files and the query manager that
    // a walk needs. A selection record with no criterion gets the default one: everybody.
    explicit ContexteTraitement(FileOwner& fichiers);
    ContexteTraitement(const ContexteTraitement&) = delete;

    // The criteria: the buffer of the owner's file 25. Set `aReconstruire` after changing them.
    F_SEL& criteres() const;
    // The owner's file of `genreEntite`.
    RecordFile fichierEntites() const;

    FileOwner& fichiers;
    TClasseEnvironnementTri tri; // its `fonction` and `filtre` say who may be selected

    bool aReconstruire = true;
    bool enConstruction = false;
    bool trie = true;    // walk the selection, and not the whole file
    bool unique = false; // the owner already stands on the one entity of the run
    GenreEntite genreEntite = GenreEntite::Salaries;
    GenreEntite genreTrie = GenreEntite::Salaries; // what the work file holds

    DayNumber dateDePaie = 0;
    Periode moisDePaie; // the month of that date
    Periode periode;    // of the selection: see DemandeTri
    bool avecPeriode = true;
    bool optionChargement = false;
    bool parNomDeNaissance = false;
    std::bitset<16> criteresImposes; // the kinds that the report put in by itself
    // Whom the user ticked by hand. A selection that is made again, as an option has changed, holds
    // nobody else.
    std::optional<EnsembleMarques> choisis;

    // Asked between two entities; the user must then confirm. A run that has a transaction open
    // commits it before answering true.
    std::function<bool()> arretDemande;
    bool horsNiveauDit = false; // see ditHorsNiveau
    bool interrompu = false;
    int compteCourant = 0; // entities passed so far

    // Called on the first record of the work file, before its entity is read.
    std::function<void(const File<F_SAL>& selection)> surPremiereEntite;
    // Lets the run give its requests their arguments for the entity just reached.
    std::function<void(TGestionnaireRequetes&, EtapeParcours)> surRequetes;

    // Selection by a report-generator selection: see generator_selection.h.
    bool avecSelectionGA = false;
    bool garderSelectionGA = false;
    QString nomSelectionGA;
    F_SEL criteresConserves;
};

// TRIS_InsereCritere on the context's criteria, noting that the report imposes this kind.
bool TRIS_AjouteCritere(ContexteTraitement& contexte, int genre, int position = 0,
                        bool rupture = false, bool total = false);
bool TRIS_AjouteCritereSansMarque(ContexteTraitement& contexte, int genre, int position = 0,
                                  bool rupture = false, bool total = false);

// Builds the selection if it must be. True even when it is empty.
bool PrepareSelectionTraitement(ContexteTraitement& contexte, bool sansTri = false);

// How many the selection leaves out for their level of confidentiality alone, in a sentence that a
// run says once: on its pages, in its report or in its last box. Usually empty.
QString ditHorsNiveau(ContexteTraitement& contexte);

// True while they stand on an entity. One that was deleted since the selection was made is skipped.
bool PasseAuPremierSalarie(ContexteTraitement& contexte);
bool PasseAuSalarieSuivant(ContexteTraitement& contexte);

// Whether the entity file has gone past the entities of the run.
bool FinDeSelection(const ContexteTraitement& contexte);
// Reads the entity of the work file's current record.
bool LitEntiteTriee(ContexteTraitement& contexte);
void RafraichitRequetesTraitement(ContexteTraitement& contexte, EtapeParcours etape);

// Reads the company's current report-generator selection for a run that asks for one, and with
// `avecTri` takes its sort fields as criteria. False when there is none to use.
bool ChargeSelectionGAContexte(ContexteTraitement& contexte, bool avecTri);

} // namespace ravo
