#include "features/training/participants.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/forms/marks/marked_set.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/training/session_costs.h"
#include "core/runtime/interaction.h"
#include "core/session/rights.h"
#include "features/employees/list/employee_list.h"
#include "features/training/cost_grid.h"
#include "features/training/training_codes.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/editable_rows.h"
#include "toolkit/launcher/run_report.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {

namespace {

constexpr int StatutDeLAbsence = 156;

class AbsencesDuJour : public ContexteStandard {
public:
    explicit AbsencesDuJour(const DateDeParticipation& jour) : jour_(jour)
    {
        const bool prise = std::ranges::any_of(jour.absences, [](const F_ABSENCE_PARTIC& absence) {
            return absence.AB_Statut == absencePriseEnCompte;
        });
        const F_ABSENCE_PARTIC premiere =
            jour.absences.empty() ? F_ABSENCE_PARTIC() : jour.absences.front();
        bind("debut", jour_.date.PDS_DateDebut);
        bind("fin", jour_.date.PDS_DateFin);
        bind("apresMidi", apresMidi_ = premiere.AB_ApresMidi);
        bind("matin", matin_ = premiere.AB_Matin);
        absences_.set(jour.absences);
        onField(150,
                {.enter = [=](FieldCall&) { return prise ? Answer::LockCell : Answer::Yes; },
                 .validate = siChange([this](FieldCall& call) { return chooseNature(call); })});
        onField(155, {.enter =
                          [=, this](FieldCall&) {
                              return prise || nombreImpose() ? Answer::LockCell : Answer::Yes;
                          },
                      .validate =
                          [](FieldCall& call) {
                              const bool coded = call.zoom() || call.value.operand()->isCode();
                              return coded ? controlCode(call, NatureCode::Constante) : Answer::Yes;
                          }});
        onField(StatutDeLAbsence,
                {.enter = [=](FieldCall&) { return prise ? Answer::LockCell : Answer::Yes; },
                 // The entry of the absence itself says that it counts.
                 .validate =
                     [](FieldCall& call) {
                         return yesIf(!call.changed() ||
                                      call.value.integer() != absencePriseEnCompte);
                     }});
        FIN_STD_DeclareCommande(Commande::Valider, [this] {
            resultat = absences_.lignes();
            for (F_ABSENCE_PARTIC& absence : *resultat) {
                absence.AB_PeriodeDebut = jour_.date.PDS_DateDebut;
                absence.AB_PeriodeFin = jour_.date.PDS_DateFin;
                absence.AB_ApresMidi = apresMidi_;
                absence.AB_Matin = matin_;
            }
            return ScreenAnswer::Close;
        });
    }

    std::optional<std::vector<F_ABSENCE_PARTIC>> resultat;

private:
    // Only a nature of training absence, whose usual number the line takes.
    Answer chooseNature(FieldCall& call)
    {
        if (const QString code = call.value.text().trimmed(); !code.isEmpty())
            call.value.setText(code.rightJustified(F_GHR().NE_Code.capacity, '0'));
        FileOwner apart;
        const auto nature = apart.files().add<F_GHR>();
        const IssueCode issue = ChoisitCodeParNature({.owner = apart,
                                                      .nature = NatureCode::NatureEvenement,
                                                      .code = call.value,
                                                      .liste = call.zoom(),
                                                      .accepte = [&] {
                                                          return nature->NE_BaseDeCalcul.test(
                                                              OptionNature::AbsenceDeFormation);
                                                      }});
        if (hasCode(issue) && call.changed()) // not the same one, typed without its zeros
            absences_.courante().AB_Nombre = nature->NE_NombreDefaut;
        return issue == IssueCode::Refuse ? Answer::No : Answer::YesRedisplay;
    }

    bool nombreImpose()
    {
        const auto natures = openFile<F_GHR>();
        PrepareCleNatureEvenement(natures, absences_.courante().NE_CodeNature);
        return found(SCHERCHER(natures, 1)) &&
               natures->NE_NombreDefaut.flags & NombreNonSaisissable;
    }

    DateDeParticipation jour_;
    Byte apresMidi_ = 0;
    Byte matin_ = 0;
    QString libelle_;
    LignesSaisies<F_ABSENCE_PARTIC> absences_{
        *this, 1, 206,
        [this](F_ABSENCE_PARTIC& absence, int colonne) -> ValueRef {
            switch (colonne) {
            case 1:
                return absence.NE_CodeNature;
            case 2:
                return libelle_ =
                           libelleDeFormation(NatureCode::NatureEvenement, absence.NE_CodeNature);
            case 3:
                return absence.AB_Nombre;
            case 4:
                return absence.AB_Statut;
            default:
                return absence.AB_DateGeneration;
            }
        },
        [](const F_ABSENCE_PARTIC& absence) { return absence.NE_CodeNature.isBlank(); }};
};

} // namespace

std::optional<std::vector<F_ABSENCE_PARTIC>> saisitAbsencesDuJour(const DateDeParticipation& jour)
{
    const auto absences = std::make_shared<AbsencesDuJour>(jour);
    OuvreEcran(EcranDesParticipants::AbsencesDUneDate, absences, {.alwaysModal = true});
    return absences->resultat;
}

} // namespace ravo
