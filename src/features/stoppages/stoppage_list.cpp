#include "core/database/company/bases.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/links/stoppages.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/events/time_batch.h"
#include "core/runtime/dates.h"
#include "core/session/commands.h"
#include "features/stoppages/stoppages.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/screens/standard/record_context.h"

namespace ravo {

std::function<void(const EnsembleMarques&)> TransmetArrets;

namespace {

enum Ecran { Liste = 5805, ListeACocher = 5806 };
constexpr int parPeriode = 3;
constexpr int transmettre = 8220;
constexpr int droitModifier = traitementArrets * 100 + 2;

class ListeArrets : public ContexteListe {
public:
    explicit ListeArrets(EnsembleMarques* marques = nullptr)
    {
        const File<F_ArretDeTravail>& fichier = arret_;
        FSS_L_InitContexteListe({.fichier = fichier,
                                 .index = parPeriode,
                                 .mode = marques ? ModeListe::Choix : ModeListe::Gestion,
                                 .marques = marques});
        FSS_L_DeclareRecherche({}, nom_);
        bind("matricule", matricule_);
        bind("salarie", nom_);
        bind("nature", nature_);
        bind("etat", etat_);
        droit = [this] {
            readSalarie();
            return int(salarie_->SA_Confidentialite);
        };
        if (marques)
            return;
        onListCommand(Commande::Creer, [] { ARRET_G_OuvreFiche({}); });
        onListCommand(Commande::Modifier, [this](const OptionsFiche& options) {
            ARRET_G_OuvreFiche(arret_, options.consultation);
        });
        onListCommand(Commande::Supprimer, [this] { remove(); });
        onListCommand(transmettre, [] {
            EnsembleMarques arrets;
            if (TransmetArrets && ARRET_L_MarqueArrets(arrets))
                TransmetArrets(arrets);
        });
    }

    RecordNumber courant() const { return arret_.recordNumber(); }

private:
    void readSalarie()
    {
        if (salarie_->SA_No_Salarie == arret_->SA_NumeroSal)
            return;
        PrepareCleSalarieCompteur(*salarie_, arret_->SA_NumeroSal);
        if (!found(SCHERCHER(salarie_, 2)))
            *salarie_ = {};
    }

    RowAnswer acceptLigne() override
    {
        if (caches_.isEmpty())
            return RowAnswer::Accept;
        readSalarie();
        return acceptIf(!caches_.contains(salarie_->SA_Matricule));
    }

    void loadLigne() override
    {
        readSalarie();
        matricule_ = salarie_->SA_Matricule;
        nom_ = nomComplet(*salarie_);
        const F_GHR* nature = natureDe(*arret_);
        nature_ = nature ? nature->NE_Intitule.text() : QString();
        PrepareCleFichePersonnel(*fiches_, arret_->SA_NumeroSal);
        if (found(SCHERCHER(fiches_, 1)))
            etat_ = DonneEtatArret(statutArret(arret_, nature, fiches_, evenements_));
    }

    // The question and its refusals are the lists' own; the deletion is the employee's.
    void remove()
    {
        const F_ArretDeTravail arret = *arret_;
        readSalarie();
        FileOwner owner;
        *owner.files().add<F_SAL>() = *salarie_;
        FSS_S_OuvreFiche(*this, arret_,
                         {.test =
                              [&] {
                                  PrepareCleFichePersonnel(*fiches_, arret.SA_NumeroSal);
                                  return !found(SCHERCHER(fiches_, 1)) ||
                                         dernierJourPayeDeLArret(arret, natureDe(arret), fiches_,
                                                                 evenements_) == 0;
                              },
                          .after = [&] { return deleteSousVerrou(owner, arret); },
                          .designation = nom_ + u'\n' + FormateDate(arret.ARR_DateDeDebut) + " - " +
                                         FormateDate(arret.ARR_DateDeFin),
                          .testFirst = true});
    }

    const F_GHR* natureDe(const F_ArretDeTravail& arret)
    {
        PrepareCleNatureEvenement(*natures_, arret.NE_CodeNature);
        return found(SCHERCHER(natures_, 1)) ? &*natures_ : nullptr;
    }

    static bool deleteSousVerrou(FileOwner& owner, const F_ArretDeTravail& arret)
    {
        LotDeTemps lot(owner);
        const IssueTemps issue =
            lot.process([&](ContexteEvaluation& contexte) { return deleteArret(contexte, arret); });
        lot.commit();
        return issue == IssueTemps::Fait && lot.nbFaits() == 1;
    }

    const File<F_ArretDeTravail> arret_ = files().add<F_ArretDeTravail>();
    const File<F_SAL> salarie_ = openFile<F_SAL>();
    const File<F_RENSSAL> fiches_ = openFile<F_RENSSAL>();
    const File<F_GHR> natures_ = openFile<F_GHR>();
    const File<F_GHRSAL> evenements_ = openFile<F_GHRSAL>();
    const SalariesCaches caches_{droitModifier};
    QString matricule_;
    QString nom_;
    QString nature_;
    int etat_ = 0;
};

} // namespace

void ARRET_L_Lance()
{
    EXECUTE2_OuvreListe<ListeArrets>(traitementArrets, Liste);
}

bool ARRET_L_MarqueArrets(EnsembleMarques& marques)
{
    EnsembleMarques choix = marques;
    const auto liste = chooseInList<ListeArrets>(traitementArrets, ListeACocher, &choix);
    if (!liste)
        return false;
    if (choix.isEmpty())
        choix.add(liste->courant());
    marques = choix;
    return true;
}

void registerStoppages()
{
    registerCommand({.numero = traitementArrets, .run = ARRET_L_Lance});
    declareScreenSample(Liste, ARRET_L_Lance);
    declareScreenSample(ListeACocher, [] {
        EnsembleMarques marques;
        ARRET_L_MarqueArrets(marques);
    });
    declareScreenSample(5807, [] { ARRET_G_OuvreFiche({}); });
    declareScreenSample(5808, [] {
        F_ArretRegul ligne;
        ARRET_G_SaisitRegularisation(ligne);
    });
}

} // namespace ravo
