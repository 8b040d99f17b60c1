#include "datamodel/employee/change_notices.h"

#include "database/transaction.h"
#include "session/processings.h"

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

} // namespace ravo
