#include "core/payroll/events/input_grids.h"

#include "core/database/company/bases.h"
#include "core/database/own-format/own_files.h"
#include "core/datamodel/company/company_folders.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/work_records/F_COLGRILLE.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/plan_text.h"
#include "core/payroll/employees/criteria.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/recording.h"
#include "core/payroll/events/time_batch.h"
#include "core/payroll/events/time_tables.h"
#include "core/platform/paths.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/program.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"

#include <QDir>
#include <QRandomGenerator>

#include <algorithm>

namespace ravo {

namespace {

constexpr auto CatalogueName = "VRDGP.CRT";
constexpr int EventColumns = 210; // the group of every column
constexpr int Growth = 100;

std::span<Byte, PlacesAuMenu> menuPlaces()
{
    static_assert(sizeof ParametresUtilisateurSociete == PlacesAuMenu);
    return std::span<Byte, PlacesAuMenu>(reinterpret_cast<Byte*>(&ParametresUtilisateurSociete),
                                         PlacesAuMenu);
}

constexpr auto FilePrefix = "SG";
constexpr int NumberWidth = 3;
constexpr auto FileSuffix = "GHR.";

QString filePrefix(int grille)
{
    return FilePrefix + QString::number(grille).rightJustified(NumberWidth, u'0');
}

// A work line starts with the head of an event.
std::span<Byte> headOf(F_GHRSAL& evenement)
{
    return {reinterpret_cast<Byte*>(&evenement.SA_No_Salarie), sizeof F_GHRSALGS::GS_Evenement};
}

F_GHRSALGS storedForm(LigneDeGrille ligne)
{
    F_GHRSALGS stored;
    stored.NoEnreg = ligne.position;
    std::ranges::copy(headOf(ligne.evenement), stored.GS_Evenement.bytes);
    stored.SA_Matricule = ligne.matricule;
    for (int rang = 0; rang < int(stored.GS_Affectations.size()); ++rang)
        stored.GS_Affectations[rang] = affectationDe(ligne.evenement, rang);
    return stored;
}

LigneDeGrille lineOf(const F_GHRSALGS& stored)
{
    LigneDeGrille ligne{stored.NoEnreg, stored.SA_Matricule, {}};
    std::ranges::copy(stored.GS_Evenement.bytes, headOf(ligne.evenement).begin());
    for (int rang = 0; rang < int(stored.GS_Affectations.size()); ++rang)
        affectationDe(ligne.evenement, rang) = stored.GS_Affectations[rang];
    return ligne;
}

LigneDeGrille proposedLine(const F_SAL& salarie, const F_GHR& nature)
{
    LigneDeGrille ligne{.matricule = salarie.SA_Matricule};
    ligne.evenement.SA_No_Salarie = salarie.SA_No_Salarie;
    giveNatureTo(ligne.evenement, nature);
    return ligne;
}

// Whether another line is for the same employee and nature.
auto sameAs(const LigneDeGrille& ligne)
{
    return [&ligne](const LigneDeGrille& autre) {
        return autre.matricule == ligne.matricule &&
               autre.evenement.NE_CodeNature == ligne.evenement.NE_CodeNature;
    };
}

bool isInThePayroll(const F_SAL& salarie)
{
    return salarie.SA_Etat_Paie != EtatPaie::HorsPaie && salarie.SA_Etat_Paie != EtatPaie::Parti;
}

bool isComplete(const F_GHRSAL& e)
{
    return e.SA_No_Salarie != 0 && !e.NE_CodeNature.isBlank() && e.EV_PeriodeDebut != 0 &&
           e.EV_PeriodeFin >= e.EV_PeriodeDebut &&
           (e.CT_Nombre.isCode() || e.CT_Nombre.value() != 0) && affectationsCompletes(e);
}

// A blank upper bound is none.
bool isSelected(const F_SAL& salarie, const F_PARFOR_GHR_PGRI& grille)
{
    const auto& selection = grille.GG_.Gril_.Lig_.Sal;
    const auto criteres =
        std::span(selection.SE_Ventil)
            .first(std::min<std::size_t>(selection.SE_NbCriteres, selection.SE_Ventil.size()));
    return isInThePayroll(salarie) && std::ranges::all_of(criteres, [&](const auto& critere) {
               const int genre =
                   isCritereDAffectation(critere.No) ? critere.No : GenreCritere::Matricule;
               const QString valeur = foldText(valeurDuCritere(salarie, genre).trimmed());
               return valeur >= foldText(critere.BorneInf.text().trimmed()) &&
                      (critere.BorneSup.isBlank() ||
                       valeur <= foldText(critere.BorneSup.text().trimmed()));
           });
}

} // namespace

void installCatalogueDesColonnes()
{
    const std::vector<PlanEntry> entries = readPlanFile(dataFolder() + "input-grids/colonnes.txt");
    const File<F_COLGRILLE> catalogue;
    bool done = opened(SCREERFICHIER(F_COLGRILLE::table(), CatalogueName, Growth)) &&
                opened(SOUVRIR(catalogue, CatalogueName));
    for (int rank = 0; done && rank < int(entries.size()); ++rank) {
        static const std::map<QString, int> classes{{"natures", EnTeteNature},
                                                    {"salaries", EnTeteSalarie},
                                                    {"obligatoire", ColonneObligatoire},
                                                    {"facultative", ColonneFacultative}};
        const PlanEntry& entry = entries[rank];
        if (entry.clauses.size() != 1 || !classes.contains(entry.clauses.front().keyword))
            entry.refuse("classe inconnue");
        *catalogue = {};
        catalogue->CG_Classe = Byte(classes.at(entry.clauses.front().keyword));
        catalogue->CG_Rang = rank;
        catalogue->CG_Cle = 1;
        catalogue->CG_Groupe = EventColumns;
        catalogue->CG_Numero = Byte(entry.number(ColonneFacultative));
        catalogue->CG_Titre = entry.title;
        done = written(SCREER(catalogue));
    }
    if (!done)
        throw Error("Impossible d'écrire " + productPath(CatalogueName) + '.');
}

std::vector<ColonneDeGrille> catalogueDesColonnes()
{
    std::vector<ColonneDeGrille> colonnes;
    const File<F_COLGRILLE> catalogue;
    if (!opened(SOUVRIRREPARER(catalogue, CatalogueName)))
        return colonnes;
    for (const F_COLGRILLE& colonne : records(catalogue, 1))
        colonnes.push_back({colonne.CG_Numero, colonne.CG_Classe, colonne.CG_Titre});
    return colonnes;
}

std::vector<ColonneDeGrille> colonnesParDefaut(int enTete)
{
    std::vector<ColonneDeGrille> colonnes = catalogueDesColonnes();
    std::erase_if(colonnes, [=](const ColonneDeGrille& colonne) {
        return colonne.classe == enTete || colonne.classe == ColonneFacultative;
    });
    return colonnes;
}

std::vector<ColonneDeGrille> colonnesDe(const F_PARFOR_GHR_PGRI& fiche)
{
    const auto& grille = fiche.GG_.Gril_;
    const std::vector<ColonneDeGrille> catalogue = catalogueDesColonnes();
    std::vector<ColonneDeGrille> colonnes;
    for (int rank = 0; rank < std::min<int>(grille.NbColonnes, grille.Col_.size()); ++rank) {
        const auto known =
            std::ranges::find(catalogue, grille.Col_[rank].CodeChamps, &ColonneDeGrille::numero);
        if (known != catalogue.end())
            colonnes.push_back(*known);
    }
    return colonnes;
}

bool setColonnes(F_PARFOR_GHR_PGRI& fiche, const std::vector<ColonneDeGrille>& colonnes)
{
    auto& grille = fiche.GG_.Gril_;
    if (colonnes.size() > grille.Col_.size())
        return false;
    grille.NbColonnes = int(colonnes.size());
    grille.Col_ = {};
    for (std::size_t rank = 0; rank < colonnes.size(); ++rank)
        grille.Col_[rank] = {EventColumns, Byte(colonnes[rank].numero)};
    return true;
}

int grilleDuMenu(int place)
{
    return menuPlaces()[place];
}

std::optional<int> placeAuMenu(int grille)
{
    const auto place = std::ranges::find(menuPlaces(), grille);
    return place == menuPlaces().end() ? std::nullopt
                                       : std::optional<int>(place - menuPlaces().begin());
}

void metsAuMenu(int grille, bool present)
{
    LitParametresUtilisateurSociete();
    const std::optional<int> own = placeAuMenu(grille);
    const std::optional<int> place = present && !own ? placeAuMenu(0) : own;
    if (!place)
        return;
    menuPlaces()[*place] = Byte(present ? grille : 0);
    EcritParametresUtilisateurSociete();
}

void oublieGrille(int grille)
{
    metsAuMenu(grille, false);
    QDir folder(DonneRepertoireSociete());
    for (const QString& name : folder.entryList({filePrefix(grille) + '*'}, QDir::Files))
        folder.remove(name);
}

QStringList grillesCompletes(DayNumber jusquAu)
{
    QStringList titres;
    const QDir folder(DonneRepertoireSociete());
    const QString names = FilePrefix + QString(NumberWidth, u'?') + FileSuffix + '*';
    for (const QString& name : folder.entryList({names}, QDir::Files, QDir::Name)) {
        F_PARFOR_GHR_PGRI grille;
        const File<F_GHRSALGS> lignes;
        const int numero = QStringView(name).mid(qstrlen(FilePrefix), NumberWidth).toInt();
        if (!Get_PARFOR(numero, grille) || !opened(SOUVRIR(lignes, folder.filePath(name))))
            continue;
        bool waits = false;
        for (const F_GHRSALGS& stored : records(lignes, 0)) {
            const F_GHRSAL evenement = lineOf(stored).evenement;
            waits |= isComplete(evenement) && !isBefore(jusquAu, evenement.EV_PeriodeDebut);
        }
        const QString user = name.section('.', -1);
        const QString titre = grille.GG_.Gril_.Intitule;
        if (waits)
            titres << (user == userFileTag() ? titre : titre + " (" + user + ')');
    }
    return titres;
}

LignesDeGrille::LignesDeGrille(const F_PARFOR_GHR_PGRI& grille)
    : grille_(grille), nom_(DonneRepertoireSociete() + filePrefix(grille.GG_IndiceFiche) +
                            FileSuffix + userFileTag())
{
    if (!open())
        return;
    for (const F_GHRSALGS& stored : records(fichier_, 0)) {
        const LigneDeGrille ligne = lineOf(stored);
        (isCancelled(ligne.evenement) ? retirees_ : lignes).push_back(ligne);
    }
    if (!dropValidated())
        SFERMER(fichier_);
    else if (!lignes.empty())
        periode = {lignes.front().evenement.EV_PeriodeDebut,
                   lignes.front().evenement.EV_PeriodeFin};
}

LignesDeGrille::~LignesDeGrille()
{
    if (!fichier_)
        return;
    SFERMER(fichier_);
    if (lignes.empty())
        QFile::remove(nom_);
}

bool LignesDeGrille::open()
{
    return (QFile::exists(nom_) || opened(SCREERFICHIER(F_GHRSALGS::table(), nom_, Growth))) &&
           opened(SOUVRIRREPARER(fichier_, nom_));
}

// A validation that was cut short may have made the events of lines that it had no time to delete.
bool LignesDeGrille::dropValidated()
{
    const auto evenements = openFile<F_GHRSAL>();
    return takeOffAll([&](const LigneDeGrille& ligne) {
        const F_GHRSAL& own = ligne.evenement;
        return own.EV_NoLot != 0 &&
               std::ranges::count(
                   evenementsFinissant(evenements, own.SA_No_Salarie, {1, DateSansFin}),
                   own.EV_NoLot.get(), [](const F_GHRSAL& e) { return e.EV_NoLot.get(); }) != 0;
    });
}

bool LignesDeGrille::propose(const F_GHR& nature, int droit)
{
    std::vector<LigneDeGrille> proposees;
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        if (isSelected(salarie, grille_) &&
            UFILED_FonctionAutorisee(droit, salarie.SA_Confidentialite))
            proposees.push_back(proposedLine(salarie, nature));
    }
    return propose(proposees);
}

bool LignesDeGrille::propose(const F_SAL& salarie)
{
    std::vector<LigneDeGrille> proposees;
    const auto natures = openFile<F_GHR>();
    const auto& choisies = grille_.GG_.Gril_.Lig_;
    for (int rank = 0; rank < std::min<int>(choisies.Nb, choisies.TabNatures.size()); ++rank) {
        if (readNature(natures, choisies.TabNatures[rank]))
            proposees.push_back(proposedLine(salarie, natures));
    }
    return propose(proposees);
}

bool LignesDeGrille::propose(const std::vector<LigneDeGrille>& proposees)
{
    const auto isIn = [](const std::vector<LigneDeGrille>& autres, const LigneDeGrille& ligne) {
        return std::ranges::any_of(autres, sameAs(ligne));
    };
    if (!remove(
            [&](const LigneDeGrille& ligne) { return !isIn(proposees, ligne) && !isBegun(ligne); }))
        return false;
    for (const LigneDeGrille& proposee : proposees) {
        if (!isIn(lignes, proposee) && !isIn(retirees_, proposee) && !add(proposee))
            return false;
    }
    std::ranges::stable_sort(lignes, {}, [&](const LigneDeGrille& ligne) {
        return std::ranges::find_if(proposees, sameAs(ligne)) - proposees.begin();
    });
    return true;
}

bool LignesDeGrille::takeOff(RecordNumber position)
{
    const auto ligne = std::ranges::find(lignes, position, &LigneDeGrille::position);
    LigneDeGrille retiree{.position = position, .matricule = ligne->matricule};
    retiree.evenement.NE_CodeNature = ligne->evenement.NE_CodeNature;
    retiree.evenement.EV_FlagsControl.set(EtatEvenement::Annule);
    *fichier_ = storedForm(retiree);
    if (!written(SMODIFIER(fichier_)))
        return false;
    lignes.erase(ligne);
    retirees_.push_back(retiree);
    return true;
}

bool LignesDeGrille::takeOffAll(const std::function<bool(const LigneDeGrille&)>& visee)
{
    std::vector<RecordNumber> positions;
    for (const LigneDeGrille& ligne : lignes) {
        if (visee(ligne))
            positions.push_back(ligne.position);
    }
    return std::ranges::all_of(positions, [this](RecordNumber each) { return takeOff(each); }) &&
           (!lignes.empty() || remove([](const LigneDeGrille&) { return true; }));
}

bool LignesDeGrille::add(LigneDeGrille ligne)
{
    if (const FileCounts counts = SFINFO(fichier_); counts.freePlaces == 0)
        SAGRANDIR(fichier_, counts.used + Growth);
    ligne.evenement = evenementDe(ligne);
    ligne.evenement.EV_NoLot = 0;
    *fichier_ = storedForm(ligne);
    if (!written(SCREER(fichier_)))
        return false;
    lignes.push_back(lineOf(*fichier_));
    return true;
}

bool LignesDeGrille::reecrit(LigneDeGrille& ligne)
{
    ligne.evenement = evenementDe(ligne);
    ligne.evenement.EV_FlagsControl.set(EtatEvenement::Incomplet, !complete(ligne));
    *fichier_ = storedForm(ligne);
    return written(SMODIFIER(fichier_));
}

bool LignesDeGrille::remove(const std::function<bool(const LigneDeGrille&)>& visee)
{
    bool done = true;
    for (std::vector<LigneDeGrille>* each : {&lignes, &retirees_}) {
        std::erase_if(*each, [&](const LigneDeGrille& ligne) {
            if (!done || !visee(ligne))
                return false;
            return done = hasRecord(readRecord(fichier_, ligne.position)) &&
                          written(SDETRUIRE(fichier_));
        });
    }
    return done;
}

F_GHRSAL LignesDeGrille::evenementDe(const LigneDeGrille& ligne) const
{
    F_GHRSAL evenement = ligne.evenement;
    evenement.EV_NoGrille = grille_.GG_IndiceFiche;
    evenement.EV_FlagsControl = {};
    if (grille_.GG_.Gril_.AvecPeriode) {
        evenement.EV_PeriodeDebut = periode.debut;
        evenement.EV_PeriodeFin = periode.fin;
    }
    return evenement;
}

bool LignesDeGrille::complete(const LigneDeGrille& ligne) const
{
    return isComplete(evenementDe(ligne));
}

bool LignesDeGrille::isBegun(const LigneDeGrille& ligne) const
{
    LigneDeGrille saisie = ligne;
    saisie.evenement = evenementDe(ligne);
    LigneDeGrille proposee{.position = ligne.position, .matricule = ligne.matricule};
    proposee.evenement.SA_No_Salarie = ligne.evenement.SA_No_Salarie;
    if (const auto natures = openFile<F_GHR>(); readNature(natures, ligne.evenement.NE_CodeNature))
        giveNatureTo(proposee.evenement, *natures);
    proposee.evenement = evenementDe(proposee);
    return storedForm(saisie) != storedForm(proposee);
}

bool LignesDeGrille::validate(int droit, Bilan& bilan)
{
    if (!takeOffAll([this](const LigneDeGrille& ligne) { return !complete(ligne); }))
        return false;
    const int lot = QRandomGenerator::global()->bounded(1, std::numeric_limits<int>::max());
    QStringList matricules;
    for (LigneDeGrille& ligne : lignes) {
        ligne.evenement.EV_NoLot = lot;
        if (!reecrit(ligne))
            return false;
        matricules << ligne.matricule;
    }
    matricules.removeDuplicates();

    FileOwner fichiers;
    const BSEL_D_ChargeConstantesLocales donnees(fichiers);
    return std::ranges::all_of(matricules, [&](const QString& matricule) {
        return validateSalarie(fichiers, matricule, droit, bilan);
    });
}

bool LignesDeGrille::validateSalarie(FileOwner& fichiers, const QString& matricule, int droit,
                                     Bilan& bilan)
{
    const auto salarie = fichiers.files().add<F_SAL>();
    if (!found(ChercheSalarie(salarie, matricule)) ||
        !UFILED_FonctionAutorisee(droit, salarie->SA_Confidentialite)) {
        bilan.refus << matricule + " — " + programText(u"TPSINT");
        return true;
    }
    const auto isHis = [&](const LigneDeGrille& ligne) { return ligne.matricule == matricule; };
    LotDeTemps lot(fichiers);
    const IssueTemps issue = lot.process([&](ContexteEvaluation& contexte) {
        std::vector<F_GHRSAL> saisis;
        for (const LigneDeGrille& ligne : lignes) {
            if (isHis(ligne))
                saisis.push_back(evenementDe(ligne));
        }
        return std::ranges::all_of(saisis,
                                   [&](const F_GHRSAL& saisi) {
                                       return createEvenementSaisi(contexte, saisi, false);
                                   }) &&
               finishSaisie(contexte, saisis);
    });
    lot.commit();
    if (lot.nbFaits() == 0) {
        bilan.refus << matricule + " — " + raisonDuRefus(issue, lot.anomalies());
        return true;
    }
    if (!lot.anomalies().isEmpty())
        bilan.refus << matricule + " — " + lot.anomalies().join(" ; ");
    bilan.evenements += int(std::ranges::count_if(lignes, isHis));
    return takeOffAll(isHis);
}

} // namespace ravo
