// Asks which changes of a session apply to its participants, and to which of them.
#include "features/training/session_record.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/training/session_costs.h"
#include "core/runtime/standard_messages.h"
#include "features/training/cost_grid.h"
#include "features/training/training.h"
#include "features/training/training_codes.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/screens/lists/memory_rows.h"

namespace ravo {
namespace {

class MiseAJourDesParticipants : public ContexteStandard {
public:
    MiseAJourDesParticipants(const F_FORMATION& session, int changements) : trouves_(changements)
    {
        using namespace ChangementSession;
        // In the order of the boxes.
        static constexpr std::array options{ChangementSession::TypeAction,
                                            Classification,
                                            Cadre,
                                            Convention,
                                            Dates,
                                            Couts,
                                            Montants,
                                            ChangementSession::TypeFinancement,
                                            ChangementSession::OrganismeFinancement,
                                            Recalcul};
        for (std::size_t i = 0; i < options.size(); ++i) {
            const int option = options[i];
            choix_[i] = (changements & option) != 0;
            const int champ = int(i) + 1;
            bind("option" + QString::number(champ), choix_[i]);
            // Only what has changed; after other hours or other dates, pay is always worked out
            // again.
            const Answer etat = !choix_[i]           ? Answer::Hidden
                                : option == Recalcul ? Answer::Disabled
                                                     : Answer::Yes;
            onField(choix_[i],
                    [=](FieldCall& call) { return call.validating() ? Answer::Yes : etat; });
        }
        for (const F_PARTICIPANT& fiche : participantsDe(session.FO_Code))
            participants_.push_back({fiche.IdPartic, fiche.SA_Matricule,
                                     libelleDeFormation(NatureCode::Salarie, fiche.SA_Matricule),
                                     true});
        MemoryRows& rows = MemoryRows::declare(
            *this, 1, [this] { return int(participants_.size()); }, [](int) {});
        bindGroup(201, [this, &rows](int colonne) -> ValueRef {
            static Participant aucun;
            Participant& p = rows.hasCurrent() ? participants_[rows.current()] : aucun;
            return colonne == 1   ? ValueRef(p.choisi)
                   : colonne == 2 ? ValueRef(p.matricule)
                                  : ValueRef(p.nom);
        });
        onValidate(20, [](FieldCall&) { return Answer::Yes; });
        FIN_STD_DeclareCommande(Commande::Valider, [this] {
            repercussion.changements = trouves_ & LignesRetirees;
            for (std::size_t i = 0; i < options.size(); ++i) {
                if (choix_[i])
                    repercussion.changements |= options[i];
            }
            if (repercussion.changements & (Convention | Dates | Couts | Montants))
                repercussion.changements |= Recalcul;
            for (const Participant& p : participants_) {
                if (p.choisi)
                    repercussion.participants.insert(p.id);
            }
            return ScreenAnswer::Close;
        });
    }

    Repercussion repercussion;

private:
    struct Participant {
        int id = 0;
        ShortString<10> matricule;
        QString nom;
        bool choisi = false;
    };

    const int trouves_;
    std::array<bool, 10> choix_{};
    std::vector<Participant> participants_;
};

} // namespace

Repercussion FORM_G_ChoisitParticipantsAMettreAJour(const F_FORMATION& session, int changements)
{
    constexpr int ecran = 1323;
    const auto choix = std::make_shared<MiseAJourDesParticipants>(session, changements);
    OuvreEcran(ecran, choix, {.alwaysModal = true});
    return choix->repercussion;
}

} // namespace ravo
