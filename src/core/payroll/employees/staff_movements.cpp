#include "core/payroll/employees/staff_movements.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/lookups.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/employees/criteria.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/employees/stays.h"
#include "core/runtime/calendar.h"

namespace ravo {
namespace {

const QString contratSansMouvement = "99";

DayNumber startOf(const F_HAFF& bulletin)
{
    return bulletin.HA_DebutPaiement != 0 ? bulletin.HA_DebutPaiement : bulletin.HA_Date;
}

} // namespace

MotifDeMouvement MouvementsDuPersonnel::motif(int table, const QString& code)
{
    const auto codes = apart_.add<F_TAB>();
    TABLE_PrepareCle(*codes, Byte(table), codeDeTableComplet(table, code));
    if (!found(SCHERCHER(codes, 1)))
        return {};
    return {codes->TA_CodeMouvement, codes->TA_Intitule};
}

bool MouvementsDuPersonnel::isDeclared(const F_RENSSAL& personne)
{
    return motif(TypeTable::NatureContrat, natureDuContrat(personne)).code != contratSansMouvement;
}

// Where a closed payslip paid him that day.
F_SAL MouvementsDuPersonnel::placeLe(DayNumber jour, F_SAL salarie)
{
    const auto bulletins = apart_.add<F_HAFF>();
    PrepareCleHistoAffectation(*bulletins, salarie.SA_No_Salarie, DonneDebutDeMois(jour), 0);
    for (const F_HAFF& bulletin : recordsOf(bulletins, 1, &F_HAFF::SA_No_Salarie)) {
        if (bulletin.HA_Date == DateSansFin || isBefore(jour, startOf(bulletin)))
            break;
        if (!isBefore(bulletin.HA_FinPaiement, jour)) {
            takeAffectation(salarie, bulletin);
            break;
        }
    }
    return salarie;
}

// The places that he went through since his hiring, the present one last. His closed payslips tell
// of those that he left.
std::vector<MouvementsDuPersonnel::Sejour>
MouvementsDuPersonnel::sejoursDe(const F_SAL& salarie, const F_RENSSAL& personne, DayNumber fin)
{
    const DayNumber embauche = personne.FP_Societe_.DateDEmbauche;
    const DayNumber entree = personne.FP_Etab_.DateDEntree;
    const QString present = personne.FP_Etab_.Code;
    std::vector<Sejour> sejours;
    const auto isIn = [&](const QString& site) {
        return !sejours.empty() && sejours.back().lieu.ET_Etablissement == site;
    };
    const auto bulletins = apart_.add<F_HAFF>();
    PrepareCleHistoAffectation(*bulletins, salarie.SA_No_Salarie, DonneDebutDeMois(embauche), 0);
    for (const F_HAFF& bulletin : recordsOf(bulletins, 1, &F_HAFF::SA_No_Salarie)) {
        // One that pays the day of the move may pay it whole at the new place.
        const bool tells =
            isBefore(startOf(bulletin), entree) &&
            (bulletin.ET_Etablissement != present || isBefore(bulletin.HA_FinPaiement, entree));
        if (bulletin.HA_Date == DateSansFin || !tells || isIn(bulletin.ET_Etablissement))
            continue;
        sejours.push_back({salarie, sejours.empty() ? embauche : startOf(bulletin)});
        takeAffectation(sejours.back().lieu, bulletin);
    }
    if (isIn(present))
        sejours.back().lieu = salarie;
    else
        sejours.push_back({salarie, sejours.empty() && isBefore(fin, entree) ? embauche : entree});
    return sejours;
}

std::vector<MouvementDePersonnel> MouvementsDuPersonnel::mouvementsDe(F_SAL salarie,
                                                                      const Periode& periode)
{
    LIRE_SAL(apart_, salarie.SA_No_Salarie, LireSal::Fiche);
    return mouvementsDe(salarie, F_RENSSAL(*apart_.add<F_RENSSAL>()), periode);
}

std::vector<MouvementDePersonnel> MouvementsDuPersonnel::mouvementsDe(const F_SAL& salarie,
                                                                      const F_RENSSAL& personne,
                                                                      const Periode& periode)
{
    std::vector<MouvementDePersonnel> moves;
    for (const TPresenceSociete& presence : presencesDe(personne, periode)) {
        const F_RENSSAL sejour = sejourDu(personne, presence.DateDEmbauche);
        F_SAL then = salarie;
        if (presence.DateDEmbauche != personne.FP_Societe_.DateDEmbauche)
            then.ET_Etablissement = sejour.FP_Etab_.Code;
        std::ranges::move(mouvementsDuSejour(then, sejour, periode), std::back_inserter(moves));
    }
    return moves;
}

std::vector<MouvementDePersonnel>
MouvementsDuPersonnel::mouvementsDuSejour(const F_SAL& salarie, const F_RENSSAL& personne,
                                          const Periode& periode)
{
    const DayNumber embauche = personne.FP_Societe_.DateDEmbauche;
    const DayNumber depart = personne.FP_Societe_.DateDepart;
    const DayNumber entree = personne.FP_Etab_.DateDEntree;
    const auto within = [&](DayNumber jour) {
        return jour != 0 && !isBefore(jour, periode.debut) && !isBefore(periode.fin, jour)
                   ? jour
                   : DayNumber(0);
    };
    const DayNumber hired = within(embauche);
    const DayNumber gone = within(depart) ? depart : within(personne.FP_Etab_.DateDeSortie);
    const Transfert leaving = gone != 0 && gone != depart ? Transfert::Parti : Transfert::Aucun;

    std::vector<MouvementDePersonnel> moves;
    const auto add = [&](const F_SAL& lieu, DayNumber came, DayNumber left, Transfert transfert) {
        if (came != 0 || left != 0)
            moves.push_back({lieu, came, left, transfert});
    };
    if (entree == 0 || entree == embauche || isBefore(entree, periode.debut)) {
        if (hired != 0 || gone != 0)
            add(placeLe(hired != 0 ? hired : gone, salarie), hired, gone, leaving);
    } else {
        const std::vector<Sejour> sejours = sejoursDe(salarie, personne, periode.fin);
        for (std::size_t i = 0; i < sejours.size(); ++i) {
            const auto& [lieu, arrivee] = sejours[i];
            const Transfert coming = arrivee == embauche ? Transfert::Aucun : Transfert::Venu;
            if (i + 1 == sejours.size()) {
                add(lieu, within(arrivee), gone, gone != 0 ? leaving : coming);
            } else {
                // Both establishments declare the move in the month of the arrival.
                const DayNumber next = within(sejours[i + 1].arrivee);
                add(lieu, within(arrivee), 0, coming);
                add(lieu, 0, next != 0 ? addDays(next, -1) : DayNumber(0), Transfert::Parti);
            }
        }
    }
    if (!moves.empty() && !isDeclared(personne))
        moves.clear();
    return moves;
}

void MouvementsDuPersonnel::count(ComptesParEtablissement& comptes,
                                  const MouvementDePersonnel& mouvement)
{
    const bool came = mouvement.entree != 0;
    const bool left = mouvement.sortie != 0;
    ComptesDePersonnel& place = comptes[mouvement.salarie.ET_Etablissement];
    place.entrees += came;
    place.sorties += left;
    (mouvement.salarie.SA_Civilite ? place.femmes : place.hommes) += came - left;
}

ComptesParEtablissement MouvementsDuPersonnel::comptesDeTous(const Periode& periode)
{
    ComptesParEtablissement comptes;
    for (const F_SAL& salarie : records(apart_.add<F_SAL>(), 1)) {
        for (const MouvementDePersonnel& mouvement : mouvementsDe(salarie, periode))
            count(comptes, mouvement);
    }
    return comptes;
}

std::optional<QString> MouvementsDuPersonnel::placeAuSoir(const F_SAL& salarie,
                                                          const F_RENSSAL& fiche, DayNumber jour)
{
    // Whoever leaves that day is no longer there.
    const std::vector<TPresenceSociete> presences = presencesDe(fiche, {jour, jour});
    if (presences.empty() || presences.back().DateDepart == jour)
        return std::nullopt;
    const F_RENSSAL personne = ficheAuJour(fiche, jour);
    if (!isDeclared(personne))
        return std::nullopt;
    F_SAL then = salarie;
    then.ET_Etablissement = personne.FP_Etab_.Code;
    return placeLe(jour, then).ET_Etablissement.text();
}

ComptesParEtablissement MouvementsDuPersonnel::presentsAuSoir(DayNumber jour)
{
    ComptesParEtablissement presents;
    for (const F_SAL& salarie : records(apart_.add<F_SAL>(), 1)) {
        LIRE_SAL(apart_, salarie.SA_No_Salarie, LireSal::Fiche);
        const F_RENSSAL fiche = *apart_.add<F_RENSSAL>();
        if (const auto place = placeAuSoir(salarie, fiche, jour))
            ++(salarie.SA_Civilite ? presents[*place].femmes : presents[*place].hommes);
    }
    return presents;
}

std::vector<ComptesParEtablissement> MouvementsDuPersonnel::effectifsDesMois(DayNumber premier,
                                                                             int mois)
{
    const auto daysOf = [=](int rank) {
        const DayNumber first = AjouteMois(premier, rank);
        return Periode{first, DonneFinDeMois(first)};
    };
    ComptesParEtablissement there;
    std::vector<ComptesParEtablissement> months(mois);
    for (const F_SAL& salarie : records(apart_.add<F_SAL>(), 1)) {
        LIRE_SAL(apart_, salarie.SA_No_Salarie, LireSal::Fiche);
        const F_RENSSAL fiche = *apart_.add<F_RENSSAL>();
        if (const auto place = placeAuSoir(salarie, fiche, addDays(premier, -1)))
            ++(salarie.SA_Civilite ? there[*place].femmes : there[*place].hommes);
        if (mouvementsDe(salarie, fiche, {premier, daysOf(mois - 1).fin}).empty())
            continue;
        for (int rank = 0; rank < mois; ++rank) {
            for (const MouvementDePersonnel& move : mouvementsDe(salarie, fiche, daysOf(rank)))
                count(months[rank], move);
        }
    }
    for (ComptesParEtablissement& month : months) {
        for (const auto& [place, before] : there) {
            month[place].hommes += before.hommes;
            month[place].femmes += before.femmes;
        }
        there = month;
    }
    return months;
}

} // namespace ravo
