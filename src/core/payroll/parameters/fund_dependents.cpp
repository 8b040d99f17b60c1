#include "core/payroll/parameters/fund_dependents.h"

#include "core/database/company/bases.h"
#include "core/datamodel/helpers/any_record.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/fund_copies.h"
#include "core/forms/marks/marked_set.h"
#include "core/payroll/constants/formulas.h"

namespace ravo {
namespace {

constexpr std::array typesDeCodes{TypeTable::CodeDUCS, TypeTable::RuptureDUCS};

bool isCopyOf(const F_ETC& copie, int code)
{
    return copie.KE_CodeCaisse == code || copie.EC_NoCaisse == code;
}

bool isCodeOf(const F_TAB& ligne, int code)
{
    return ligne.TA_Caisse == code && std::ranges::count(typesDeCodes, ligne.TA_TypeTable) > 0;
}

std::vector<F_TAB> codesOf(int code)
{
    std::vector<F_TAB> codes;
    const auto tables = openFile<F_TAB>();
    for (const int type : typesDeCodes) {
        TABLE_PrepareCleComplete(tables, type, code, 0, {}, {});
        for (const F_TAB& ligne : recordsFromKey(tables, 2)) {
            if (ligne.TA_TypeTable != type || !isCodeOf(ligne, code))
                break;
            codes.push_back(ligne);
        }
    }
    return codes;
}

} // namespace

bool caisseADesCodes(int code)
{
    return code != 0 && !codesOf(code).empty();
}

bool copyCodesDeLaCaisse(int source, int code)
{
    const auto tables = openFile<F_TAB>();
    return std::ranges::all_of(codesOf(source), [&](const F_TAB& ligne) {
        *tables = ligne;
        tables.setRecordNumber(0);
        tables->TA_Caisse = code;
        return written(SCREER(tables));
    });
}

bool carryCaissePrincipale(const F_KES& caisse, const F_KES& avant)
{
    const auto etablissements = openFile<F_ETA>();
    for (F_ETA& etablissement : records(etablissements, 1)) {
        if (etablissement.KE_Caisse != caisse.KE_Code)
            continue;
        const auto numero = etablissement.No_Cotisant;
        setCaissePrincipale(etablissement, caisse);
        if (!numero.isBlank() && numero != avant.KE_No_Affiliation)
            etablissement.No_Cotisant = numero;
        if (!written(SMODIFIER(etablissements)))
            return false;
    }
    return true;
}

QStringList etablissementsDeLaCaisse(int code, const EnsembleMarques& exclus, bool avecModifiees)
{
    QStringList holders;
    for (const F_ETC& copie : records(openFile<F_ETC>(), 1)) {
        if (isCopyOf(copie, code) && (avecModifiees || !copie.EC_Modifiee))
            holders << copie.ET_Code.text();
    }
    QStringList codes;
    const auto etablissements = openFile<F_ETA>();
    for (const F_ETA& etablissement : records(etablissements, 1)) {
        if (holders.contains(etablissement.ET_Code.text()) &&
            !exclus.contains(etablissements.recordNumber()))
            codes << etablissement.ET_Code.text();
    }
    return codes;
}

bool carryCaisseToCopies(const F_KES& caisse, const QStringList& etablissements)
{
    const auto copies = openFile<F_ETC>();
    for (F_ETC& copie : records(copies, 1)) {
        if (!isCopyOf(copie, caisse.KE_Code) || copie.EC_Modifiee ||
            !etablissements.contains(copie.ET_Code.text()))
            continue;
        CopieCaisseVersAdresseOrganisme(caisse, copie);
        if (!written(SMODIFIER(copies)))
            return false;
    }
    return true;
}

} // namespace ravo
