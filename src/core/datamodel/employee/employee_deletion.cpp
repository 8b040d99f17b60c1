#include "core/datamodel/employee/employee_deletion.h"

#include "core/database/company/bases.h"
#include "core/database/generated.h"
#include "core/database/read_guard.h"
#include "core/database/transaction.h"
#include "core/datamodel/employee/administrative_documents.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/failure_reports.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/links/marked_records.h"
#include "core/datamodel/records/F_CPX.h"
#include "core/datamodel/records/F_ENTREVAL.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_PRET.h"
#include "core/runtime/dates.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/text.h"

#include <variant>

namespace ravo {
namespace {

namespace Fichier {
constexpr int Ventilations = 22;
constexpr int VentilationsHistorisees = 57;
constexpr int Planning = 52;
constexpr int Evenements = 63;
constexpr int Calendriers = 65;
constexpr int Amortissements = 87;
constexpr int Competences = 103;
constexpr int PiecesJointes = 109;
constexpr int Valorisations = 111;
constexpr int DetailsAlertes = 1174;
} // namespace Fichier

// The files whose first key begins with the matricule: children, other employers, diplomas, driving
// licences, languages, answers, provident contracts, then all the histories.
constexpr int filesByMatricule[] = {13, 14, 23, 27, 119, 41, 123, 66, 67,  68,  69,  70,  71,
                                    72, 73, 74, 75, 76,  77, 78,  79, 105, 107, 108, 112, 114};

// Items, contributions, cumuls, assignments and comments of the closed payslips.
constexpr int payHistoryFiles[] = {44, 45, 46, 47, 32};

constexpr int employeeAttachmentKinds[] = {1, 2, 3, 4};
constexpr int interviewAttachmentKind = 102;
constexpr int employeeBreakdownKinds[] = {6, 11, 12};
constexpr int employeeCalendarKind = 3;
constexpr int acquiredSkillsKind = 0;
constexpr int employeeEntityKind = 2;

using KeyValue = std::variant<int, QString>;

// Deletes the records whose key on this index begins with these values.
bool deleteByKey(const RecordFile& file, int index, std::initializer_list<KeyValue> values)
{
    if (!file)
        return false;
    const TableDescription& table = file.table();
    const auto segments = table.indexes[index - 1].segments;

    SVIDER(file);
    std::vector<ValueRef> head;
    std::vector<ValueCopy> wanted;
    for (const KeySegment& segment : segments) {
        const ValueRef field = fieldValue(file.buffer(), table.fields[segment.field]);
        if (head.size() == values.size()) {
            // Dates sort with their sign, and some precede 1980.
            if (field.type() == ValueRef::Type::Day)
                field.setNumber(std::numeric_limits<DayNumber>::min());
            continue;
        }
        const KeyValue& value = values.begin()[head.size()];
        if (const int* number = std::get_if<int>(&value))
            field.setNumber(*number);
        else
            field.setText(std::get<QString>(value));
        wanted.emplace_back(head.emplace_back(field));
    }

    const auto belongs = [&](const RecordPosition&) {
        return std::ranges::equal(head, wanted, [](ValueRef field, ValueCopy& value) {
            return field.isText() ? foldText(field.text()) == foldText(value.ref().text())
                                  : field.number() == value.ref().number();
        });
    };
    return deleteGroup(file.as<RecordPosition>(), index, belongs);
}

class EmployeeDeletion {
public:
    EmployeeDeletion(TBaseF& set, const F_SAL& salarie) : set_(set), salarie_(salarie) {}

    bool run(HistoriquesDePaie historiques)
    {
        // The personnel record names the account, so it is read before it goes.
        LIRE_SAL(set_, numero_, LireSal::Fiche);
        const QString compte = set_.file<F_RENSSAL>()->FP_Salaire_.CompteAuxiliaire;

        return deleteByMatricule() && deleteBreakdowns() && deleteAttachments() &&
               deleteSideCumulHistory() && deleteWorkingTime() && deleteDocuments() &&
               deleteCareer() && deleteLoans() &&
               (historiques == HistoriquesDePaie::Conserves || deletePayHistories()) &&
               detruire_Sal_0(set_, numero_) && deleteEmployeeRecord() &&
               deleteAccountUnlessShared(compte);
    }

private:
    bool remove(int file, std::initializer_list<KeyValue> key, int index = 1)
    {
        return deleteByKey(own_.add(file), index, key);
    }

    bool deleteByMatricule()
    {
        return std::ranges::all_of(filesByMatricule,
                                   [&](int file) { return remove(file, {matricule_}); }) &&
               remove(Fichier::DetailsAlertes, {matricule_}, 2);
    }

    bool deleteBreakdowns()
    {
        return std::ranges::all_of(employeeBreakdownKinds, [&](int kind) {
            return remove(Fichier::Ventilations, {kind, matricule_}) &&
                   remove(Fichier::VentilationsHistorisees, {kind, matricule_});
        });
    }

    bool deleteAttachments()
    {
        return std::ranges::all_of(employeeAttachmentKinds, [&](int kind) {
            return remove(Fichier::PiecesJointes, {kind, salarie_.SA_CompteurNumero.get()});
        });
    }

    bool deleteSideCumulHistory()
    {
        const File<F_HCUM> historique = own_.add<F_HCUM>();
        PrepareCleHistoConstante(historique, numero_, NumeroCumul::PremierAcompte, 0, 0);
        return deleteGroup(historique, 1,
                           [&](const F_HCUM& cumul) { return cumul.SA_No_Salarie == numero_; });
    }

    bool deleteWorkingTime()
    {
        return remove(Fichier::Evenements, {numero_}) && remove(Fichier::Planning, {numero_}) &&
               remove(Fichier::Valorisations, {numero_}, 2) &&
               remove(Fichier::Calendriers, {employeeCalendarKind, numero_});
    }

    bool deleteDocuments()
    {
        using enum GenreDocument;
        const auto kinds = {FicheAssedic, AttestationMaladie, SoldeDeToutCompte,
                            AttestationAccident};
        return std::ranges::all_of(kinds, [&](GenreDocument genre) {
            return deleteByKey(SALIV_PrepareCle(own_, numero_, genre), 1, {numero_, int(genre)});
        });
    }

    bool deleteCareer()
    {
        const File<F_ENTREVAL> entretiens = own_.add<F_ENTREVAL>();
        PrepareCleEntretien(entretiens, matricule_, Jour31Decembre1979);
        const auto his = [&](const F_ENTREVAL& e) { return e.SA_Matricule == matricule_; };
        const auto withAttachments = [&](const F_ENTREVAL& entretien) {
            const int numero = entretien.ECC_CompteurNumero;
            return remove(Fichier::PiecesJointes, {interviewAttachmentKind, numero}) &&
                   SupprimeCompetencesDemandees(numero, set_.bases()) &&
                   written(SDETRUIRE(entretiens));
        };
        return changeGroup(entretiens, 1, his, withAttachments) &&
               remove(Fichier::Competences, {acquiredSkillsKind, employeeEntityKind, matricule_});
    }

    bool deleteLoans()
    {
        const File<F_PRET> prets = own_.add<F_PRET>();
        PrepareClePret(prets, 0, matricule_, {});
        const auto his = [&](const F_PRET& pret) { return pret.SA_Matricule == matricule_; };
        return changeGroup(prets, 2, his, [&](const F_PRET& pret) {
            return remove(Fichier::Amortissements, {int(pret.PR_NoPret)}) &&
                   written(SDETRUIRE(prets));
        });
    }

    bool deletePayHistories()
    {
        return std::ranges::all_of(payHistoryFiles,
                                   [&](int file) { return remove(file, {numero_}); });
    }

    // Last: on a server it would take the personnel record with it, unaudited.
    bool deleteEmployeeRecord()
    {
        return remove(F_SAL::table().number(), {salarie_.SA_CompteurNumero.get()}, 2);
    }

    bool deleteAccountUnlessShared(const QString& compte)
    {
        if (compte.isEmpty())
            return true;
        for (const F_RENSSAL& other : records(own_.add<F_RENSSAL>(), 1)) {
            if (other.FP_Salaire_.CompteAuxiliaire == compte)
                return true;
        }
        return remove(F_CPX::table().number(), {compte});
    }

    TBaseF& set_;
    const F_SAL& salarie_;
    const int numero_ = salarie_.SA_No_Salarie;
    const QString matricule_ = salarie_.SA_Matricule;
    TBaseF own_{nullptr, set_.bases()}; // the caller's files stay where they are
};

} // namespace

RefusSuppression refusDeSuppression(TBaseF& set, const F_SAL& salarie)
{
    if (salarie.SA_Cloture & IndicateurCloture::DejaCloture)
        return RefusSuppression::DejaCloture;

    const ReadGuard reads;
    const File<F_PRET> prets = set.add<F_PRET>();
    PrepareClePret(prets, 0, salarie.SA_Matricule, {});
    for (const F_PRET& pret : recordsFromKey(prets, 2)) {
        if (pret.SA_Matricule != salarie.SA_Matricule)
            break;
        if (pret.PR_Pretdebloque)
            return RefusSuppression::PretDebloque;
    }

    LIRE_SAL(set, salarie.SA_No_Salarie, LireSal::Fiche);
    if (reads.failed())
        return RefusSuppression::EnPaie;
    const Byte etat = set.file<F_RENSSAL>()->FP_Salaire_.EtaPaie;
    return etat == EtatPaie::HorsPaie || etat == EtatPaie::Parti ? RefusSuppression::Aucun
                                                                 : RefusSuppression::EnPaie;
}

bool SupprimeSalarie(TBaseF& set, F_SAL salarie, HistoriquesDePaie historiques)
{
    const Sablier sablier;
    Transaction transaction(databaseOf(set.bases()));
    transaction.afterCommit([photo = DonneNomFichierPhoto(salarie)] { DeleteF(photo); });
    if (salarie.SA_No_Salarie != 0 && EmployeeDeletion(set, salarie).run(historiques) &&
        transaction.commit())
        return true;

    transaction.rollback();
    reportFailure(set.bases(), Echec::Suppression,
                  QStringLiteral("Salarié %1 %2")
                      .arg(salarie.SA_Matricule.text().trimmed(), salarie.SA_Nom.text()));
    return false;
}

} // namespace ravo
