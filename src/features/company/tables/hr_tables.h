// The lists of codes of F_TABGRH, that the loans and the training use: their list, their record
// screen and their chooser. NatureCode::CodeTableGRH gives a field its code, whatever its folder.
#pragma once

#include "core/datamodel/records/F_TABGRH.h"

#include <QString>

#include <optional>

namespace ravo {

class EnsembleMarques;

// The company names its own criteria of evaluation.
QString titreCodesGRH(int type);

void TABGRH_L_GereCodes(int type);
// Modal: the chosen record. The list opens on `code`, and offers those from `depart` on.
std::optional<F_TABGRH> TABGRH_L_ChoisitCode(int type, const QString& code,
                                             const QString& depart = {});
// Modal: the user ticks codes. False when he gave up; the marks then stay as they were.
bool TABGRH_L_MarqueCodes(int type, EnsembleMarques& marques);
// Creates a code, modally, starting from `code`.
void GereCodeTableGRH(int type, QString& code);

void registerHrTables();

} // namespace ravo
