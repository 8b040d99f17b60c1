// What the list of advances and that of the profit sharing have in common.
#include "features/employees/list/amount_lists.h"

#include "core/database/transaction.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/forms/lists/file_position.h"
#include "core/payroll/constants/evaluator.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "core/session/choosers.h"
#include "core/session/company_processings.h"
#include "features/employees/list/list_messages.h"
#include "toolkit/common/chosen_employees.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/fields/constant_values.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/launcher/run_report.h"
#include "toolkit/screens/standard/standard_screen.h"
#include "toolkit/windows/command_states.h"

namespace ravo {
namespace {

constexpr int quitter = 208;
constexpr int enregistrer = 209;
constexpr int requetesDeSaisie = 2; // the ExitEcran of the entry screens

// An employee with his cumuls, in files of his own, locked for as long as this lives.
class SalarieVerrouille : public FileOwner {
public:
    explicit SalarieVerrouille(RecordNumber position)
    {
        files().add<F_RENSSAL>();
        if (readAt(salarie, position))
            lock_.emplace(salarie);
    }

    bool exists() const { return lock_ && lock_->status() != Status::Gone; }
    bool read()
    {
        return lock_ && *lock_ && LIRE_SAL(files(), salarie->SA_No_Salarie, LireSal::Tout);
    }
    bool write() { return bool(ecrire_Sal_0(files(), salarie->SA_No_Salarie, LireSal::Cumuls)); }

    const File<F_SAL> salarie = files().add<F_SAL>();

private:
    std::optional<RecordLock> lock_;
};

Answer checkConstante(FieldCall& call)
{
    Operand& operand = *call.value.operand();
    if (!call.zoom() && (!call.changed() || !operand.isCode()))
        return redisplayIfChanged(call); // a title may stand beside it
    FileOwner apart;
    QString code = operand.isCode() ? operand.code().text() : QString();
    if (!hasCode(ChoisitCodeParNature(
            {.owner = apart, .nature = NatureCode::Constante, .code = code, .liste = call.zoom()})))
        return Answer::No;
    operand = Operand::ofCode(code, operand.flags);
    return Answer::YesRedisplay;
}

} // namespace

ListeMontants::ListeMontants(const ProfilListe& profil) : ListeSalaries(profil)
{
    bind(202, 3, identite_);
    bind("choisis", noms_);
    onField(champMontantProtege,
            [this](FieldCall&) { return canMark() ? Answer::Yes : Answer::Dashes; });
    onField(champConstante, {.display = [this](FieldCall& call) { return showValeur(call); },
                             .validate = checkConstante});
    declareParticipation();
    onListCommand(CommandeListe::EnMontants, Needs::Nothing,
                  [this] { enMontants_ = !enMontants_; });
}

// What a code comes to for many differs from one to the other.
Answer ListeMontants::showValeur(const FieldCall& call)
{
    const Operand& operand = *call.value.operand();
    if (enMontants_ && operand.isCode() && !identite_.isEmpty() &&
        LIRE_SAL(files(), salarie->SA_No_Salarie, LireSal::Tout))
        montreValeurDuCode(call.field, evaluate(*this, operand));
    return Answer::Yes;
}

void ListeMontants::ligneChoisie()
{
    ListeSalaries::ligneChoisie();
    MENU_CocheCommande(enMontants_, CommandeListe::EnMontants);
}

double ListeMontants::evaluate(FileOwner& owner, const Operand& operand)
{
    if (!operand.isCode())
        return operand.value();
    ContexteEvaluation contexte(owner);
    return CALCCST_CalculConstanteParCode(contexte, nullptr, operand.code().text(), 0);
}

Operand ListeMontants::display(const Operand& operand)
{
    if (!enMontants_ || !operand.isCode() ||
        !LIRE_SAL(files(), salarie->SA_No_Salarie, LireSal::Tout))
        return operand;
    return Operand::ofValue(evaluate(*this, operand));
}

void ListeMontants::enter(int ecran, const std::function<void(TBaseF&)>& load,
                          const std::function<bool()>& modified, const Change& save)
{
    SalarieVerrouille tenu(salarie.recordNumber());
    if (!tenu.read()) {
        MAIN_AfficheMessage(Boite::Information, MessageStandard::SalarieVerrouille,
                            parQuelAutrePoste());
        return;
    }
    load(tenu.files());
    identite_ = identiteSalarie(tenu.salarie);

    const auto SAL_L_FinSaisie = [&](ScreenCall& call) {
        int answer = Reponse::Enregistrer;
        if (call.request == quitter)
            answer = modified() ? MAIN_AfficheBoite(Boite::Enregistrer) : Reponse::Abandonner;
        else if (call.request != enregistrer)
            return ScreenAnswer::Stay;
        if (answer == Reponse::Enregistrer)
            answer = tenu.read() && save(tenu.files()) && tenu.write() ? answer : Reponse::Annuler;
        return answer == Reponse::Annuler ? ScreenAnswer::Stay : ScreenAnswer::Close;
    };
    WINSTD_OuvreEcranStandard(*this, ecran,
                              {.init = [&] { onRequest(requetesDeSaisie, SAL_L_FinSaisie); }});
    identite_.clear();
}

void ListeMontants::modify(const Change& change)
{
    SalarieVerrouille tenu(salarie.recordNumber());
    if (!tenu.read())
        MAIN_AfficheMessage(Boite::Information, MessageStandard::SalarieVerrouille,
                            parQuelAutrePoste());
    else if (!change(tenu.files()) || !tenu.write())
        bip_erreur();
}

void ListeMontants::editMarques(const Change& change)
{
    QStringList tenus;
    const auto changeAll = [&] {
        const Sablier waiting;
        Transaction transaction;
        for (const RecordNumber position : choisis_.positions()) {
            SalarieVerrouille tenu(position);
            if (!tenu.read()) {
                if (tenu.exists())
                    tenus << identiteSalarie(tenu.salarie);
            } else if (!change(tenu.files()) || !tenu.write()) {
                return false;
            }
        }
        return transaction.commit();
    };
    if (!changeAll())
        MAIN_AfficheBoite(Boite::Information, programText(u"SLECHE"));
    else if (!tenus.isEmpty())
        MAIN_AfficheBoite(Boite::Information, programText(u"SLTENS"), listeAbregee(tenus));
}

void ListeMontants::forEachChoisi(const std::function<void(TBaseF& set)>& see)
{
    const Sablier waiting;
    FileOwner apart;
    apart.files().add<F_RENSSAL>();
    const File<F_SAL> each = apart.files().add<F_SAL>();
    for (const RecordNumber position : choisis_.positions()) {
        if (readAt(each, position) && LIRE_SAL(apart.files(), each->SA_No_Salarie, LireSal::Tout))
            see(apart.files());
    }
}

void ListeMontants::surLesMarques(int commande, std::function<void()> action)
{
    needMarks(commande);
    FIN_STD_DeclareCommande(commande, [this, action = std::move(action)] {
        choisis_ = employesChoisis();
        noms_ = designationDe(choisis_);
        if (choisis_.isEmpty())
            bip_erreur();
        else if (confirmeLesMarques())
            action();
        return ScreenAnswer::Redisplay;
    });
}

} // namespace ravo
