#include "core/payroll/employees/employee_dates.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/employees/pay_state.h"
#include "core/runtime/dates.h"

#include <algorithm>

namespace ravo {
namespace {

using Regles = std::vector<RegleDate>;

// An end, which needs its start.
RegleDate finDe(Day& fin, const Day& debut)
{
    return {.date = &fin, .apres = &debut, .suit = true};
}

// Dates that follow one another: each needs the one before it, and takes the next ones with it.
void addSequence(Regles& regles, const std::vector<Day*>& suite, const Day* origine)
{
    for (auto date = suite.begin(); date != suite.end(); ++date) {
        const bool first = date == suite.begin();
        regles.push_back({.date = *date,
                          .apres = first ? origine : date[-1],
                          .suit = !first,
                          .emporte = {date + 1, suite.end()}});
    }
}

Regles reglesDeCarriere(F_RENSSAL& p)
{
    auto& societe = p.FP_Societe_;
    auto& mois = p.FP_Conges_;
    const Day* embauche = &societe.DateDEmbauche;
    return {
        finDe(societe.DateDepart, *embauche),
        {.date = &societe.DateAnciennete, .anciennete = &mois.AncienneteSociete},
        {.date = &p.FP_InfosDADSU_.DateEntreeProf, .anciennete = &p.FP_InfosDADSU_.AncienneteProf},
        {.date = &p.FP_Etab_.DateDEntree,
         .apres = embauche,
         .emporte = {&p.FP_Etab_.DateDeSortie},
         .anciennete = &mois.AncienneteEtab},
        finDe(p.FP_Etab_.DateDeSortie, p.FP_Etab_.DateDEntree),
        {.date = &p.FP_Affectation_.DateEntree,
         .apres = embauche,
         .emporte = {&p.FP_Affectation_.DateSortie},
         .anciennete = &mois.AnciennetePoste},
        finDe(p.FP_Affectation_.DateSortie, p.FP_Affectation_.DateEntree),
        {.date = &p.FP_Contrat_.DateDebutt,
         .apres = embauche,
         .avant = &societe.DateDepart,
         .emporte = {&p.FP_Contrat_.DateFint}},
        finDe(p.FP_Contrat_.DateFint, p.FP_Contrat_.DateDebutt),
        {.date = &p.FP_Contrat_.FinPeriodeEssai, .apres = embauche},
        {.date = &p.FP_Armee_.DateFin,
         .apres = &p.FP_Armee_.DateDebut,
         .applicable = serviceNationalEffectue(p)},
    };
}

Regles toutesLesRegles(F_RENSSAL& p)
{
    Regles regles = reglesDeCarriere(p);
    const Day* embauche = &p.FP_Societe_.DateDEmbauche;

    auto& das = p.FP_DAS_;
    addSequence(regles,
                {&das.DateEntree_1, &das.DateSortie_1, &das.DateEntree_2, &das.DateSortie_2},
                nullptr);
    auto& conges = p.FP_Conges_;
    addSequence(regles,
                {&conges.DateDebutConges1, &conges.DateFinConges1, &conges.DateDebutConges2,
                 &conges.DateFinConges2, &conges.DateDebutConges3, &conges.DateFinConges3},
                embauche);
    for (TPeriodeArret& arret : p.FP_Arret) {
        regles.push_back({.date = &arret.Debut,
                          .apres = embauche,
                          .emporte = {&arret.Fin},
                          .motif = &arret.Type});
        regles.push_back(finDe(arret.Fin, arret.Debut));
    }

    auto& libres = p.FP_Libres;
    for (const auto& [debut, fin] : {std::pair(&libres.FDate1Debut, &libres.Fdate1Fin),
                                     std::pair(&libres.FDate2Debut, &libres.Fdate2Fin)}) {
        regles.push_back({.date = debut, .avant = fin});
        regles.push_back({.date = fin, .apres = debut});
    }
    return regles;
}

} // namespace

std::optional<DateHorsOrdre> controleOrdreDate(DayNumber date, DayNumber earliest, DayNumber latest)
{
    if (date != 0 && earliest != 0 && isBefore(date, earliest))
        return DateHorsOrdre{DateHorsOrdre::TropTot, earliest};
    if (date != 0 && latest != 0 && isBefore(latest, date))
        return DateHorsOrdre{DateHorsOrdre::TropTard, latest};
    return std::nullopt;
}

std::optional<DateHorsOrdre> RegleDate::controle(DayNumber jour) const
{
    return controleOrdreDate(jour, apres ? apres->get() : 0, avant ? avant->get() : 0);
}

void RegleDate::pose(DayNumber jour) const
{
    *date = jour;
    if (jour != 0)
        return;
    for (Day* suivante : emporte)
        *suivante = 0;
    if (motif)
        motif->clear();
}

void RegleDate::recalculeAnciennete() const
{
    if (anciennete)
        *anciennete = float(ancienneteEnMois(*date));
}

RegleDate regleDeDate(F_RENSSAL& fiche, Day& date)
{
    const Regles regles = toutesLesRegles(fiche);
    const auto regle = std::ranges::find(regles, &date, &RegleDate::date);
    return regle == regles.end() ? RegleDate{.date = &date} : *regle;
}

void poseDateDEmbauche(F_RENSSAL& fiche, DayNumber embauche)
{
    fiche.FP_Societe_.DateDEmbauche = embauche;
    fiche.FP_InfosBTP_.DateEmbauche = fiche.FP_Etab_.DateDEntree = embauche;
    fiche.FP_Societe_.DateDepart = 0;
    fiche.FP_Societe_.MotifDepart.clear();
}

void poseDateDeDepart(F_RENSSAL& fiche, DayNumber depart)
{
    auto& presence = fiche.FP_Societe_;
    if (depart == 0)
        presence.SalarieASupprimer = 0;
    else if (depart != presence.DateDepart)
        presence.SalarieASupprimer = parametresPaie().PP_SupressionSal;
    presence.DateDepart = depart;
}

bool reporteDateDeDepart(F_RENSSAL& fiche)
{
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    bool allSet = true;
    const auto end = [&](DayNumber entree, Day& sortie) {
        if (entree != 0 && !isBefore(depart, entree))
            sortie = depart;
        else
            allSet = false;
    };
    end(fiche.FP_Etab_.DateDEntree, fiche.FP_Etab_.DateDeSortie);
    end(fiche.FP_Contrat_.DateDebutt, fiche.FP_Contrat_.DateFint);
    end(fiche.FP_Affectation_.DateEntree, fiche.FP_Affectation_.DateSortie);
    auto& das = fiche.FP_DAS_;
    if (das.DateEntree_2 != 0)
        end(das.DateEntree_2, das.DateSortie_2);
    else if (das.DateEntree_1 != 0)
        end(das.DateEntree_1, das.DateSortie_1);
    return allSet;
}

bool serviceNationalEffectue(const F_RENSSAL& fiche)
{
    return fiche.FP_Armee_.Situation == 0 && fiche.FP_Identite_.Civilite == 0;
}

} // namespace ravo
