// What the computation looks up for every payslip: the establishments, the funds, their codes and
// the contributions, read once.
#pragma once

#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_TAB.h"

#include <QStringList>

#include <map>
#include <optional>
#include <tuple>
#include <vector>

namespace ravo {

struct F_DUCS1;
struct F_DUCS2;

// How the declarations are gathered.
namespace RuptureDUCS {
enum : int {
    Etablissement = 0,
    CodeAPE = 1,
    Affiliation = 2,
    GroupeInterne = 3,
    AffiliationEtGroupe = 4,
    Societe = 5,
    SelonRattachement = 6,
};
} // namespace RuptureDUCS

class TablesDUCS {
public:
    explicit TablesDUCS(int rupture = RuptureDUCS::SelonRattachement);

    // In the order of their fund and declaration code.
    std::vector<F_RUB> cotisations;
    std::map<QString, F_ETA> etablissements;
    std::map<int, F_KES> caisses;

    const F_ETA* etablissement(const QString& code) const;
    const F_KES* caisse(int numero) const;
    const F_ETC* rattachement(const QString& etablissement, int caisse) const;
    auto rattachements() const { return rattachements_ | std::views::values; }

    // Where the contributions of an attachment are declared: how they are gathered, the fund that
    // receives them, and the establishment that declares them when it takes part.
    int rupture(const F_ETC& rattachement) const;
    bool parGroupe(const F_ETC& rattachement) const;
    static int caisseDeclarante(const F_ETC& rattachement);
    const F_ETA* declarant(const F_ETC& rattachement) const;
    // The attachments that are declared there.
    std::vector<F_ETC> declaresA(const QString& etablissement, int caisse) const;
    // The internal group that the contributions of a line are now declared in.
    QString groupe(const F_DUCS2& ligne) const;

    // "establishment, fund"
    QString source(const F_DUCS1& entete) const;
    // "establishment, fund, period"
    QString declaration(const F_DUCS1& entete) const;
    // Adds its source, unless it is there.
    void nomme(QStringList& sources, const F_DUCS1& entete) const;

    const F_TAB* code(const F_RUB& rubrique) const;
    bool estDeclaree(const F_RUB& rubrique) const;
    // Paper lines name no commune: that of any commune will do.
    const F_TAB* code(const F_DUCS2& ligne) const;
    // The next code of the fund that begins with the same `racine` characters.
    const F_TAB* codeSuivant(const F_TAB& code, int racine) const;

    // Whether the company has payslips of another program. Only the first call reads the history.
    bool hasMoisRepris() const;

private:
    using CleCode = std::tuple<int, QString, QString, int>;

    int rupture_;
    std::map<std::pair<QString, int>, F_ETC> rattachements_;
    std::map<CleCode, F_TAB> codes_;
    mutable std::optional<bool> hasMoisRepris_;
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
