// The constants that work on dates. A date is a number to them: yyyymmdd.
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/payroll/constants/constant_kinds.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/weighted_hours.h"

#include <algorithm>

namespace ravo {

namespace {

constexpr int LargestCount = 99'999;

// The others count, or take a part of a date.
constexpr std::array GivingADate{
    FonctionDate::Compose,
    FonctionDate::PlusJours,
    FonctionDate::PlusMois,
    FonctionDate::PlusJoursOuvrables,
    FonctionDate::PlusJoursOuvres,
    FonctionDate::PlusJoursOuvrablesSociete,
    FonctionDate::PlusJoursOuvresSociete,
};

int count(ContexteEvaluation& contexte, const Operand& element)
{
    return wholePart(CALCCST_CalculUneConstante(contexte, element), LargestCount);
}

int weekOfPayrollYear(DayNumber day)
{
    const int premierMois = parametresPaie().PP_DebutAnnee;
    const CalendarDate date = DateDepuisJour(day);
    const int year = date.annee - (date.mois < premierMois ? 1 : 0);
    const int week = daysBetween(JourDepuisDate(1, premierMois, year), day) / 7 + 1;
    const DayNumber nextYear = JourDepuisDate(1, premierMois, year + 1);
    return DonneLundiDeLaSemaine(day) == DonneLundiDeLaSemaine(nextYear) ? week - 1 : week;
}

double composedDate(ContexteEvaluation& contexte, const F_CST& constante)
{
    const int jour = count(contexte, constante.CT_Constante1);
    const int mois = count(contexte, constante.CT_Constante2);
    const int annee = count(contexte, constante.CT_Constante3);
    return dateNumber(checkedDay(jour, mois, annee).value_or(0), true);
}

double plusMonths(ContexteEvaluation& contexte, const F_CST& constante, CalendarDate date)
{
    const int months = count(contexte, constante.CT_Constante3);
    const DayNumber first = JourDepuisDate(1, date.mois + months, date.annee);
    const DayNumber last = DonneFinDeMois(first);
    if (first == 0 || count(contexte, constante.CT_Constante4) == 1)
        return dateNumber(last, true);
    return dateNumber(addDays(first, std::min(date.jour - 1, daysBetween(first, last))), true);
}

double betweenDates(ContexteEvaluation& contexte, const F_CST& constante, Periode periode)
{
    const auto fonction = lowByte<FonctionDate>(constante.CT_Operande1);
    const CalendarDate a = DateDepuisJour(periode.debut);
    const CalendarDate b = DateDepuisJour(periode.fin);
    if (fonction == FonctionDate::NombreDeMois)
        return (b.annee - a.annee) * 12 + b.mois - a.mois + (b.jour < a.jour ? 0 : 1);
    if (fonction == FonctionDate::NombreDAnnees)
        return b.annee - a.annee - (std::pair(b.mois, b.jour) < std::pair(a.mois, a.jour) ? 1 : 0);

    const int days = daysBetween(periode.debut, periode.fin);
    if (days < 0)
        return 0;
    switch (fonction) {
    case FonctionDate::NombreDeJours:
        return days + 1;
    case FonctionDate::NombreDeSemaines:
        return days / 7 + 1;
    case FonctionDate::OccurrencesDuJour: {
        const int jour = count(contexte, constante.CT_Constante3);
        if (jour < Samedi || jour > Vendredi)
            return 0;
        return TFSSDates::NombreJoursDeLaSemaine(JourSemaine(jour), periode.debut, periode.fin);
    }
    case FonctionDate::JoursOuvrables:
    case FonctionDate::JoursOuvres:
    case FonctionDate::JoursOuvrablesSociete:
    case FonctionDate::JoursOuvresSociete:
        return CALCCST_CompteJours(contexte, fonction, periode);
    case FonctionDate::HeuresTheoriques:
    case FonctionDate::HeuresTravaillees:
    case FonctionDate::HeuresSociete:
        return CALCCST_CompteHeures(contexte, fonction, periode);
    default:
        return periode.debut;
    }
}

double fromDate(ContexteEvaluation& contexte, const F_CST& constante, DayNumber day)
{
    const CalendarDate date = DateDepuisJour(day);
    switch (const auto fonction = lowByte<FonctionDate>(constante.CT_Operande1)) {
    case FonctionDate::Jour:
        return date.jour;
    case FonctionDate::Semaine:
        return constante.CT_Constante4.value() == 1 ? DonneNumeroSemaine(day)
                                                    : weekOfPayrollYear(day);
    case FonctionDate::Mois:
        return date.mois;
    case FonctionDate::Annee:
        return date.annee % 100;
    case FonctionDate::AnneeAvecSiecle:
        return date.annee;
    case FonctionDate::JourDeLaSemaine:
        return JourDeLaSemaine(day);
    case FonctionDate::PlusJours:
        return DonneDateEnNombre(addDays(day, count(contexte, constante.CT_Constante3)));
    case FonctionDate::PlusMois:
        return plusMonths(contexte, constante, date);
    case FonctionDate::PlusJoursOuvrables:
    case FonctionDate::PlusJoursOuvres:
    case FonctionDate::PlusJoursOuvrablesSociete:
    case FonctionDate::PlusJoursOuvresSociete:
        return DonneDateEnNombre(
            CALCCST_AjouteJours(contexte, fonction, day, count(contexte, constante.CT_Constante3)));
    default:
        const DayNumber other = dateDeLElement(contexte, constante.CT_Constante2);
        return other == 0 ? 0 : betweenDates(contexte, constante, {day, other});
    }
}

double valueOf(ContexteEvaluation& contexte, const F_CST& constante, FonctionDate fonction)
{
    if (fonction == FonctionDate::Compose)
        return composedDate(contexte, constante);
    if (fonction == FonctionDate::HeuresPonderees) {
        const int ponderation = lowByte(constante.CT_Operande2);
        return contexte.evenements.evenement ? CALCCST_HeuresEvenement(contexte, ponderation)
                                             : heuresPesees(contexte, ponderation);
    }
    const DayNumber day = dateDeLElement(contexte, constante.CT_Constante1);
    return day == 0 ? 0 : fromDate(contexte, constante, day);
}

} // namespace

double valeurDate(ContexteEvaluation& contexte, const F_CST& constante)
{
    const auto fonction = lowByte<FonctionDate>(constante.CT_Operande1);
    const double value = valueOf(contexte, constante, fonction);
    contexte.valeurEstUneDate = std::ranges::count(GivingADate, fonction) != 0;
    return value;
}

} // namespace ravo
