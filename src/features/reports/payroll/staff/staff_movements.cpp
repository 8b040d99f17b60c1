#include "features/reports/payroll/staff/staff_movements.h"

#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/lookups.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/periods/period_totals.h"
#include "core/runtime/standard_messages.h"
#include "core/session/start_up.h"
#include "toolkit/launcher/report_screen.h"
#include "toolkit/screens/screen_audit.h"

namespace ravo {

namespace {

constexpr int ecranMouvements = 5406;
constexpr int ecranDeControle = 657;
constexpr int commandeImprimer = 150;
constexpr int lignesParFeuillet = 45;
enum Message { UnSeulMois = 5403, EffectifsInchanges = 5404 };

const QString arriveeParTransfert = "E";
const QString departParTransfert = "S";
const QString contratSansMouvement = "99";

int sheetsFor(int lines)
{
    return std::max((lines + lignesParFeuillet - 1) / lignesParFeuillet, 1);
}

DayNumber startOf(const F_HAFF& bulletin)
{
    return bulletin.HA_DebutPaiement != 0 ? bulletin.HA_DebutPaiement : bulletin.HA_Date;
}

} // namespace

void TObjetMouvements::CreeEnvironnement()
{
    TObjetEditionPaiements::CreeEnvironnement();
    ecranDeSuivi = ecranImpression;
    historique = false;
    lecture = LireSal::Fiche;
    TRIS_AjouteCritereSansMarque(traitement, GenreCritere::Etablissement, 1, true);
}

void TObjetMouvements::EnregistreGestionnaires()
{
    TObjetEditionPaiements::EnregistreGestionnaires();
    for (const auto& [name, value] : std::initializer_list<std::pair<const char*, ValueRef>>{
             {"entrees", releve_.mouvements.entrees},
             {"sorties", releve_.mouvements.sorties},
             {"case1", releve_.cases[0]},
             {"case2", releve_.cases[1]},
             {"case3", releve_.cases[2]},
             {"case4", releve_.cases[3]},
             {"inspection.Rue1", releve_.inspection.Rue1},
             {"inspection.Rue2", releve_.inspection.Rue2},
             {"inspection.Commune", releve_.inspection.Commune},
             {"inspection.CodePostal", releve_.inspection.CodePostal}})
        bind(name, value);
    bindComputed("effectifDebut", [this] { return releve_.hommes + releve_.femmes; });
    bindComputed("hommes", [this] { return releve_.hommes + releve_.mouvements.hommes; });
    bindComputed("femmes", [this] { return releve_.femmes + releve_.mouvements.femmes; });
    bindComputed("effectifFin", [this] {
        const Comptes& moves = releve_.mouvements;
        return releve_.hommes + releve_.femmes + moves.entrees - moves.sorties;
    });
    bindComputed("feuillet", [this] { return sheetsFor(ligne_); });
    bindComputed("feuillets", [this] {
        return sheetsFor(int(std::ranges::count(lignes, lieu_, [](const LigneSelection& ligne) {
            return ligne.salarie.ET_Etablissement.text();
        })));
    });
    bindComputed("interim", [this] { return etablissement->ET_Nb_Interim != 0; });
    bindComputed("horaireCollectif", [this] {
        return CALCCST_CalculUneConstante(evaluation(), etablissement->ET_HeureCollectif);
    });

    const auto move = [this]() -> const LigneSelection& { return colonnes.front().ligne; };
    bindComputed("nation", [this] {
        return codeMouvement(TypeTable::Nationalite, QString::number(fiche->FP_.Nation));
    });
    bindComputed("sexe", [this] { return QString(fiche->FP_Identite_.Civilite ? "F" : "H"); });
    bindComputed("naissance", [this] {
        const Day jour = fiche->FP_Naissance_.Date;
        return jour == 0 ? 0 : DateDepuisJour(jour).annee;
    });
    bindComputed("entree", [this, move] {
        return Day(move().periode.debut ? move().periode.debut
                                        : fiche->FP_Societe_.DateDEmbauche.get());
    });
    bindComputed("sortie", [move] { return Day(move().periode.fin); });
    bindComputed("payeDu", [this] { return Day(joursPayes().debut); });
    bindComputed("payeAu", [this] { return Day(joursPayes().fin); });
    bindComputed("motifEntree", [this, move] {
        if (move().libellePeriode == arriveeParTransfert)
            return QString("TE");
        return move().libellePeriode.isEmpty()
                   ? codeMouvement(TypeTable::NatureContrat, fiche->FP_Contrat_.Nature)
                   : QString();
    });
    bindComputed("motifSortie", [this, move] {
        if (move().periode.fin == 0)
            return QString();
        return move().libellePeriode == departParTransfert
                   ? QString("TS")
                   : codeMouvement(TypeTable::MotifDepart, fiche->FP_Societe_.MotifDepart);
    });
}

// In the month that is declared: by his closed payslips, then by the open one.
Periode TObjetMouvements::joursPayes()
{
    Periode paid;
    const auto count = [&](DayNumber first, DayNumber last) {
        if (paid.debut == 0 && !isBefore(first, debut) && !isBefore(fin, first))
            paid.debut = first;
        if (!isBefore(last, debut) && !isBefore(fin, last))
            paid.fin = last;
    };
    const int numero = colonnes.front().ligne.salarie.SA_No_Salarie;
    const auto bulletins = apart_.add<F_HAFF>();
    PrepareCleHistoAffectation(*bulletins, numero, debut, 0);
    for (const F_HAFF& bulletin : recordsOf(bulletins, 1, &F_HAFF::SA_No_Salarie)) {
        if (bulletin.HA_Date == DateSansFin)
            break;
        count(bulletin.HA_DebutPaiement, bulletin.HA_FinPaiement);
    }
    count(fiche->FP_Salaire_.DebutPeriodePaie, fiche->FP_Salaire_.FinPeriodePaie);
    return paid;
}

QString TObjetMouvements::codeMouvement(int table, const QString& code)
{
    const auto codes = apart_.add<F_TAB>();
    TABLE_PrepareCle(*codes, Byte(table), codeDeTableComplet(table, code));
    return found(SCHERCHER(codes, 1)) ? codes->TA_CodeMouvement.text() : QString();
}

Lancement TObjetMouvements::LanceImpression()
{
    if (TObjetEditionPaiements::LanceImpression() == Lancement::Arret)
        return Lancement::Arret;
    const Periode year{DonneDatesPeriodeCourante().debut,
                       SocieteCourante->DonnePAI().DonneMoisDePaie().fin};
    if (DonneDebutDeMois(debut) != DonneDebutDeMois(fin) || isBefore(debut, year.debut) ||
        isBefore(year.fin, fin)) {
        tell(UnSeulMois);
        return Lancement::Arret;
    }
    setPeriode({DonneDebutDeMois(debut), DonneFinDeMois(debut)});
    controleSortie = ecranDeControle;
    return Lancement::Continue;
}

// --- The moves

std::vector<LigneSelection> TObjetMouvements::mouvementsDe(const LigneSelection& ligne)
{
    const int numero = ligne.salarie.SA_No_Salarie;
    LIRE_SAL(apart_, numero, LireSal::Fiche);
    const F_RENSSAL personne = *apart_.add<F_RENSSAL>();
    const DayNumber embauche = personne.FP_Societe_.DateDEmbauche;
    const DayNumber depart = personne.FP_Societe_.DateDepart;
    const DayNumber entree = personne.FP_Etab_.DateDEntree;
    const DayNumber sortie = personne.FP_Etab_.DateDeSortie;
    const auto counts = [this](DayNumber jour) {
        return jour != 0 && !isBefore(jour, debut) && !isBefore(fin, jour);
    };
    std::vector<LigneSelection> moves;
    if (std::ranges::none_of(std::array{embauche, depart, entree, sortie}, counts) ||
        codeMouvement(TypeTable::NatureContrat, personne.FP_Contrat_.Nature) ==
            contratSansMouvement)
        return moves;
    const auto add = [&](LigneSelection move, DayNumber came, DayNumber left,
                         const QString& transfert) {
        move.periode = {came, left};
        move.libellePeriode = transfert;
        moves.push_back(std::move(move));
    };
    const QString leaving = counts(sortie) && !counts(depart) ? departParTransfert : QString();

    if (counts(entree) && entree != embauche) {
        // Backwards through his payslips, to each place that he left this month.
        const auto bulletins = apart_.add<F_HAFF>();
        PrepareCleHistoAffectation(*bulletins, numero, 0, 0);
        std::vector<F_HAFF> paid;
        for (const F_HAFF& bulletin : recordsOf(bulletins, 1, &F_HAFF::SA_No_Salarie)) {
            if (isBefore(startOf(bulletin), entree) && bulletin.HA_Date != DateSansFin)
                paid.push_back(bulletin);
        }
        LigneSelection place = ligne;
        place.salarie.ET_Etablissement = personne.FP_Etab_.Code;
        DayNumber arrival = entree;
        bool isCurrent = true;
        for (const F_HAFF& bulletin : paid | std::views::reverse) {
            if (bulletin.ET_Etablissement != place.salarie.ET_Etablissement) {
                if (!counts(arrival))
                    break;
                if (!isCurrent)
                    add(place, arrival, 0, arriveeParTransfert);
                place = ligne;
                takeAffectation(place.salarie, bulletin);
                isCurrent = false;
                add(place, 0, addDays(arrival, -1), departParTransfert);
            }
            if (!isCurrent)
                arrival = startOf(bulletin);
            if (isBefore(startOf(bulletin), debut))
                break;
        }
        add(ligne, entree, counts(sortie) ? sortie : 0,
            counts(sortie) ? leaving : arriveeParTransfert);
    } else if (counts(embauche)) {
        add(ligne, embauche, counts(depart) ? depart : counts(sortie) ? sortie : 0, leaving);
    } else {
        add(ligne, 0, counts(depart) ? depart : sortie, leaving);
    }
    return moves;
}

bool TObjetMouvements::ValideEvenement(const F_SAL& candidat, bool)
{
    return !mouvementsDe({.salarie = candidat}).empty();
}

void TObjetMouvements::PrepareSelection()
{
    TObjetEditionPaiements::PrepareSelection();
    for (const LigneSelection& ligne : std::exchange(lignes, {})) {
        for (LigneSelection& move : mouvementsDe(ligne)) {
            if (lieuDansLesBornes(move.salarie))
                lignes.push_back(std::move(move));
        }
    }
    prepareReleves();
}

std::map<QString, TObjetMouvements::Comptes>
TObjetMouvements::count(const std::vector<LigneSelection>& mouvements)
{
    std::map<QString, Comptes> comptes;
    for (const LigneSelection& move : mouvements) {
        const bool came = move.periode.debut != 0;
        const bool left = move.periode.fin != 0;
        Comptes& place = comptes[move.salarie.ET_Etablissement];
        place.entrees += came;
        place.sorties += left;
        (move.salarie.SA_Civilite ? place.femmes : place.hommes) += came - left;
    }
    return comptes;
}

// --- The head-counts

void TObjetMouvements::prepareReleves()
{
    std::vector<LigneSelection> all;
    for (const F_SAL& salarie : records(apart_.add<F_SAL>(), 1))
        std::ranges::move(mouvementsDe({.salarie = salarie}), std::back_inserter(all));
    const std::map<QString, Comptes> everybody = count(all);

    releves_.clear();
    const int month = rangDansAnneeDePaie(DateDepuisJour(debut).mois);
    const auto site = apart_.add<F_ETA>();
    for (const auto& [code, moves] : count(lignes)) {
        if (!ChercheEtablissement(site, code))
            SVIDER(site);
        const auto& months = site->ET_;
        const bool first = month == 1;
        const auto known = everybody.find(code);
        releves_[code] = {
            .mouvements = moves,
            .complet = known != everybody.end() && known->second == moves,
            .hommes = first ? site->ET_EffectifHommeFinAnnee : months.EffectifHomme[month - 2],
            .femmes = first ? site->ET_EffectifFemmeFinAnnee : months.EffectifFemme[month - 2],
            .inspection = site->ET_AdresseDDTE_};
    }
}

bool TObjetMouvements::SelectionAutorisee()
{
    if (!fenetre.ouvreEcran)
        return true;
    for (auto& [code, releve] : releves_) {
        readEtablissement(code);
        releve_ = releve;
        if (fenetre.ouvreEcran(ecranDeControle) != commandeImprimer)
            return false;
        releve = releve_;
    }
    return true;
}

void TObjetMouvements::AvantColonneSalarie(Colonne& colonne)
{
    const QString code = colonne.ligne.salarie.ET_Etablissement;
    if (std::exchange(lieu_, code) != code || debutDeRupture)
        ligne_ = 0;
    releve_ = releves_[code];
    ++ligne_;
}

void TObjetMouvements::EtapeFinGroupe()
{
    TObjetEditionPaiements::EtapeFinGroupe();
    nouvellePage |= ligne_ % lignesParFeuillet == 1;
}

void TObjetMouvements::TesteSelection(ScreenAnswer&)
{
    if (resultat != ResultatEdition::Faite)
        return;
    QStringList partial;
    for (const auto& [code, releve] : releves_) {
        if (!releve.complet)
            partial << code.trimmed();
    }
    if (!writeEffectifs())
        tell(MessageStandard::EcritureRefusee);
    else if (!partial.isEmpty())
        tell(EffectifsInchanges, partial.join(", "));
}

// A month that is declared late moves the counts of those that follow it.
bool TObjetMouvements::writeEffectifs()
{
    const int month = rangDansAnneeDePaie(DateDepuisJour(debut).mois);
    const int current = rangDansAnneeDePaie(parametresPaie().PP_MoisEnCours);
    Transaction transaction;
    const auto site = apart_.add<F_ETA>();
    for (const auto& [code, releve] : releves_) {
        if (!releve.complet || !ChercheEtablissement(site, code))
            continue;
        const Comptes& moves = releve.mouvements;
        const auto store = [&](auto& months, auto& now, int end) {
            const int change = end - months[month - 1];
            for (int later = month; later <= current; ++later)
                months[later - 1] += change;
            now = month == current ? end : now + change;
        };
        auto& months = site->ET_;
        store(months.EffectifHomme, site->ET_EffectifHomme, releve.hommes + moves.hommes);
        store(months.EffectifFemme, site->ET_EffectifFemme, releve.femmes + moves.femmes);
        months.EntreeMois[month - 1] = moves.entrees;
        months.SortieMois[month - 1] = moves.sorties;
        if (month == current) {
            site->ET_NbEntreeMois = moves.entrees;
            site->ET_NbSortieMois = moves.sorties;
        }
        if (!written(SMODIFIER(site)))
            return false;
    }
    return transaction.commit();
}

const AtStartUp atStartUp([] {
    registerReport({.numero = 159, .besoin = Besoin::SocieteSeule}, {GenreEdition::Mouvements,
                                                                     ecranMouvements,
                                                                     0,
                                                                     "MOUVEMENTS",
                                                                     fabriqueDe<TObjetMouvements>,
                                                                     {.datesLibres = true}});
    declareSubScreenSample(ecranDeControle, ecranMouvements);
});

} // namespace ravo
