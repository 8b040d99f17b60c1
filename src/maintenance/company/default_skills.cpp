#include "maintenance/company/default_skills.h"

#include "database/company/bases.h"
#include "datamodel/company/company.h"
#include "datamodel/records/F_TABGCC.h"
#include "datamodel/sheets/general_sheets.h"
#include "forms/input_masks.h"
#include "runtime/text.h"
#include "runtime/texts.h"

#include <QRegularExpression>

namespace ravo {
namespace {

constexpr int typeCompetence = 0;
constexpr int labelBeforeLanguages = 189;
constexpr int languageCount = 10;
constexpr int documentCount = 5;
enum Genre : Byte { Langue = 1, Permis = 2, Diplome = 3 };

std::optional<MasqueSaisie> maskForDefaults()
{
    Class_Parfor_GCC_PG& parameters = SocieteCourante->DonneParforGCC();
    parameters.Charge();
    const TMasqueCode masque = parameters.DonneMasqueCompetence();
    static const QRegularExpression plain("^[AT]A{3,}$");
    if (masque.Justification != 0 || !masque.Forme.text().contains(plain))
        return std::nullopt;
    return MasqueSaisie{masque.Forme, QLatin1Char(masque._Alphanum)};
}

} // namespace

bool PRG_X_CreeCodesParDefaut()
{
    const std::optional<MasqueSaisie> mask = maskForDefaults();
    const File<F_TABGCC> skills = openFile<F_TABGCC>();
    const auto create = [&](const QString& prefix, int n, const QString& label, Genre genre) {
        const QString typed = prefix + zeroPadded(n, 2);
        const QString code = mask ? mask->complete(typed) : typed;
        PrepareCleTableCompetences(*skills, typeCompetence, code);
        if (found(SCHERCHER(skills, 1)))
            return true;
        PrepareCleTableCompetences(*skills, typeCompetence, code);
        skills->TCC_Intitule = label;
        skills->TCC_TypeCompetence = genre;
        return written(SCREER(skills));
    };

    bool done = skills.isOpen();
    for (int n = 1; done && mask && n <= documentCount; ++n) {
        done = create("_P", n, "Permis " + QString::number(n), Permis) &&
               create("_D", n, "Diplôme " + QString::number(n), Diplome);
    }
    for (int n = 1; done && n <= languageCount; ++n)
        done = create("_L", n, LibelleCodeC(labelBeforeLanguages + n), Langue);
    return done;
}

} // namespace ravo
