// The lines that give an employee a value on his payslip, or an event. Those of one employee that
// follow each other are written together.
#pragma once

#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/forms/field_descriptor.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/employees/entered_amounts.h"
#include "core/payroll/events/time_batch.h"
#include "features/import/rules/import_journal.h"
#include "features/import/rules/pay/past_pay.h"

namespace ravo {

// Answers an error, or 0. One that was paid stays until a payslip has taken it back.
int saisitAcompte(ContexteEvaluation& contexte, int numero, const Acompte& saisi);

class ImportPaie {
public:
    // `toujoursCreer`: an event that comes again is another one.
    explicit ImportPaie(JournalImportation& journal, bool toujoursCreer = false);

    void declare();
    ValueRef champ(const DescripteurChamp& champ);
    // The line gives this field.
    void mark(const DescripteurChamp& champ) { heuresLues_ += champ.TypeChamp == FieldKind::Time; }

    // Finds that employee, for a line whose key has that check; answers an error, or 0. The lines
    // of the one before are written first.
    int open(const QString& matricule, int cle);
    // Whose badge it is: who has left may have passed it on. Answers an error, or 0.
    static int litBadge(const QString& badge, QString& matricule);
    void takeValeur();
    // One that a time clock gives takes the place of the one that it gave before.
    void takeEvenement(bool pointage);
    // `duBulletin`: what it gives is lost without an open payslip. `donnees`: another line that
    // gives them too replaces them.
    void takeTravail(TravailDePaie travail, bool duBulletin = false,
                     std::vector<ValeurDonnee> donnees = {});
    // It gives him pay that another program paid: of a closed month, or in his totals.
    void takePasse(TravailDePaie travail, const std::optional<MoisRepris::Ligne>& mois);
    // Two lines that give the employee one value don't add up: the second replaces the first.
    void noteSiDejaDonnee(const ValeurDonnee& valeur);
    // False when a write failed.
    bool save();
    // After the last line: names what a former version of the file had given, and whose past pay is
    // still incomplete.
    void finish();

private:
    struct Valeur {
        int ligne = 0;
        int element = 0;
        int numero = 0; // of the item or the cumul
        Operand operande;
    };
    struct Travail {
        int ligne = 0;
        TravailDePaie fait;
        bool passe = false; // gives pay that another program paid
        std::optional<MoisRepris::Ligne> mois = {};
        std::vector<ValeurDonnee> donnees = {};
    };
    struct Evenement {
        int ligne = 0;
        F_GHRSAL evenement;
        bool pointage = false;
        bool tardif = false; // of a closed month, and given no date on which it counts
        bool repris = false; // written already, and again with the rest of its day
    };

    void writeTravaux(ContexteEvaluation& contexte);
    bool writePasse(ContexteEvaluation& contexte);
    void noteDefautsDuPasse();
    void takePointage(bool tardif);
    bool completeLaJournee(std::vector<Evenement>& journee);
    void retireLesPointagesRemplaces(ContexteEvaluation& contexte);
    int openSalarie(const QString& matricule);
    int checkElement(const QString& texte);
    const F_CST* variableQuiPropose(const F_CST& constante);
    int put(ContexteEvaluation& contexte, const Valeur& valeur);
    // Where it is kept: the element and the item, or the cumul.
    std::pair<int, int> placeDe(ContexteEvaluation& contexte, const Valeur& valeur);
    bool replacesElements(const Valeur& montant);
    bool replacesAmount(const F_RUB& rubrique, const Valeur& valeur) const;
    // Adds the event to `saisis`, unless it is refused.
    bool create(ContexteEvaluation& contexte, const Evenement& lu, std::vector<F_GHRSAL>& saisis);
    bool isSaved(const File<F_GHRSAL>& file, const F_GHRSAL& evenement);
    bool estDejaCompte(const F_GHRSAL& evenement);
    bool hasOtherAbsence(ContexteEvaluation& contexte, const F_GHRSAL& evenement);
    int dernierAvant(const File<F_GHRSAL>& file);
    void nameDisparues(const QString& matricule, const std::vector<Evenement>& lus);
    std::vector<F_GHRSAL> absencesImportees(int salarie, const std::vector<Evenement>& lus);
    void nameAbsents();
    bool isDuMois(int element, int numero);
    Operand saisie(ContexteEvaluation& contexte, int element, int numero);
    double dejaPaye(ContexteEvaluation& contexte, const Valeur& valeur);
    bool isSeuil(const ShortString<4>& nature);

    JournalImportation& journal_;
    const bool toujoursCreer_;
    FileOwner owner_;
    const File<F_SAL> salarie_ = owner_.files().add<F_SAL>();
    const File<F_RENSSAL> fiche_ = owner_.files().add<F_RENSSAL>();
    LotDeTemps lot_{owner_};
    DonneesDePaie donnees_;

    QString ouvert_;
    bool bulletinOuvert_ = false;
    std::optional<int> dernierAvant_; // the last event that was there before this import
    std::map<std::pair<QString, ValeurDonnee>, int> lignesDesValeurs_;
    Byte typeElement_ = 0;
    ShortString<10> reference_;
    Valeur valeur_;
    F_GHRSAL evenement_;
    int heuresLues_ = 0; // midnight is stored as an hour that is missing
    std::vector<Valeur> valeurs_;
    std::vector<Evenement> evenements_;
    std::map<QString, std::vector<Evenement>> absencesLues_; // by employee, of the whole file
    // The hours worked of a day of somebody: a time clock writes those of everybody in turn.
    std::map<std::pair<QString, int>, std::vector<Evenement>> journees_;
    std::set<int> pointes_; // the events that hold them
    // Of the whole file, by element and by item or cumul: its last line, and who has one.
    struct ValeurLue {
        int ligne = 0;
        std::set<QString> matricules;
    };
    std::map<std::pair<int, int>, ValeurLue> valeursLues_;
    // It repeats what an earlier import gave, which it may be meant to correct.
    bool repeteDesValeurs_ = false;
    bool repeteDesAbsences_ = false;
    std::optional<std::set<QString>> seuils_; // the natures that overtime is worked out under
    std::vector<Travail> travaux_;
    struct Passe {
        int ligne = 0;
        int salarie = 0;
        QStringList defauts; // as the last of his lines left it
        MoisRepris mois;
        bool apresSonDepart = false; // his last payslip was closed without it
    };
    std::map<QString, Passe> passes_; // by employee
};

} // namespace ravo
