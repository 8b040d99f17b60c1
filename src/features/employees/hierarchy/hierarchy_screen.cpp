#include "features/employees/hierarchy/hierarchy_screen.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/forms/lists/file_position.h"
#include "core/forms/lists/list_descriptor.h"
#include "core/forms/marks/marked_set.h"
#include "core/payroll/employees/subordinates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "features/employees/list/employee_list.h"
#include "features/employees/record/employee_entry.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/open_screen.h"

#include <algorithm>

namespace ravo {
namespace {

constexpr int ecranHierarchie = 1375;
constexpr int ajouter = 250;
constexpr int retirer = 251;
constexpr int messageSubordonnes = 470;

struct Liens {
    Byte niveau = 0;
    std::array<ShortString<10>, 3> roles;

    static Liens of(const F_RENSSAL& fiche)
    {
        return {fiche.FP_NiveauHierarchique,
                {fiche.FP_MatriculeSuppleant, fiche.FP_MatriculeSuppleant_2,
                 fiche.FP_MatriculeAssistant}};
    }
    void applyTo(F_RENSSAL& fiche) const
    {
        fiche.FP_NiveauHierarchique = niveau;
        fiche.FP_MatriculeSuppleant = roles[0];
        fiche.FP_MatriculeSuppleant_2 = roles[1];
        fiche.FP_MatriculeAssistant = roles[2];
    }
    bool operator==(const Liens&) const = default;
};

Subordonnes difference(const Subordonnes& these, const Subordonnes& without)
{
    Subordonnes rest;
    std::ranges::set_difference(these, without, std::inserter(rest, rest.end()));
    return rest;
}

bool autoriseSur(const F_SAL& salarie, int fonction)
{
    return UFILED_FonctionAutorisee(fonction, salarie.SA_Confidentialite);
}

class Hierarchie : public ContexteStandard {
public:
    Hierarchie(ContexteStandard& liste, RecordNumber position) : Hierarchie()
    {
        liste_ = &liste;
        read(position);
    }

    Hierarchie(ContexteFiche& fiche, F_RENSSAL& personnel) : Hierarchie()
    {
        personnel_ = &personnel;
        modifiable_ = fiche.FIN_STD_FicheModifiable();
        // Nobody may report to an employee whose creation can still be given up.
        embauche_ = !fiche.creating();
        display();
    }

private:
    Hierarchie()
    {
        bind(200, 1, liens_.niveau);
        bind(200, 112, identite_);
        bind(200, 113, superieur_);
        bind(200, 114, avertissement_);
        for (int role = 0; role < std::ssize(noms_); ++role) {
            bind(200, 2 + role, liens_.roles[role]);
            bind(200, 109 + role, noms_[role]);
            onField(
                liens_.roles[role],
                {.display = [this](FieldCall&) { return enabled(liens_.niveau != 0); },
                 .validate = [this, role](FieldCall& call) { return validateRole(call, role); }});
        }
        onField(liens_.niveau, {.display =
                                    [this](FieldCall&) {
                                        actualise();
                                        return enabled(liste_);
                                    },
                                .validate = [](FieldCall&) { return Answer::YesRedisplay; }});
        visibleIf(avertissement_, [this] { return !avertissement_.isEmpty(); });
        bindRecord(ligne_, "subordonne");
        bind("service", service_);
        MemoryRows::declare(*this, 1, lignes_, [this](const F_SAL& ligne) {
            constexpr int service = 1; // the second kind of units
            ligne_ = ligne;
            service_ = libelleCode(NatureCode::UniteOrganisation, ligne.OR_Service, service);
        });

        FIN_STD_DeclareCommande(ajouter, [this] { return add(); });
        FIN_STD_DeclareCommande(retirer, [this] { return remove(); });
        FIN_STD_DeclareCommande(Commande::Valider, [this] { return closeIf(save()); });
        FIN_STD_DeclareCommande(Commande::Fermer, [this] { return closeIf(quitte()); });
        FIN_STD_DeclareCommande(Commande::Precedente, [this] { return pass(false); });
        FIN_STD_DeclareCommande(Commande::Suivante, [this] { return pass(true); });
    }

    static ScreenAnswer closeIf(bool done)
    {
        return done ? ScreenAnswer::Close : ScreenAnswer::Stay;
    }
    Answer enabled(bool condition) const
    {
        return modifiable_ && condition ? Answer::Yes : Answer::Disabled;
    }

    // --- Showing

    void read(RecordNumber position)
    {
        lock_.reset();
        const bool allowed =
            readAt(salarie_, position) && autoriseSur(salarie_, DroitSalarie::Modifier);
        const bool held = allowed && lock_.emplace(salarie_);
        modifiable_ = LIRE_SAL(files(), salarie_->SA_No_Salarie, LireSal::Fiche) && held;
        avertissement_ = allowed && !held ? programText(u"FSSOCC") : QString();
        display();
    }

    void display()
    {
        liens_ = Liens::of(*personnel_);
        subordonnes_ = lus_ = subordonnesDe(personnel_->SA_Matricule);
        identite_ = identiteSalarie(*personnel_);
        superieur_ = nomDe(personnel_->FP_MatriculeSuperieurHie);
        if (superieur_.isEmpty())
            superieur_ = programText(u"SLAUCU");
    }

    QString nomDe(const QString& matricule) const
    {
        if (matricule.isEmpty() || !found(ChercheSalarie(autres_, matricule)))
            return {};
        return nomComplet(*autres_);
    }

    void actualise()
    {
        for (std::size_t role = 0; role < noms_.size(); ++role)
            noms_[role] = nomDe(liens_.roles[role]);
        lignes_.clear();
        for (const RecordNumber position : subordonnes_) {
            if (readAt(autres_, position))
                lignes_.push_back(autres_);
        }
        std::ranges::sort(lignes_, {}, [](const F_SAL& each) { return each.SA_Matricule.bytes(); });

        const bool encadre = modifiable_ && embauche_ && liens_.niveau != 0;
        MENU_ActiveCommande(encadre, ajouter);
        MENU_ActiveCommande(encadre && !lignes_.empty(), retirer);
        MENU_ActiveCommande(modifiable_, Commande::Valider);
        MENU_RetireCommande(!liste_, Commande::Precedente);
        MENU_RetireCommande(!liste_, Commande::Suivante);
    }

    // --- Editing

    Answer validateRole(FieldCall& call, int role)
    {
        const Answer answer = controlCode(call, NatureCode::Salarie);
        const QString matricule = call.value.text();
        if (answer != Answer::YesRedisplay || matricule.trimmed().isEmpty())
            return answer;
        Liens others = liens_;
        others.roles[role] = personnel_->SA_Matricule;
        const auto same = [&](const QString& code) {
            return foldText(code) == foldText(matricule);
        };
        if (!same(personnel_->FP_MatriculeSuperieurHie) && std::ranges::none_of(others.roles, same))
            return answer;
        MAIN_AfficheBoite(Boite::Information, programText(u"SLROLE"));
        return Answer::No;
    }

    ScreenAnswer add()
    {
        EnsembleMarques choisis;
        QString matricule;
        const auto offered = [this](const F_SAL& candidat) {
            return candidat.SA_Matricule != personnel_->SA_Matricule &&
                   autoriseSur(candidat, DroitSalarie::Modifier);
        };
        if (!SAL_L_ChoisitSalarie(matricule, {.ecran = EcranChoixSalaries,
                                              .genre = GenreListe::ChoixMultiple,
                                              .marques = &choisis,
                                              .accepte = offered}))
            return ScreenAnswer::Stay;
        const QStringList superieurs = ligneHierarchique(personnel_->FP_MatriculeSuperieurHie);
        for (PositionMarque at = 0; SELECT_LitSuivant(at, autres_, &choisis);) {
            if (superieurs.contains(autres_->SA_Matricule.text()))
                MAIN_AfficheMessage(Boite::Information, MessageStandard::SuperieurEnBoucle);
            else
                subordonnes_.insert(autres_.recordNumber());
        }
        return ScreenAnswer::Redisplay;
    }

    ScreenAnswer remove()
    {
        if (requireRight(DroitSalarie::Modifier, ligne_.SA_Confidentialite))
            subordonnes_.erase(ligne_.NoEnreg);
        return ScreenAnswer::Redisplay;
    }

    // --- Saving

    bool save()
    {
        const bool equipe =
            subordonnes_ != lus_ &&
            MAIN_AfficheMessage(Boite::Question, messageSubordonnes) == Reponse::Oui;
        // Without a level, he has neither deputy nor assistant.
        Liens liens = liens_;
        if (liens.niveau == 0)
            liens.roles = {};

        const F_RENSSAL avant = *personnel_;
        liens.applyTo(*personnel_);
        const IssueSubordonnes issue = write(equipe, liste_ && liens != Liens::of(avant));
        if (issue == IssueSubordonnes::Ecrits)
            return true;
        *personnel_ = avant;
        if (issue == IssueSubordonnes::Verrouille)
            MAIN_AfficheBoite(Boite::Information, programText(u"SLTENU"), programText(u"SLECHE"));
        else
            MAIN_AfficheBoite(Boite::Information, programText(u"SLECHE"));
        return false;
    }

    IssueSubordonnes write(bool equipe, bool fiche)
    {
        Transaction transaction;
        if (equipe) {
            const IssueSubordonnes issue =
                changeSubordonnes(personnel_->SA_Matricule, difference(subordonnes_, lus_),
                                  difference(lus_, subordonnes_));
            if (issue != IssueSubordonnes::Ecrits)
                return issue;
        }
        const bool done = (!fiche || saveSalarie(files(), LireSal::Fiche)) && transaction.commit();
        return done ? IssueSubordonnes::Ecrits : IssueSubordonnes::Echec;
    }

    // False keeps the user on this employee.
    bool quitte()
    {
        if (liens_ == Liens::of(*personnel_) && subordonnes_ == lus_)
            return true;
        const int answer = MAIN_AfficheBoite(Boite::Enregistrer);
        return answer == Reponse::Enregistrer ? save() : answer != Reponse::Annuler;
    }

    ScreenAnswer pass(bool forward)
    {
        RecordNumber next = salarie_.recordNumber();
        do {
            next = liste_->neighbour(salarie_, next, forward).value_or(0);
        } while (readAt(autres_, next) && !autoriseSur(autres_, DroitSalarie::Modifier) &&
                 !autoriseSur(autres_, DroitSalarie::Consulter));
        if (!readAt(autres_, next)) {
            bip_erreur();
        } else if (quitte()) {
            read(next);
            liste_->followRecord(salarie_);
        }
        return ScreenAnswer::RedisplayFirstField;
    }

    void release() override
    {
        lock_.reset();
        ContexteStandard::release();
    }

    const File<F_SAL> salarie_ = files().add<F_SAL>();
    const File<F_SAL> autres_ = openFile<F_SAL>();
    F_RENSSAL* personnel_ = &*files().add<F_RENSSAL>(); // or the one that the record screen edits
    ContexteStandard* liste_ = nullptr;
    std::optional<RecordLock> lock_;
    bool modifiable_ = false;
    bool embauche_ = true;

    Liens liens_;
    Subordonnes lus_;
    Subordonnes subordonnes_;

    QString identite_;
    QString superieur_;
    QString avertissement_;
    std::array<QString, 3> noms_;
    std::vector<F_SAL> lignes_;
    QString service_;
    F_SAL ligne_;
};

} // namespace

void OuvreHierarchieSalarie(ContexteStandard& liste, RecordNumber salarie)
{
    OuvreEcran(ecranHierarchie, std::make_shared<Hierarchie>(liste, salarie),
               {.alwaysModal = true});
}

void openHierarchieDeLaFiche(ContexteFiche& fiche, F_RENSSAL& personnel)
{
    OuvreEcran(ecranHierarchie, std::make_shared<Hierarchie>(fiche, personnel),
               {.alwaysModal = true});
}

} // namespace ravo
