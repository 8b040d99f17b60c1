#include "core/payroll/payslips/payslip_forms.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/payroll/constants/period_totals.h"
#include "core/runtime/texts.h"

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

QStringList utilisateursDuFormulaire(const QString& formulaire)
{
    QStringList users;
    const auto draws = [&](std::pair<int, QString> paper, std::pair<int, QString> pdf) {
        return std::ranges::any_of(std::array{paper, pdf}, [&](const auto& choice) {
            const auto made = chosen(choice.first, choice.second);
            return made && made->formulaire == formulaire;
        });
    };
    const auto models = openFile<F_BMOD>();
    if (!models)
        return users;
    for (const F_BMOD& model : records(models, 1)) {
        if (draws({model.BM_ChoixTypeBulletin, model.BM_CodeBulletinPerso},
                  {model.BM_ChoixTypeBulletinPDF, model.BM_CodeBulletinPersoPDF}))
            users << programText(u"SUR1").arg(model.BM_Intitule.text().trimmed());
    }
    const F_PAI& company = parametresPaie();
    if (draws({company.PP_TypeBulletin, company.PP_DefautBulletinPersonnalise},
              {company.PP_TypeBulletinPDF, company.PP_DefBulletinPersonnaPDF}))
        users << programText(u"SUR2");
    return users;
}

} // namespace ravo
