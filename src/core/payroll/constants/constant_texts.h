// The definition of a constant in words, for the list, the trees and the print.
#pragma once

#include "core/payroll/constants/constant_definition.h"

#include <QStringList>

#include <limits>

namespace ravo {

namespace TableConstante {
constexpr int Operations = 44;
constexpr int Types = 51;
constexpr int Elements = 55;
constexpr int Clotures = 95;
constexpr int CategoriesDate = 158;
constexpr int Jours = 336;
constexpr int Periodes = 4201;
constexpr int PeriodesDesEvenements = 4202;
constexpr int Mois = 4203;
constexpr int Trimestres = 4204;
constexpr int Annees = 4205;
constexpr int Heures = 4206;
} // namespace TableConstante

QString nomDuType(int type);
QString iconeDuType(int type);
QString LibelleOperande(const Operand& operande);
// With its blanks; empty for none.
QString LibelleOperateur(int code);
// The comparison that holds below a row's lower threshold, written with the threshold on the left.
QString comparaisonComplementaire(int code);
QString LibellePeriodes(int montants);
QString intituleDeLaRubrique(int code);

struct StyleRedaction {
    bool complete = false;  // no limit of length; the period of a sum and the dates of a date
    bool monetaire = false; // an "M" follows the amounts of money
};

QStringList RedigeConstante(const F_CST& constante, const DetailConstante& detail,
                            StyleRedaction style = {});

// "SMIC horaire : 1202 au lieu de 12,02" when the new value is so far from the former one that a
// decimal point may be lost, or a sign wrong; otherwise empty.
QString ecartSuspect(const F_CST& constante, const Operand& ancienne, const Operand& nouvelle);
// The same for any other number. One that was 0 may become anything up to `dAbord`.
QString ecartSuspect(const QString& intitule, double avant, double apres,
                     double dAbord = std::numeric_limits<double>::max());

// An operand of a definition, after the word that introduces it.
struct Composant {
    QString mot;
    Operand operande;
};
std::vector<Composant> composantsDe(const F_CST& constante, const DetailConstante& detail);

} // namespace ravo
