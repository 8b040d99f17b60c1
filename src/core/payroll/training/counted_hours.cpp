#include "core/payroll/training/counted_hours.h"

#include "core/runtime/dates.h"

namespace ravo {

namespace {

using AnneeDeSession = F_FORMATION::T_FO_;

// In the order of DureeDeFormation.
template <typename Row>
using Champs = std::vector<Real Row::*>;
template <typename Row>
const Champs<Row> champs;
template <>
const Champs<F_FORMDATESSESSIONS> champs<F_FORMDATESSESSIONS>{
    &F_FORMDATESSESSIONS::FDS_NbHeures, &F_FORMDATESSESSIONS::FDS_NbJours,
    &F_FORMDATESSESSIONS::FDS_NbHeuresAbsenceSociete};
template <>
const Champs<AnneeDeSession> champs<AnneeDeSession>{&AnneeDeSession::Heures, &AnneeDeSession::Jours,
                                                    &AnneeDeSession::HeuresAbsenceSociete};
template <>
const Champs<F_PARTICDATESSESSIONS> champs<F_PARTICDATESSESSIONS>{
    &F_PARTICDATESSESSIONS::PDS_NbHeures, &F_PARTICDATESSESSIONS::PDS_NbJours,
    &F_PARTICDATESSESSIONS::PDS_NbHeuresAbsenceSociete,
    &F_PARTICDATESSESSIONS::PDS_NbHeuresHorsTravail,
    &F_PARTICDATESSESSIONS::PDS_NbJoursHorsTravail};
template <>
const Champs<F_PARTICCONVENTIONS> champs<F_PARTICCONVENTIONS>{
    &F_PARTICCONVENTIONS::PTC_NbHeures, &F_PARTICCONVENTIONS::PTC_NbJours,
    &F_PARTICCONVENTIONS::PTC_NbHeuresAbsenceSociete, &F_PARTICCONVENTIONS::PTC_NbHeuresHorsTravail,
    &F_PARTICCONVENTIONS::PTC_NbJoursHorsTravail};

template <typename Row>
DureeDeFormation dureeDe(const std::vector<Row>& rows)
{
    DureeDeFormation duree{};
    for (const Row& row : rows) {
        for (std::size_t i = 0; i < champs<Row>.size(); ++i)
            duree[i] += row.*champs<Row>[i];
    }
    return duree;
}

// The first is always one; the others only when the course goes on that long.
std::vector<AnneeDeSession> anneesDe(const F_FORMATION& session)
{
    std::vector<AnneeDeSession> annees(session.FO_.begin(), session.FO_.end());
    while (annees.size() > 1 && dureeDe(std::vector{annees.back()}) == DureeDeFormation{})
        annees.pop_back();
    return annees;
}

std::vector<F_PARTICDATESSESSIONS> datesDe(const Participation& participation)
{
    std::vector<F_PARTICDATESSESSIONS> dates;
    for (const DateDeParticipation& jour : participation.dates)
        dates.push_back(jour.date);
    return dates;
}

template <typename Date, typename Annee>
void reporte(const std::vector<Date>& dates, Day Date::*debut, std::vector<Annee>& annees,
             Int16 Annee::*annee, const DureeDeFormation& avant)
{
    const DureeDeFormation comptee = dureeDe(dates);
    for (std::size_t i = 0; i < champs<Date>.size(); ++i) {
        if (comptee[i] == avant[i])
            continue;
        std::map<int, double> heures;
        for (const Date& date : dates) {
            const int sienne = DateDepuisJour(date.*debut).annee;
            const bool prevue = std::ranges::any_of(
                annees, [=](const Annee& ligne) { return ligne.*annee == sienne; });
            heures[prevue ? sienne : int(annees.front().*annee)] += date.*champs<Date>[i];
        }
        // Several lines of one year, under several frameworks, keep their proportions.
        std::map<int, std::vector<Annee*>> lignes;
        for (Annee& ligne : annees)
            lignes[ligne.*annee].push_back(&ligne);
        for (const auto& [numero, siennes] : lignes) {
            std::vector<double> poids;
            for (const Annee* ligne : siennes)
                poids.push_back(ligne->*champs<Annee>[i]);
            const std::vector<double> parts = partage(heures[numero], poids);
            for (std::size_t rang = 0; rang < siennes.size(); ++rang)
                siennes[rang]->*champs<Annee>[i] = parts[rang];
        }
    }
}

} // namespace

DureeDeFormation dureeDesDates(const SessionDeFormation& session)
{
    return dureeDe(session.dates);
}

DureeDeFormation dureeDesDates(const Participation& participation)
{
    return dureeDe(datesDe(participation));
}

DureeDeFormation dureeDesAnnees(const SessionDeFormation& session)
{
    return dureeDe(anneesDe(session.fiche));
}

DureeDeFormation dureeDesAnnees(const Participation& participation)
{
    return dureeDe(participation.conventions);
}

bool aUneSeuleDuree(const SessionDeFormation& session)
{
    return session.dates.size() <= 1 && anneesDe(session.fiche).size() == 1;
}

bool aUneSeuleDuree(const Participation& participation)
{
    return participation.dates.size() <= 1 && participation.conventions.size() <= 1;
}

void reporteSurLesAnnees(SessionDeFormation& session, const DureeDeFormation& avant)
{
    std::vector<AnneeDeSession> annees = anneesDe(session.fiche);
    reporte(session.dates, &F_FORMDATESSESSIONS::FDS_DateDebut, annees, &AnneeDeSession::Annee,
            avant);
    std::ranges::copy(annees, session.fiche.FO_.begin());
}

void reporteSurLesAnnees(Participation& participation, const DureeDeFormation& avant)
{
    const std::vector<F_PARTICDATESSESSIONS> dates = datesDe(participation);
    if (participation.conventions.empty()) {
        F_PARTICCONVENTIONS& annee = participation.conventions.emplace_back();
        annee.PTC_Annee = participation.fiche.PA_Exercice;
        if (!dates.empty()) {
            annee.PTC_CadreFonctionnement = dates.front().PDS_CadreFonctionnement;
            annee.PTC_TypeFinancement = dates.front().PDS_TypeFinancement;
            annee.PTC_OrganismeFinancement = dates.front().PDS_OrganismeFinancement;
        }
    }
    reporte(dates, &F_PARTICDATESSESSIONS::PDS_DateDebut, participation.conventions,
            &F_PARTICCONVENTIONS::PTC_Annee, avant);
}

} // namespace ravo
