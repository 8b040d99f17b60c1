// The establishments: their list, their record and their prints.
#pragma once

#include <QString>

namespace ravo {

class EnsembleMarques;
struct OptionsFiche;

constexpr int EcranEtablissement = 4103;
constexpr int EcranEditionEtablissements = 172;
constexpr int EcranEditionEtablissementsReduite = 865;
constexpr int EcranEditionEtablissementsDadsu = 1306;

void ETA_L_GereEtablissements();

// Modal; changes `code` only when the user chose one. Codes below `depart` are not offered.
bool ETA_L_ChoisitEtablissement(QString& code, const QString& depart = {});

// Modal. The user ticks those that a batch will take; the set holds those left OUT. With
// `aDeclarer`, only those subject to the annual declaration are listed.
void ETA_L_ChoisitEtablissement(EnsembleMarques& exclus, bool aDeclarer = false);

// From the list.
void ETA_G_OuvreEtablissement(const OptionsFiche& options);
// Creates one, modally, starting from `code`.
void ETA_G_GereEtablissement(QString& code);

// Of one establishment, or of all.
void ETA_E_EditeEtablissements(const QString& code = {}, bool aDeclarer = false);
// For a base that has no funds: all the prints but theirs.
void ETA_E_EditeEtablissementsSansCaisses();

void registerEstablishments();

} // namespace ravo
