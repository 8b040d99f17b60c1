// The rows of a report, their levels, and the columns that each pass takes from them.
#include "core/report-objects/report_run.h"

#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/tables/code_lookups.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/selection/generator_selection.h"
#include "core/report-objects/counted_payslips.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"

namespace ravo {

namespace {

constexpr int tableSansAffectation = 77;
constexpr int labelTotal = 109;

F_SAL placed(F_SAL salarie, const F_HAFF& bulletin)
{
    takeAffectation(salarie, bulletin);
    return salarie;
}

Colonne columnOfTotals(const LigneSelection& member, const GroupeTotal& groupe, int niveau,
                       const QString& libelle)
{
    Colonne colonne{.genre = niveau == 0 ? GenreColonne::Total : GenreColonne::Groupe,
                    .ligne = member,
                    .groupe = groupe,
                    .niveau = niveau};
    colonne.ligne.salarie.SA_Matricule = groupe.code;
    colonne.ligne.salarie.SA_Nom = libelle;
    colonne.ligne.salarie.SA_Prenom = {};
    colonne.ligne.libellePeriode.clear();
    return colonne;
}

} // namespace

void sortByOrder(std::vector<LigneSelection>& lignes, const Critere& order)
{
    const bool byName = order.No == GenreCritere::Nom || order.No == GenreCritere::NomDeNaissance;
    const auto key = [&](const LigneSelection& ligne) {
        const F_SAL& salarie = ligne.salarie;
        QStringList parts;
        if (byName)
            parts << foldText(salarie.SA_Nom.text()) << foldText(salarie.SA_Prenom.text());
        return parts << foldText(valeurDuCritere(salarie, order.No));
    };
    std::ranges::stable_sort(lignes, std::less(), key);
}

// --- Rows

void TObjetEditionGA::PrepareSelection()
{
    lignes.clear();
    if (!surSelection)
        return;
    if (traitement.trie && !traitement.unique && traitement.genreEntite == traitement.genreTrie)
        copySelection();
    else
        for (bool more = PasseAuPremierSalarie(traitement); more;
             more = PasseAuSalarieSuivant(traitement))
            lignes.push_back(
                {.salarie = *salarie, .entite = traitement.fichierEntites().recordNumber()});
    if (selectionManuelle && traitement.periode.debut != 0)
        addPlacesOfChosenEmployees();
}

// Whoever was deleted since the selection was made is left out.
void TObjetEditionGA::copySelection()
{
    const File<F_SAL> selection = traitement.tri.fichier();
    for (const F_SAL& copy : records(selection, IndexSelection::Tri)) {
        if (!LitEntiteTriee(traitement))
            continue;
        const RecordBytes values = selection.buffer().subspan(sizeof(F_SAL));
        lignes.push_back({.salarie = copy,
                          .valeursDeTri = QByteArrayView(values).toByteArray(),
                          .entite = traitement.fichierEntites().recordNumber()});
        if (traitement.genreEntite == GenreEntite::Salaries)
            run_->stored[copy.SA_Matricule] = *salarie;
    }
}

// An employee is ticked where he is now, which may not be where he was paid.
void TObjetEditionGA::addPlacesOfChosenEmployees()
{
    std::set<int> done;
    for (const LigneSelection& chosen : std::exchange(lignes, {})) {
        if (!done.insert(chosen.salarie.SA_No_Salarie).second)
            continue;
        standOn(chosen);
        std::vector<F_SAL> places;
        for (const F_HAFF& paid : run_->paie.bulletins(*salarie, {.periode = periode()})) {
            if (std::ranges::none_of(places, [&](const F_SAL& place) {
                    return OBJETEDI_TesteAffectation(place, paid);
                }))
                places.push_back(placed(chosen.salarie, paid));
        }
        const auto selected = [this](const F_SAL& place) {
            return TRIS_SalarieDansCriteres(place, traitement.criteres());
        };
        const bool byCriteria = std::ranges::any_of(places, selected);
        for (const F_SAL& place : places) {
            if (byCriteria && !selected(place))
                continue;
            lignes.push_back(chosen);
            lignes.back().salarie = place;
        }
    }
    if (std::ranges::all_of(lignes, &QByteArray::isEmpty, &LigneSelection::valeursDeTri))
        sortByOrder(lignes, dernierCritere(traitement.criteres()));
}

void TObjetEditionGA::orderRows()
{
    niveaux.clear();
    const auto criteres = criteresDe(traitement.criteres());
    for (const Critere& critere : criteres) {
        const bool isOrder = &critere == &criteres.back() && !critere.Rupture && !critere.Total;
        if (critere.No == critereSociete)
            run_->companyTotal = critere.Total;
        else if (!isOrder)
            niveaux.push_back(critere);
    }
    run_->openGroups.resize(niveaux.size());

    std::vector<std::pair<QStringList, std::size_t>> order;
    for (LigneSelection& ligne : lignes) {
        QStringList key;
        ligne.codes.clear();
        for (const Critere& niveau : niveaux) {
            ligne.codes << CodeDuNiveau(ligne, niveau.No);
            // The selection has its own order for names and for the generator's values.
            if (ligne.valeursDeTri.isEmpty() && niveau.No != GenreCritere::Nom &&
                niveau.No != GenreCritere::NomDeNaissance)
                key << foldText(ligne.codes.back()) << ligne.codes.back();
        }
        order.emplace_back(key, order.size());
    }
    std::ranges::stable_sort(order, std::less(), &decltype(order)::value_type::first);
    const std::vector<LigneSelection> unordered = std::exchange(lignes, {});
    for (const auto& [key, index] : order)
        lignes.push_back(unordered[index]);
}

QString TObjetEditionGA::labelOfPlace(const GroupeTotal& groupe)
{
    if (!isCritereDAffectation(groupe.critere))
        return {};
    if (groupe.critere == GenreCritere::Etablissement) {
        if (const auto site = run_->labels.add<F_ETA>(); ChercheEtablissement(site, groupe.code))
            return site->ET_Intitule;
    } else if (const auto unite = run_->labels.add<F_ORG>(); UTILGA_ChercheTable(
                   unite, groupe.critere - GenreCritere::Departement, groupe.code)) {
        return unite->OR_Intitule;
    }
    return LibelleCodeTable(tableSansAffectation, groupe.critere);
}

void TObjetEditionGA::standOn(const LigneSelection& ligne)
{
    courante_ = ligne;
    if (traitement.genreEntite != GenreEntite::Salaries) {
        readRecord(traitement.fichierEntites(), ligne.entite);
        return;
    }
    const auto stored = run_->stored.find(ligne.salarie.SA_Matricule);
    *salarie = stored == run_->stored.end() ? ligne.salarie : stored->second;
    readEtablissement(ligne.salarie.ET_Etablissement);
    RafraichitRequetesTraitement(traitement, EtapeParcours::Suivant);
}

void TObjetEditionGA::readEtablissement(const QString& code)
{
    if (etablissement->ET_Code.text() != code && !ChercheEtablissement(etablissement, code))
        SVIDER(etablissement);
}

void TObjetEditionGA::readSalarie(int mode)
{
    const int numero = salarie->SA_No_Salarie;
    if ((mode & LireSal::Fiche) && fiche->SA_No_Salarie == numero)
        mode &= ~LireSal::Fiche;
    if ((mode & LireSal::Cumuls) && Get_PCumulSalarie(files()).key() == numero)
        mode &= ~LireSal::Cumuls;
    if ((mode & LireSal::Bulletin) && Get_PBulletinSalarie(files()).key() == numero)
        mode &= ~LireSal::Bulletin;
    if (mode != 0)
        LIRE_SAL(files(), numero, mode);
}

ContexteEvaluation& TObjetEditionGA::evaluation()
{
    if (!run_->evaluation) {
        run_->evaluation.emplace(*this);
        run_->evaluation->debutPeriode = debut;
        run_->evaluation->finPeriode = run_->evaluation->dateDePaie = fin;
    }
    return *run_->evaluation;
}

// False when there is none from the next row on.
bool TObjetEditionGA::reachAcceptedRow()
{
    for (; run_->next < lignes.size() && !mustStop(); ++run_->next) {
        standOn(lignes[run_->next]);
        if (Accepte())
            return true;
    }
    return false;
}

// --- Columns

Colonne* TObjetEditionGA::colonne(int numero)
{
    return numero >= 1 && numero <= std::ssize(colonnes) ? &colonnes[numero - 1] : nullptr;
}

Colonne* TObjetEditionGA::colonneDe(const DescripteurChamp& champ)
{
    return colonne(std::max(DeuxChiffresEnNombre(champ.Code), 1));
}

// When no pass is left, the columns stay those of the last one.
bool TObjetEditionGA::takeColumns()
{
    while (!mustStop()) {
        if (!run_->endedGroups.empty()) {
            takeTotals();
            return true;
        }
        if (run_->next >= lignes.size())
            break;
        takeEmployees();
        if (detail)
            return true;
    }
    return false;
}

void TObjetEditionGA::takeEmployees()
{
    colonnes.clear();
    phase = Phase::Salaries;
    debutDeRupture = std::exchange(run_->afterBreak, false);
    run_->breakStartedPage = std::exchange(run_->breakStartsPage, false);
    while (phase == Phase::Salaries && std::ssize(colonnes) < colonnesParPasse && !mustStop()) {
        const LigneSelection ligne = lignes[run_->next];
        // The same code in another outer group is another group.
        for (std::size_t level = run_->changedLevel + 1; level < niveaux.size(); ++level)
            totaux.forget(niveaux[level].No);
        noteGroupsOf(ligne);

        standOn(ligne);
        readSalarie(lecture);
        Colonne& taken = colonnes.emplace_back(Colonne{.ligne = ligne});
        AvantColonneSalarie(taken);
        const Periode own = ligne.periode;
        taken.periode = own.debut != 0 || own.fin != 0 ? own : periode();
        ApresLigne(taken);
        if (fenetre.avance && !fenetre.avance(ligne.salarie, int(lignes.size())))
            abandonne();

        ++run_->next;
        if (!reachAcceptedRow())
            run_->next = lignes.size();
        if (breaksAfter(ligne))
            phase = Phase::Rupture;
    }
    if (detail && run_->next >= lignes.size())
        addLastTotals();
    if (!colonnes.empty()) {
        standOn(colonnes.front().ligne);
        readSalarie(lecture);
    }
}

// The last totals stand beside the last employees when the page has room for all of them, and its
// heading names no group that they go beyond.
void TObjetEditionGA::addLastTotals()
{
    std::deque<Colonne>& ended = run_->endedGroups;
    const auto isBroken = [&](std::size_t niveau) {
        return niveaux[niveau].Rupture &&
               lignes.front().codes[niveau] != lignes.back().codes[niveau];
    };
    if (std::ssize(colonnes) + std::ssize(ended) > colonnesParPasse ||
        std::ranges::any_of(std::views::iota(std::size_t(0), niveaux.size()), isBroken))
        return;
    for (Colonne& total : std::exchange(ended, {})) {
        colonnes.push_back(std::move(total));
        colonnes.back().periode = periode();
    }
}

void TObjetEditionGA::noteGroupsOf(const LigneSelection& ligne)
{
    for (std::size_t level = 0; avecTotaux && level < niveaux.size(); ++level) {
        std::vector<Colonne>& open = run_->openGroups[level];
        const GroupeTotal groupe{niveaux[level].No, ligne.codes[level]};
        if (niveaux[level].Total && (open.empty() || open.back().groupe.code != groupe.code))
            open.push_back(columnOfTotals(ligne, groupe, int(level) + 1, LibelleDuGroupe(groupe)));
    }
}

// In a list, the totals of a group follow it. Side by side, the groups of a level wait for each
// other, until the group that holds them ends.
bool TObjetEditionGA::breaksAfter(const LigneSelection& ligne)
{
    if (run_->next >= lignes.size()) {
        queueTotals(0);
        if (avecTotaux && (avecTotalGeneral || run_->companyTotal)) {
            // Beside the only group, it would say the same again.
            if (colonnesParPasse > 1 && run_->endedGroups.size() == 1)
                run_->endedGroups.clear();
            run_->endedGroups.push_back(columnOfTotals(ligne, {}, 0, LibelleCodeC(labelTotal)));
        }
        return true;
    }
    const LigneSelection& next = lignes[run_->next];
    const std::size_t changed =
        std::ranges::mismatch(ligne.codes, next.codes).in1 - ligne.codes.begin();
    run_->changedLevel = changed;
    run_->afterBreak = run_->breakStartsPage = SelectionVide(ligne, next);
    for (const Critere& niveau : std::span(niveaux).subspan(changed)) {
        run_->afterBreak |= niveau.Rupture || niveau.Total;
        run_->breakStartsPage |= niveau.Rupture != 0;
    }
    queueTotals(colonnesParPasse > 1 ? changed + 1 : changed);
    return run_->afterBreak;
}

void TObjetEditionGA::queueTotals(std::size_t outermost)
{
    for (std::size_t level = niveaux.size(); level > outermost; --level)
        std::ranges::move(std::exchange(run_->openGroups[level - 1], {}),
                          std::back_inserter(run_->endedGroups));
}

// The total goes with the groups of the outermost level, which add up to it.
void TObjetEditionGA::takeTotals()
{
    std::deque<Colonne>& ended = run_->endedGroups;
    const int niveau = ended.front().niveau;
    const auto outermost = std::ranges::find_if(niveaux, [](const Critere& c) { return c.Total; });
    const bool withTotal = niveau == outermost - niveaux.begin() + 1;
    colonnes.clear();
    while (!ended.empty() && std::ssize(colonnes) < colonnesParPasse &&
           (ended.front().niveau == niveau || (ended.front().niveau == 0 && withTotal))) {
        colonnes.push_back(std::move(ended.front()));
        colonnes.back().periode = periode();
        ended.pop_front();
    }
    phase = Phase::Totaux;
    debutDeRupture = false;
    courante_ = colonnes.front().ligne;
    readEtablissement(courante_.salarie.ET_Etablissement);
}

// --- What a column was paid

LecteurDePaie& TObjetEditionGA::lecteurDePaie()
{
    return run_->paie;
}

bool TObjetEditionGA::OBJETEDI_TesteAffectation(const F_SAL& place, const F_HAFF& bulletin) const
{
    const F_SAL then = placed(place, bulletin);
    const auto same = [&](int critere) {
        return !isCritereDAffectation(critere) ||
               valeurDuCritere(place, critere) == valeurDuCritere(then, critere);
    };
    const SelectionGA* generator = traitement.garderSelectionGA ? selectionGACourante() : nullptr;
    if (generator && !generator->tris().empty())
        return std::ranges::all_of(affectationKinds(generator->tris()), same);
    return std::ranges::all_of(criteresDe(traitement.criteres()), same, &Critere::No);
}

DemandeCumul TObjetEditionGA::askFor(const Colonne& colonne) const
{
    if (modePeriode == ModePeriode::Bulletin || (!historique && modePeriode < ModePeriode::Dates))
        return {.selecteur = SelecteurPeriode(modePeriode)};
    DemandeCumul demande = askRapport(colonne.periode);
    // Otherwise he has a single row, which takes all his payslips.
    if (traitement.periode.debut != 0 && !traitement.unique)
        demande.filtre = [this, place = colonne.ligne.salarie](const F_SAL&, const F_HAFF& paid) {
            return OBJETEDI_TesteAffectation(place, paid);
        };
    return demande;
}

// The open payslip is where the employee is now, not where his row is.
const F_SAL& TObjetEditionGA::storedEmployee(const Colonne& colonne) const
{
    const auto stored = run_->stored.find(colonne.ligne.salarie.SA_Matricule);
    return stored == run_->stored.end() ? colonne.ligne.salarie : stored->second;
}

const RubriquesPayees& TObjetEditionGA::rubriquesDe(Colonne& colonne)
{
    if (!colonne.rubriques)
        colonne.rubriques = run_->paie.rubriques(storedEmployee(colonne), askFor(colonne));
    return *colonne.rubriques;
}

double TObjetEditionGA::OBJETEDI_ValeurColonne(Colonne& colonne, int cumul)
{
    if (!colonne.cumuls)
        colonne.cumuls = run_->paie.cumulsAcquis(storedEmployee(colonne), askFor(colonne));
    const auto value = colonne.cumuls->find(cumul);
    return value == colonne.cumuls->end() ? 0 : sansBruit(value->second);
}

void TObjetEditionGA::OBJETEDI_ConstruitCleTri(const Colonne& colonne, const CleTotal& cle,
                                               double montant)
{
    for (std::size_t level = 0; level < niveaux.size(); ++level)
        totaux.OBJETEDI_CumuleTotal({niveaux[level].No, colonne.ligne.codes[level]}, cle, montant);
    totaux.OBJETEDI_CumuleTotal({}, cle, montant);
}

} // namespace ravo
