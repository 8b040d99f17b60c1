// The context of the employee record, whichever frame shows its pages. It asks and shows: the rules
// of a save are those of SaisieSalarie.
//
// employee_record.cpp loads it and gives it its code, record_saving.cpp saves it, record_pages.cpp
// turns its pages, record_details.cpp and record_sub_files.cpp open what its buttons lead to, and
// the *_fields.cpp files have the rules of its fields.
#pragma once

#include "core/payroll/employees/bank_details.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/staff/employee_edit.h"
#include "features/employees/record/employee_entry.h"
#include "toolkit/common/record_extensions.h"

namespace ravo {

struct F_ORG;
struct RegleDate;
enum class NatureCode;

constexpr int EcranAideMemoire = 540;

namespace CommandeFiche {
enum : int {
    LieuDeTravail = 190,
    ChangementDeSituation = 194,
    Enfants = 200,
    Employeurs = 201,
    Diplomes = 202,
    Permis = 203,
    Photo = 223,
    PremiereSousPage = 231,
    PremiereAide = 240,
    Risques = 249,
    Subordonnes = 251,
};
} // namespace CommandeFiche

class FicheSalarie : public Fiche<F_SAL> {
public:
    FicheSalarie(const OuvertureSalarie& ouverture, Reservation reservation = {});
    ~FicheSalarie() override;

    // Shows another screen of the record; refused, with a message, until he has a code.
    bool changeEcran(int numero);

    void init() override;
    bool tabShown(int control, int index) override;
    void release() override;
    ValueRef resolve(const DescripteurChamp& champ) override;

    // Set by the explorer window, whose bar must follow.
    std::function<void(int page)> montrePage;

    // What the code of a constant comes to for the employee as he is shown, saved or not.
    double valeurDuCode(const Operand& operande);

private:
    // --- Loading
    void newRecord() override;
    void recordLoaded() override;
    void showRecord() override;
    Neighbour filter() override;
    void showTitre();
    QString designation() const;
    QString etatAffiche() const;
    bool exigeMatricule();
    bool edited() const { return FIN_STD_FicheModifiable() && personnel_ != lue_; }

    // --- His code
    void declareMatricule();
    void proposeOneMatricule();
    Answer enterMatricule(FieldCall& call);

    // --- Saving
    void declareEnregistrement();
    bool otherChanges() override;
    void beforeWrite() override;
    ScreenAnswer close(ScreenCall& call);
    ScreenAnswer valide(ScreenCall& call);
    ScreenAnswer changeDeSituation(ScreenCall& call);
    Check SAL_G_TestEnregistrement(CommandCall& call);
    void refuse(const RefusSalarie& refus);
    void moveTo(const ValueRef& valeur);
    bool SAL_G_ApresEcriture();
    // What is to be said of a hire whose record lacks something.
    QStringList manquesDeLEmbauche() const;
    void SAL_G_FinCommande(CommandCall& call);
    bool cancelAnnexes();

    // --- Pages and commands
    void declarePages();
    void declareSousPages();
    bool canSee(int page);
    void etatDesCommandes();
    void declareDetails();
    void declareAideMemoire();
    ScreenAnswer openDetail(const DetailDeFiche& detail);
    void choosePhoto();
    void declareAnnexes();
    void openAnnexe(int genre);
    Answer enterNombreAnnexes(FieldCall& call, int genre, int question);
    void declareResumes();

    // --- Fields
    // The text that goes by this name, worked out again at each display.
    void texte(const QString& nom, std::function<QString()> calcule);
    // The same for the label of a code, whose name is "libelle." and that of the code.
    void libelle(ValueRef code, std::function<QString()> calcule);
    // A field that is only entered while the condition holds; otherwise `efface` clears its data.
    void dependant(const FieldKey& champ, std::function<bool()> condition,
                   std::function<void()> efface = {}, FieldHandler valide = {});
    // Checks or picks a code; `choisi` runs on a new one, whose record is then in its buffer.
    Answer enterCode(FieldCall& call, NatureCode nature, int type = 0,
                     const std::function<void()>& choisi = {});
    void changeCategorie(const F_ORG& categorie);
    // Clears what depends on a condition while it does not hold. Who unticks a box by mistake, or
    // empties a date and types another, finds again what went with it.
    bool applies(int regle, bool condition, const std::function<void()>& efface);
    void retire(int regle, const std::function<void()>& efface);
    void rends(int regle);
    // A box that clears what goes with it when it is unticked.
    void guard(Byte& coche, std::function<void()> efface);
    // A code and its label, for a file that may have no list; `titre` answers none for an unknown
    // one.
    void codeSansListe(ValueRef code, NatureCode nature, int type, const RecordFile& fichier,
                       std::function<std::optional<QString>(const QString&)> titre,
                       std::function<void()> choisi = {});
    void codeDeTable(ValueRef code, int type, std::function<bool()> condition = {},
                     std::function<void(const QString&)> change = {});
    QString libelleDeTable(int type, const QString& code);
    void declareCodesDeTables();
    void declareCodesRestreints();
    void declareAffectation();
    void declareEtablissement();
    void declarePostes();
    void declareHierarchie();
    void declareIdentite();
    void declareAdresses();
    void declareDependances();
    void declareDeclarations();
    void declareChampsAffiches();
    void declareDates();
    void declareAnciennetes();
    Answer enterDate(FieldCall& call);
    void putDebut(const RegleDate& regle, DayNumber jour);
    Answer enterEmbauche(FieldCall& call);
    Answer enterDepart(FieldCall& call);
    void proposeSonComplementaire();
    void declareSalaire();
    Answer enterValeur(FieldCall& call);
    void showValeur(const DescripteurChamp& champ);
    void declareBanques();
    void declareVersement();
    void declareRubriques();

    const OuvertureSalarie ouverture_;
    const Reservation reservation_;
    SaisieSalarie saisie_;
    F_RENSSAL& personnel_ = saisie_.fiche;
    const F_RENSSAL& lue_ = saisie_.lue;
    ValeursDuContrat& valeurs_ = saisie_.valeurs;
    std::array<TIBANClass, 2> comptes_;
    FileOwner collegues_; // its employee file may move
    std::vector<std::unique_ptr<ExtensionFiche>> extensions_;

    struct Texte {
        std::function<QString()> calcule;
        QString montre;
    };
    std::map<QString, Texte> textes_;
    std::map<const void*, Texte> libelles_; // by the place of their code
    ShortString<3> nationalite_;
    bool premiereAdresse_ = true;
    std::array<Real4, 4> annees_{}; // of seniority
    QString photoChoisie_;          // in a creation
    int nombreDeRegles_ = 0;
    // What a rule cleared since the record was read: the record before and after.
    std::map<int, std::pair<F_RENSSAL, F_RENSSAL>> retires_;

    int numeroDuModele_ = 0; // the employee whom the new ones are copies of
    bool numerotationAutomatique_ = false;
    bool annexesModifiees_ = false;
    bool lignesModifiees_ = false;
    bool abandon_ = false;           // the user is leaving without saving
    bool situationDemandee_ = false; // he wants to set the histories, whatever the company does
};

// Whether the user may open this employee, to change him or only to look.
bool droitSurSalarie(const F_SAL& salarie, bool consultation);

// The screens of the tabbed forms.
std::vector<int> ecransDesFichesAOnglets();

// Writes the picture of that file as his photograph, or says why not.
bool savePhoto(const QString& source, const F_SAL& salarie);

} // namespace ravo
