// The questions that a payroll plan asks about the company, each employee and each payslip.
#pragma once

#include "core/datamodel/records/F_QUESTION.h"
#include "core/payroll/constants/question_kinds.h"

#include <map>

namespace ravo {

class EnsembleMarques;
struct F_SAL;
struct OptionsFiche;

constexpr int tableNatures = 318;
constexpr int tableTypesReponse = 320;
constexpr int tableNonOui = 321;
constexpr int EcranQuestion = 1078;
constexpr int EcranEditionReponses = 1079;
constexpr int EcranEditionQuestionnaire = 1081;

// The texts of a question's choices, by their number.
std::map<int, QString> choixDeLaQuestion(const QString& code);
[[nodiscard]] bool QUEST_SupprimeChoix(const QString& code);

void QUEST_L_GereQuestions();
// Modal; `code` becomes the chosen one.
bool QUEST_L_ChoisitQuestion(QString& code, int nature = NatureQuestion::Toutes,
                             EnsembleMarques* marques = nullptr);

// From the list.
void QUEST_G_GereQuestion(const OptionsFiche& options);
// Creates one, modally, starting from `code`, which is then the one written, or empty.
void QUEST_G_CreeQuestion(QString& code);

// The questions with their choices.
void QUEST_E_ImprimeQuestionnaire();
// The answers to the active questions of one nature; `salarie` is null for the company's.
void QUEST_E_ImprimeReponses(int nature, const F_SAL* salarie);

void declareChoiceSample();
void registerQuestions();

} // namespace ravo
