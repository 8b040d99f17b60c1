#include "features/reports/payroll/staff/staff_movements.h"

#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/employee/employee_access.h"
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
#include "toolkit/common/code_fields.h"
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

int sheetsFor(int lines)
{
    return std::max((lines + lignesParFeuillet - 1) / lignesParFeuillet, 1);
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
    bindComputed("veille", [this] { return Day(addDays(debut, -1)); });
    bindComputed("dernierJour", [this] { return Day(fin); });
    bindComputed("effectifDebut", [this] { return releve_.hommes + releve_.femmes; });
    bindComputed("hommes", [this] { return releve_.hommes + releve_.mouvements.hommes; });
    bindComputed("femmes", [this] { return releve_.femmes + releve_.mouvements.femmes; });
    bindComputed("effectifFin", [this] {
        const ComptesDePersonnel& moves = releve_.mouvements;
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
        return personnel_.motif(TypeTable::Nationalite, QString::number(fiche->FP_.Nation)).code;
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
    bindComputed("motifEntree", [this, move] { return motifDEntree(move(), *fiche).code; });
    bindComputed("motifSortie", [this, move] { return motifDeSortie(move(), *fiche).code; });
    bindComputed("legende", [this] { return releve_.legende.join("  ·  "); });
}

// --- The reasons

namespace {

F_RENSSAL ficheDe(const LigneSelection& move, const F_RENSSAL& fiche)
{
    const DayNumber jour = move.periode.debut != 0 ? move.periode.debut : move.periode.fin;
    return jour != 0 ? ficheAuJour(fiche, jour) : fiche;
}

} // namespace

F_RENSSAL TObjetMouvements::ficheDeLaLigne()
{
    return ficheDe(colonnes.front().ligne, *fiche);
}

MotifDeMouvement TObjetMouvements::motifDEntree(const LigneSelection& move, const F_RENSSAL& fiche)
{
    if (Transfert(move.rang) == Transfert::Venu)
        return {"TE", programText(u"EDIMTE")};
    return Transfert(move.rang) == Transfert::Aucun
               ? personnel_.motif(TypeTable::NatureContrat, natureDuContrat(ficheDe(move, fiche)))
               : MotifDeMouvement();
}

MotifDeMouvement TObjetMouvements::motifDeSortie(const LigneSelection& move, const F_RENSSAL& fiche)
{
    if (move.periode.fin == 0)
        return {};
    return Transfert(move.rang) == Transfert::Parti
               ? MotifDeMouvement{"TS", programText(u"EDIMTS")}
               : personnel_.motif(TypeTable::MotifDepart,
                                  ficheDe(move, fiche).FP_Societe_.MotifDepart);
}

// In the month that is declared, of that stay: by his closed payslips, then by the open one.
Periode TObjetMouvements::joursPayes()
{
    Periode paid;
    const auto stay = ficheDeLaLigne().FP_Societe_;
    const DayNumber sortie = colonnes.front().ligne.periode.fin;
    const DayNumber lastDay = sortie != 0 ? sortie : stay.DateDepart.get();
    const auto count = [&](DayNumber first, DayNumber last) {
        if (isBefore(last, stay.DateDEmbauche) || (lastDay != 0 && isBefore(lastDay, first)))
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

std::vector<LigneSelection> TObjetMouvements::mouvementsDe(const LigneSelection& ligne)
{
    std::vector<LigneSelection> rows;
    for (const MouvementDePersonnel& move : personnel_.mouvementsDe(ligne.salarie, {debut, fin})) {
        LigneSelection& row = rows.emplace_back(ligne);
        row.salarie = move.salarie;
        row.periode = {move.entree, move.sortie};
        row.rang = int(move.transfert);
    }
    return rows;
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

// --- The head-counts

bool TObjetMouvements::estDernierMoisClos()
{
    return addDays(DonneFinDeMois(debut), 1) == DonneDatesPeriodeCourante().debut;
}

QStringList TObjetMouvements::moisNonDeclares()
{
    QStringList months;
    const auto site = apart_.add<F_ETA>();
    // What was before its first month here, another program has declared.
    for (DayNumber month = std::max(DonneDatesPeriodeCourante().debut, premierMoisPaye());
         isBefore(month, debut); month = AjouteMois(month, 1)) {
        const Periode days{month, DonneFinDeMois(month)};
        const int rank = rangDansAnneeDePaie(DateDepuisJour(month).mois) - 1;
        for (const auto& [code, moves] : personnel_.comptesDeTous(days)) {
            if (releves_.contains(code) && ChercheEtablissement(site, code) &&
                (site->ET_.EntreeMois[rank] != moves.entrees ||
                 site->ET_.SortieMois[rank] != moves.sorties))
                months << QString("%1 (%2)").arg(libelleDePeriode(days),
                                                 libelleCode(NatureCode::Etablissement, code));
        }
    }
    return months;
}

void TObjetMouvements::prepareReleves()
{
    const ComptesParEtablissement everybody = personnel_.comptesDeTous(periode());
    ComptesParEtablissement presents = personnel_.presentsAuSoir(addDays(debut, -1));
    ComptesParEtablissement chosen;
    std::map<QString, QStringList> legendes;
    for (const LigneSelection& move : lignes) {
        const QString code = move.salarie.ET_Etablissement;
        MouvementsDuPersonnel::count(
            chosen,
            {.salarie = move.salarie, .entree = move.periode.debut, .sortie = move.periode.fin});
        LIRE_SAL(apart_, move.salarie.SA_No_Salarie, LireSal::Fiche);
        const F_RENSSAL personne = *apart_.add<F_RENSSAL>();
        for (const MotifDeMouvement& motif :
             {motifDEntree(move, personne), motifDeSortie(move, personne)}) {
            const QString line = motif.code + " : " + motif.titre;
            if (!motif.code.isEmpty() && !legendes[code].contains(line))
                legendes[code] << line;
        }
    }

    releves_.clear();
    const auto site = apart_.add<F_ETA>();
    for (const auto& [code, moves] : chosen) {
        if (!ChercheEtablissement(site, code))
            SVIDER(site);
        const auto known = everybody.find(code);
        releves_[code] = {.mouvements = moves,
                          .complet = known != everybody.end() && known->second == moves,
                          .hommes = presents[code].hommes,
                          .femmes = presents[code].femmes,
                          .legende = legendes[code],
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
            partial << libelleCode(NatureCode::Etablissement, code);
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
    std::vector<ComptesParEtablissement> presents; // when each month ends, from that one
    for (int later = month; later <= current; ++later)
        presents.push_back(
            personnel_.presentsAuSoir(addDays(AjouteMois(debut, later - month + 1), -1)));
    Transaction transaction;
    const auto site = apart_.add<F_ETA>();
    for (const auto& [code, releve] : releves_) {
        if (!releve.complet || !ChercheEtablissement(site, code))
            continue;
        auto& months = site->ET_;
        for (int later = month; later <= current; ++later) {
            const ComptesDePersonnel& there = presents[later - month][code];
            (later == 0 ? site->ET_EffectifHommeFinAnnee : months.EffectifHomme[later - 1]) =
                there.hommes;
            (later == 0 ? site->ET_EffectifFemmeFinAnnee : months.EffectifFemme[later - 1]) =
                there.femmes;
        }
        site->ET_EffectifHomme = months.EffectifHomme[current - 1];
        site->ET_EffectifFemme = months.EffectifFemme[current - 1];
        const ComptesDePersonnel& moves = releve.mouvements;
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
