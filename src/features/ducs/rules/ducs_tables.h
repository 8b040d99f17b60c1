// What the computation looks up for every payslip: the establishments, the funds, their codes and
// the contributions, read once.
#pragma once

#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_TAB.h"

#include <QString>

#include <map>
#include <optional>
#include <set>
#include <tuple>
#include <vector>

namespace ravo {

struct F_DUCS1;
struct F_DUCS2;

class TablesDUCS {
public:
    TablesDUCS();

    // In the order of their fund and declaration code.
    std::vector<F_RUB> cotisations;
    std::map<QString, F_ETA> etablissements;
    std::map<int, F_KES> caisses;
    // The key of a declaration begins with that of its establishment, which may be corrected since.
    std::set<QString> codesAPE;

    const F_ETA* etablissement(const QString& code) const;
    const F_KES* caisse(int numero) const;
    const F_ETC* rattachement(const QString& etablissement, int caisse) const;

    // "establishment, fund"
    QString source(const F_DUCS1& entete) const;

    const F_TAB* code(const F_RUB& rubrique) const;
    // Paper lines name no commune: that of any commune will do.
    const F_TAB* code(const F_DUCS2& ligne) const;
    // The next code of the fund that begins with the same `racine` characters.
    const F_TAB* codeSuivant(const F_TAB& code, int racine) const;

    // Only the first call reads the history.
    struct Reprise {
        DayNumber premierMois = 0; // the first that the company paid itself
        bool importee = false;     // it has brought payslips of earlier months
    };
    const Reprise& reprise() const;

private:
    using CleCode = std::tuple<int, QString, QString, int>;

    std::map<std::pair<QString, int>, F_ETC> rattachements_;
    std::map<CleCode, F_TAB> codes_;
    mutable std::optional<Reprise> reprise_;
};

// A declaration code as it is compared: the fund's form fills it with blanks.
inline QString codeDucs(const QString& code)
{
    return code.trimmed();
}
// An amount with neither base nor rate.
inline bool isForfait(const F_TAB* code)
{
    return code && code->TA_CodeDasCRC == "F";
}

} // namespace ravo
