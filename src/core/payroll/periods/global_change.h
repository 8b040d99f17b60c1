// Giving chosen fields of many personnel records the same values, with no window.
#pragma once

#include "core/datamodel/records/F_PREVOYANCESALARIE.h"
#include "core/payroll/periods/staff_change.h"
#include "core/runtime/value_ref.h"

namespace ravo {

// What can be changed.
namespace Modification {
enum : int {
    MiseEnSommeil = 0,
    DateDepart = 1,
    MotifDepart = 2,
    Etablissement = 3,
    DateEntree = 4,
    TypeEntree = 5,
    DateSortie = 6,
    Departement = 7,
    Service = 8,
    Unite = 9,
    Categorie = 10,
    NatureContrat = 11,
    DebutContrat = 12,
    FinContrat = 13,
    Planning = 14,
    ASupprimer = 15,
    PaysDeNaissance = 16,
    Nationalite = 17,
    StatutProfessionnel = 18,
    StatutConventionnel = 19,
    StatutCategoriel = 20,
    Classification = 21,
    DecalageDePaie = 22,
    PremierRattachement = 23,
    DernierRattachement = 27,
    College = 28,
    Section = 29,
    DroitDuContrat = 30,
    Prevoyance = 31,
    RegimeChomage = 32,
    Modalite = 33,
    PeriodiciteHoraire = 34,
    LienDeParente = 35,
    AssuranceChomage = 36,
    GarantieSalaires = 37,
    ExonerationChomage = 38,
    AlsaceMoselle = 39,
    ExonereAgff = 40,
    Emploi = 41,
    ExerciceDuTravail = 42,
    PeriodicitePaiement = 43,
    SecondeModalite = 44,
    ModaliteActivite = 45,
    Situation = 46,
    BulletinModele = 47, // it follows a category, and is not chosen by itself
    CaisseDeConges = 48,
    DecalculeCalcules = 253,
    DecalculeEdites = 254,
};
} // namespace Modification

enum class ActionPrevoyance : Byte { Ajouter = 0, AjouterSiAbsent, Supprimer };

struct DemandeModification {
    // Where the new value of an item is; empty for one that takes none.
    ValueRef valeur(int element);

    BitSet<32> choix; // of items
    F_RENSSAL valeurs;
    QString nationalite;
    Byte secondeModalite = 0;
    ActionPrevoyance action = ActionPrevoyance::Ajouter;
    F_PREVOYANCESALARIE contrat;

    bool reviserEtatDePaie = true;     // from the dates of each record
    bool recalculerEdites = false;     // even the payslips that are ready to close
    bool recalculerAnciennete = false; // in the establishment, from a new date of entry
    bool cloreLesAutresDates = false;  // on a departure
    int modele = 0;                    // given to whoever changes category; 0: he keeps his own
};

struct SalarieModifie {
    // The payslip that he has printed would be lost.
    enum Issue { Traite, Verrouille, BulletinEdite, BulletinPlein, Echec };
    // A change that was refused shows twice the same text.
    struct Ligne {
        int element;
        QString ancien;
        QString nouveau;
    };

    Issue issue = Traite;
    std::vector<Ligne> lignes = {};
    bool departDejaPaye = false; // by the new date
    bool complementaire = false; // and so a further payslip pays him what is left
    // Of his new model, which had been taken off his payslip, and so stay off it.
    QStringList rubriquesRetirees = {};
    // Not of his new model, and something was typed there.
    QStringList saisiesPerdues = {};
    QStringList indemnitesRetirees = {}; // typed for a departure that has changed
    QString departIndemnise = {};        // what was paid for it, in a sentence
    bool editeAilleurs = false;          // his printed payslip has his former establishment
    QStringList ancienPlanning = {};     // what keeps the hours of the former one
};

class ModificationGlobale : public ChangementDuPersonnel {
public:
    ModificationGlobale(FileOwner& fichiers, const DemandeModification& demande,
                        const OptionsChangement& options);

    // The employee on whom the owner's F_SAL stands.
    SalarieModifie modify();

private:
    bool accepts(int element);
    void apply(int element);
    void moveToCategorie(const QString& code);
    void changeModele();
    std::vector<SalarieModifie::Ligne> suitesDesChoix(const F_RENSSAL& before);
    void leave(DayNumber date);
    void moveTo(const F_ETA& etablissement);
    void enter(DayNumber date);
    SalarieModifie::Ligne changeProvidentContract();
    bool recordEndOf(const F_PREVOYANCESALARIE& contrat);
    QString textOf(int element, F_RENSSAL fiche);

    FileOwner& fichiers_;
    DemandeModification demande_;
    F_RENSSAL& fiche_ = salarie_.fiche;
    bool plein_ = false; // his payslip has no room for his new model
    QStringList retirees_;
    QStringList perdues_;
};

} // namespace ravo
