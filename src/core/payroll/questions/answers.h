// The answers to the questions of one level. A question may be linked to an element of a payroll
// item or to a constant: its answer is then read from the payroll data, and written back to them.
#pragma once

#include "core/database/file_set.h"
#include "core/datamodel/records/F_QUESTION.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/payroll/constants/question_kinds.h"

#include <QStringList>

#include <functional>
#include <vector>

namespace ravo {

struct F_RENSSAL;

// The natures whose questions are answered.
enum class NiveauReponses {
    Societe = NatureQuestion::Societe,
    Salarie = NatureQuestion::Salarie,
    Bulletin = NatureQuestion::Bulletin,
};

struct ValeurReponse {
    double nombre = 0; // a day number for a date, the choice's own number for a choice
    QString texte = {};

    bool operator==(const ValeurReponse&) const = default;
};

struct LigneReponse {
    struct Choix {
        int numero;
        QString intitule;
    };

    F_QUESTION question;
    QString groupe; // its title
    std::vector<Choix> choix;
    ValeurReponse valeur;
    ValeurReponse initiale;
    QString precision; // what helps to answer, said after the question

    int genre() const { return question.QUEST_TypeDeLaQuestion; } // a TypeReponse
    bool modifiee() const { return valeur != initiale; }
    // Whose element the answer is; 0 without one.
    int rubriqueLiee() const;
    QString texteAffiche() const;
};

// Whether a question is asked by the departure assistant, and not with those of each month.
bool ofDeparture(const LigneReponse& ligne);
// And is to be asked: his reason and his contract may give right to it, or something was answered.
bool suitsDeparture(const LigneReponse& ligne, const F_RENSSAL& fiche);

class TGestionReponses {
public:
    static constexpr int questionsParPage = 5;

    // An employee's links go to the payslip lines and cumuls of `fichiers`.
    TGestionReponses(FileOwner& fichiers, NiveauReponses niveau);

    // The active questions, by group. One whose link leads nowhere is left out.
    void ConstruitLignes(const QString& matricule = {});
    bool modifiees() const;

    // Inside the caller's transaction: writes the changed answers and passes them on. The company's
    // items and constants are rewritten; an employee's lines and cumuls are left to the caller to
    // store.
    [[nodiscard]] bool EnregistreReponses(const QString& matricule = {});

    // The rows of the chosen groups, page by page; a group starts a page.
    std::vector<std::vector<int>>
    NumerotePages(const std::function<bool(const LigneReponse&)>& choisie) const;

    NiveauReponses niveau() const { return niveau_; }

    std::vector<LigneReponse> lignes;

private:
    Operand* operandeLie(const F_QUESTION& question, bool pourEcrire);
    Operand* operandeDeLaRubrique(const F_QUESTION& question, int code, bool pourEcrire);
    Operand* operandeDuCumul(int numero, bool pourEcrire);
    Operand* operandeDeLaConstante(const F_QUESTION& question, bool pourEcrire);
    bool read(LigneReponse& ligne, const QString& matricule);
    bool writeReponse(const LigneReponse& ligne, const QString& matricule);
    bool writeLien(const LigneReponse& ligne);

    FileOwner& fichiers_;
    const NiveauReponses niveau_;
    FileOwner cursors_;
    Operand missingCumul_;
};

// Whoever changes a departure calls this before he writes the record. What was typed on the payslip
// in memory for a departure that it no longer pays, or that has another reason now, is given back
// to its items. Answers what is gone: the items, and what was typed there.
QStringList retireIndemnitesDeDepart(FileOwner& fichiers, const F_RENSSAL& avant,
                                     const F_RENSSAL& apres);
// Once his last payslip is closed, and his departure is taken back or gives other rights: what to
// tell the user of the sums that were paid for it. Empty for nothing.
QString departDejaIndemnise(FileOwner& fichiers, const F_RENSSAL& avant, const F_RENSSAL& apres);
// The item that pays a leaver his untaken days, when his payslip pays leave and lacks it.
std::optional<F_RUB> rubriqueDesCongesManquante(FileOwner& fichiers);

} // namespace ravo
