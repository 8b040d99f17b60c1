// The kinds of constants, their selectors, and the arithmetic of chains, tests and brackets.
#pragma once

#include <QStringView>

namespace ravo {

// CT_TypeCst.
enum TypeConstante {
    ConstanteCalcul = 1,
    ConstanteTest = 2,
    ConstanteBareme = 3,
    ConstanteValeur = 4,
    ConstantePredefinie = 5,
    ConstanteCumul = 6,
    ConstanteCumulBis = 7,
    ConstanteSommeCumuls = 8,
    ConstanteSommeRubriques = 9,
    ConstanteQuestion = 10,
    ConstanteDate = 11,
    ConstanteCumulControle = 12,
    ConstanteReponse = 13,
    ConstanteEvenements = 14,
    ConstanteCumulUtilisateur = 25, // shown, never stored: a kind 6 numbered from 10000
};

// CT_Operande1 to 3 of a chain.
enum class Operateur { Aucun = 0, Plus, Moins, Fois, Divise, Div, Mod };

// CT_Operande1 of a test or a scale.
enum class Comparaison {
    Inferieur = 11,
    InferieurOuEgal,
    Superieur,
    SuperieurOuEgal,
    Egal,
    Different,
};

// CT_Operande2 of a test: how a second condition joins the first.
enum class Liaison { Aucune = 0, Ou, Et, Sauf };

// CT_CodeOperateur of the sums of cumuls, items and events.
enum class PeriodeConstante {
    EnCours = 0,
    Intermediaire,
    Mois,
    Trimestre,
    Annee,
    DeDateADate,
    Evenements,
    Ouverte,
};

// The lines of those sums: their operation, and the totals that they take.
enum OperationLigne { LigneAjoutee = 1, LigneIgnoree = 2, LigneSoustraite = 3 };
enum MontantsACumuler {
    MontantIntermediaire = 1,
    MontantMois = 2,
    MontantTrimestre = 4,
    MontantAnnee = 8,
};

// CT_Operande1 of a question.
enum class TypeQuestion { Message = 0, Confirmation, Valeur, Date };

// CT_Operande1 of a date constant. Working days have status 0 or 2, open days status 0.
enum class FonctionDate {
    Jour = 0,
    Semaine,
    Mois,
    Annee,
    AnneeAvecSiecle,
    NombreDeJours,
    JoursOuvrables,
    JoursOuvres,
    NombreDeSemaines,
    NombreDeMois,
    NombreDAnnees,
    PlusJours,
    PlusJoursOuvrables,
    PlusJoursOuvres,
    HeuresTheoriques,
    HeuresPonderees,
    JourDeLaSemaine,
    HeuresTravaillees,
    Compose,
    PlusMois,
    JoursOuvrablesSociete,
    JoursOuvresSociete,
    PlusJoursOuvrablesSociete,
    PlusJoursOuvresSociete,
    HeuresSociete,
    OccurrencesDuJour,
};

// The selectors are stored in 16 bits, of which only the low byte counts.
template <typename Selector = int>
constexpr Selector lowByte(int stored)
{
    return Selector(stored & 0xFF);
}

// Any real may come out of a constant: this truncates it and keeps it within plus or minus `limit`.
int wholePart(double value, int limit);

// The sign in the journal; empty for what is not an operator or a comparison.
QStringView symbolOf(Operateur operateur);
QStringView symbolOf(Comparaison comparaison);

// A divisor below one unit of the constants' last decimal gives a quotient of 0.
double applyOperator(Operateur operateur, double left, double right, int decimals);

// Values closer than 0.00001 are equal.
bool holds(Comparaison comparaison, double left, double right);

// A contribution's base and the three limits that cut it into four brackets.
struct Assiette {
    double base = 0;
    double plafond = 0;
    double plafondB = 0;
    double plafondC = 0;
};

// The part of the base in bracket 1 to 4, or in the unions 5 (1 + 2), 6 (2 + 3), 7 (1 + 2 + 3),
// 8 (3 + 4) and 9 (2 + 3 + 4). A bracket whose top is below its bottom is empty, and the others of
// a union still count.
double montantTranche(int tranche, const Assiette& assiette);
// The same for the year so far, where a union is one span from its bottom to its top.
double montantTrancheCumulee(int tranche, const Assiette& assiette);

} // namespace ravo
