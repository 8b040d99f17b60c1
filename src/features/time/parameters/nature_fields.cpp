#include "features/time/parameters/nature_fields.h"

#include "core/database/company/bases.h"
#include "core/datamodel/events/event_creation.h"
#include "core/datamodel/records/F_PARFOR_GHR_TST.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/payroll/constants/event_records.h"
#include "core/runtime/texts.h"
#include "core/session/choosers.h"
#include "features/time/parameters/time_fields.h"
#include "toolkit/fields/choices/choice_fields.h"

namespace ravo {

namespace {

constexpr int Types = 10;
constexpr int SubTypesOffered = 5; // and those with a name

QString titleOr(const QString& title, QStringView key, int number)
{
    return title.trimmed().isEmpty() ? programText(key).arg(number) : title;
}

} // namespace

std::optional<F_GHR> readItsNature(const QString& code)
{
    const auto natures = openFile<F_GHR>();
    return natures && !code.isEmpty() && readNature(natures, code) ? std::optional(*natures)
                                                                   : std::nullopt;
}

QString intituleNature(const QString& code)
{
    return readItsNature(code).value_or(F_GHR()).NE_Intitule;
}

Answer saisieNature(FieldCall& call, const FiltreNature& filtre)
{
    if (!needsCheck(call))
        return Answer::Yes;
    const QString typed = call.value.text().trimmed();
    call.value.setText(typed.isEmpty() ? typed
                                       : typed.rightJustified(F_GHR().NE_Code.capacity, '0'));
    FileOwner apart;
    const auto nature = apart.files().add<F_GHR>();
    const IssueCode issue =
        ChoisitCodeParNature({.owner = apart,
                              .nature = NatureCode::NatureEvenement,
                              .code = call.value,
                              .liste = call.zoom(),
                              .accepte = [&] { return !filtre || filtre(*nature); }});
    return issue == IssueCode::Refuse ? Answer::No : Answer::YesRedisplay;
}

void offreLesTypes(const FieldCall& call, bool seulementNommes)
{
    QStringList lines{programText(u"TPSAUC")};
    int nommes = 0;
    for (int numero = 1; numero <= Types; ++numero) {
        F_PARFOR_GHR_TST type;
        if (Get_PARFOR(numero, type) && !type.TT_.SousType.Libelle.isBlank())
            nommes = numero;
        lines << titleOr(type.TT_.SousType.Libelle, u"TPSTYP", numero);
    }
    // Their numbers are those of the lines: one before a named type stays.
    if (seulementNommes)
        lines.resize(nommes + 1);
    FixeLignesCombo(call.field, lines);
}

QString libelleSousType(int numero, int sousType)
{
    F_PARFOR_GHR_TST type;
    const auto& sousTypes = type.TT_.SousType.SousTypes;
    if (!Get_PARFOR(numero, type) || sousType < 1 || sousType > int(sousTypes.size()))
        return {};
    return titleOr(sousTypes[sousType - 1].Libelle, u"TPSSTY", sousType);
}

void offreLesSousTypes(const FieldCall& call, int type, const QString& premier)
{
    QStringList lines{premier};
    F_PARFOR_GHR_TST sheet;
    const auto& sousTypes = sheet.TT_.SousType.SousTypes;
    int last = type != 0 && Get_PARFOR(type, sheet) ? int(sousTypes.size()) : 0;
    while (last > SubTypesOffered && sousTypes[last - 1].Libelle.isBlank())
        --last;
    for (int sousType = 1; sousType <= last; ++sousType)
        lines << libelleSousType(type, sousType);
    FixeLignesCombo(call.field, lines);
}

} // namespace ravo
