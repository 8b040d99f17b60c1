#include "payroll/plan/standard_hire.h"

#include "datamodel/company/company.h"
#include "datamodel/employee/employee_access.h"
#include "datamodel/employee/payroll_state.h"
#include "datamodel/lines/cumuls.h"
#include "payroll/calculation/model_application.h"
#include "payroll/constants/cumul_numbers.h"

namespace ravo {

namespace {

void describe(F_RENSSAL& fiche, const Embauche& embauche)
{
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    fiche.SA_Matricule = embauche.matricule;
    fiche.FP_Identite_.Nom = embauche.nom;
    fiche.FP_Etab_.Code = parametresSociete().ET_Etablissement;
    fiche.FP_Societe_.DateDEmbauche = fiche.FP_Etab_.DateDEntree = mois.debut;
    fiche.FP_Conges_.MoisCloture = moisClotureNonDefini;

    auto& salaire = fiche.FP_Salaire_;
    salaire.BulletinModele = embauche.modele;
    salaire.RegulSystematique = parametresPaie().PP_Regularisation == 1;
    salaire.EtaPaie = EtatPaie::ACalculer;
    salaire.DebutPeriodePaie = mois.debut;
    salaire.FinPeriodePaie = salaire.DateDePaie = mois.fin;
    if (embauche.complete)
        embauche.complete(fiche);
}

bool setCumul(TBaseF& set, int numero, const Operand& element)
{
    Class_CumulSalarie& cumuls = Get_PCumulSalarie(set);
    F_CUMSAL* cumul = CSAL_X_Free_Cum_sal(cumuls, numero);
    if (cumul)
        cumul->VB_.ElementCum = element;
    return cumul && CSAL_X_Ecr_Cum_Sal(cumuls, *cumul);
}

} // namespace

bool embaucheSalarie(TBaseF& set, const Embauche& embauche)
{
    const auto fiche = set.add<F_RENSSAL>();
    *set.add<F_SAL>() = {};
    LIRE_SAL(set, 0, LireSal::Tout);
    describe(*fiche, embauche);
    const Operand horaire =
        embauche.horaire != 0 ? Operand::ofValue(embauche.horaire) : Operand::ofCode(u"HORAISOC");
    return changeDeModele(set, embauche.modele) &&
           initialiseCumulsDuSalarie(set, embauche.modele) &&
           setCumul(set, Cumul::SalaireMensuel, Operand::ofValue(embauche.salaire)) &&
           setCumul(set, Cumul::HoraireContrat, horaire) && creeSalarie(set);
}

} // namespace ravo
