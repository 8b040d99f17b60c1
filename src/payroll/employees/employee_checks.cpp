// What forbids saving an employee.
#include "database/company/bases.h"
#include "payroll/employees/bank_details.h"
#include "payroll/employees/employee_edit.h"
#include "runtime/interaction.h"

namespace ravo {
namespace {

bool codeTaken(const QString& matricule, RecordNumber reservation)
{
    const auto autre = openFile<F_SAL>();
    return found(ChercheSalarie(autre, matricule)) && autre.recordNumber() != reservation;
}

bool superiorLoops(const F_RENSSAL& fiche)
{
    if (fiche.FP_MatriculeSuperieurHie.isBlank())
        return false;
    const auto superieur = openFile<F_SAL>();
    return found(ChercheSalarie(superieur, fiche.FP_MatriculeSuperieurHie)) &&
           superieur->SA_MatriculeSuperieurHie == fiche.SA_Matricule;
}

bool wrongIbanKey(FileOwner& owner, F_RENSSAL& fiche, int rang)
{
    TIBANClass compte(fiche.FP_Banque_.Sal_[rang], fiche.FP_Banque._CFONB_[rang]);
    if (!compte.DonneFormatIBAN())
        return false;
    compte.ChargeCodePays(owner);
    compte.DecomposeIBAN();
    return !compte.CleIBANCorrecte();
}

} // namespace

QString RefusSalarie::texte() const
{
    return numberedMessage(Boite::Information, motif).text().simplified();
}

std::vector<RefusSalarie> SaisieSalarie::controle(RecordNumber reservation)
{
    using enum RefusSalarie::Motif;
    std::vector<RefusSalarie> refus;
    const auto refuseIf = [&refus](bool wrong, RefusSalarie::Motif motif, ValueRef champ = {}) {
        if (wrong)
            refus.push_back({motif, champ});
    };

    refuseIf(fiche.SA_Matricule.isBlank(), SansMatricule, fiche.SA_Matricule);
    refuseIf(creation_ && codeTaken(fiche.SA_Matricule, reservation), MatriculePris,
             fiche.SA_Matricule);
    refuseIf(fiche.FP_Identite_.Nom.isBlank(), SansNom, fiche.FP_Identite_.Nom);
    refuseIf(fiche.FP_Etab_.Code.isBlank(), SansEtablissement, fiche.FP_Etab_.Code);
    refuseIf(superiorLoops(fiche), SuperieurEnBoucle, fiche.FP_MatriculeSuperieurHie);
    refuseIf(wrongIbanKey(owner_, fiche, 0), ClePremierIBAN);
    refuseIf(wrongIbanKey(owner_, fiche, 1), CleSecondIBAN);
    return refus;
}

} // namespace ravo
