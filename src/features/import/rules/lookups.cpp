#include "features/import/rules/lookups.h"

#include "core/database/file_set.h"
#include "core/database/generated.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/forms/input_masks.h"
#include "core/payroll/events/time_tables.h"
#include "core/runtime/text.h"
#include "features/import/rules/field_checks.h"

namespace ravo {

FormeDeCode sousMasque(int masque)
{
    return [masque](const QString& code) { return codeSousMasque(masque, code); };
}

FormeDeCode codeDeTable(int type)
{
    return [type](const QString& code) {
        TABLE_DefinitMasqueCode(type);
        return sansBlancDevant(masqueDesCodes, codeDeTableComplet(type, code.toUpper()));
    };
}

FormeDeCode codeGRH(int type)
{
    return [type](const QString& code) {
        TABGRH_DefinitMasqueCode(type);
        return sansBlancDevant(masqueDesCodes, codeGRHComplet(type, code));
    };
}

static QString sousMasqueDesCodes(const QString& code)
{
    const QString complete = MASQUE_Applique(masqueDesCodes, false, code);
    return MASQUE_Verifie(masqueDesCodes, complete) ? sansBlancDevant(masqueDesCodes, complete)
                                                    : QString();
}

FormeDeCode codeDeNature()
{
    return [](const QString& code) {
        DefinitMasqueCodeNature();
        return sousMasqueDesCodes(code);
    };
}

FormeDeCode codeDeTemps(int genre)
{
    return [genre](const QString& code) {
        definitMasqueTableTemps(genre);
        return sousMasqueDesCodes(code);
    };
}

QString codeSousForme(const TMasqueCode& forme, const QString& code)
{
    DefinitMasqueCode(forme);
    return sousMasqueDesCodes(code);
}

FormeDeCode codeEnCapitales()
{
    return [](const QString& code) { return code.toUpper(); };
}

void poseValeurs(RecordBytes fiche, const TableDescription& table,
                 const std::vector<ValeurFixe>& valeurs)
{
    for (const auto& [champ, valeur] : valeurs)
        fieldValue(fiche, *table.field(champ)).setNumber(valeur);
}

void completeVides(RecordBytes fiche, const TableDescription& table, RecordBytes source,
                   RecordBytes donnes)
{
    const auto isZero = [](Byte byte) { return byte == 0; };
    for (const FieldDescription& field : table.fields) {
        const RecordBytes own = fiche.subspan(field.offset, field.size);
        if (std::ranges::all_of(own, isZero) && donnes[field.offset] == 0)
            std::ranges::copy(source.subspan(field.offset, field.size), own.begin());
    }
}

bool trouve(FileOwner& owner, const Recherche& recherche, const ValueRef& code)
{
    const bool isNumber = code.isInteger();
    if (!isNumber && recherche.forme) {
        const QString complete = recherche.forme(trimmedRight(code.text()));
        if (isBlank(complete) || !code.setText(complete))
            return false;
    }
    const TableDescription& table = *recherche.table;
    const RecordFile file = owner.files().add(table.number());
    SVIDER(file);
    poseValeurs(file.buffer(), table, recherche.fixes);
    const ValueRef key = fieldValue(file.buffer(), *table.field(recherche.cle));
    if (!(key.isInteger() ? key.setNumber(isNumber ? code.number() : code.text().toInt())
                          : key.setText(isNumber ? QString::number(code.integer()) : code.text())))
        return false;
    return found(SCHERCHER(file, recherche.index));
}

} // namespace ravo
