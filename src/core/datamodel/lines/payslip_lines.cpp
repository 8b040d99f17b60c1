#include "core/datamodel/lines/payslip_lines.h"

#include "core/datamodel/company/company.h"

namespace ravo {
namespace {

constexpr int grossLinesRequest = 102;
constexpr int contributionLinesRequest = 103;

template <typename Periods>
bool hasPast(const Periods& values)
{
    return values.Mois != 0 || values.Trimestre != 0 || values.Annee != 0;
}

bool carriesPastAmounts(const F_BNSSAL& ligne)
{
    const auto& rub = ligne.RB_Rub_;
    return rub.Val_Monsal_Mois != 0 || rub.Val_Monsal_Trim != 0 || rub.Val_Monsal_annee != 0;
}

bool carriesPastAmounts(const F_COTSAL& ligne)
{
    const auto& rub = ligne.CB_Rub_;
    return hasPast(rub.Plafond_) || hasPast(rub.Plancher_) || hasPast(rub.RapportTB_) ||
           hasPast(rub.RapportTC_) || hasPast(rub.Basecal_) || hasPast(rub.Montantsal_) ||
           hasPast(rub.Montantpar_) || rub.ValeurBase != 0 || rub.Assiette != 0 ||
           rub.AssietteMens != 0;
}

void clearCurrentValues(F_BNSSAL& ligne)
{
    const auto before = ligne.RB_Rub_;
    ligne.RB_Rub_ = {};
    ligne.RB_Rub_.Val_Monsal_Mois = before.Val_Monsal_Mois;
    ligne.RB_Rub_.Val_Monsal_Trim = before.Val_Monsal_Trim;
    ligne.RB_Rub_.Val_Monsal_annee = before.Val_Monsal_annee;
}

void clearCurrentValues(F_COTSAL& ligne)
{
    auto& rub = ligne.CB_Rub_;
    rub.Mod_Active = 0;
    rub.Elements_ = {};
    rub.Plafond = rub.Plancher = rub.RapportTB = rub.RapportTC = rub.Base = Operand();
    rub.Valeurs_ = rub.ValeursEvt_ = TValeursCotisation();
    for (auto* values : {&rub.Plafond_, &rub.Plancher_, &rub.RapportTB_, &rub.RapportTC_})
        values->Intermediaire = 0;
    rub.ValeurBase = 0;
    rub.PlafondEvt = rub.PlancherEvt = rub.RapportTBEvt = rub.RapportTCEvt = rub.ValeurBaseEvt = 0;
}

template <typename Line>
bool storeLine(Class_BulletinSalarie& bulletin, const Line& ligne, bool active)
{
    if (!bulletin.MarqueModifiee(ligne))
        return false;
    if (active)
        return true;

    const int code = lineCode(&ligne);
    if (carriesPastAmounts(ligne))
        clearCurrentValues(*bulletin.LireLigne<Line>(code));
    else
        bulletin.remove<Line>(code);
    return true;
}

} // namespace

Class_BulletinSalarie::Class_BulletinSalarie(const TDescripteurBase* bases)
    : Class_BulletinRubrique(
          {{&F_BNSSAL::table(), grossLinesRequest}, {&F_COTSAL::table(), contributionLinesRequest}},
          bases)
{
}

Class_BulletinRubrique::Capacities Class_BulletinSalarie::capacities() const
{
    return {parametres().PP_MaxiBNSSal, parametres().PP_MaxiCOTSal};
}

Class_BulletinSalarie& Get_PBulletinSalarie(TBaseF& set)
{
    return attachedLineTable<Class_BulletinSalarie>(set);
}

Class_BulletinSalarie& Get_PBulletinSalarie(FileOwner& owner)
{
    return attachedLineTable<Class_BulletinSalarie>(owner);
}

bool BSal_x_ecr_rub_sal(Class_BulletinSalarie& bulletin, const F_BNSSAL& ligne)
{
    return storeLine(bulletin, ligne, ligne.RB_Rub_.Sal_Active);
}

bool BSal_x_ecr_rub_sal(Class_BulletinSalarie& bulletin, const F_COTSAL& ligne)
{
    return storeLine(bulletin, ligne, ligne.CB_Rub_.Sal_Active);
}

} // namespace ravo
