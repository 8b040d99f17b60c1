#include "core/payroll/employees/trade_category.h"

#include "core/datamodel/tables/categories.h"
#include "core/payroll/employees/new_employee.h"

namespace ravo {
namespace {

// « Employé » is also what everybody is until something tells more.
std::optional<int> typeConnu(const F_RENSSAL& fiche)
{
    const int statut = fiche.FP_CategorielConvention;
    return statut == TypeCategorie::Employe ? typeDeSonEmploi(fiche) : std::optional(statut);
}

Byte categorieDuType(int type)
{
    switch (type) {
    case TypeCategorie::CadreDirigeant:
    case TypeCategorie::AutreCadre:
        return CategorieBTP::Cadre;
    case TypeCategorie::Artisan:
    case TypeCategorie::Ouvrier:
        return CategorieBTP::Ouvrier;
    default:
        return CategorieBTP::ETAM;
    }
}

} // namespace

std::optional<Byte> categorieBTP(const F_RENSSAL& fiche)
{
    const Byte choisie = fiche.FP_InfosBTP_.CategorieProf;
    const bool apprenti = estDeclareApprenti(fiche);
    const std::optional<int> type = typeConnu(fiche);
    const std::optional<Byte> sienne = apprenti ? std::optional<Byte>(CategorieBTP::Apprenti)
                                       : type   ? std::optional(categorieDuType(*type))
                                                : std::nullopt;
    // The company's categories of executives used to give them that of the apprentices.
    const bool misnamed = choisie == CategorieBTP::Apprenti && sienne == CategorieBTP::Cadre;
    return choisie == CategorieBTP::SelonSaFiche || misnamed ? sienne : std::optional(choisie);
}

Byte ancienneCategorieBTP(Byte gardee, const F_RENSSAL& fiche)
{
    if (gardee != CategorieBTP::SelonSaFiche)
        return gardee;
    return fiche.FP_InfosBTP_.CategorieProf == CategorieBTP::SelonSaFiche
               ? categorieBTP(fiche).value_or(CategorieBTP::Ouvrier)
               : Byte(CategorieBTP::Ouvrier);
}

Byte retraitesBTP(const F_RENSSAL& fiche)
{
    enum : Byte { Ouvriers = 1, Etam = 2, Cadres = 4 };
    if (fiche.FP_BTPCaisseRetComplementaire != 0)
        return fiche.FP_BTPCaisseRetComplementaire;
    switch (categorieBTP(fiche).value_or(CategorieBTP::SelonSaFiche)) {
    case CategorieBTP::Ouvrier:
        return Ouvriers;
    case CategorieBTP::ETAM:
        return Etam;
    case CategorieBTP::Cadre:
        return Cadres;
    default: // an apprentice's depends on the job that he learns
        return 0;
    }
}

} // namespace ravo
