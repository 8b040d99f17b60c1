#include "core/maintenance/company/default_skills.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_PAI.h"
#include "core/datamodel/records/F_TABGCC.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/forms/input_masks.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"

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

QString codeUnder(const std::optional<MasqueSaisie>& mask, char letter, int n)
{
    const QString typed = QString("_%1%2").arg(QLatin1Char(letter)).arg(zeroPadded(n, 2));
    return mask ? mask->complete(typed) : typed;
}

} // namespace

QString codeCompetenceParDefaut(char letter, int n)
{
    return codeUnder(maskForDefaults(), letter, n);
}

bool PRG_X_CreeCodesParDefaut()
{
    const std::optional<MasqueSaisie> mask = maskForDefaults();
    const File<F_TABGCC> skills = openFile<F_TABGCC>();
    const auto create = [&](char letter, int n, const QString& label, Genre genre) {
        const QString code = codeUnder(mask, letter, n);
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
        done = create('P', n, "Permis " + QString::number(n), Permis) &&
               create('D', n, "Diplôme " + QString::number(n), Diplome);
    }
    const File<F_PAI> paie = openFile<F_PAI>();
    const bool named = done && hasRecord(SPREMIERE(paie, 0));
    for (int n = 1; done && n <= languageCount; ++n) {
        const QString own = named ? paie->PP_Tab_Langue[n - 1].text().trimmed() : QString();
        done = create('L', n, own.isEmpty() ? LibelleCodeC(labelBeforeLanguages + n) : own, Langue);
    }
    return done;
}

} // namespace ravo
