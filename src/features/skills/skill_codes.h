// The tables of skills and of profiles: their lists, their record and their print.
#pragma once

#include "core/payroll/staff/skill_lines.h"

#include <optional>

namespace ravo {

class EnsembleMarques;

void TABGCC_L_GereCodes(int table);
// Modal. `genre` keeps the skills of one kind.
std::optional<F_TABGCC> TABGCC_L_ChoisitCode(int table, const QString& code,
                                             int genre = GenreDeCompetence::Tous,
                                             const QString& depart = {});
// Modal: the codes that the user has ticked; none when he gave up.
std::vector<F_TABGCC> TABGCC_L_ChoisitCodes(int table);
void TABGCC_E_ImprimeTable(int table);

void registerSkillCodes();

} // namespace ravo
