#include "core/payroll/parameters/code_forms.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_CPA.h"
#include "core/datamodel/records/F_CPG.h"
#include "core/datamodel/records/F_CPX.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/tables/code_masks.h"

namespace ravo {

namespace {

template <typename R>
bool exists()
{
    return hasRecord(SPREMIERE(openFile<R>(), 1));
}

} // namespace

bool formeDesCodesFigee(int masque)
{
    using namespace NumeroMasque;
    if (masque <= Categorie) {
        const Byte type = masque - Departement;
        const auto unites = openFile<F_ORG>();
        PrepareCleOrganisation(unites, type, "");
        return hasRecord(SCHERCHER(unites, 1)) && unites->OR_Type == type;
    }
    switch (masque) {
    case Etablissement:
        return exists<F_ETA>();
    case CompteGeneral:
        return exists<F_CPG>();
    case CompteAuxiliaire:
        return exists<F_CPX>();
    case CompteAnalytique:
        return exists<F_CPA>();
    default:
        return exists<F_SAL>();
    }
}

bool setFormeDesCodes(F_PAI& parametres, int masque, const QString& forme)
{
    const bool compte =
        masque >= NumeroMasque::CompteGeneral && masque <= NumeroMasque::CompteAnalytique;
    const int plusLong = masque == NumeroMasque::Etablissement ? 5 : compte ? 13 : 10;
    return setFormeDeCode(parametres.PP_.Masque[masque - 1], forme.toUpper(), plusLong);
}

} // namespace ravo
