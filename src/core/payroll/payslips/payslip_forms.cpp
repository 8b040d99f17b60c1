#include "core/payroll/payslips/payslip_forms.h"

#include "core/datamodel/company/company.h"
#include "core/payroll/periods/period_totals.h"

namespace ravo {

namespace {

// None when the choice is left to another setting.
std::optional<PresentationBulletin> chosen(int type, const QString& form)
{
    switch (FormeBulletin(type)) {
    case FormeBulletin::Officielle:
    case FormeBulletin::Detaillee:
        return PresentationBulletin{FormeBulletin(type)};
    case FormeBulletin::Dessinee:
        if (!form.trimmed().isEmpty())
            return PresentationBulletin{FormeBulletin::Dessinee, form.trimmed()};
    }
    return std::nullopt;
}

} // namespace

BulletinsDessines bulletinsDessines;

PresentationBulletin presentationDuBulletin(SalarieEnPaie& salarie, bool pdf)
{
    const auto* model = salarie.donnees.modele(salarie.fiche.FP_Salaire_.BulletinModele);
    const F_BMOD own = model ? model->fiche : F_BMOD();
    const F_PAI& company = parametresPaie();
    std::vector choices{chosen(own.BM_ChoixTypeBulletin, own.BM_CodeBulletinPerso),
                        chosen(company.PP_TypeBulletin, company.PP_DefautBulletinPersonnalise)};
    if (pdf) {
        choices.insert(choices.begin() + 1,
                       chosen(company.PP_TypeBulletinPDF, company.PP_DefBulletinPersonnaPDF));
        choices.insert(choices.begin(),
                       chosen(own.BM_ChoixTypeBulletinPDF, own.BM_CodeBulletinPersoPDF));
    }
    const auto made =
        std::ranges::find_if(choices, [](const auto& choice) { return bool(choice); });
    return made == choices.end() ? PresentationBulletin() : **made;
}

} // namespace ravo
