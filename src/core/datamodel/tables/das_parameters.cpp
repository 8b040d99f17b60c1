#include "core/datamodel/tables/das_parameters.h"

#include "core/datamodel/company/company.h"

namespace ravo {
namespace {

constexpr int cumulNonDeduit = 8;
constexpr int semainesParAn = 52;

} // namespace

bool DAS0_CreeEnregistrementDefaut(const File<F_DAS0>& parametres)
{
    SocieteCourante->DonnePAI().Charge();
    *parametres = {};
    parametres->D0_DefCode1200_ = parametres->D0_DefHeureAT_ = parametres->D0_DefHeuresEffectives_ =
        parametresPaie().PP_DefTotalHTrav_;
    parametres->D0_Diviseur = Operand::ofValue(semainesParAn);
    parametres->D0_ConstanteAAjouter.set(cumulNonDeduit);
    return written(SCREER(parametres));
}

bool ChargeParametresDAS(const File<F_DAS0>& parametres)
{
    const Status status = SPREMIERE(parametres, 1);
    return hasRecord(status) ||
           (status == Status::None && DAS0_CreeEnregistrementDefaut(parametres));
}

} // namespace ravo
