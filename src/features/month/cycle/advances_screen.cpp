// The integration of advances into the payslips of a selection.
#include "features/month/registration.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/loans/advances.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/session/rights.h"
#include "features/month/batch_screen.h"
#include "toolkit/common/code_fields.h"

namespace ravo {

namespace {

constexpr int ecranAcomptes = 402;
constexpr int droitAcomptes = 14400;
constexpr int droitVoirAcomptes = 14200;
constexpr int tableAcomptes = 8;

namespace Libelle {
constexpr int DejaCloture = 571;
constexpr int Fin = 580;
constexpr int Arret = 581;
constexpr int BulletinPlein = 582;
constexpr int Echec = 583;
constexpr int LigneActivee = 584;
constexpr int ConstanteRemplacee = 585;
constexpr int Integre = 587;
constexpr int Ignore = 588;
} // namespace Libelle

class EcranAcomptes : public EcranDeLot {
public:
    EcranAcomptes() : EcranDeLot(15, 3)
    {
        avecCompteRendu = true;
        findRubriqueDesAcomptes(rubriques_);
        rubrique_ = rubriques_->RU_Rubrique;
        intitule_ = rubriques_->RU_Intitule;
        bind(groupeLot, 2, rubrique_);
        bind(groupeLot, 3, choix_);
        bind(groupeLot, 4, intitule_);
        setFiltre([this](const F_SAL& candidat, bool messages) {
            return isInPay(candidat, messages) &&
                   LIRE_SAL(files(), candidat.SA_No_Salarie, LireSal::Acomptes) &&
                   hasAcompteToIntegrate(Get_PCumulSalarie(files()), chosen());
        });
        onValidate(rubrique_, [this](FieldCall& call) {
            if (call.zoom() && !accepts(controlCode(call, NatureCode::Rubrique)))
                return Answer::No;
            return takesBack(int(call.value.integer())) ? Answer::YesRedisplay : Answer::No;
        });
        onValidate(choix_, [this](FieldCall& call) {
            traitement.aReconstruire |= call.changed();
            return Answer::Yes;
        });
        FIN_STD_DeclareTestCommande(Commande::Lancer, [this](CommandCall& call) {
            return takesBack(rubrique_) ? Check::GoOn : call.stay();
        });
    }

private:
    ChoixAcomptes chosen() const { return choix_; }

    bool takesBack(int code)
    {
        PrepareCleRubrique(*rubriques_, code);
        if (!found(SCHERCHER(rubriques_, 2))) {
            bip_erreur();
            return false;
        }
        if (!retientUnAcompte(*rubriques_)) {
            MAIN_AfficheBoite(Boite::Information,
                              programText(u"ACORUB").arg(code).arg(rubriques_->RU_Intitule.text()));
            return false;
        }
        intitule_ = rubriques_->RU_Intitule;
        return true;
    }

    void report(const AcomptesIntegres& result)
    {
        static const std::map<int, int> problems = {
            {AcomptesIntegres::DejaCloture, Libelle::DejaCloture},
            {AcomptesIntegres::BulletinPlein, Libelle::BulletinPlein},
            {AcomptesIntegres::Verrouille, libelleVerrouille},
            {AcomptesIntegres::Echec, Libelle::Echec}};
        if (problems.contains(result.issue))
            noteProblem(LibelleCodeC(problems.at(result.issue)));
        if (result.issue != AcomptesIntegres::Integres)
            return;

        if (result.ligneActivee)
            compteRendu.detail(LibelleCodeC(Libelle::LigneActivee));
        if (result.constanteRemplacee)
            compteRendu.detail(LibelleCodeC(Libelle::ConstanteRemplacee));
        for (const int slot : result.ignores)
            compteRendu.detail(
                libelle(Libelle::Ignore, LibelleCodeTable(tableAcomptes, slot).trimmed()));
        const F_PAI& pai = parametresPaie();
        // The run takes everybody's, whoever may not see them all.
        const bool shown = UFILED_FonctionAutorisee(droitVoirAcomptes, salarie->SA_Confidentialite);
        compteRendu.resultat(
            LibelleCodeC(Libelle::Integre)
                .arg(shown ? formatAmount(result.total, pai.PP_NbDecimales_Montant) : "—",
                     pai.PP_MonnaieTenuePaie.Code.text(), QString::number(rubrique_), intitule_));
    }

    void execute(CommandCall&) override
    {
        const F_RUB rubrique = *rubriques_;
        DonneesDePaie donnees;
        SalarieEnPaie courant(*this, donnees);
        int integrated = 0;
        bool completed = false;
        sousProgression([&] {
            completed = parcourt([&] {
                const AcomptesIntegres result =
                    integreAcomptes(courant, rubrique, chosen(), DonneDateDuJour());
                report(result);
                integrated += result.issue == AcomptesIntegres::Integres;
                return result.issue != AcomptesIntegres::Echec;
            });
        });
        conclut({libelle(completed ? Libelle::Fin : Libelle::Arret, QString::number(integrated))});
    }

    File<F_RUB> rubriques_ = files().add<F_RUB>();
    Int16 rubrique_;
    QString intitule_;
    Byte choix_ = 0b11111; // one bit for each slot
};

} // namespace

void BAUG_G_LanceTraitement()
{
    LanceEcranEdition<EcranAcomptes>(ecranAcomptes, droitAcomptes);
}

} // namespace ravo
