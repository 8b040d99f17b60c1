// The whole definition of a constant in memory: its record, and what it keeps in continuation rows
// and side files. A screen edits a copy, so that nothing is stored before the user saves.
#pragma once

#include "core/datamodel/records/F_CSTBMOD.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/payroll_data.h"

#include <optional>

namespace ravo {

// ZR_CT_FlagInfosGenerales.
namespace MarqueConstante {
constexpr Byte Masquee = 0x01;
constexpr Byte Protegee = 0x04;
constexpr Byte AReporter = 0x08; // from a plan to its companies
constexpr Byte Nouvelle = 0x20;
} // namespace MarqueConstante

// In the flags of an operand: it is an amount of money. Only a number other than 0 can be one, but
// the first operand of a cumul or of a predefined value has the mark for the constant itself.
constexpr Byte OperandeMonetaire = 0x04;
bool canBeMonetaire(const F_CST& constante, const Operand& operande);
void markMonetaire(const F_CST& constante, Operand& operande, bool monetaire);

// The value applies up to the threshold; the last row has none.
struct LigneBareme {
    Operand seuil;
    Operand valeur;
    bool operator==(const LigneBareme&) const = default;
};

struct SecondeCondition {
    Operand gauche;
    int comparaison = int(Comparaison::Inferieur);
    Operand droite;
    bool operator==(const SecondeCondition&) const = default;
};

struct DetailConstante {
    static constexpr int MinLignesBareme = 2;
    static constexpr int MaxLignesBareme = 52;

    SecondeCondition condition;
    std::vector<LigneBareme> bareme;
    std::vector<F_CST_RUBRIQUE> rubriques;
    std::vector<F_CST_CUMUL> cumuls;
    std::vector<F_CSTBMOD> defauts;
    bool incomplet = false; // a continuation row that the record announces is missing

    bool operator==(const DetailConstante& other) const;
};

// These work on the open company, through cursors of their own.
std::optional<F_CST> readConstante(const QString& code);
DetailConstante readDetail(const F_CST& constante, const TDescripteurBase* bases = nullptr);

// Whether the calculation knows its operators: those of a chain, the comparisons and the link of a
// test or of a scale. It takes any other for a value of 0, or for the last row.
bool hasKnownOperators(const F_CST& constante);

// Neither a continuation row nor hidden.
bool estListee(const F_CST& constante);
int BSEL_D_TypeConstanteEffectif(const F_CST& constante);
// Whether the tree of the kinds has a node for it.
bool BSEL_D_TypeConstanteOffert(int type);

// Continuation rows are keyed by 8 characters only, so one constant at most can have them among
// those that begin alike. This is that constant, when it is another one.
std::optional<CodeConstante> autreDetenteurDesSuites(const CodeConstante& code,
                                                     const TDescripteurBase* bases = nullptr);
bool hasSuites(const F_CST& constante);

// Puts in the record the part of a scale that it holds itself; to call before writing it.
void rangeBareme(F_CST& constante, const std::vector<LigneBareme>& bareme);

// Both belong in the transaction that writes or deletes the record.
[[nodiscard]] bool writeDetail(const F_CST& constante, const DetailConstante& detail);
[[nodiscard]] bool deleteDetail(const F_CST& constante);

// Gives the bits of `marque` to a constant, and AReporter to its continuation rows too.
[[nodiscard]] bool markConstante(const File<F_CST>& constante, Byte marque, bool posee);

// --- Date constants, as the user chooses them: a category, and for three of them a variant

enum class CategorieDate {
    Jour,
    Semaine,
    Mois,
    Annee,
    AnneeAvecSiecle,
    NombreDeJours,
    NombreDeSemaines,
    NombreDeMois,
    NombreDAnnees,
    Compose,
    PlusJours,
    PlusMois,
    NombreDHeures,
    HeuresPonderees,
    JourDeLaSemaine,
    OccurrencesDuJour,
};

struct ChoixDate {
    CategorieDate categorie = CategorieDate::Jour;
    int sousChoix = 0;
    bool operator==(const ChoixDate&) const = default;
};

ChoixDate CST_G_TypeDateVersCategorie(int fonction);
int CST_G_CategorieDateVersType(ChoixDate choix);
// Whether the category reads CT_Constante1 to 4.
bool utiliseOperande(CategorieDate categorie, int rang);

} // namespace ravo
