// The answers of one level together with the payslip that they act on.
#pragma once

#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/questions/answers.h"
#include "core/session/reservations.h"

namespace ravo {

class Questionnaire {
public:
    explicit Questionnaire(NiveauReponses niveau) : reponses(bulletin, niveau) {}

    // The employee's record of F_SAL; 0 for the company.
    bool load(RecordNumber salarie);
    bool isModified() const { return reponses.modifiees() || bulletin.isModified(); }
    // In one transaction; the user is told when it fails. The caller holds the employee's lock.
    bool save();

    bool ofEmployee() const { return reponses.niveau() != NiveauReponses::Societe; }
    // The employee's name; empty for the company.
    QString sujet() const;

    BulletinEnSaisie bulletin;
    TGestionReponses reponses;
};

// The right that guards an employee's answers, and the reservation held while they are given.
int droitDesReponses(NiveauReponses niveau);
Reservation reserveReponses(NiveauReponses niveau);

} // namespace ravo
