// The base of the reports on employees (docs/batches.md): their selection, by criteria, by hand or
// by the report generator, whose sort fields are then the levels; the period, and the amounts paid.
//
// Unless it makes rows (computed_report.h), such a report prints in passes. A pass has a set of
// columns: the next employees, as many as the mask shows side by side, or the totals of groups that
// have ended. It walks the report's records for them, one step of `etat` at a time; each step sets
// the state whose blocks print next.
//
// employee_report.cpp runs it, generator_report.cpp asks the generator, report_loop.cpp has the
// steps, report_columns.cpp the rows and the columns, report_fields.cpp the handlers of masks and
// report_options.cpp those of screens.
#pragma once

#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/payroll/selection/generator_selection.h"
#include "core/payroll/selection/processing_context.h"
#include "core/report-objects/report.h"
#include "core/report-objects/report_column.h"
#include "core/report-objects/report_period.h"

#include <deque>
#include <set>

namespace ravo {

class ReadGuard;
struct ContexteEvaluation;

// What a kind of report does otherwise than most. Its description says it: see report_kinds.h.
struct TraitsEdition {
    // Its selection
    bool anticipe = false;           // of what is planned: the current month doesn't end its period
    bool datesLibres = false;        // its days can be typed whatever the period
    bool ecritures = false;          // of accounting entries, up to a day that can be typed
    bool exerciceAPart = false;      // an exercise is not a payroll year, and gives no days
    bool exerciceParDossier = false; // in a run over companies, each has its own payroll year
    bool caissesChoisissent = false; // its funds select the employees
    bool triDuGenerateur = false;    // it follows the order of the generator's selection
    // Its contents
    bool horsPaie = false;            // dates don't make it read payslips
    bool ecrituresDetaillees = false; // of entries by employee: it says whose payslips are missing
    bool sansSalarie = false;         // it prints even with nobody selected
    bool totauxNommes = false;        // "Total Établissement", and not "Établissement"
};

// The groups of fields that a report answers for.
namespace GroupeEdition {
constexpr int Colonne = 50;  // as "colonne.SA_Nom": F_SAL, for the column of the field's code
constexpr int Commun = 101;  // title and period: see report_options.cpp
constexpr int Options = 242; // the report's own options and values
} // namespace GroupeEdition

// States of the record loop. 41 to 59 and 99 are a report's own.
namespace Etat {
constexpr int Debut = 0, PremiereFiche = 2, Fiche = 3, FinGroupe = 4, TotauxGroupe = 5,
              FinDonnees = 7, TotauxGeneraux = 8, Remplissage = 12, Initial = 25, AvantFiches = 29,
              PremierSpecifique = 41, DernierSpecifique = 59, Cloture = 99;
} // namespace Etat

// The blocks that print unless a report chooses others.
namespace BlocEdition {
constexpr int Entete = 1, FicheVariante = 2, Fiche = 3, FinGroupe = 5, TotauxGroupe = 6,
              TotauxGeneraux = 7, PremiereFiche = 8, EnteteSalaries = 10, EnteteTotaux = 11,
              TotalDuNiveau = 12, TotalDeLEdition = 13, Remplissage = 18, DebutSalarie = 28;
} // namespace BlocEdition

enum class Phase { Salaries = 0, Rupture = 2, Totaux = 3 }; // Rupture: the last pass of a group
enum class Lancement { Continue = 0, Arret = 1 };

// The criterion that stands for the whole company: with `Total`, it asks for the total column.
constexpr int critereSociete = 10;

// Whether an item of that formula has for its base what one hour, day or piece costs, and no amount
// that has a sum.
bool baseIsPrice(int formule);

class TObjetEditionGA : public TObjetEdition {
public:
    TObjetEditionGA();
    ~TObjetEditionGA() override;

    // Once, on an object whose kind and mask are set: see createEdition().
    void prepare();
    // Runs the report, then any pass that it chains. Answers how the last one ended.
    ResultatEdition execute() override;

    // --- What it is

    int genre = 0;
    int sousGenre = 0;
    TraitsEdition traits;

    // --- Its options

    ModePeriode modePeriode = ModePeriode::Mois;
    Day debut;
    Day fin;
    // Amounts come from the payslips of the period, and not from the month's or the year's totals.
    bool historique = true;
    bool lignesAZero = false;
    int premiereCaisse = 0;
    int derniereCaisse = 9999;
    static constexpr int sansExercice = 10;
    int exercice = 0; // in years before the current one
    int exerciceCompare = sansExercice;
    // Of the accounting entries: booked payslips too, from a first day that may then be typed.
    bool dejaTransferes = false;
    // What the user has unticked. A report that offers the choice creates the set.
    std::optional<EnsembleMarques> exclus;            // items, natures, or accounting documents
    std::optional<EnsembleMarques> exclusSecondaires; // constants, or their entries

    // The options, by their names, that its screen proposes again as they were last printed.
    QStringList choixRetenus{"lignesAZero"};

    Periode periode() const { return {debut, fin}; }
    void setPeriode(Periode jours);
    // From `modePeriode`.
    void CalculePeriodeParDefaut();

    // --- Its selection

    ContexteTraitement traitement{*this};
    bool surSelection = true; // false: it has no employees, and a single pass
    bool selectionParPeriode =
        false;                      // with `historique`: those paid, in each place where they were
    bool selectionManuelle = false; // the user has ticked it

    void selectionModifiee() { traitement.aReconstruire = true; }
    // Makes the selection if it must be. True even when it is empty.
    virtual bool ConstruitSelection();
    // Set `traitement.avecSelectionGA` to ask for the report generator's current one.
    bool SelectionGAActive() const;
    // The record number of the only employee, unless others are ticked; 0: everybody.
    int seulSalarie = 0;
    // Whether an employee may be selected. It runs any number of times, so it writes and counts
    // nothing. With `force` the user asked for this very employee, and may be told why not.
    virtual bool ValideEvenement(const F_SAL& candidat, bool force);

    // The options screen closes.
    virtual void Termine() {}

    // --- How it prints

    bool enRangs = false;          // composeRangs() makes the rows, and there are no passes
    bool avecImpression = true;    // false: no job, and handler 888 is entered for each employee
    bool detail = true;            // false: employees have no pass, and file totals in ApresLigne
    bool avecTotaux = false;       // the levels that ask for it get their passes of totals
    bool avecTotalGeneral = false; // and the whole report its own
    bool pageParGroupe = false;    // each pass starts a page
    int lecture = 0;               // what of each employee is read: see LireSal
    // When not 0, SelectionAutorisee is asked once, before the job or the next page.
    int controleSortie = 0;
    bool relance = false; // set in TesteSelection: another run follows one that was made

    // These stand on the employee of the first column, and the place where he was paid.
    File<F_SAL> salarie = files().add<F_SAL>();
    File<F_RENSSAL> fiche = files().add<F_RENSSAL>();
    File<F_ETA> etablissement = files().add<F_ETA>();
    File<F_RUB> rubrique = files().add<F_RUB>(); // the item whose amounts the cells print

    ValueRef resolve(const DescripteurChamp& champ) override;

protected:
    // --- Creation, in this order

    virtual void Initialise() {}
    // Files, default options and imposed criteria.
    virtual void CreeEnvironnement();
    virtual void EnregistreGestionnaires() {}
    // For what bind() cannot give, such as a value that depends on the field's code.
    virtual ValueRef AdresseChamps242(const DescripteurChamp&) { return {}; }

    // --- A run, in this order

    // Checks the options and computes the period. An override then picks the mask.
    virtual Lancement LanceImpression();
    virtual void MemoriseChoix() {}
    // Fills `lignes`.
    virtual void PrepareSelection();
    // Before the job it may still set the destination. False ends the run.
    virtual bool SelectionAutorisee() { return true; }
    // May change `lignes`, which are then ordered by level.
    virtual void AvantTri() {}
    // Both follow any run, however it ended: see `resultat`.
    virtual void SupprimeFichiersTravail();
    // It may change `reponse`.
    virtual void TesteSelection(ScreenAnswer& /*reponse*/) {}

    // Asks for the name of a file that can be written, and sends the next job to it. It replaces
    // an earlier one only when it is whole. False when the user gives up.
    bool chooseFichier(QString& nom);
    // Ends the run at the next step, with nothing delivered. The caller tells the user why.
    void abandonne() { abandon_ = true; }

    // --- The records of a pass

    // Goes to the first record or the next. One that begins another group sets `retenue`, which
    // prints the totals of the former group; the call that follows finds `retenue` still set and
    // stays on that record. Setting it with no record left closes the last group.
    virtual bool FicheSuivante(bool premiere) { return premiere; }

    int etat = Etat::Initial;
    bool retenue = false;
    bool finDonnees = false;
    bool premiereDuGroupe = false;   // the current record
    bool variante = false;           // it prints with block 2, and not 3
    double facteur = 1;              // the sign of its amounts
    CleLigne cleLigne;               // under which they are filed
    bool nouvellePage = false;       // set in a step: the new state starts a page
    bool changementDeGroupe = false; // the next pass does

    virtual void EtapeAfficheFiche() {}
    virtual void EtapeVersTotauxGroupe() { etat = Etat::TotauxGroupe; }
    virtual void EtapeRazTotauxGroupe() { totauxGroupe.clear(); }
    virtual void EtapeFinGroupe();
    // No pass is left. To go on, set a state and answer true.
    virtual bool EtapeFinGroupeSansSuite() { return false; }
    virtual void EtapeRemplissage() { etat = Etat::TotauxGroupe; }
    // False ends the run.
    virtual bool EtapeSpecifique() { return false; }

    // Each adds to `blocs`. They are asked again after a page break, so they change nothing.
    virtual void BlocsDebutImpression(Blocs& blocs); // at the top of each page
    virtual void BlocsEtatDebut(Blocs&) {}
    virtual void BlocsPremiereFiche(Blocs& blocs) { blocs.set(BlocEdition::PremiereFiche); }
    virtual void BlocsFiche(Blocs& blocs);
    virtual void BlocsFicheVariante(Blocs& blocs) { blocs.set(BlocEdition::FicheVariante); }
    virtual void BlocsSpecifiques(Blocs&) {}

    // --- Rows, levels and columns

    std::vector<LigneSelection> lignes;
    std::vector<Critere> niveaux; // the criteria that group the rows, outermost first
    std::deque<Colonne> colonnes; // of this pass
    int colonnesParPasse = 1;     // the highest code among the mask's fields of handler 51
    Phase phase = Phase::Salaries;
    bool debutDeRupture = false; // this pass is the first of the report, or follows a break

    // Null beyond the columns of this pass. They count from 1; a field without a code has the
    // first.
    Colonne* colonne(int numero);
    Colonne* colonneDe(const DescripteurChamp& champ);
    // Whether the row of the selection that was just reached is printed.
    virtual bool Accepte() { return true; }
    // The row that `salarie` stands on: in Accepte, the one to judge.
    const LigneSelection& ligneCourante() const { return courante_; }
    // Reads what the buffers do not hold yet of `salarie`.
    void readSalarie(int mode);
    // For constants, on `salarie`. It lasts for the run.
    ContexteEvaluation& evaluation();

    // For reports that give an employee a line in each place where he was: whoever was anywhere
    // within the bounds is selected, and lieuDansLesBornes() then judges his lines.
    bool ConstruitSelectionPartout();
    bool lieuDansLesBornes(const F_SAL& place);
    // The generator's sort field that a criterion stands for; null for any other.
    const TriGA* triDuCritere(int critere) const;

    // A row's code for a criterion, and the label of that code.
    QString CodeDuNiveau(const LigneSelection& ligne, int critere);
    QString LibelleDuGroupe(const GroupeTotal& groupe);
    QString NomDuNiveau(int critere);
    // Despite its name: whether the report wants a break of its own between these two rows.
    virtual bool SelectionVide(const LigneSelection&, const LigneSelection&) { return false; }

    // For each employee, who is then the current one: before and after his column has its period.
    virtual void AvantColonneSalarie(Colonne&) {}
    virtual void ApresLigne(Colonne&) {}

    // --- Amounts

    TotauxEdition totaux;
    TotauxColonnes totauxGroupe;   // since the last group of records ended
    TotauxColonnes totauxGeneraux; // since the pass began
    double montantCourant = 0;     // of the current line, across its cells
    bool avecSigne = false;
    int dernierSens = -1; // of an accounting line: 0 debit, 1 credit

    // What the employee of a column was paid during its period, in its place.
    DemandeCumul askFor(const Colonne& colonne) const;
    const RubriquesPayees& rubriquesDe(Colonne& colonne);
    double OBJETEDI_ValeurColonne(Colonne& colonne, int cumul);
    bool OBJETEDI_TesteAffectation(const F_SAL& place, const F_HAFF& bulletin) const;
    LecteurDePaie& lecteurDePaie();
    // Adds an employee's amount to his group of each level, and to the whole report.
    void OBJETEDI_ConstruitCleTri(const Colonne& colonne, const CleTotal& cle, double montant);
    // For a handler that adds to a total: false when it runs again on the same record, as it does
    // when a later block of that record does not fit the page.
    bool premierPassage(const DescripteurChamp& champ);

    // A cell of an employee, a group, the total. The first gives the amounts of `rubrique` and the
    // others what EnregistreValeur filed, which has the sign of `facteur`.
    virtual double ValeurCumul(const CelluleEdition& cellule);
    virtual double ValeurRubriqueLigne(const CelluleEdition& cellule);
    virtual double ValeurRubrique(const CelluleEdition& cellule);
    void EnregistreValeur(const CelluleEdition& cellule, double valeur);
    // Whether those of several employees have a sum: the prices of an hour have none.
    virtual bool sAdditionne(const CelluleEdition& cellule) const;
    // Whether the cell enters the running totals of its column.
    virtual bool CompteDansLesTotaux(const CelluleEdition&) { return true; }
    // The one of the three that suits the column, with its sign. It files nothing.
    double valeurDe(const CelluleEdition& cellule);
    // The handler of the amount cells.
    virtual Answer printCellule(FieldCall& call);
    // Reads the establishment, or leaves it blank.
    void readEtablissement(const QString& code);

private:
    struct Run;

    ResultatEdition runOnce();
    bool checksOutput();
    ResultatEdition print();
    int readPass(DemandeFiche demande);
    Blocs blocksOfState();
    ResultatEdition process();
    bool mustStop() const;
    bool step();
    void startPass();
    void nextRecord();
    void leaveGroupTotals();
    bool nextPass();

    void copySelection();
    void addPlacesOfChosenEmployees();
    void orderRows();
    void standOn(const LigneSelection& ligne);
    bool reachAcceptedRow();
    bool takeColumns();
    void takeEmployees();
    void addLastTotals();
    void takeTotals();
    void noteGroupsOf(const LigneSelection& ligne);
    const F_SAL& storedEmployee(const Colonne& colonne) const;
    bool breaksAfter(const LigneSelection& ligne);
    void queueTotals(std::size_t outermost);

    QString labelOfPlace(const GroupeTotal& groupe);
    ValueRef commonValue(const DescripteurChamp& champ);
    void declareOptionFields();
    void declarePrintFields();
    Answer editsPeriodBound(FieldCall& call);
    Answer changesPeriodMode(FieldCall& call);
    Answer changesFundBound(FieldCall& call);
    void setPeriodeDesExercices();
    Answer printsCumul(FieldCall& call);
    Answer printsLevel(FieldCall& call);
    bool isInside(int niveau) const;
    QString levelCaption();
    QString describeLevels();
    void addToRunningTotals(const CelluleEdition& cellule, int numero, double valeur);

    std::unique_ptr<Run> run_;
    LigneSelection courante_;
    F_SAL shownEmployee_; // these three, of the column that the field being printed names
    QString shownPeriod_;
    Day shownDay_;
    bool abandon_ = false;
};

// 10 times the first digit of a field's code, plus the second; 0 when it has none.
int DeuxChiffresEnNombre(const QString& code);

} // namespace ravo
