// The employee's record sheet, the lists of arrivals, departures and staff, and the staff register.
#include "features/documents/employee_prints.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/histories/histories.h"
#include "core/forms/lists/file_position.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/documents/record_lines.h"
#include "core/payroll/letters/employee_entities.h"
#include "core/printing/output/printers.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "toolkit/launcher/launcher.h"
#include "toolkit/launcher/print_context.h"

namespace ravo {
namespace {

using namespace ImpressionSalarie;

constexpr int ecranFiches = 187;
constexpr int droitFiches = 11704;

constexpr int nombreDeSections = 14;

// The sheet prints a record for each of these: a block of the mask, or a list that has lines. Both
// belong to a section that the user chose.
struct Etape {
    int section;
    std::optional<ListeDeFiche> liste = {};
};

constexpr int toujours = -1;
constexpr Etape etapes[] = {
    {toujours, ListeDeFiche::Manques},
    {0},
    {1},
    {2},
    {2, ListeDeFiche::Enfants},
    {3},
    {4},
    {5},
    {6},
    {7},
    {8},
    {9, ListeDeFiche::Employeurs},
    {10, ListeDeFiche::Permis},
    {10, ListeDeFiche::Langues},
    {10, ListeDeFiche::Diplomes},
    {11, ListeDeFiche::Prevoyance},
    {12, ListeDeFiche::Competences},
    {13, ListeDeFiche::Reponses},
};
constexpr int blocDesListes = 20;

struct Masque {
    int table;
    int lettre;
};

Masque maskOf(int genre)
{
    switch (genre) {
    case Fiches:
        return {7, 26};
    case FichierFiches:
        return {8, 26};
    case Registre:
        return {26, 1};
    case Liste:
        return {28, 3};
    case FichierListe:
        return {28, 4};
    default:
        return {28, genre};
    }
}

class EditionFiches : public ContexteEdition {
public:
    explicit EditionFiches(int genre, const F_SAL* salarieUnique = nullptr);

private:
    enum Champ { Genre = 20, AvecDate = 22, SiAvecDate = 23, SiFiche = 24, SiFenetre = 25 };
    enum CommandeFiches { ToutCocher = 210, ToutDecocher = 211 };

    bool isSheet() const { return genre_ == Fiches; }
    bool isWindow() const { return genre_ == Entrees || genre_ == Sorties; }
    void declareOptions();
    Check prepare(CommandCall& call);
    LectureFiche lectureDuRegistre();
    int nextRecord(DemandeFiche demande, const LectureFiche& read);
    int nextEmployee(DemandeFiche demande, const LectureFiche& read);
    // Goes to the first one from there that has something to print.
    bool etapeDepuis(int etape);
    void loadEmployee();
    Operand salaryOperand(const std::optional<ValeursSalaire>& past, int cumul);

    Byte genre_;
    BitSet<2> sections_;
    int etape_ = 0;
    bool siIncomplet_ = false; // only who lacks something for the annual declaration
    bool aLaDate_ = false;
    Day date_;
    Day fenetreDebut_;
    Day fenetreFin_;
    DossierSalarie dossier_;
    QHash<QString, QString> words_;
    std::vector<LigneDeFiche> lignes_;
    LigneDeFiche ligne_;
    QString titreDeListe_;
    LigneDeFiche titres_;
    double salaire_ = 0;
    double horaire_ = 0;
    QString libelleSalaire_;
};

// The entities' values that the masks print, by their names in them.
constexpr const char* printedWords[] = {"SALFICHE_Civilite",
                                        "SALFICHE_SituationFamiliale",
                                        "SALFICHE_Nationalite",
                                        "SALENTREE_TypeEntree",
                                        "SALSORTIE_MotifDepart",
                                        "SALEMPLOI_NatureContrat",
                                        "SALEMPLOI_ConventionCollective",
                                        "SALEMPLOI_CategorieConvention",
                                        "SALEMPLOI_StatutProfessionnel",
                                        "SALBQUE_IBANBanque1",
                                        "SALBQUE_IBANBanque2",
                                        "SALBQUE_ModePaiement",
                                        "SALSANTE_Aptitude",
                                        "SALSANTE_Reclassement",
                                        "SALETABL_RaisonSociale"};

EditionFiches::EditionFiches(int genre, const F_SAL* salarieUnique) : genre_(Byte(genre))
{
    for (int section = 0; section < nombreDeSections; ++section)
        sections_.set(section);
    const Periode year = SocieteCourante->DonnePAI().DonneDatesPeriode();
    fenetreDebut_ = year.debut;
    fenetreFin_ = SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
    if (salarieUnique) {
        *salarie = *salarieUnique;
        traitement.unique = true;
    }
    imprime = true;
    bindRecord(dossier_.fiche());
    bindRecord(const_cast<F_ETA&>(dossier_.etablissement()));
    for (const char* word : printedWords)
        bind(word, words_[word]);
    bind("salaire", salaire_);
    bind("horaire", horaire_);
    bind("libelleSalaire", libelleSalaire_);
    declareOptions();
    bind("liste", titreDeListe_);
    for (std::size_t column = 0; column < ligne_.size(); ++column) {
        bind("titre" + QString::number(column + 1), titres_[column]);
        bind("colonne" + QString::number(column + 1), ligne_[column]);
    }
    onLevel(1, lectureDuTableau(lignes_, [this](const LigneDeFiche& ligne) { ligne_ = ligne; }));
    FIN_STD_DeclareTestCommande(Commande::Lancer,
                                [this](CommandCall& call) { return prepare(call); });
}

void EditionFiches::declareOptions()
{
    bind("genre", genre_);
    bind("sections", sections_);
    bind("aLaDate", aLaDate_);
    bind("siIncomplet", siIncomplet_);
    bind("date", date_);
    bind("fenetreDebut", fenetreDebut_);
    bind("fenetreFin", fenetreFin_);
    onValidate(Genre, [this](FieldCall& call) {
        if (call.changed())
            selectionModifiee();
        return Answer::YesRedisplay;
    });
    onValidate(AvecDate, [this](FieldCall& call) {
        if (call.changed() && call.value.integer() == 0)
            date_ = 0;
        return Answer::YesRedisplay;
    });
    enabledIf(SiAvecDate, [this] { return aLaDate_; });
    visibleIf(SiFiche, [this] { return isSheet(); });
    visibleIf(SiFenetre, [this] { return isWindow(); });
    for (const int command : {ToutCocher, ToutDecocher})
        FIN_STD_DeclareCommande(command, [this, command] {
            for (int section = 0; section < nombreDeSections; ++section)
                sections_.set(section, command == ToutCocher);
            return ScreenAnswer::Redisplay;
        });
}

Check EditionFiches::prepare(CommandCall& call)
{
    if (isSheet() && sections_.isEmpty()) {
        MAIN_AfficheMessage(Boite::Information, 138);
        return call.stay();
    }
    const Masque mask = maskOf(genre_);
    masque = LibelleCodeI(mask.table, mask.lettre);
    onLevel(
        0,
        [this, read = genre_ == Registre ? lectureDuRegistre() : lectureDesSalaries()](
            DemandeFiche demande) { return nextRecord(demande, read); },
        [this] {
            const Etape& etape = etapes[etape_];
            return Blocs{!isSheet() ? 1 : etape.liste ? blocDesListes : etape.section + 1};
        });
    if (genre_ == FichierFiches || genre_ == FichierListe)
        IMPRESS_FixeDestination(destination_code::Export);
    return Check::GoOn;
}

// The law wants the register in the order of hiring.
LectureFiche EditionFiches::lectureDuRegistre()
{
    struct Embauche {
        Day jour;
        RecordNumber salarie;
    };
    return [this, read = lectureDesSalaries(), staff = std::vector<Embauche>(),
            next = std::size_t(0)](DemandeFiche demande) mutable {
        if (demande == DemandeFiche::NouvellePage)
            return ReponseFiche::Prete;
        if (demande == DemandeFiche::Premiere) {
            staff.clear();
            next = 0;
            for (int answer = read(demande); answer != ReponseFiche::Fin;
                 answer = read(DemandeFiche::Suivante)) {
                dossier_.lit(*salarie);
                staff.push_back(
                    {dossier_.fiche().FP_Societe_.DateDEmbauche, salarie.recordNumber()});
            }
            std::ranges::stable_sort(staff, isBefore, &Embauche::jour);
        }
        return ReponseFiche::preteSi(next < staff.size() && readAt(salarie, staff[next++].salarie));
    };
}

bool EditionFiches::etapeDepuis(int etape)
{
    for (etape_ = etape; etape_ < int(std::size(etapes)); ++etape_) {
        const auto& [section, liste] = etapes[etape_];
        if (section == toujours ? !siIncomplet_ : !sections_.test(section))
            continue;
        if (!liste)
            return true;
        lignes_ = lignesDuSalarie(*liste, dossier_);
        if (lignes_.empty())
            continue;
        const QStringList titles = programText(textKey(u"FICL", int(*liste), 1)).split(';');
        titreDeListe_ = titles.value(0);
        for (std::size_t column = 0; column < titres_.size(); ++column)
            titres_[column] = titles.value(int(column) + 1);
        return true;
    }
    return false;
}

int EditionFiches::nextRecord(DemandeFiche demande, const LectureFiche& read)
{
    if (demande == DemandeFiche::NouvellePage)
        return ReponseFiche::Prete;
    if (isSheet() && demande == DemandeFiche::Suivante && etapeDepuis(etape_ + 1))
        return ReponseFiche::Prete;
    int answer = nextEmployee(demande, read);
    while (isSheet() && answer != ReponseFiche::Fin && !etapeDepuis(0))
        answer = nextEmployee(DemandeFiche::Suivante, read);
    return answer;
}

// Arrivals and departures only count within the window.
int EditionFiches::nextEmployee(DemandeFiche demande, const LectureFiche& read)
{
    int answer = read(demande);
    while (answer != ReponseFiche::Fin) {
        loadEmployee();
        const auto& presence = dossier_.fiche().FP_Societe_;
        const DayNumber day = genre_ == Entrees ? presence.DateDEmbauche : presence.DateDepart;
        if (isSheet() && siIncomplet_
                ? !lignesDuSalarie(ListeDeFiche::Manques, dossier_).empty()
                : !isWindow() || (day != 0 && day >= fenetreDebut_ && day <= fenetreFin_))
            break;
        answer = read(DemandeFiche::Suivante);
    }
    const bool newPage = isSheet() && demande == DemandeFiche::Suivante;
    return answer == ReponseFiche::Prete && newPage ? ReponseFiche::SurNouvellePage : answer;
}

void EditionFiches::loadEmployee()
{
    dossier_.lit(*salarie);
    std::optional<ValeursSalaire> past;
    if (aLaDate_ && date_ != 0) {
        // The values that a change ended held through its date.
        ValeursSalaire values;
        const ValeursSalaire none;
        HST_RestaureALaDate(dossier_, dossier_.fiche(), addDays(date_, -1),
                            EnsembleHistoriques().set(), &values);
        if (std::memcmp(&values, &none, sizeof values) != 0)
            past = values;
    }
    for (const char* word : printedWords)
        words_[word] = valeurSalarie(dossier_, word);

    const int type = dossier_.fiche().FP_Salaire_.Type;
    enum { Horaire = 1, SansSalaire = 4 };
    const int cumul = type == Horaire ? CumulSalaire::SalaireHoraire : CumulSalaire::SalaireBase;
    ContexteEvaluation contexte(dossier_);
    salaire_ =
        type == SansSalaire ? 0 : CALCCST_CalculUneConstante(contexte, salaryOperand(past, cumul));
    horaire_ = CALCCST_CalculUneConstante(contexte, salaryOperand(past, CumulSalaire::HoraireBase));
    libelleSalaire_ = programText(type == Horaire ? u"FICSAH" : u"FICSAM");
}

Operand EditionFiches::salaryOperand(const std::optional<ValeursSalaire>& past, int cumul)
{
    if (past)
        return cumul == CumulSalaire::HoraireBase      ? past->HoraireBase
               : cumul == CumulSalaire::SalaireHoraire ? past->SalaireHoraire
                                                       : past->SalaireBase;
    const F_CUMSAL* current = CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(dossier_), cumul);
    return current ? current->VB_.ElementCum : Operand();
}

} // namespace

void lanceFichesSalaries(int genre, const F_SAL* salarie)
{
    LanceEcranEdition<EditionFiches>(ecranFiches, droitFiches, genre, salarie);
}

} // namespace ravo
