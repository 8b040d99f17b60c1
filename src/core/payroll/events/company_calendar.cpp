#include "core/payroll/events/company_calendar.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/time_tables.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/texts.h"
#include "core/session/reservations.h"

#include <algorithm>

namespace ravo {

namespace {

constexpr int TableEtatsDuJour = 157;

// The anonymous Gregorian computus.
DayNumber easterSunday(int year)
{
    const int a = year % 19, b = year / 100, c = year % 100;
    const int g = (b - (b + 8) / 25 + 1) / 3;
    const int h = (19 * a + b - b / 4 - g + 15) % 30;
    const int l = (32 + 2 * (b % 4) + 2 * (c / 4) - h - c % 4) % 7;
    const int n = h + l - 7 * ((a + 11 * h + 22 * l) / 451) + 114;
    return JourDepuisDate(n % 31 + 1, n / 31, year);
}

F_GHRCAL stateRecord(int salarie, Periode periode, int etat)
{
    F_GHRCAL record;
    PrepareCleCalendrier(record, salarie != 0 ? TypeCalendrier::Salarie : TypeCalendrier::Societe,
                         salarie, periode.fin,
                         periode.debut == periode.fin ? CritereJour : CriterePeriode);
    record.CL_PeriodeDebut = periode.debut;
    record.CL_Critere_.EtatJour = Byte(etat);
    record.CL_TypeParametre = DonneLEtat;
    return record;
}

bool GHRCAL_CreeCalendrierDefaut(const File<F_GHRCAL>& calendriers)
{
    Transaction transaction(calendriers);
    for (int annee = PremiereAnneeDuCalendrier; annee <= DerniereAnneeDuCalendrier; ++annee) {
        for (const DayNumber jour : joursFeries(annee)) {
            *calendriers = stateRecord(0, {jour, jour}, JourFerie);
            if (!written(SCREER(calendriers)))
                return false;
        }
    }
    // Counts of working days take Saturday in and leave Sunday out, as they do a holiday.
    for (int jour = Samedi; jour <= Vendredi; ++jour) {
        *calendriers = stateRecord(0, {0, DateSansFin},
                                   jour == Samedi     ? JourFerme
                                   : jour == Dimanche ? JourFerie
                                                      : JourOuvre);
        calendriers->CL_TypeJour = Byte(jour + 1);
        if (!written(SCREER(calendriers)))
            return false;
    }
    return transaction.commit();
}

DemiJournee halfOf(const F_GHRSAL& evenement, DayNumber jour)
{
    const bool startsLate = jour == evenement.EV_PeriodeDebut && evenement.EV_ApresMidi;
    const bool endsEarly = jour == evenement.EV_PeriodeFin && evenement.EV_Matin;
    if (startsLate)
        return endsEarly ? AucuneMoitie : ApresMidi;
    return endsEarly ? Matin : JourneeEntiere;
}

bool excludes(const F_PARFOR_GHR_TST& type, int sousType, int etat)
{
    const auto& sousTypes = type.TT_.SousType.SousTypes;
    if (sousType < 1 || sousType > int(sousTypes.size()))
        return false;
    return etat == JourFerie ? sousTypes[sousType - 1].IncompatibleFerie
                             : sousTypes[sousType - 1].IncompatibleFerme;
}

// Whoever has given a sub-type neither a colour nor a letter sees it as the first one.
bool hasItsAspect(const F_PARFOR_GHR_TST& type, int sousType)
{
    const auto& sousTypes = type.TT_.SousType.SousTypes;
    if (sousType < 1 || sousType > int(sousTypes.size()))
        return false;
    const TAffichageJour& affiche = sousTypes[sousType - 1].Affiche;
    return affiche.Couleur != 0 || affiche.Caract != 0;
}

void draw(JourDessine& jour, const F_GHR& nature, DemiJournee moitie, const F_PARFOR_GHR_TST& type,
          bool allSubTypes)
{
    using namespace CodeJour;
    const auto take = [&] {
        const bool ownCode = allSubTypes && hasItsAspect(type, nature.NE_SousType);
        jour.code = Evenement + (ownCode ? nature.NE_SousType : 0);
        jour.moitie = moitie;
        jour.absent = nature.NE_BaseDeCalcul.test(OptionNature::AbsenceReelle);
    };
    if (jour.code == JourOuvre || jour.code == CodeJour::Repos) {
        take();
    } else if (jour.code == JourFerie || jour.code == JourFerme) {
        if (!excludes(type, nature.NE_SousType, jour.code))
            take();
        else if (!allSubTypes)
            jour.code = Erreur;
    } else if (moitie == AucuneMoitie || jour.code == Erreur || jour.code == Evenement) {
        return;
    } else if (jour.code != DeuxDemiJournees && jour.moitie == AucuneMoitie) {
        take();
    } else {
        const bool complete = jour.code != DeuxDemiJournees && jour.moitie != moitie &&
                              jour.moitie != JourneeEntiere && moitie != JourneeEntiere;
        jour.code = complete ? DeuxDemiJournees : Erreur;
    }
}

void drawEvents(DonneesDePaie& donnees, Periode periode, int salarie,
                const FiltreCalendrier& filtre, std::vector<JourDessine>& jours)
{
    F_PARFOR_GHR_TST type;
    Get_PARFOR(filtre.type, type);
    for (const F_GHRSAL& e : evenementsDeLaPeriode(donnees.file<F_GHRSAL>(), salarie, periode)) {
        const F_GHR* nature = donnees.nature(e.NE_CodeNature);
        const bool emptied = isGenerated(e) && e.EV_Valeur == 0;
        if (!nature || emptied || nature->NE_TypeNombre != filtre.type ||
            nature->NE_SousType != filtre.sousType.value_or(nature->NE_SousType))
            continue;
        const int last = std::min<int>(e.EV_PeriodeFin, periode.fin);
        for (int jour = std::max<int>(e.EV_PeriodeDebut, periode.debut); jour <= last; ++jour)
            draw(jours[jour - periode.debut], *nature, halfOf(e, DayNumber(jour)), type,
                 !filtre.sousType);
    }
}

// A weekday that is closed each week, as Saturday, is a working day for who has hours on it, and a
// day off for the others.
int codeDuJour(int etat, const JourCalendrier& jour)
{
    return etat == JourFerme && !jour.aSaDate ? int(CodeJour::Repos) : etat;
}

AspectDuJour aspectOf(const TAffichageJour& affichage)
{
    AspectDuJour aspect;
    if (affichage.Couleur != 0)
        aspect.fond = inverseRougeEtBleu(affichage.Couleur);
    if (affichage.Caract != 0)
        aspect.lettre = detail::loadText({&affichage.Caract, 1}).trimmed();
    return aspect;
}

} // namespace

std::vector<DayNumber> joursFeries(int annee)
{
    constexpr CalendarDate fixes[] = {{1, 1},  {1, 5},  {8, 5},   {14, 7},
                                      {15, 8}, {1, 11}, {11, 11}, {25, 12}};
    std::vector<DayNumber> jours;
    for (const CalendarDate date : fixes)
        jours.push_back(JourDepuisDate(date.jour, date.mois, annee));
    for (const int afterEaster : {1, 39, 50})
        jours.push_back(addDays(easterSunday(annee), afterEaster));
    std::erase(jours, 0);
    std::ranges::sort(jours);
    jours.erase(std::ranges::unique(jours).begin(), jours.end());
    return jours;
}

bool estLePremierMai(DayNumber jour)
{
    constexpr int mai = 5;
    const CalendarDate date = DateDepuisJour(jour);
    return date.jour == 1 && date.mois == mai;
}

bool GHRCAL_VerifieCalendrier(bool force)
{
    const auto calendriers = openFile<F_GHRCAL>();
    if (!calendriers)
        return false;
    const auto exists = [&] {
        return hasRecord(SPREMIERE(calendriers, 1)) &&
               calendriers->CL_TypeCalendrier == TypeCalendrier::Societe;
    };
    if (exists())
        return true;
    if (force)
        return GHRCAL_CreeCalendrierDefaut(calendriers);
    const Reservation reservation = ReserveSocieteExclusive();
    return !reservation || exists() || GHRCAL_CreeCalendrierDefaut(calendriers);
}

bool GHRCAL_LitJour(const File<F_GHRCAL>& calendriers, int salarie, DayNumber jour)
{
    const F_GHRCAL key = stateRecord(salarie, {jour, jour}, JourOuvre);
    *calendriers = key;
    if (found(SCHERCHER(calendriers, 1)))
        return true;
    *calendriers = key;
    return false;
}

bool GHRCAL_MarqueJour(const File<F_GHRCAL>& calendriers, int salarie, DayNumber jour,
                       EtatJour etat)
{
    const bool stored = GHRCAL_LitJour(calendriers, salarie, jour);
    const int avant = calendriers->CL_Critere_.EtatJour;
    // A Sunday that was opened by mistake is one again, and no public holiday.
    const bool isASunday = etat == JourFerie && avant == JourOuvre &&
                           JourDeLaSemaine(jour) == Dimanche &&
                           !std::ranges::count(joursFeries(DateDepuisJour(jour).annee), jour);
    if (stored && ((etat != JourOuvre && avant == etat) || isASunday))
        return written(SDETRUIRE(calendriers));
    calendriers->CL_Critere_.EtatJour = Byte(etat);
    calendriers->CL_TypeParametre = DonneLEtat;
    return written(stored ? SMODIFIER(calendriers) : SCREER(calendriers));
}

std::vector<JourDessine> GHRCAL_ConstruitJours(DonneesDePaie& donnees, Periode periode)
{
    const TableJours table =
        CALCCST_ConstruitTableJours(donnees.file<F_GHRCAL>(), periode, std::nullopt);
    std::vector<JourDessine> jours;
    for (const DayNumber day : joursDe(periode)) {
        const JourCalendrier jour = table[day];
        const int etat = jour.etat.value_or(JourOuvre);
        jours.push_back({.code = codeDuJour(etat, jour),
                         .modele = jour.modele.value_or(0),
                         .travail = etat == JourOuvre});
    }
    return jours;
}

std::vector<JourDessine> GHRCAL_ConstruitJours(ContexteEvaluation& contexte, Periode periode,
                                               const FiltreCalendrier& filtre)
{
    const int salarie = contexte.fiche->SA_No_Salarie;
    const HeuresPrevues prevues(contexte, periode);
    const TableJours table = CALCCST_ConstruitTableJours(contexte.donnees->file<F_GHRCAL>(),
                                                         periode, std::optional(salarie));
    std::vector<JourDessine> jours;
    for (const DayNumber day : joursDe(periode)) {
        const JourCalendrier jour = table[day];
        const bool travail = prevues(day) > 0;
        const int etat = prevues.etat(day);
        jours.push_back({.code = etat == JourOuvre && !travail ? CodeJour::Repos : etat,
                         .modele = jour.modele.value_or(0),
                         .duSalarie = jour.duSalarie,
                         .travail = travail});
    }
    if (filtre.type != 0)
        drawEvents(*contexte.donnees, periode, salarie, filtre, jours);
    for (const DayNumber day : joursDe(periode)) { // an event may not be possible on a closed day
        JourDessine& jour = jours[daysBetween(periode.debut, day)];
        jour.code = codeDuJour(jour.code, table[day]);
    }

    const std::vector<TPresenceSociete> presences = presencesDe(*contexte.fiche, periode);
    for (const DayNumber day : joursDe(periode)) {
        const bool isThere = std::ranges::any_of(
            presences, [=](const TPresenceSociete& presence) { return estPresent(presence, day); });
        if (!isThere)
            jours[daysBetween(periode.debut, day)] = {.code = CodeJour::HorsEmploi};
    }
    return jours;
}

AspectsDuCalendrier::AspectsDuCalendrier(const FiltreCalendrier& filtre) : filtre_(filtre)
{
    Get_PARFOR(filtre.type, type_);
}

AspectDuJour AspectsDuCalendrier::operator[](int code) const
{
    constexpr int red = 0xFF0000, yellow = 0xFFFF00, grey = 0xDEDEDE, sand = 0xF3EAD7;
    switch (code) {
    case JourOuvre:
        return {};
    case JourFerie:
        return aspectOf(parametresTemps().Ferie_);
    case JourFerme:
        return aspectOf(parametresTemps().Ferme_);
    case CodeJour::Erreur: {
        AspectDuJour choisi = aspectOf(parametresTemps().Erreur_);
        if (parametresTemps().Erreur_.Couleur == 0)
            choisi.fond = red;
        if (choisi.fond == red)
            choisi.texte = yellow;
        if (choisi.lettre.isEmpty())
            choisi.lettre = "E";
        return choisi;
    }
    case CodeJour::DeuxDemiJournees:
        return {red, yellow, "½"};
    case CodeJour::HorsEmploi:
        return {grey, 0, {}};
    case CodeJour::Repos:
        return {sand, 0, {}};
    }
    const auto& sousTypes = type_.TT_.SousType.SousTypes;
    const std::size_t sousType =
        code == CodeJour::Evenement ? filtre_.sousType.value_or(1) : code - CodeJour::Evenement;
    return sousType - 1 < sousTypes.size() ? aspectOf(sousTypes[sousType - 1].Affiche)
                                           : AspectDuJour();
}

std::vector<std::pair<QString, int>> AspectsDuCalendrier::legende(bool duSalarie) const
{
    // The calendar counts Sundays among the holidays.
    std::vector<std::pair<QString, int>> entries{
        {programText(u"TPSFER"), JourFerie},
        {LibelleCodeTable(TableEtatsDuJour, JourFerme + 1), JourFerme}};
    if (duSalarie) {
        entries.emplace_back(programText(u"TPSREP"), CodeJour::Repos);
        entries.emplace_back(programText(u"TPSHOR"), CodeJour::HorsEmploi);
    } else {
        entries.emplace_back(programText(u"TPSPLA"), CodeJour::Repos);
    }
    const auto& sousTypes = type_.TT_.SousType.SousTypes;
    for (int sousType = 1; sousType <= int(sousTypes.size()); ++sousType) {
        const QString titre = sousTypes[sousType - 1].Libelle;
        if (!titre.isEmpty() && filtre_.sousType.value_or(sousType) == sousType)
            entries.emplace_back(titre, CodeJour::Evenement + (filtre_.sousType ? 0 : sousType));
    }
    return entries;
}

} // namespace ravo
