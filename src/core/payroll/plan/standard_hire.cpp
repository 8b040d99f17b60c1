#include "core/payroll/plan/standard_hire.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/staff/employee_edit.h"

namespace ravo {

namespace {

void describe(SaisieSalarie& saisie, const Embauche& embauche)
{
    F_RENSSAL& fiche = saisie.fiche;
    fiche.SA_Matricule = embauche.matricule;
    fiche.FP_Identite_.Nom = embauche.nom;
    fiche.FP_Salaire_.BulletinModele = embauche.modele;
    saisie.changeEmbauche(embauche.date != 0 ? embauche.date
                                             : SocieteCourante->DonnePAI().DonneMoisDePaie().debut);

    ValeursSalaire& salaire = saisie.valeurs.salaire;
    salaire.SalaireBase = Operand::ofValue(embauche.salaire);
    salaire.HoraireBase = saisie.valeurs.horaireReference =
        embauche.horaire != 0 ? Operand::ofValue(embauche.horaire) : Operand::ofCode(u"HORAISOC");
    if (embauche.complete)
        embauche.complete(fiche);
}

} // namespace

bool embaucheSalarie(TBaseF& set, const Embauche& embauche)
{
    FileOwner apart;
    FileOwner& owner = set.owner() ? *set.owner() : apart;
    SaisieSalarie saisie(owner);
    saisie.commence();
    describe(saisie, embauche);
    if (embauche.impot) {
        Class_CumulSalarie& cumuls = Get_PCumulSalarie(owner);
        F_CUMSAL* taux = CSAL_X_Free_Cum_sal(cumuls, Cumul::TauxImpot);
        if (!taux)
            return false;
        taux->VB_.ElementCum = Operand::ofValue(*embauche.impot, Operand::Entered);
        CSAL_X_Ecr_Cum_Sal(cumuls, *taux);
    }
    return saisie.check().empty() && !saisie.prepare() && saisie.write();
}

} // namespace ravo
