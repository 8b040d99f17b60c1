// Provident contracts: the company's, each employee's copy of them, and the history of the copies.
// Nothing here moves a file of the caller.
#pragma once

#include "core/datamodel/records/F_HST_PREVOYANCE.h"
#include "core/datamodel/records/F_PREVOYANCE.h"
#include "core/datamodel/records/F_PREVOYANCESALARIE.h"
#include "core/datamodel/records/F_TAB.h"

#include <optional>
#include <vector>

namespace ravo {

struct F_RENSSAL;

// A contract of this nature has no base, no option, no population and no other dependants.
constexpr Byte NatureRetraiteSupplementaire = 1;
constexpr char basePrevoyanceParDefaut[] = "01        ";

// The base that a contract takes with its nature: a supplementary pension has none.
constexpr const char* basePrevoyanceSelon(int nature)
{
    return nature == NatureRetraiteSupplementaire ? "" : basePrevoyanceParDefaut;
}
// Of the contracts of that nature, in the table of bases; none for an unknown code.
std::optional<F_TAB> readBasePrevoyance(int nature, const QString& code);

// Bit 0 of ZR_ACP_InfosGenerales: written during an edit of the employee that is not saved yet.
constexpr Byte marqueHistoriqueProvisoire = 0x01;

struct EffetPrevoyance {
    Day date;
    Byte motif = 0;
};

std::optional<F_PREVOYANCE> readContratPrevoyance(const QString& code);

// Gives a copy the terms of the contract, which it follows from then on.
void takeOverContrat(const F_PREVOYANCE& contrat, F_PREVOYANCESALARIE& copie);
// The history record of a copy, with no dates.
F_HST_PREVOYANCE historiqueDeCopie(const F_PREVOYANCESALARIE& copie);
// The option and population codes do not count.
bool termesDifferents(const F_PREVOYANCE& avant, const F_PREVOYANCE& apres);

// Drops from his history the changes made since his last closing that are no longer any: a contract
// has one record for each date, with what it was before, and none once it is back.
[[nodiscard]] bool removeChangementsAnnules(const F_RENSSAL& fiche);

// Carries a change to the copies that are not individual, all or none. With a date, each keeps the
// former terms in its history.
[[nodiscard]] bool propageContrat(const F_PREVOYANCE& avant, const F_PREVOYANCE& apres,
                                  std::optional<DayNumber> historique);

// The contracts of the employee being edited. Additions, removals and histories are written at once
// with a mark. A modification waits here until he is saved: once written, nothing could undo it
// after a crash.
class ContratsDuSalarie {
public:
    explicit ContratsDuSalarie(const F_RENSSAL& fiche) : fiche_(fiche) {}

    // As they will be once he is saved, by code.
    std::vector<F_PREVOYANCESALARIE> contrats() const;
    bool modifies() const { return modifies_; }

    [[nodiscard]] bool add(F_PREVOYANCESALARIE copie);
    // With an effect, these two keep `avant` in his history.
    [[nodiscard]] bool modify(const F_PREVOYANCESALARIE& avant, const F_PREVOYANCESALARIE& apres,
                              std::optional<EffetPrevoyance> effet);
    [[nodiscard]] bool remove(const F_PREVOYANCESALARIE& avant,
                              std::optional<EffetPrevoyance> effet);

    // Confirms the edit, or undoes it. The caller's transaction may still fail, so the
    // modifications are kept until oublie().
    [[nodiscard]] bool PREVOYANCE_ValideContrats(bool annule) const;
    void forget();

private:
    const F_PREVOYANCESALARIE* enAttente(const ShortString<10>& code) const;

    const F_RENSSAL& fiche_;
    std::vector<F_PREVOYANCESALARIE> enAttente_; // the latest last
    bool modifies_ = false;
};

} // namespace ravo
