#include "core/payroll/events/system_calendar.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/company_calendar.h"
#include "core/runtime/calendar.h"

namespace ravo {

namespace {

constexpr int Years = 11;
constexpr int DaysInABlock = 256;
constexpr int FirstStoredYear = 1980; // of the hundred that two digits tell apart

} // namespace

CalendrierSysteme::CalendrierSysteme()
{
    const auto fichier = openFile<F_CALENDRIERSYSTEME>();
    const bool stored = fichier && hasRecord(SPREMIERE(fichier, 0));
    fiche_ = *fichier;
    const int annee = parametresPaie().PP_AnneeEnCours;
    if (stored && contient(periode(), JourDepuisDate(1, 1, annee)) &&
        contient(periode(), JourDepuisDate(31, 12, annee + 1)))
        return;

    const CalendrierSysteme former = *this;
    Calend_ConstruitCalendrier(std::max(annee - 1, FirstStoredYear));
    for (int jour = former.periode().debut; stored && jour <= former.periode().fin; ++jour)
        mark(DayNumber(jour), former.chome(DayNumber(jour)));
}

void CalendrierSysteme::Calend_ConstruitCalendrier(int premiereAnnee)
{
    fiche_.AnneeDepart = Byte(premiereAnnee % 100);
    fiche_.LeCalendrier = {};
    for (int annee = premiereAnnee; annee < premiereAnnee + Years; ++annee) {
        for (const DayNumber jour : joursFeries(annee))
            mark(jour, true);
    }
    BitSet<1> weekEnd;
    weekEnd.set(0);
    weekEnd.set(6);
    markJoursDeSemaine(weekEnd, true);
}

Periode CalendrierSysteme::periode() const
{
    const int first = FirstStoredYear + (fiche_.AnneeDepart + 100 - FirstStoredYear % 100) % 100;
    const DayNumber last = JourDepuisDate(31, 12, first + Years - 1);
    return {JourDepuisDate(1, 1, first), last != 0 ? last : DernierJour};
}

int CalendrierSysteme::rangDe(DayNumber jour) const
{
    const Periode jours = periode();
    return contient(jours, jour) ? jour - jours.debut / DaysInABlock * DaysInABlock : -1;
}

bool CalendrierSysteme::chome(DayNumber jour) const
{
    return fiche_.LeCalendrier.test(rangDe(jour));
}

void CalendrierSysteme::mark(DayNumber jour, bool chome)
{
    fiche_.LeCalendrier.set(rangDe(jour), chome);
}

void CalendrierSysteme::markJoursDeSemaine(BitSet<1> joursDeSemaine, bool chome)
{
    const Periode jours = periode();
    for (const DayNumber jour : joursDe(jours)) {
        if (joursDeSemaine.test((JourDeLaSemaine(jour) + 7 - Dimanche) % 7))
            mark(jour, chome);
    }
}

bool CalendrierSysteme::save()
{
    const auto fichier = openFile<F_CALENDRIERSYSTEME>();
    if (!fichier)
        return false;
    SPREMIERE(fichier, 0);
    fiche_.NoEnreg = fichier->NoEnreg;
    *fichier = fiche_;
    return written(fichier.recordNumber() != 0 ? SMODIFIER(fichier) : SCREER(fichier));
}

} // namespace ravo
