#include "datamodel/employee/sub_file_rows.h"

#include "database/transaction.h"

namespace ravo {
namespace {

template <typename R, typename Fill>
bool addRows(const File<R>& file, const QString& matricule, int held, int wanted, Fill fill)
{
    Transaction transaction(file);
    for (int numero = held + 1; numero <= wanted; ++numero) {
        PoseCleSalarieOrdre(*file, matricule, Byte(numero));
        fill(*file);
        if (!written(SCREER(file)))
            return false;
    }
    return transaction.commit();
}

} // namespace

bool UTILGA_CompleteMutuelles(const File<F_MUL>& file, const QString& matricule, int held,
                              int wanted)
{
    return addRows(file, matricule, held, std::min(wanted, 5),
                   [](F_MUL& employeur) { employeur.ZR_MU_FlagInfosGenerales = 1; });
}

bool UTILGA_CompleteEnfants(const File<F_ENF>& file, const QString& matricule, const QString& nom,
                            int wanted, int held)
{
    return addRows(file, matricule, held, std::min(wanted, 10), [&](F_ENF& enfant) {
        enfant.EF_Nom = nom;
        enfant.EF_ACharge = enfant.ZR_EF_FlagInfosGenerales = 1;
    });
}

bool UTILGA_CompletePermis(const File<F_PER>& file, const QString& matricule, int held, int wanted)
{
    return addRows(file, matricule, held, std::min(wanted, 5), [](F_PER& permis) {
        permis.ZR_PE_FlagInfosGenerales = permis.PE_Permanent = 1;
        permis.PE_NbPoint = 12;
    });
}

} // namespace ravo
