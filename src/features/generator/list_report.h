// Prints a list of the catalogue: a line for each employee, or for each of his records of one sort,
// and the totals of the groups. Each sort of line is a class of list_lines.h, or of a feature.
#pragma once

#include "core/payroll/selection/generator_fields.h"
#include "core/report-objects/simple_reports.h"
#include "core/session/records/FETATS.h"
#include "features/generator/list_mask.h"

namespace ravo {

namespace GenreEdition {
constexpr int ListeGA = 255; // less the type of the list
constexpr int ListeRubriquesCaissesGA = 200;
} // namespace GenreEdition

// The kind of report that prints a list; its sub-kind is the list's record in the catalogue.
int genreDeLaListe(const FETATS& etat);

// What a line is about, besides the employee.
struct FicheGA {
    int cle = 0;            // the totals have a line for each; 0: a single line
    int groupe = 0;         // a total follows the lines of each
    int rubrique = 0;       // of the columns that name none
    QString constante = {}; // the same
    double signe = 1;       // of the amounts of that item
    bool compte = true;     // in the total of its group
    Periode periode = {};   // of the amounts that name none, unless it is that of the report
    DayNumber jour = 0;     // what has a history is as it was until then
    std::shared_ptr<const PaieDuBulletin> paie = {}; // the payslip of those amounts
    int rang = 0; // free for the class: an index into data of its own
};

// A value as the mask reads it.
struct ValeurImprimeeGA {
    // Of a field.
    static ValeurImprimeeGA de(const ValeurGA& lue);

    ValeurGA lue;
    Day jour; // of a date
    bool vide = false;

    ValueRef reference(const ColonneGA& colonne);
};

// A line of a list that a letter shows.
struct LigneDeTableau {
    std::vector<QString> textes;
    bool total = false;
};

class TObjetEditionGASimple : public TObjetEditionPaiements {
public:
    bool seulementPayes = false; // it leaves out whoever has no payslip of the period
    bool avecPartis = true;      // and without this one, whoever has left

    ValueRef resolve(const DescripteurChamp& champ) override;
    bool ValideEvenement(const F_SAL& candidat, bool force) override;

    // The lines of that employee, for a letter, with their totals. Nothing is printed.
    std::vector<LigneDeTableau> tableauDe(RecordNumber employe, Periode jours);

protected:
    void Initialise() override;
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    void PrepareSelection() override;
    void AvantTri() override;
    void ApresLigne(Colonne& colonne) override;
    bool FicheSuivante(bool premiere) override;
    void EtapeRazTotauxGroupe() override;
    void BlocsPremiereFiche(Blocs& blocs) override;

    virtual std::optional<ListeGA> loadListe(const FETATS& etat);
    // Its name; empty on a failure.
    virtual QString buildMasque();
    // The lines of the employee of that column. One who has none is not in the list.
    virtual std::vector<FicheGA> fichesDe(Colonne&) { return {FicheGA()}; }
    // A field of what the line is about; nothing for any other field.
    virtual std::optional<ValeurGA> champDeLaFiche(const F_CRT&, const FicheGA&) { return {}; }
    // The same for a column that names what it is about, such as the nature of a cost.
    virtual std::optional<ValeurGA> champDesigne(const F_CRT&, const OptionsGA&, const FicheGA&)
    {
        return {};
    }
    // Whether it says what the line is about, and so prints with its totals.
    virtual bool nameFiche(const F_CRT&) { return false; }
    virtual QString libelleDuGroupe(int /*groupe*/) { return {}; }
    // The columns of one of the current employee's lines, as texts.
    std::vector<QString> textesDeLaLigne(std::size_t rang = 0);
    // Whom its amounts of the open month lack; empty when it has none.
    virtual QString missingPay();
    // Whether that column is 0 only because the current employee's payslip is still to calculate.
    bool awaitsPayslip(std::size_t rang) const;
    // The items and constants that it names and the company does not have.
    void tellSujetsAbsents();
    // Which balances its period leaves blank. False when it would show nothing.
    bool tellSoldes();
    // Whether what the line is about, or the report itself, goes up to the open payslip.
    bool isInPayMonth(const FicheGA& about) const;
    // What prints around, whose fields it keeps.
    CadreGA documentsAutour();

    QString nom_;
    std::optional<QString> manquants_; // of one run
    QString manque_;                   // a document that it prints, and that is gone
    std::optional<FETATS> etat_;
    std::optional<ListeGA> liste_;
    GeneratorFields champs_;
    GeneratorFields champsDuBulletin_; // of one payslip, on the line that is about it
    TBaseF apart_;                     // files that stand on no employee
    int anneesAvant_ = 0;              // anneesImprimees(), of one run

private:
    using Valeur = ValeurImprimeeGA;

    Periode joursDe(const OptionsGA& options) const;
    // How many years before the open one the columns that name a month, a quarter or a year are.
    int anneesImprimees() const;
    bool showsOpenMonth() const;
    // Of the field of that column, or of any that its calculation names.
    bool anyField(const ColonneGA& colonne,
                  const std::function<bool(const F_CRT&, const OptionsGA&)>& holds) const;
    bool readsOpenMonth(const ColonneGA& colonne) const;

    // `citables` are the columns that a calculation may name.
    Valeur valeurDe(const ColonneGA& colonne, std::span<const ColonneGA> citables);
    Valeur valeurDe(const ColonneGA& colonne) { return valeurDe(colonne, liste_->colonnes); }
    Valeur valeurDuCadre(const ColonneGA& champ);
    // A field that is about the print; nothing for any other.
    std::optional<ValeurGA> valeurDeLEdition(const ColonneGA& colonne);
    LigneDeTableau totalDuTableau();
    std::optional<double> totalDuGroupe(std::size_t rang) const;
    double effectifDuTotal() const;
    ValeurGA valeurDuChamp(const F_CRT& champ, OptionsGA options);
    // Whether the lines of one employee may differ there. Otherwise a total has it once for him.
    bool differsByLine(const ColonneGA& colonne);
    bool differsByLine(const F_CRT& champ, const OptionsGA& options);
    // From the payslips that the report has read for its own period.
    std::optional<double> montantPaye(const F_CRT& champ, const OptionsGA& options);
    void readValeurs();
    QString entete() const;
    CleTotal cleDe(int rang) const { return {{fiche().cle}, TypeValeur::Element, rang}; }
    // Of what his lines of one group have in common.
    CleTotal cleDuGroupe(int rang) const { return {{-1 - groupe_}, TypeValeur::Element, rang}; }
    const FicheGA& fiche() const;

    std::vector<Valeur> valeurs_;
    // Those of the letters and forms around the list, and where the fields of each start.
    std::vector<ColonneGA> champsDuCadre_;
    std::set<std::size_t> debutsDuCadre_;
    std::size_t debutDuPied_ = 0;
    std::vector<Valeur> pied_; // of the page's first record: at its foot the next one is current
    Valeur valeurDuCadre_;
    std::vector<double> sommes_; // of the current group of lines
    std::vector<FicheGA> fiches_;
    std::size_t rang_ = 0;
    int groupe_ = 0;                                    // of the line whose values these are
    std::map<std::pair<int, int>, FicheGA> totalisees_; // by group and key: those of the report
    std::vector<std::pair<QStringList, int>> comptes_;  // who has lines, with the codes of his row
    std::set<int> communes_;        // columns that show the same on all the lines of an employee
    std::set<int> sansTotal_;       // dates, and balances that are not known
    std::map<QString, int> cumuls_; // by constant
    double montant_ = 0;
    std::vector<LigneDeTableau> tableau_;
    LecteurDePaie paies_; // of whom the selection may take
};

} // namespace ravo
