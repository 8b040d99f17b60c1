// What the sessions of a period and their participants give the yearly declaration of training.
#pragma once

#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/training/cost_lines.h"
#include "core/payroll/training/declaration_2483.h"
#include "core/payroll/training/participants.h"

#include <map>

namespace ravo {

// The codes that the declaration knows, of a company's own ones.
class CodesCerfa {
public:
    CodesCerfa();

    // Nothing for an unknown code.
    std::optional<QString> de(int type, const ShortString<10>& code) const;

private:
    std::map<std::pair<int, QString>, QString> codes_;
};

// Whether he was there in the period: somebody without dates always is.
bool estDeclare(const F_RENSSAL& personne, const Periode& periode);

class FormationsDeclarees {
public:
    FormationsDeclarees(F_CERFA2483& declaration, const Periode& periode)
        : f_(declaration), periode_(periode)
    {
    }

    // Their costs and their hours. What they cost and no declaration says goes to `nonDeclares`.
    void read(const TForm2483::Filtre& filtre, std::vector<TForm2483::CoutNonDeclare>& nonDeclares);
    // Counts an employee of that category among those who were trained: once for each kind.
    void compteSalarie(const F_SAL& salarie, int colonne, bool femme);

private:
    struct Suivie {
        bool datee = false; // its session starts in the period
        std::vector<F_PARTICCONVENTIONS> conventions;
    };
    // What the participants of a session cost under an agreement, by their kind of action.
    struct Conventions {
        bool declarees = false;
        std::size_t participants = 0;
        std::vector<QString> actions; // of those who have one
        double sansAction = 0;
        double sansParticipant = 0;
    };

    bool isDatee(const F_FORMATION& session) const;
    QString cerfa(int type, const ShortString<10>& code) const;
    bool financeParUnTiers(const LigneDeCout& ligne) const;

    Conventions addConventions(const F_FORMATION& session,
                               const std::vector<F_PARTICIPANT>& participants);
    void addConvention(const QString& action, double montant);
    void addCollectif(Conventions& conventions, double montant);
    void addCouts(const F_FORMATION& session, const LignesDeCout& couts, Conventions& conventions);
    void addParticipant(const F_FORMATION& session, const F_PARTICIPANT& participant,
                        bool collectifParUnTiers);
    void addHeures(const Suivie& suivie, int colonne);

    F_CERFA2483& f_;
    const Periode periode_;
    const CodesCerfa codes_;
    std::map<QString, std::vector<Suivie>> suivies_; // by employee
};

} // namespace ravo
