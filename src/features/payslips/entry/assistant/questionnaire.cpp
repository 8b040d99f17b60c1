#include "features/payslips/entry/assistant/questionnaire.h"

#include "core/database/transaction.h"
#include "core/datamodel/employee/full_name.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

namespace ravo {

bool Questionnaire::load(RecordNumber salarie)
{
    if (ofEmployee() && !bulletin.load(salarie))
        return false;
    reponses.ConstruitLignes(bulletin.salarie().SA_Matricule);
    return true;
}

bool Questionnaire::save()
{
    if (!isModified())
        return true;
    const QString matricule = bulletin.salarie().SA_Matricule;
    Transaction transaction;
    if (!reponses.EnregistreReponses(matricule) || (ofEmployee() && !bulletin.write()) ||
        !transaction.commit()) {
        transaction.rollback();
        MAIN_AfficheBoite(Boite::Information, programText(u"BSREPO"));
        return false;
    }
    if (ofEmployee())
        bulletin.apresEcriture();
    reponses.ConstruitLignes(matricule);
    return true;
}

QString Questionnaire::sujet() const
{
    return ofEmployee() ? identiteSalarie(bulletin.salarie()) : QString();
}

int droitDesReponses(NiveauReponses niveau)
{
    return niveau == NiveauReponses::Bulletin ? 13151 : 11760;
}

Reservation reserveReponses(NiveauReponses niveau)
{
    return ReserveTraitementCompatible(niveau == NiveauReponses::Bulletin ? 2510 : 2509);
}

} // namespace ravo
