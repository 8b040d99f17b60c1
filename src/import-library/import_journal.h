// What an import has to say, kept until its transaction is over.
#pragma once

#include "import-library/parameters.h"

#include <QString>

#include <set>
#include <vector>

namespace ravo {

// The texts are "RAP<nnn>".
namespace ErreurImportation {
enum : int {
    Inscription = 128,
    Departement = 129,
    SalarieInconnu = 132,
    Constante = 134,
    Matricule = 135,
    Valeur = 136,
    Etablissement = 137,
    Service = 139,
    UniteInconnue = 140,
    Categorie = 141,
    MotifAbsence = 144,
    MotifDepart = 145,
    NatureContrat = 146,
    Modele = 149,
    OrdreDesDates = 159,
    PasUneCotisation = 165,
    NatureEvenement = 185,
    DateEvenement = 187,
    SalarieVerrouille = 200,
    ElementInconnu = 211,
    TypeDElement = 222,
    SansFormule = 248,
    NonImportable = 249,
    DroitManquant = 264,
    // Ours.
    SalarieConserve = 900,
    MoisClos = 901,
    BulletinPlein = 902,
    CleSecu = 903,
    LigneSansCle = 904,
    EcritureRefusee = 905,
    SansValeur = 906,
};
} // namespace ErreurImportation

struct JournalImportation {
    int ligne = 0; // the one being read
    QString cle;

    int lues = 0;
    int crees = 0;
    std::set<int> refusees;
    std::vector<LigneImportation> lignes;
    bool echec = false; // a write failed: everything must be undone

    void note(LigneImportation::Genre genre, const QString& message, const QString& colonne = {});
    void refuse(const QString& message) { note(LigneImportation::Refus, message); }
};

} // namespace ravo
