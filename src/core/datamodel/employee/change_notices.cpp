#include "core/datamodel/employee/change_notices.h"

#include "core/database/transaction.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/runtime/program.h"
#include "core/session/processings.h"

namespace ravo {

bool SignaleModificationSalarieReseau(const File<F_MAILRES>& courrier, const F_SAL& salarie,
                                      ChangementSalarie changement)
{
    const QStringList users = PRCI_AutresUtilisateurs();
    if (users.isEmpty() || !courrier)
        return true;

    F_MAILRES avis;
    avis.MR_FichierMail = F_SAL::table().fileNumber;
    avis.MR_Infos = salarie.SA_Matricule;
    if (changement == ChangementSalarie::Suppression) {
        avis.MR_Traitement = AvisSalarie::Supprime;
        avis.MR_Infos = QString::number(salarie.SA_No_Salarie);
    } else {
        const bool created = changement == ChangementSalarie::Creation;
        avis.MR_Traitement = created ? AvisSalarie::Cree : AvisSalarie::Modifie;
    }

    Transaction transaction(courrier);
    for (const QString& user : users) {
        *courrier = avis;
        courrier->MR_User = user;
        if (SFINFO(courrier).freePlaces > 0 && !written(SCREER(courrier)))
            return false;
    }
    return transaction.commit();
}

bool takeAvisSalaries(const File<F_MAILRES>& courrier)
{
    if (!courrier)
        return false;
    const auto forUser = [](const F_MAILRES& avis) {
        return avis.MR_User == currentUserCode() &&
               avis.MR_FichierMail == F_SAL::table().fileNumber;
    };
    F_MAILRES key;
    key.MR_User = currentUserCode();
    key.MR_FichierMail = F_SAL::table().fileNumber;
    *courrier = key;
    if (!hasRecord(SCHERCHER(courrier, 1)) || !forUser(courrier))
        return false;

    // Those that a failure leaves are taken the next time.
    Transaction transaction(courrier);
    *courrier = key;
    std::ignore = deleteGroup(courrier, 1, forUser) && transaction.commit();
    return true;
}

} // namespace ravo
