#include "core/maintenance/conversion/reduced_edition.h"

#include "core/database/company/whole_copy.h"
#include "core/datamodel/company/company.h"
#include "core/runtime/file_names.h"
#include "core/runtime/interaction.h"

namespace ravo {
namespace {

constexpr int messageSansCopie = 8702;

bool CONVLUMANE_CopieBase()
{
    const QString path = withoutExtension(GSOC_CheminBase()) + "_conversion.rvb";
    CopieDeSociete copy(path);
    if (copy && copy.publish())
        return true;
    MAIN_AfficheMessage(Boite::Information, messageSansCopie, path);
    return false;
}

bool CONVLUMANE_EffaceMarque()
{
    Class_PAI& parametres = SocieteCourante->DonnePAI();
    parametres.Charge();
    if (!parametres.EnregistrementPresent() || !parametres.DonneDossierLight())
        return false;
    parametres.FixeDossierLight(0);
    return parametres.Sauve();
}

} // namespace

ConversionLumane CONVLUMANE_Convertit()
{
    if (!CONVLUMANE_CopieBase())
        return ConversionLumane::SansCopie;
    return CONVLUMANE_EffaceMarque() ? ConversionLumane::Faite : ConversionLumane::MarqueRestee;
}

} // namespace ravo
