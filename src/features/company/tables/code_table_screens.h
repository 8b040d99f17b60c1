// The lists of codes of F_TAB: their list, their record screen and their print.
#pragma once

#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/records/TMasqueCode.h"

#include <functional>
#include <optional>

namespace ravo {

struct OptionsFiche;

constexpr int EcranEditionTable = 196;

// One table. Four types have a table for each owner: a fund for the DUCS and break codes, an
// agreement for the classifications, a kind of contract for the provident bases.
struct TableDeCodes {
    static constexpr int tous = -1;

    int type = 0;
    int caisse = tous; // that owner's number
    // The form of a fund's codes.
    std::optional<TMasqueCode> masque = {};

    bool parCaisse() const;
    // The codes of a single owner.
    bool restreinte() const { return parCaisse() && caisse != tous; }
    int index() const { return restreinte() ? 2 : 1; }
    bool contient(const F_TAB& code) const;
    void prepareCle(F_TAB& record, const QString& code) const;
    // Into the slot that the screens share for their own codes.
    void definitMasque() const;
    // The main command of its list, and so its rights; 0 when it has none.
    int traitement() const;
};

void TAB_L_GereCodes(const TableDeCodes& table);

// Modal: the chosen record. The list opens on `code`, and offers those from `depart` on that
// `accepte` lets through.
std::optional<F_TAB> TAB_L_ChoisitCode(const TableDeCodes& table, const QString& code,
                                       const QString& depart = {},
                                       std::function<bool(const F_TAB&)> accepte = {});

// From the list.
void TABLE_G_OuvreCode(const TableDeCodes& table, const OptionsFiche& options);
// Creates a code, modally, starting from `code`.
void TABLE_G_GereCode(const TableDeCodes& table, QString& code);
int ecranFicheTable(int type);
// The title of a table for one of its codes: "Motifs de départ" is "Motif de départ".
QString auSingulier(const QString& titre);

void TAB_E_ImprimeTable(const TableDeCodes& table);
// A table of the loans or of the training.
void TABGRH_E_ImprimeTable(int type);

void registerCodeTables();

} // namespace ravo
