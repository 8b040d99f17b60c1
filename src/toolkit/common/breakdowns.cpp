#include "toolkit/common/breakdowns.h"

#include "core/datamodel/helpers/record_groups.h"
#include "core/datamodel/records/F_CPA.h"
#include "core/datamodel/records/F_HVAN.h"
#include "core/datamodel/records/F_VAN.h"
#include "toolkit/common/range_print.h"

namespace ravo {
namespace {

template <typename R>
bool deleteOf(const File<R>& file, int genre, const QString& code, int numero)
{
    SVIDER(file);
    file->VA_Ventilation = Byte(genre);
    file->VA_CptGeneraux = code;
    return changeGroup(
        file, 1,
        [&](const R& ligne) {
            return ligne.VA_Ventilation == genre && ligne.VA_CptGeneraux == code;
        },
        [&](const R& ligne) {
            return (numero != 0 && ligne.RU_Rubrique != numero) || written(SDETRUIRE(file));
        });
}

void readAccount(const File<F_CPA>& comptes, const QString& numero)
{
    for (const F_CPA& compte : records(comptes, 1)) {
        if (compte.CA_Compte == numero)
            return;
    }
    SVIDER(comptes);
}

} // namespace

bool deleteVentilations(TBaseF& files, int genre, const QString& code, int numero)
{
    return deleteOf(files.add<F_VAN>(), genre, code, numero) &&
           deleteOf(files.add<F_HVAN>(), genre, code, numero);
}

bool requireVentilations(TBaseF& files, int genre,
                         const std::function<bool(const QString&)>& wanted)
{
    for (const F_VAN& ligne : records(files.add<F_VAN>(), 1)) {
        if (ligne.VA_Ventilation == genre && wanted(ligne.VA_CptGeneraux))
            return true;
    }
    return nothingToPrint();
}

LectureFiche lectureVentilations(TBaseF& files, int genre, std::function<QString()> code)
{
    const auto lignes = files.add<F_VAN>();
    return lectureDuFichier(lignes, 1, [=, comptes = files.add<F_CPA>()] {
        if (lignes->VA_Ventilation != genre || lignes->VA_CptGeneraux != code())
            return false;
        readAccount(comptes, lignes->VA_CptAnalytique);
        return true;
    });
}

} // namespace ravo
