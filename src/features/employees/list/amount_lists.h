// The employee lists that enter amounts: advances, and the profit sharing. The plain list and the
// list of payslips reach the advances too.
#pragma once

#include "core/payroll/loans/entered_amounts.h"
#include "features/employees/list/list_screen.h"

namespace ravo {

class ListeMontants : public ListeSalaries {
public:
    explicit ListeMontants(const ProfilListe& profil);

protected:
    // The set holds the locked employee. False when the change could not be stored.
    using Change = std::function<bool(TBaseF& set)>;

    void ligneChoisie() override;

    // Shows the edited values of the selected employee on a modal screen, which `save` stores in
    // the set. He stays locked meanwhile.
    void enter(int ecran, const std::function<void(TBaseF&)>& load,
               const std::function<bool()>& modified, const Change& save);
    void modify(const Change& change);
    // All of them or none, but for those held elsewhere, who are left as they are and reported.
    void editMarques(const Change& change);
    // Declares a screen command on the ticked employees or, without any, on the selected ones.
    void surLesMarques(int commande, std::function<void()> action);
    // For its question: who he is, or how many they are.
    const QString& choisis() const { return noms_; }
    // Reads each of them for a question, without a lock.
    void forEachChoisi(const std::function<void(TBaseF& set)>& see);

    // The value of an operand for the employee on whom the owner stands.
    static double evaluate(FileOwner& owner, const Operand& operand);
    // As the user asked to see it: the code of a constant, or its value.
    Operand display(const Operand& operand);
    bool enMontants() const { return enMontants_; }

    void declareParticipation();
    void enterParticipation();

private:
    Answer showValeur(const FieldCall& call);

    Participation participationSaisie_{};
    bool enMontants_ = true;
    QString identite_; // of who is being entered; none while a value is typed for many
    EnsembleMarques choisis_;
    QString noms_;
};

class ListeAcomptes : public ListeMontants {
public:
    explicit ListeAcomptes(const ProfilListe& profil);

    void init() override;

private:
    struct Ligne {
        Operand demande;
        Operand aVerser;
        QString etat;
    };

    void loadLigne() override;
    void ligneChoisie() override;
    void declareMarkedCommands();
    void noteAsPaid();
    void chooseAcompte(int numero);
    void enterAcompte();
    // The amount to pay for the set's employee; none leaves him alone.
    using NouveauMontant = std::function<std::optional<Operand>(TBaseF& set)>;
    // Those whose advance is already paid keep it, and are named.
    void setForMarked(const NouveauMontant& montant);
    void showDetail();
    void showHistorique(int numero);

    int numero_ = NumeroCumul::PremierAcompte;
    QString libelle_;
    Ligne ligne_;
    Acompte saisi_{};
    QString etatSaisi_;
    Operand montantCommun_;
};

class ListeParticipation : public ListeMontants {
public:
    explicit ListeParticipation(const ProfilListe& profil);

private:
    void loadLigne() override;
    bool isBeneficiaire();

    const Participation defauts_ = SAL_L_ChargeDefautsCumul271(); // of who has none of his own
    Participation communes_{};                                    // typed for those marked
    Participation ligne_{};
    QString verrou_;
    QString modifie_;
};

// What the company calls the advance of that cumul number.
QString libelleAcompte(int numero);

// Whether the user may see the amounts of a row: their columns take this handler.
constexpr int champMontantProtege = 100;
// A value that is a number or the code of an existing constant.
constexpr int champConstante = 103;

} // namespace ravo
