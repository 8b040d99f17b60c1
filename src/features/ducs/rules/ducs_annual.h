// What a declaration takes from those of the shorter periods that it covers: the payments already
// made, and for that of a year the lines.
#pragma once

#include "features/ducs/rules/ducs_computation.h"
#include "features/ducs/rules/ducs_declared.h"
#include "features/ducs/rules/ducs_register.h"
#include "features/ducs/rules/ducs_tables.h"

namespace ravo {

// The amount to pay and its payments. False when a payment names an incomplete account, and the
// declaration then asks for none.
bool totalDUCS(F_DUCS1& entete, std::vector<F_DUCS2>& lignes, const F_ETC& rattachement,
               const QString& organisme, const RegistreDUCS& registre);

// Puts the year's in the register: the lines of its declared periods and of `reste`, which has no
// declaration of its own. It pays what they have not.
void regularise(const F_DUCS1& annee, const std::vector<DeclarationEntiere>& reste,
                const OptionsDUCS& options, RegistreDUCS& registre);
// Beside the declarations of the year, which it only adds up. `terminee`: none is left to make.
void recapitule(const F_DUCS1& annee, const OptionsDUCS& options, RegistreDUCS& registre,
                bool terminee = false);

// The longer declarations deduct what a shorter one pays. Made before the user changes, creates or
// deletes that one, this has them follow inside the same transaction.
class DeclarationsPlusLongues {
public:
    explicit DeclarationsPlusLongues(const F_DUCS1& entete);

    [[nodiscard]] bool suivent();
    std::vector<F_DUCS1> changees;    // they now owe another amount
    std::vector<F_DUCS1> aRecalculer; // as they were: only a computation may change them

private:
    const TablesDUCS tables_;
    std::vector<std::pair<F_DUCS1, VersementsDUCS>> longues_; // and what it deducted
};

// Writes again the recapitulations of the payroll year that ends the options' period.
BilanDUCS DUCS_E_LanceRecapitulatifs(const OptionsDUCS& options, const AccordDUCS& accord = {});

} // namespace ravo
