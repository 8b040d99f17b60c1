// The employee's record sheet, the lists of arrivals, departures and staff, and the staff register.
#include "features/documents/employee_prints.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/tables/categories.h"
#include "core/forms/lists/file_position.h"
#include "core/payroll/documents/record_lines.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/letters/employee_entities.h"
#include "core/printing/output/printers.h"
#include "core/report-objects/record_rows.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/documents/record_values.h"
#include "toolkit/launcher/launcher.h"
#include "toolkit/windows/command_states.h"

namespace ravo {
namespace {

using namespace ImpressionSalarie;

constexpr int ecranFiches = 187;
constexpr int droitFiches = 11704;
constexpr int choisirSelectionGA = 235;

constexpr int tableDesSections = 6211;
constexpr int nombreDeSections = int(SectionDeFiche::Nombre);

// The sheet prints a record for each of these that has something to say: the values of a section
// that the user chose, or one of its lists.
struct Etape {
    SectionDeFiche section;
    std::optional<ListeDeFiche> liste = {};
};

using enum SectionDeFiche;
constexpr SectionDeFiche toujours = SectionDeFiche::Nombre;
constexpr Etape etapes[] = {
    {toujours, ListeDeFiche::Manques},
    {EtatCivil},
    {Coordonnees},
    {Famille},
    {Famille, ListeDeFiche::Enfants},
    {Presence},
    {Poste},
    {Salaire},
    {Banque},
    {Conges},
    {Sante},
    {Declarations},
    {RetraitePublique, ListeDeFiche::RetraitePublique},
    {Batiment},
    {Employeurs, ListeDeFiche::Employeurs},
    {Formation, ListeDeFiche::Permis},
    {Formation, ListeDeFiche::Langues},
    {Formation, ListeDeFiche::Diplomes},
    {Prevoyance, ListeDeFiche::Prevoyance},
    {Competences, ListeDeFiche::Competences},
    {Questionnaire, ListeDeFiche::Reponses},
};

struct Masque {
    int table;
    int lettre;
};

Masque maskOf(int genre, bool unParPage)
{
    switch (genre) {
    case Fiches:
        return {7, unParPage ? 26 : 24};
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

// What the masks show beside the records, by their names in them.
constexpr const char* printedWords[] = {"SALFICHE_Nationalite", "SALENTREE_TypeEntree",
                                        "SALSORTIE_MotifDepart", "SALEMPLOI_NatureContrat",
                                        "SALEMPLOI_StatutProfessionnel"};

// As his payslip has it. No professional status tells a technician or a foreman.
QString qualificationAuRegistre(const F_RENSSAL& fiche, const QString& statut)
{
    constexpr int tableQualifications = 171;
    if (!fiche.FP_Affectation_.Qualification.isBlank())
        return fiche.FP_Affectation_.Qualification;
    return fiche.FP_CategorielConvention == TypeCategorie::Intermediaire
               ? LibelleCodeTable(tableQualifications, qualificationDe(fiche) + 1).trimmed()
               : statut;
}

class EditionFiches : public ContexteEdition {
public:
    explicit EditionFiches(int genre, const F_SAL* salarieUnique = nullptr);

private:
    enum Champ { SiFiche = 24, SiFenetre = 25, SiBatiment = 27 };
    enum CommandeFiches { ToutCocher = 210, ToutDecocher = 211 };
    // Of the mask. Two short values share a line.
    enum Bloc { Valeurs = 1, Liste = 2, Bandeau = 3 };
    enum Ligne { Double = 1, Simple = 2 };

    bool isSheet() const { return genre_ == Fiches || genre_ == FichierFiches; }
    bool isWindow() const { return genre_ == Entrees || genre_ == Sorties; }
    bool parSejour() const { return isWindow() || genre_ == Registre; }
    void declareOptions();
    // Only a sheet may be about one employee: a list is of all who are selected.
    void followGenre()
    {
        traitement.unique = seul_ && isSheet();
        if (traitement.unique)
            *salarie = *seul_;
    }
    void tickSections(bool ticked);
    Check prepare(CommandCall& call);
    LectureFiche lectureDesSejours();
    int nextRecord(DemandeFiche demande, const LectureFiche& read);
    int nextEmployee(DemandeFiche demande, const LectureFiche& read);
    // Goes to the first one from there that has something to print.
    bool etapeDepuis(int etape);
    bool loadListe(ListeDeFiche liste);
    bool loadValeurs(SectionDeFiche section);
    Blocs blocs() const;
    void loadEmployee();

    Byte genre_;
    std::optional<F_SAL> seul_; // whom the screen was opened on
    BitSet<4> sections_;
    int etape_ = 0;
    bool siIncomplet_ = false; // only who lacks something for the annual declaration
    bool unParPage_ = true;
    bool nouveau_ = false; // his name comes before his first section
    bool aLaDate_ = false;
    Day date_;
    Day fenetreDebut_;
    Day fenetreFin_;
    DossierSalarie dossier_;
    TPresenceSociete sejour_; // the one that is printed, of a list that has them all
    std::optional<ValeursSalaire> ancienSalaire_;
    QHash<QString, QString> words_;
    QString tempsPartiel_; // the law has the register name it
    QString qualification_;
    std::vector<LigneDeFiche> lignes_;
    LigneDeFiche ligne_;
    QString titreDeListe_;
    LigneDeFiche titres_;
};

EditionFiches::EditionFiches(int genre, const F_SAL* salarieUnique) : genre_(Byte(genre))
{
    tickSections(true);
    const Periode year = SocieteCourante->DonnePAI().DonneDatesPeriode();
    fenetreDebut_ = year.debut;
    fenetreFin_ = SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
    if (salarieUnique)
        seul_ = *salarieUnique;
    followGenre();
    bindRecord(dossier_.fiche());
    bindRecord(const_cast<F_ETA&>(dossier_.etablissement()));
    for (const char* word : printedWords)
        bind(word, words_[word]);
    bind("tempsPartiel", tempsPartiel_);
    bind("qualification", qualification_);
    declareOptions();
    bind("liste", titreDeListe_);
    for (std::size_t column = 0; column < ligne_.size(); ++column) {
        bind("titre" + QString::number(column + 1), titres_[column]);
        bind("colonne" + QString::number(column + 1), ligne_[column]);
    }
    const auto show = [this](const LigneDeFiche& ligne) { ligne_ = ligne; };
    edition.onLevel(1, lectureDuTableau(lignes_, show));
    edition.onLevel(2, lectureDuTableau(lignes_, show),
                    [this] { return Blocs{ligne_[2].isEmpty() ? Simple : Double}; });
    FIN_STD_DeclareTestCommande(Commande::Lancer,
                                [this](CommandCall& call) { return prepare(call); });
}

void EditionFiches::declareOptions()
{
    bind("genre", genre_);
    bind("sections", sections_);
    bind("unParPage", unParPage_);
    bind("aLaDate", aLaDate_);
    bind("siIncomplet", siIncomplet_);
    bind("date", date_);
    bind("fenetreDebut", fenetreDebut_);
    bind("fenetreFin", fenetreFin_);
    onField(genre_, [this](FieldCall& call) {
        if (call.validating() && call.changed()) {
            genre_ = Byte(call.value.integer()); // by which the sentence says who is concerned
            followGenre();
            selectionModifiee();
        }
        if (!call.validating()) {
            followGenre();
            for (const int commande : {Commande::ChoisirCriteres, Commande::ChoisirSalaries,
                                       Commande::RevoirSalaries, choisirSelectionGA})
                MENU_RetireCommande(traitement.unique, commande);
        }
        return call.validating() ? Answer::YesRedisplay : Answer::Yes;
    });
    onValidate(aLaDate_, [this](FieldCall& call) {
        if (call.changed() && call.value.integer() == 0)
            date_ = 0;
        return Answer::YesRedisplay;
    });
    enabledIf(date_, [this] { return aLaDate_; });
    visibleIf(SiFiche, [this] { return isSheet(); });
    visibleIf(unParPage_, [this] { return genre_ == Fiches; });
    visibleIf(SiBatiment, [this] { return isSheet() && parametresPaie().PP_DossierBTP; });
    visibleIf(SiFenetre, [this] { return isWindow(); });
    for (const int command : {ToutCocher, ToutDecocher})
        FIN_STD_DeclareCommande(command, [this, command] {
            tickSections(command == ToutCocher);
            return ScreenAnswer::Redisplay;
        });
}

// Only a construction firm is shown that section.
void EditionFiches::tickSections(bool ticked)
{
    for (int section = 0; section < nombreDeSections; ++section)
        sections_.set(section, ticked);
    if (!parametresPaie().PP_DossierBTP)
        sections_.set(int(Batiment), false);
}

Check EditionFiches::prepare(CommandCall& call)
{
    if (isSheet() && sections_.isEmpty()) {
        MAIN_AfficheMessage(Boite::Information, 138);
        return call.stay();
    }
    const Masque mask = maskOf(genre_, unParPage_);
    edition.masque = LibelleCodeI(mask.table, mask.lettre);
    edition.onLevel(
        0,
        [this, read = parSejour() ? lectureDesSejours() : lectureDesSalaries()](
            DemandeFiche demande) { return nextRecord(demande, read); },
        [this] { return blocs(); });
    if (genre_ == FichierFiches || genre_ == FichierListe)
        edition.output.code = destination_code::Export;
    return Check::GoOn;
}

Blocs EditionFiches::blocs() const
{
    if (!isSheet())
        return Blocs{1};
    const int block = etapes[etape_].liste ? Liste : Valeurs;
    return nouveau_ ? Blocs{Bandeau, block} : Blocs{block};
}

// Whoever came back has several. The law wants the register in the order of hiring.
LectureFiche EditionFiches::lectureDesSejours()
{
    struct Sejour {
        TPresenceSociete presence;
        RecordNumber salarie;
    };
    return [this, read = lectureDesSalaries(), sejours = std::vector<Sejour>(),
            next = std::size_t(0)](DemandeFiche demande) mutable {
        if (demande == DemandeFiche::NouvellePage)
            return ReponseFiche::Prete;
        if (demande == DemandeFiche::Premiere) {
            sejours.clear();
            next = 0;
            for (int answer = read(demande); answer != ReponseFiche::Fin;
                 answer = read(DemandeFiche::Suivante)) {
                dossier_.read(*salarie);
                // Whoever was never hired, or didn't come, has none.
                for (const TPresenceSociete& presence : presencesDe(dossier_.fiche()))
                    sejours.push_back({presence, salarie.recordNumber()});
            }
            if (genre_ == Registre)
                std::ranges::stable_sort(sejours, isBefore, [](const Sejour& sejour) {
                    return sejour.presence.DateDEmbauche;
                });
        }
        if (next == sejours.size())
            return ReponseFiche::Fin;
        sejour_ = sejours[next].presence;
        return ReponseFiche::preteSi(readAt(salarie, sejours[next++].salarie));
    };
}

bool EditionFiches::etapeDepuis(int etape)
{
    for (etape_ = etape; etape_ < int(std::size(etapes)); ++etape_) {
        const auto& [section, liste] = etapes[etape_];
        if (section == toujours ? !siIncomplet_ : !sections_.test(int(section)))
            continue;
        if (liste ? loadListe(*liste) : loadValeurs(section))
            return true;
    }
    return false;
}

bool EditionFiches::loadListe(ListeDeFiche liste)
{
    lignes_ = lignesDuSalarie(liste, dossier_);
    const QStringList titles = programText(textKey(u"FICL", int(liste), 1)).split(';');
    titreDeListe_ = titles.value(0);
    for (std::size_t column = 0; column < titres_.size(); ++column)
        titres_[column] = titles.value(int(column) + 1);
    return !lignes_.empty();
}

bool EditionFiches::loadValeurs(SectionDeFiche section)
{
    constexpr int halfLine = 28;
    titreDeListe_ = section == Batiment ? programText(u"DOC19")
                                        : LibelleCodeTable(tableDesSections, int(section) + 1);
    lignes_.clear();
    bool room = false; // beside the last value
    for (const ValeurDeFiche& each : valeursDeFiche(section, dossier_, ancienSalaire_)) {
        const bool isShort = genre_ == Fiches && each.valeur.size() <= halfLine;
        if (room && isShort) {
            lignes_.back()[2] = each.titre;
            lignes_.back()[3] = each.valeur;
        } else {
            lignes_.push_back({each.titre, each.valeur});
        }
        room = isShort && !room;
    }
    return !lignes_.empty();
}

int EditionFiches::nextRecord(DemandeFiche demande, const LectureFiche& read)
{
    if (demande == DemandeFiche::NouvellePage)
        return ReponseFiche::Prete;
    nouveau_ = false;
    if (isSheet() && demande == DemandeFiche::Suivante && etapeDepuis(etape_ + 1))
        return ReponseFiche::Prete;
    int answer = nextEmployee(demande, read);
    while (isSheet() && answer != ReponseFiche::Fin && !etapeDepuis(0))
        answer = nextEmployee(DemandeFiche::Suivante, read);
    nouveau_ = !unParPage_;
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
    const bool newPage = genre_ == Fiches && unParPage_ && demande == DemandeFiche::Suivante;
    return answer == ReponseFiche::Prete && newPage ? ReponseFiche::SurNouvellePage : answer;
}

void EditionFiches::loadEmployee()
{
    dossier_.read(*salarie);
    ancienSalaire_.reset();
    F_RENSSAL& fiche = dossier_.fiche();
    if (parSejour()) {
        fiche = sejourDu(fiche, sejour_.DateDEmbauche);
    } else if (aLaDate_ && date_ != 0) {
        // The values that a change ended held through its date.
        ValeursSalaire values;
        fiche = ficheAuJour(fiche, date_);
        HST_RestaureALaDate(dossier_, fiche, addDays(date_, -1), EnsembleHistoriques().set(),
                            &values);
        if (!(values == ValeursSalaire()))
            ancienSalaire_ = values;
    }
    dossier_.readEtablissement(fiche.FP_Etab_.Code);
    for (const char* word : printedWords)
        words_[word] = valeurSalarie(dossier_, word);
    constexpr int partTime = 1;
    tempsPartiel_ =
        fiche.FP_ModaliteDExerciceDuTravail == partTime ? programText(u"DOCPAR") : QString();
    qualification_ = qualificationAuRegistre(fiche, words_["SALEMPLOI_StatutProfessionnel"]);
}

} // namespace

void startFichesSalaries(int genre, const F_SAL* salarie)
{
    LanceEcranEdition<EditionFiches>(ecranFiches, droitFiches, genre, salarie);
}

} // namespace ravo
