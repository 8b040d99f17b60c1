#include "features/reports/payroll/staff/staff_movements.h"

#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/lookups.h"
#include "core/datamodel/tables/postal_address.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/employees/stays.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "core/session/start_up.h"
#include "toolkit/launcher/report_screen.h"
#include "toolkit/launcher/run_report.h"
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
    bindComputed("adresse", [this] { return adressePostale(etablissement->ET_Adr); });
    bindComputed("adresseInspection", [this] { return adressePostale(releve_.inspection); });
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
        Operand hours = etablissement->ET_HeureCollectif;
        if (!hours.isCode() && hours.value() == 0)
            hours = Operand::ofCode(u"HORAISOC"); // the company's
        return CALCCST_CalculUneConstante(evaluation(), hours);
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
                                        : ficheDeLaLigne().FP_Societe_.DateDEmbauche.get());
    });
    bindComputed("sortie", [move] { return Day(move().periode.fin); });
    bindComputed("payeDu", [this] { return Day(joursPayes().debut); });
    bindComputed("payeAu", [this] { return Day(joursPayes().fin); });
    bindComputed("motifEntree", [this, move] {
        if (move().libellePeriode == arriveeParTransfert)
            return QString("TE");
        return move().libellePeriode.isEmpty()
                   ? codeMouvement(TypeTable::NatureContrat, natureDuContrat(ficheDeLaLigne()))
                   : QString();
    });
    bindComputed("motifSortie", [this, move] {
        if (move().periode.fin == 0)
            return QString();
        return move().libellePeriode == departParTransfert
                   ? QString("TS")
                   : codeMouvement(TypeTable::MotifDepart,
                                   ficheDeLaLigne().FP_Societe_.MotifDepart);
    });
}

// In the month that is declared, of that stay: by his closed payslips, then by the open one.
Periode TObjetMouvements::joursPayes()
{
    Periode paid;
    const auto stay = ficheDeLaLigne().FP_Societe_;
    const auto count = [&](DayNumber first, DayNumber last) {
        if (isBefore(last, stay.DateDEmbauche) ||
            (stay.DateDepart != 0 && isBefore(stay.DateDepart, first)))
            return;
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
    if (DonneDebutDeMois(debut) != DonneDebutDeMois(fin) || isBefore(year.fin, fin) ||
        (isBefore(debut, year.debut) && !estDernierMoisClos())) {
        tell(UnSeulMois);
        return Lancement::Arret;
    }
    setPeriode({DonneDebutDeMois(debut), DonneFinDeMois(debut)});
    controleSortie = ecranDeControle;
    return Lancement::Continue;
}

// --- The moves

// Where a closed payslip paid him that day.
LigneSelection TObjetMouvements::placeLe(DayNumber jour, LigneSelection ligne)
{
    const auto bulletins = apart_.add<F_HAFF>();
    PrepareCleHistoAffectation(*bulletins, ligne.salarie.SA_No_Salarie, DonneDebutDeMois(jour), 0);
    for (const F_HAFF& bulletin : recordsOf(bulletins, 1, &F_HAFF::SA_No_Salarie)) {
        if (bulletin.HA_Date == DateSansFin || isBefore(jour, startOf(bulletin)))
            break;
        if (!isBefore(bulletin.HA_FinPaiement, jour)) {
            takeAffectation(ligne.salarie, bulletin);
            break;
        }
    }
    return ligne;
}

// The places that he went through since his hiring, the present one last. His closed payslips tell
// of those that he left.
std::vector<TObjetMouvements::Sejour> TObjetMouvements::sejoursDe(const LigneSelection& ligne,
                                                                  const F_RENSSAL& personne)
{
    const DayNumber embauche = personne.FP_Societe_.DateDEmbauche;
    const DayNumber entree = personne.FP_Etab_.DateDEntree;
    const QString present = personne.FP_Etab_.Code;
    std::vector<Sejour> sejours;
    const auto isIn = [&](const QString& site) {
        return !sejours.empty() && sejours.back().lieu.salarie.ET_Etablissement == site;
    };
    const auto bulletins = apart_.add<F_HAFF>();
    PrepareCleHistoAffectation(*bulletins, ligne.salarie.SA_No_Salarie, DonneDebutDeMois(embauche),
                               0);
    for (const F_HAFF& bulletin : recordsOf(bulletins, 1, &F_HAFF::SA_No_Salarie)) {
        // One that pays the day of the move may pay it whole at the new place.
        const bool tells =
            isBefore(startOf(bulletin), entree) &&
            (bulletin.ET_Etablissement != present || isBefore(bulletin.HA_FinPaiement, entree));
        if (bulletin.HA_Date == DateSansFin || !tells || isIn(bulletin.ET_Etablissement))
            continue;
        sejours.push_back({ligne, sejours.empty() ? embauche : startOf(bulletin)});
        takeAffectation(sejours.back().lieu.salarie, bulletin);
    }
    if (isIn(present))
        sejours.back().lieu = ligne;
    else
        sejours.push_back({ligne, sejours.empty() && isBefore(fin, entree) ? embauche : entree});
    return sejours;
}

F_RENSSAL TObjetMouvements::ficheDeLaLigne()
{
    const Periode& move = colonnes.front().ligne.periode;
    const DayNumber jour = move.debut != 0 ? move.debut : move.fin;
    return jour != 0 ? ficheAuJour(*fiche, jour) : F_RENSSAL(*fiche);
}

// Whoever came back has moves of each of his stays.
std::vector<LigneSelection> TObjetMouvements::mouvementsDe(const LigneSelection& ligne)
{
    LIRE_SAL(apart_, ligne.salarie.SA_No_Salarie, LireSal::Fiche);
    const F_RENSSAL personne = *apart_.add<F_RENSSAL>();
    std::vector<LigneSelection> moves;
    for (const TPresenceSociete& presence : presencesDe(personne, periode())) {
        const F_RENSSAL sejour = sejourDu(personne, presence.DateDEmbauche);
        LigneSelection sienne = ligne;
        if (presence.DateDEmbauche != personne.FP_Societe_.DateDEmbauche)
            sienne.salarie.ET_Etablissement = sejour.FP_Etab_.Code;
        std::ranges::move(mouvementsDuSejour(sienne, sejour), std::back_inserter(moves));
    }
    return moves;
}

std::vector<LigneSelection> TObjetMouvements::mouvementsDuSejour(const LigneSelection& ligne,
                                                                 const F_RENSSAL& personne)
{
    const DayNumber embauche = personne.FP_Societe_.DateDEmbauche;
    const DayNumber depart = personne.FP_Societe_.DateDepart;
    const DayNumber entree = personne.FP_Etab_.DateDEntree;
    const auto within = [this](DayNumber jour) {
        return jour != 0 && !isBefore(jour, debut) && !isBefore(fin, jour) ? jour : DayNumber(0);
    };
    const DayNumber hired = within(embauche);
    const DayNumber gone = within(depart) ? depart : within(personne.FP_Etab_.DateDeSortie);
    const QString leaving = gone != 0 && gone != depart ? departParTransfert : QString();

    std::vector<LigneSelection> moves;
    const auto add = [&](LigneSelection move, DayNumber came, DayNumber left,
                         const QString& transfert) {
        if (came == 0 && left == 0)
            return;
        move.periode = {came, left};
        move.libellePeriode = transfert;
        moves.push_back(std::move(move));
    };
    if (entree == 0 || entree == embauche || isBefore(entree, debut)) {
        if (hired != 0 || gone != 0)
            add(placeLe(hired != 0 ? hired : gone, ligne), hired, gone, leaving);
    } else {
        const std::vector<Sejour> sejours = sejoursDe(ligne, personne);
        for (std::size_t i = 0; i < sejours.size(); ++i) {
            const auto& [lieu, arrivee] = sejours[i];
            const QString coming = arrivee == embauche ? QString() : arriveeParTransfert;
            if (i + 1 == sejours.size()) {
                add(lieu, within(arrivee), gone, gone != 0 ? leaving : coming);
            } else {
                // Both establishments declare the move in the month of the arrival.
                const DayNumber next = within(sejours[i + 1].arrivee);
                add(lieu, within(arrivee), 0, coming);
                add(lieu, 0, next != 0 ? addDays(next, -1) : DayNumber(0), departParTransfert);
            }
        }
    }
    if (!moves.empty() &&
        codeMouvement(TypeTable::NatureContrat, natureDuContrat(personne)) == contratSansMouvement)
        moves.clear();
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

bool TObjetMouvements::estDernierMoisClos()
{
    return addDays(DonneFinDeMois(debut), 1) == DonneDatesPeriodeCourante().debut;
}

std::map<QString, TObjetMouvements::Comptes> TObjetMouvements::presentsAuSoir(DayNumber jour)
{
    std::map<QString, Comptes> presents;
    for (const F_SAL& salarie : records(apart_.add<F_SAL>(), 1)) {
        LIRE_SAL(apart_, salarie.SA_No_Salarie, LireSal::Fiche);
        const F_RENSSAL& fiche = *apart_.add<F_RENSSAL>();
        // Whoever leaves that day is no longer there.
        const std::vector<TPresenceSociete> presences = presencesDe(fiche, {jour, jour});
        if (presences.empty() || presences.back().DateDepart == jour)
            continue;
        const F_RENSSAL personne = ficheAuJour(fiche, jour);
        if (codeMouvement(TypeTable::NatureContrat, natureDuContrat(personne)) ==
            contratSansMouvement)
            continue;
        LigneSelection sienne{.salarie = salarie};
        sienne.salarie.ET_Etablissement = personne.FP_Etab_.Code;
        Comptes& place = presents[placeLe(jour, sienne).salarie.ET_Etablissement];
        ++(salarie.SA_Civilite ? place.femmes : place.hommes);
    }
    return presents;
}

std::map<QString, TObjetMouvements::Comptes> TObjetMouvements::comptesDeTous()
{
    std::vector<LigneSelection> all;
    for (const F_SAL& salarie : records(apart_.add<F_SAL>(), 1))
        std::ranges::move(mouvementsDe({.salarie = salarie}), std::back_inserter(all));
    return count(all);
}

QStringList TObjetMouvements::moisNonDeclares()
{
    // What was before its first payslip here, another program has declared.
    DayNumber first = debut;
    for (const F_HAFF& bulletin : records(apart_.add<F_HAFF>(), 1)) {
        if (bulletin.HA_No_Cloture != 0 && isBefore(bulletin.HA_Date, first))
            first = bulletin.HA_Date;
    }
    const Periode declared = periode();
    QStringList months;
    const auto site = apart_.add<F_ETA>();
    for (DayNumber month = std::max(DonneDatesPeriodeCourante().debut, DonneDebutDeMois(first));
         isBefore(month, declared.debut); month = AjouteMois(month, 1)) {
        setPeriode({month, DonneFinDeMois(month)});
        const int rank = rangDansAnneeDePaie(DateDepuisJour(month).mois) - 1;
        for (const auto& [code, moves] : comptesDeTous()) {
            if (releves_.contains(code) && ChercheEtablissement(site, code) &&
                (site->ET_.EntreeMois[rank] != moves.entrees ||
                 site->ET_.SortieMois[rank] != moves.sorties))
                months << QString("%1 (%2)").arg(libelleDePeriode(periode()), code.trimmed());
        }
    }
    setPeriode(declared);
    return months;
}

void TObjetMouvements::prepareReleves()
{
    const std::map<QString, Comptes> everybody = comptesDeTous();
    std::map<QString, Comptes> presents = presentsAuSoir(addDays(debut, -1));

    releves_.clear();
    const auto site = apart_.add<F_ETA>();
    for (const auto& [code, moves] : count(lignes)) {
        if (!ChercheEtablissement(site, code))
            SVIDER(site);
        const auto known = everybody.find(code);
        releves_[code] = {.mouvements = moves,
                          .complet = known != everybody.end() && known->second == moves,
                          .hommes = presents[code].hommes,
                          .femmes = presents[code].femmes,
                          .inspection = site->ET_AdresseDDTE_};
    }
}

bool TObjetMouvements::SelectionAutorisee()
{
    if (!fenetre.ouvreEcran)
        return true;
    if (const QStringList months = moisNonDeclares();
        !months.isEmpty() && MAIN_AfficheBoite(Boite::Question, programText(u"EDIMVT"),
                                               listeAbregee(months)) != Reponse::Oui)
        return false;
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

// The months that follow have the counts of then too, until their own statement.
bool TObjetMouvements::writeEffectifs()
{
    const int month = estDernierMoisClos() ? 0 : rangDansAnneeDePaie(DateDepuisJour(debut).mois);
    const int current = rangDansAnneeDePaie(parametresPaie().PP_MoisEnCours);
    std::vector<std::map<QString, Comptes>> presents; // when each month ends, from that one
    for (int later = month; later <= current; ++later)
        presents.push_back(presentsAuSoir(addDays(AjouteMois(debut, later - month + 1), -1)));
    Transaction transaction;
    const auto site = apart_.add<F_ETA>();
    for (const auto& [code, releve] : releves_) {
        if (!releve.complet || !ChercheEtablissement(site, code))
            continue;
        auto& months = site->ET_;
        for (int later = month; later <= current; ++later) {
            const Comptes& there = presents[later - month][code];
            (later == 0 ? site->ET_EffectifHommeFinAnnee : months.EffectifHomme[later - 1]) =
                there.hommes;
            (later == 0 ? site->ET_EffectifFemmeFinAnnee : months.EffectifFemme[later - 1]) =
                there.femmes;
        }
        site->ET_EffectifHomme = months.EffectifHomme[current - 1];
        site->ET_EffectifFemme = months.EffectifFemme[current - 1];
        const Comptes& moves = releve.mouvements;
        if (month != 0) {
            months.EntreeMois[month - 1] = moves.entrees;
            months.SortieMois[month - 1] = moves.sorties;
        }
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
