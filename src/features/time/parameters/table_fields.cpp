#include "features/time/parameters/table_fields.h"

#include "core/database/company/bases.h"
#include "core/forms/input_masks.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/time_tables.h"
#include "core/runtime/text_forms.h"
#include "features/time/parameters/time_fields.h"
#include "toolkit/common/code_fields.h"

namespace ravo {

std::optional<QString> codeDeTableTemps(int genre, const QString& saisi)
{
    if (saisi.trimmed().isEmpty())
        return QString();
    definitMasqueTableTemps(genre);
    const MasqueSaisie masque = MASQUE_Lit(masqueDesCodes);
    const std::optional<QString> arranged = masque.arrange(saisi.trimmed());
    if (!arranged)
        return std::nullopt;
    return masque.complete(*arranged, false, F_GHRTAB().GT_Code.capacity);
}

QString codeOuIntitule(int genre, const QString& saisi)
{
    const auto folded = [](const QString& text) { return foldText(text).trimmed(); };
    for (const F_GHRTAB& entree : records(openFile<F_GHRTAB>(), 1)) {
        if (entree.GT_TypeAffectation == genre && !saisi.trimmed().isEmpty() &&
            folded(entree.GT_Intitule) == folded(saisi))
            return entree.GT_Code;
    }
    return saisi;
}

Answer saisieTableTemps(FieldCall& call, int genre)
{
    if (needsCheck(call))
        call.value.setText(codeDeTableTemps(genre, call.value.text()).value_or(call.value.text()));
    return controlCode(call, NatureCode::TableEvenements, genre);
}

QString intituleTableTemps(int genre, const QString& code)
{
    return readTableTemps(genre, code).value_or(F_GHRTAB()).GT_Intitule;
}

QString titreAffectation(int rang)
{
    return parametresTemps().TitresAffectations[rang].text().trimmed();
}

} // namespace ravo
