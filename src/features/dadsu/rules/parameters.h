// What the program asks of the generation library, and how it is told of the outcome.
#pragma once

#include "core/forms/marks/marked_set.h"
#include "core/workstation/library_session.h"

namespace ravo {

struct F_SAL;

// What a declaration holds, which decides what is generated.
namespace GenreDADSU {
enum : Byte {
    Complete = 0,
    TDS = 1,          // salaries and fees, for the tax office
    Institutions = 2, // pension and provident bodies
    Retraite = 3,
    Prevoyance = 4,
    Neant = 5,
    Conges = 6, // paid leave funds
    Honoraires = 7,
    Mensuelle = 8,  // DNA
    Assurances = 9, // ASSU
};
} // namespace GenreDADSU

// Of a period that no organisation is told of.
inline const QString organismeParDefaut = "90000";

// The explorer that a declaration belongs to.
enum class FamilleDADSU : Byte { Annuelle = 0, Mensuelle = 1, Assurances = 2 };

constexpr Byte sousTypeNeant = 3;

constexpr int droitDeclarationsDADSU = 44100;

// The kind of a choice of the screen.
Byte DADSU_TypeDeclaration(int choix, FamilleDADSU famille);

// A line of the control report. Whoever has pay that is left out is named in every case.
struct LigneRapportDADSU {
    enum Code : Byte { Salarie = 1, Periodes, Periode, Evenements, Evenement, Omission };

    ShortString<10> matricule;
    ShortString<30> nom;
    ShortString<20> prenom;
    Day debut;
    Day fin;
    ShortString<70> motifDebut; // of an absence too, and why some of his pay is left out
    ShortString<70> motifFin;
};

struct TParamGenerationDADSU {
    EnteteLibrairie entete;

    ShortString<20> logiciel;
    ShortString<20> editeur;
    ShortString<10> version;
    ShortString<2> versionNorme;
    ShortString<6> norme;
    ShortString<2> numeroNorme;

    ShortString<5> etablissement; // the one that declares
    Byte choix = 0;               // rank in code table 399
    Byte sousType = 0;            // rank in code table 400
    FamilleDADSU famille = FamilleDADSU::Annuelle;
    Byte avecSalaires = 1;
    Byte avecEvenements = 1;
    Byte typePeriode = 0; // rank in code table 509, or 401 of a monthly declaration
    Byte historiqueEtablissements = 0;
    Day debut;
    Day fin;
    ShortString<20> libelle;

    // The sender; without a name, it is the establishment that declares.
    struct {
        ShortString<40> nom;
        ShortString<9> siren;
        ShortString<5> nic;
        ShortString<26> voie;
        ShortString<32> complement;
        ShortString<26> commune;
        ShortString<10> codePostal;
        ShortString<26> bureau;
        ShortString<5> codeCommune;
        ShortString<3> pays;
        ShortString<32> nomPays;
        ShortString<10> codeEtendu;
    } emetteur;

    const EnsembleMarques* etablissementsExclus = nullptr;
    Byte avecHonoraires = 0;
    // In the order of the report; null: all of them.
    const std::vector<RecordNumber>* salaries = nullptr;
    Byte compteRenduSeul = 0; // nothing is written
    void (*rapport)(void* proprietaire, LigneRapportDADSU::Code code,
                    const LigneRapportDADSU& ligne) = nullptr;
    // Before each employee. False stops the generation, which then leaves no declaration.
    bool (*avance)(void* proprietaire, const F_SAL& salarie, int total) = nullptr;
    void* proprietaire = nullptr;
    Byte sansPeriodesCompletes = 0; // the report leaves out who was there from end to end

    struct Effectif {
        ShortString<5> etablissement;
        Int16 nombre;
    };
    const Effectif* effectifs = nullptr; // at the end of the period
    int nombreEffectifs = 0;

    Int32 declaration;                   // to complete; 0 makes a new one
    EnsembleMarques* aRefaire = nullptr; // receives who is in that declaration already
};

constexpr const char* librairieDADSU = "QUIMBREL30.dll";
using GenerationDADSU_t = std::int16_t(TParamGenerationDADSU*, void* proprietaire,
                                       const char* texte);

namespace CodeGeneration {
constexpr int BaseDeTravailFermee = 51;
constexpr int EcritureRefusee = 52;
constexpr int SalariesIllisibles = 53;
constexpr int Arretee = 54;        // by the user
constexpr int Generation = 0x1000; // added to these
} // namespace CodeGeneration

} // namespace ravo
