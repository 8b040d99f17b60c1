#include "features/skills/interviews.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/links/marked_records.h"
#include "core/payroll/skills/interviews.h"
#include "core/payroll/skills/posts.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/session/company_processings.h"
#include "core/session/reservations.h"
#include "features/employees/documents/documents.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/employee_lock.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/launcher/report_screen.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {
namespace {

enum Ecran { Liste = 952, Entretien = 1137 };
enum CommandeEntretien { Documents = 200, CompetencesDemandees = 201 };
constexpr int traitement = 400;
constexpr int editionDesEntretiens = 39;
constexpr int traitementSuppression = 2213;
constexpr int messageSansDate = 9200;

bool refuseEcriture()
{
    MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
    return false;
}

// One interview. Whatever hangs on it is written at once, and settled when it is left.
class SaisieEntretien : public ContexteStandard {
public:
    SaisieEntretien(const F_ENTREVAL& entretien, QString salarie, bool consultation)
        : ContexteStandard(consultation), salarie_(std::move(salarie))
    {
        bindRecord(entretien_);
        bind("responsable", responsable_);
        bind("libellePoste", libellePoste_);
        read(entretien);
        setSubtitle(salarie_);
        onField(entretien_.ECC_MatriculeManager, [this](FieldCall& call) {
            const Answer answer = controlCode(call, NatureCode::Salarie);
            if (call.validating() && accepts(answer))
                responsable_ = nomDuSalarie(call.value.text()).value_or("");
            return answer;
        });
        onField(entretien_.ECC_Poste, [this](FieldCall& call) {
            if (!call.validating()) {
                definitMasqueDesPostes(GenrePoste::Poste);
                ReformateChamp(call.field);
                return Answer::Yes;
            }
            const Answer answer = controlCode(call, NatureCode::Poste);
            if (accepts(answer))
                libellePoste_ = libelleCode(NatureCode::Poste, call.value.text());
            return answer;
        });
        FIN_STD_DeclareCommande(Commande::Valider, [this] {
            return save() ? ScreenAnswer::Close : ScreenAnswer::Stay;
        });
        FIN_STD_DeclareCommande(Commande::Fermer, [this] {
            return quitte() ? ScreenAnswer::Close : ScreenAnswer::Stay;
        });
        FIN_STD_DeclareCommande(Commande::Precedente, [this] { return pass(-1); });
        FIN_STD_DeclareCommande(Commande::Suivante, [this] { return pass(1); });
        FIN_STD_DeclareCommande(Documents, [this] {
            annexes_ |=
                PIECESJOINTES_GereDocuments({.proprietaire = ProprietaireDocuments::Entretien,
                                             .numero = entretien_.ECC_CompteurNumero,
                                             .designation = salarie_,
                                             .consultation = readOnly()});
            return ScreenAnswer::Redisplay;
        });
        FIN_STD_DeclareCommande(CompetencesDemandees, [this] {
            dates_.insert(entretien_.ECC_DateEntretien);
            annexes_ |= CompDe_L_ListeCompetences(entretien_, salarie_, readOnly());
            return ScreenAnswer::Redisplay;
        });
    }

    void init() override
    {
        ContexteStandard::init();
        for (const int commande : {Commande::Precedente, Commande::Suivante})
            MENU_ActiveCommande(!nouveau(), commande);
    }

    RecordNumber position() const { return entretien_.NoEnreg; }

private:
    bool nouveau() const { return entretien_.ZR_ECC_InfosGenerales & entretienProvisoire; }
    bool isModified() const { return annexes_ || entretien_ != lu_; }

    void read(const F_ENTREVAL& entretien)
    {
        entretien_ = lu_ = entretien;
        annexes_ = false;
        dates_.clear();
        responsable_ = nomDuSalarie(entretien_.ECC_MatriculeManager).value_or("");
        libellePoste_ = libelleCode(NatureCode::Poste, entretien_.ECC_Poste);
    }

    // A new one is saved even as it was proposed.
    bool save()
    {
        if (readOnly() || (!nouveau() && !isModified()))
            return true;
        if (entretien_.ECC_DateEntretien == 0) {
            MAIN_AfficheMessage(Boite::Information, messageSansDate);
            return false;
        }
        if (!validateEntretien(entretien_, dates_))
            return refuseEcriture();
        read(entretien_);
        return true;
    }

    bool quitte()
    {
        if (readOnly())
            return true;
        const int reponse = isModified() ? askToSave() : int(Reponse::Abandonner);
        if (reponse == Reponse::Enregistrer)
            return save();
        if (reponse == Reponse::Annuler)
            return false;
        return abandonEntretien(lu_) || refuseEcriture();
    }

    ScreenAnswer pass(int pas)
    {
        if (nouveau() || !quitte())
            return ScreenAnswer::Stay;
        const std::vector<F_ENTREVAL> siens = entretiensDe(entretien_.SA_Matricule);
        const auto ici = std::ranges::find(
            siens, position(), [](const F_ENTREVAL& e) { return RecordNumber(e.NoEnreg); });
        const auto rang = ici - siens.begin() + pas;
        if (ici == siens.end() || rang < 0 || rang >= std::ssize(siens)) {
            bip_erreur();
            if (ici != siens.end())
                read(*ici);
        } else {
            read(siens[rang]);
        }
        return ScreenAnswer::RedisplayFirstField;
    }

    const QString salarie_;
    F_ENTREVAL entretien_;
    F_ENTREVAL lu_;
    std::set<DayNumber> dates_; // of the skills asked for meanwhile
    bool annexes_ = false;      // its documents or its requests have changed
    QString responsable_;
    QString libellePoste_;
};

class ListeEntretiens : public ContexteListe {
public:
    explicit ListeEntretiens(const DemandeSalarie& demande)
        : consultation_(demande.consultation), accepte_(demande.accepte)
    {
        readOnly_ = demande.readOnly;
        *salarie_ = *demande.salarie;
        PrepareCleEntretien(*entretien_, salarie_->SA_Matricule, Jour31Decembre1979);
        FSS_L_InitContexteListe({.fichier = entretien_});
        bind("responsable", responsable_);
        bind("poste", poste_);
        bind("documents", documents_);
        droit = [this] { return int(salarie_->SA_Confidentialite); };
        onListCommand(Commande::Modifier,
                      [this](const OptionsFiche& options) { open(options.consultation); });
        onListCommand(Commande::Imprimer, [this] {
            LanceEditionParNumero(editionDesEntretiens, int(salarie_->NoEnreg));
        });
        FIN_STD_DeclareCommande(Commande::Precedente, [this] { return change(false); });
        FIN_STD_DeclareCommande(Commande::Suivante, [this] { return change(true); });
        if (consultation_)
            return;
        onListCommand(Commande::Creer, [this] { create(); });
        onListCommand(Commande::Supprimer, [this] { remove(); });
    }

    void init() override
    {
        ContexteListe::init();
        setSubtitle(identiteSalarie(salarie_));
    }

private:
    RowAnswer acceptLigne() override
    {
        if (entretien_->SA_Matricule != salarie_->SA_Matricule)
            return RowAnswer::Stop;
        return acceptIf(!(entretien_->ZR_ECC_InfosGenerales & entretienProvisoire));
    }

    bool prepareCle(Bord bord) override
    {
        PrepareCleEntretien(*entretien_, salarie_->SA_Matricule,
                            bord == Bord::Debut ? Jour31Decembre1979 : DateSansFin);
        return true;
    }

    void loadLigne() override
    {
        responsable_ = nomDuSalarie(entretien_->ECC_MatriculeManager).value_or("");
        poste_ = libelleCode(NatureCode::Poste, entretien_->ECC_Poste);
        const auto pieces = openFile<F_PIECESJOINTES>();
        PrepareClePieceJointe(pieces, documentsDeLEntretien, entretien_->ECC_CompteurNumero);
        documents_ = hasRecord(SCHERCHER(pieces, 1)) && pieces->PJ_Type == documentsDeLEntretien &&
                     pieces->PJ_Numero == entretien_->ECC_CompteurNumero;
    }

    // Nobody else changes the employee while one of his interviews is open.
    bool edit(const std::function<bool(F_ENTREVAL&)>& prepare, bool consultation = false)
    {
        if (!fenetresDuSalarie(salarie_.recordNumber()).empty()) {
            MAIN_AfficheMessage(Boite::Information, MessageStandard::SalarieVerrouille,
                                parQuelAutrePoste());
            return false;
        }
        const VerrouSalarie verrou(salarie_.recordNumber());
        if (!verrou)
            return false;
        F_ENTREVAL entretien = entretien_;
        if (!nettoieEntretiens(salarie_->SA_Matricule) || !prepare(entretien))
            return refuseEcriture();
        const auto saisie =
            std::make_shared<SaisieEntretien>(entretien, identiteSalarie(salarie_), consultation);
        OuvreEcran(Entretien, saisie, {.alwaysModal = true});
        if (found(readRecord(entretien_, saisie->position())))
            FSS_L_GardePosition();
        return true;
    }

    void create()
    {
        edit([this](F_ENTREVAL& entretien) { return commenceEntretien(entretien, salarie_); });
    }

    void open(bool consultation)
    {
        if (consultation_)
            OuvreEcran(
                Entretien,
                std::make_shared<SaisieEntretien>(entretien_, identiteSalarie(salarie_), true),
                {.alwaysModal = true});
        else
            edit([](F_ENTREVAL&) { return true; }, consultation);
    }

    void remove()
    {
        const VerrouSalarie verrou(salarie_.recordNumber());
        if (verrou)
            FSS_S_OuvreFiche(*this, entretien_,
                             {.after = [this] { return deleteLiensDeLEntretien(entretien_); },
                              .reserve = [] { return ReserveTraitement(traitementSuppression); },
                              .designation = identiteSalarie(salarie_) + ", " +
                                             FormateDate(entretien_->ECC_DateEntretien)});
    }

    // In the order of the list that opened this one.
    ScreenAnswer change(bool suivant)
    {
        auto* liste = dynamic_cast<ContexteStandard*>(parent());
        const F_SAL depart = *salarie_;
        do {
            const auto voisin =
                liste ? liste->neighbour(salarie_, salarie_.recordNumber(), suivant) : std::nullopt;
            if (!voisin || *voisin == 0 || !found(readRecord(salarie_, *voisin))) {
                *salarie_ = depart;
                bip_erreur();
                return ScreenAnswer::Stay;
            }
        } while (accepte_ && !accepte_(salarie_));
        liste->followRecord(salarie_);
        setSubtitle(identiteSalarie(salarie_));
        return ScreenAnswer::Redisplay;
    }

    const bool consultation_;
    const std::function<bool(const F_SAL&)> accepte_;
    const File<F_SAL> salarie_ = openFile<F_SAL>();
    const File<F_ENTREVAL> entretien_ = files().add<F_ENTREVAL>();
    QString responsable_;
    QString poste_;
    bool documents_ = false;
};

void openPremierSalarie(bool unEntretien)
{
    const auto salaries = openFile<F_SAL>();
    const auto entretiens = openFile<F_ENTREVAL>();
    if (!hasRecord(SPREMIERE(salaries, 1)))
        return;
    if (!unEntretien)
        return EntrEval_OuvreEntretiens({.salarie = salaries});
    SPREMIERE(entretiens, 1);
    OuvreEcran(Entretien,
               std::make_shared<SaisieEntretien>(*entretiens, identiteSalarie(salaries), true));
}

} // namespace

void EntrEval_OuvreEntretiens(const DemandeSalarie& demande)
{
    EXECUTE2_OuvreListe<ListeEntretiens>(traitement, Liste, demande);
}

void registerInterviews()
{
    registerEmployeeAction(ActionSalarie::Entretiens, EntrEval_OuvreEntretiens);
    declareScreenSample(Liste, [] { openPremierSalarie(false); });
    declareScreenSample(Entretien, [] { openPremierSalarie(true); });
    declareSkillRequests();
}

} // namespace ravo
