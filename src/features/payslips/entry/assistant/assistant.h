// The pay assistant, which asks the questions of the company, of an employee or of his payslip:
// page after page, or as a list in which each is opened.
#pragma once

#include "core/database/record_file.h"
#include "core/payroll/questions/answers.h"

#include <functional>

namespace ravo {

struct F_SAL;

// The pages of the payslip of that record of F_SAL, modally. When there is no question the user is
// told, unless the assistant only comes `enPassant`, on the way to the payslip.
void ASSIST_LanceAssistantPaie(RecordNumber salarie, bool enPassant = false);

// The pages of the company, which follow its creation. Nothing shows when there is no question.
void startAssistantDeCreation();

// Without any, nothing of that level is offered. Those of a departure have their own assistant.
bool hasQuestions(NiveauReponses niveau);

// From the departure of the employee to his papers, modally.
void startAssistantDeDepart(RecordNumber salarie);

struct DemandeQuestions {
    NiveauReponses niveau = NiveauReponses::Societe;
    RecordNumber salarie = 0;
    // Whether "previous" and "next" may stop on an employee.
    std::function<bool(const F_SAL&)> accepte = {};
};

// The list of the questions, in the workspace.
void ASSIST_LanceAssistant(const DemandeQuestions& demande = {});

// On that record of F_SAL.
void declareAssistantSamples(const std::function<RecordNumber()>& salarie);

void declareDepartureSamples(const std::function<RecordNumber()>& salarie);

// Gives the employee record its page of answers.
void registerQuestionnairePage();

} // namespace ravo
