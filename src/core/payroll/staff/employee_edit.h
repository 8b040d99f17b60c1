// Hiring or changing one employee. The record screen, the imports and the sample company all take
// these steps, which ask the user nothing:
//
//     SaisieSalarie saisie(owner);
//     saisie.commence();                       // or charge(), with F_SAL on him and locked
//     saisie.fiche.FP_Identite_.Nom = "ROUX";  // and `valeurs`, and the owner's lines and cumuls
//     if (!saisie.check().empty() || saisie.prepare())
//         return;                              // refused
//     if (!saisie.write())                     // one transaction
//         return saisie.cancel();              // as it was typed, to try again
//     saisie.finish();
//
// A window, which stays open, first takes over what others changed since: see EditedPart.
#pragma once

#include "core/database/record_edit.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/lines/line_table.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/tables/addresses.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/employees/past_salary.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/situation_change.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/value_ref.h"

namespace ravo {

struct F_BMOD;
struct F_ETA;

struct RefusSalarie {
    // Also the numbers of their messages.
    enum Motif {
        MatriculePris = MessageStandard::CodeUtilise,
        SansMatricule = 100,
        ClePremierIBAN = 460,
        CleSecondIBAN = 461,
        SuperieurEnBoucle = MessageStandard::SuperieurEnBoucle,
        SansEtablissement = 910,
        SansNom = 919,
        BulletinPlein = 5200,
        CumulsRefuses = 5201,
        LieuSansAdresse = 5212,
        CodePostalIncomplet = messageCodePostalIncomplet,
        NaissanceFuture = 5202,
        ValeurNegative = 5203,
        EtablissementInconnu = 5204,
        BulletinEdite = 5206,
        TauxImpotTropGrand = 5207,
        RetourAvantSolde = 5208,
        CongesDuDepart = 5209,
        ContratRemplace = 5214,
        ContratSansDepart = 5215,
        ContratsReunis = 5216,
        BulletinAClore = 9700,
    };

    Motif motif;
    ValueRef champ = {}; // the value to put right, when there is one

    // On one line, for a report.
    QString texte() const;
    // Asks about those that the user may overrule.
    bool isOverruled() const;
};

class SaisieSalarie : public EditedPart {
public:
    // Works on the owner's F_SAL and F_RENSSAL, and on his lines and cumuls.
    explicit SaisieSalarie(FileOwner& owner);

    // A hire, with the company's defaults or with what he shares with the colleague of that number.
    void commence(int copieDe = 0);
    // The employee whom F_SAL is on. False when he cannot be read, and so must not be written.
    [[nodiscard]] bool load();
    // What has been put in so far is no change.
    void takeAsRead();
    // Nor is the code that a hire has been given.
    void takeMatricule(const QString& matricule);
    bool isAsRead() override;
    Clashes merge() override;

    bool creation() const { return creation_; }
    // Whether he is given his first hire date: his record may have begun with his name alone.
    bool estUneEmbauche() const
    {
        return fiche.FP_Societe_.DateDEmbauche != 0 &&
               (creation_ || lue.FP_Societe_.DateDEmbauche == 0);
    }
    bool modifiee() const;
    DayNumber finAvenantLu() const { return finAvenantLue_; }

    // Who comes back is first paid the end of his former contract: check() refuses him otherwise,
    // unless the user was asked, and leaves him the days of leave of a departure learnt late.
    void changeEmbauche(DayNumber date, bool gardeSesConges = false);
    // Those days, if he comes back on that date.
    double congesDeSonDepart(DayNumber embauche);
    void changeDepart(DayNumber date);
    // A fixed-term contract that ends in the open month gives its last day and its reason to
    // whoever has no departure. False for anybody else.
    bool proposeSonTerme();
    // Before his record has its code. Who has been paid elsewhere enters it with the open period.
    void changeEtablissement(const F_ETA& nouveau);
    // The pay of another type is not kept: his former pay comes back with its type.
    void changeTypeDeSalaire(Byte type);
    // Full or part time, as these hours of his contract make it; they may be those of the company.
    void proposeExercice(const Operand& horaire);
    // The hours of a part-timer's week give those of his month, unless these are typed as well.
    void suisSonHoraireHebdomadaire();
    // In a hire, the model gives the type of salary and the hours that were not typed.
    void changeModele(const F_BMOD& modele);
    // In a hire, the holder of the first account is himself, until another is typed.
    void proposeTitulaire();
    // An apprentice's model gives the nature of his contract when it is chosen, unless another is
    // typed.
    void proposeNature();
    // The returns to the funds count him as an apprentice by his contract, and as an executive by
    // his payslip model, until something else is typed.
    void proposeCategorieDEffectif();
    // So do the statuses of his annual declaration by his model and his PCS code, in a hire or a
    // promotion.
    void proposeStatuts();

    // --- Check

    // A doubtful value that was already stored is no reason to refuse. In a hire, `reservation` is
    // the F_SAL record that the caller has made to hold the code.
    std::vector<RefusSalarie> check(RecordNumber reservation = 0);
    // His social security number was changed, and its key does not go with it.
    bool cleSecuPerimee() const;
    // His payslip is ready to close, and the edit need not undo that: the caller chooses.
    bool recalculFacultatif() const { return peutResterEdite(lue, fiche); }
    // Only his accounts, and which of them is paid: no amount of his payslip depends on them.
    bool changeSeulementDeCompte() const;
    // The dates are those of an earlier stay, which goes to his histories: his record stays as it
    // is, and the calculation says how to pay those days.
    bool estUnSejourPasse() const { return sejourPasse_; }
    // The leave gross was changed at a time when it cannot be; prepare() puts it back.
    bool brutCongesFige() const;

    // --- Prepare

    // His pay state and period, his lines and cumuls and the histories to come, all in memory. A
    // refusal leaves everything as it was.
    [[nodiscard]] std::optional<RefusSalarie> prepare(bool recalcule = true);
    // Once prepared: the items that had been taken off his payslip, and that his new model puts
    // back; and a way to leave them off.
    QStringList rubriquesRemises() const;
    void laisseRetirees();
    // Once prepared: what the histories will keep, to be adjusted or given up. Null for a hire.
    SuiviSituation* situation();

    // --- Write

    // All that is his, or nothing. A hire fills the F_SAL record `reservation`, or a new one.
    [[nodiscard]] bool write(RecordNumber reservation = 0);
    // Once it is committed: what was written is now what was read.
    void finish();
    // What the user must know of it: the indemnities that went with a departure, the values typed
    // on items that his new model lacks, what may be a slip, what his former planning leaves, or
    // nothing.
    QString remarque() const;
    // Otherwise: takes back what prepare() did.
    void cancel();

    F_RENSSAL& fiche; // as edited: the owner's temporary record

private:
    RecordEdit edition_;

public:
    const F_RENSSAL& lue; // as it was before
    ValeursDuContrat valeurs;
    ValeursDuContrat valeursLues;
    // The last day of the amendment that gives him these hours; 0 when they are his contract's.
    Day finAvenant;
    // A workbook tells his salary again, with the rest of its line.
    bool redonneLeSalaire = false;

private:
    struct Tentative {
        F_RENSSAL saisie;
        F_RENSSAL stockee;
        Class_BulletinRubrique::Copy bulletin;
        Class_BulletinRubrique::Copy cumuls;
        ValeursSalaire salaire;
    };

    // What the defaults, the last model and his name put in a hire: anything else was typed.
    struct Propose {
        Byte type;
        Operand horaire;
        Operand horaireReference;
        QString titulaire;
        UsagesDesCollegues usages;
    };

    std::optional<RefusSalarie::Motif> situeSonSejour();
    void finitSonAncienContrat();
    void proposeFinDeContrat();
    void annonceLeSejourPasse();
    void annonceSonEmbaucheReportee();
    void retireSonDernierAvenant();
    bool writeSejourPasse();
    void mergeValeurs(Class_CumulSalarie& stored, Clashes& clashes);
    void proposeCaisseDeConges();
    // In a hire: those of that establishment, until others are typed.
    void proposeUsages(const QString& etablissement);
    bool brutCongesModifie() const { return valeurs.brutConges != valeursLues.brutConges; }
    void completeFiche();
    void completeConges();
    bool isOnPayslip(const F_RUB& rubrique) const;
    std::vector<F_RUB> rubriquesRetirees() const;
    void retireSonSalairePasse();
    void followSituation();
    void rendSonPlanning(DayNumber debut);
    // The last day that the amendment has with this edit, which may give him back the hours of his
    // contract.
    DayNumber finDeLAvenant() const;
    std::optional<RefusSalarie> prepareBulletin();
    void forgetTypedTaxRate();
    bool prepareCumuls();
    bool writeEmbauche(RecordNumber reservation);
    bool writeChangement();
    void shareNet();

    FileOwner& owner_;
    TBaseF& set_;
    const File<F_SAL> salarie_;
    const File<F_RENSSAL> stockee_;
    bool creation_ = false;
    ValeursDuContrat stockees_; // the values of his contract, as the base had them
    Day finAvenantLue_;
    bool planningRendu_ = false; // that of before an amendment which this edit ends
    Propose propose_{};
    std::optional<int> statutsProposes_;    // the last type of category whose statuses he was given
    std::optional<Byte> categorieProposee_; // and the last category of staff
    QString natureProposee_;
    std::optional<Tentative> tentative_;                // as it was typed
    std::optional<SuiviSituation> finDuComplementaire_; // which his return brings
    std::optional<SuiviSituation> situation_;
    std::optional<SalairePasse> salairePasse_;
    std::optional<RefusSalarie::Motif> retour_; // of who comes back too early
    bool sejourPasse_ = false;
    bool departDit_ = false; // even if it is the one that he had
    QStringList indemnitesRetirees_;
    QString departIndemnise_;
    QStringList saisiesPerdues_;
    QStringList saisiesGardees_;
    QStringList aSavoir_;
    std::vector<F_RUB> remises_;
};

} // namespace ravo
