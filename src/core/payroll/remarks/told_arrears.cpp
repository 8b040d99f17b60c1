#include "core/payroll/remarks/told_arrears.h"

#include "core/datamodel/records/F_RAPPELDEMANDE.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/runtime/amounts.h"

#include <ranges>

namespace ravo {

namespace {

constexpr Element montantDu = Element::MontantSalarial;

bool sontPareils(double a, double b)
{
    constexpr double roundings = 0.05; // each part of it is rounded by itself
    return std::abs(a - b) <= roundings;
}

// While it lives, the line has what it had before.
class LigneDAvant {
public:
    LigneDAvant(const LigneBulletin& ligne, const Operand& avant)
        : ligne_(ligne), operande_(ligne.operande(montantDu)), valeur_(ligne.valeur(montantDu))
    {
        ligne.operande(montantDu) = avant;
        ligne.valeur(montantDu) = avant.value();
    }
    ~LigneDAvant()
    {
        ligne_.operande(montantDu) = operande_;
        ligne_.valeur(montantDu) = valeur_;
    }
    Q_DISABLE_COPY_MOVE(LigneDAvant)

private:
    const LigneBulletin& ligne_;
    const Operand operande_;
    const double valeur_;
};

// Whoever typed another sum had reasons of his own.
bool estCommeDemande(const F_RAPPELDEMANDE& demande, const Operand& saisi)
{
    constexpr double cent = 0.0101;
    if (!saisi.isTyped() || estRepris(saisi))
        return false;
    const bool itWas = demande.RD_Tape.isTyped();
    const double voulu = demande.RD_Avant.value() + demande.RD_Demande;
    return ((demande.RD_Demande != 0 || itWas) && std::abs(saisi.value() - voulu) < cent) ||
           (itWas && saisi.value() == demande.RD_Tape.value());
}

bool garde(const File<F_RAPPELDEMANDE>& file, bool isKnown, F_RAPPELDEMANDE demande)
{
    if (!isKnown && demande.RD_Demande == 0)
        return true;
    demande.NoEnreg = isKnown ? file->NoEnreg : RecordNumber(0);
    if (isKnown && demande == *file)
        return true;
    *file = demande;
    return written(isKnown ? SMODIFIER(file) : SCREER(file));
}

// Its record is found, or the key of a new one is in the buffer.
bool cherche(const File<F_RAPPELDEMANDE>& file, int salarie)
{
    PrepareCleRappelDemande(*file, salarie);
    return found(SCHERCHER(file, 1));
}

F_RAPPELDEMANDE duBulletin(int salarie, DayNumber fin)
{
    F_RAPPELDEMANDE demande;
    demande.SA_No_Salarie = salarie;
    demande.RD_Fin = fin;
    return demande;
}

} // namespace

bool noteLeRappelDUneHausse(ContexteEvaluation& contexte, const Operand& avant, double rappel)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    const auto file = contexte.donnees->file<F_RAPPELDEMANDE>();
    const bool isKnown = cherche(file, fiche.SA_No_Salarie);
    F_RAPPELDEMANDE demande = duBulletin(fiche.SA_No_Salarie, fiche.FP_Salaire_.FinPeriodePaie);
    if (isKnown && file->RD_Fin == demande.RD_Fin && estCommeDemande(*file, avant)) {
        demande.RD_Avant = file->RD_Avant;
        demande.RD_Demande = avant.value() - demande.RD_Avant.value() + rappel;
    } else if (!avant.isEntered()) // beside a sum of his own, no remark would name them
        demande.RD_Demande = rappel;
    return garde(file, isKnown, demande);
}

void suisLesRappelsDemandes(const BulletinCalcule& bulletin,
                            const std::function<void(const BulletinCalcule&)>& remarque)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    const F_RUB* rubrique = contexte.donnees->rubrique(Rubrique::RappelDeSalaire);
    if (!rubrique || !bulletin.rappels)
        return;
    const LigneBulletin ligne(*contexte.bulletin, *rubrique);
    const Operand saisi = ligne ? ligne.operande(montantDu) : Operand();
    const auto file = contexte.donnees->file<F_RAPPELDEMANDE>();
    const int salarie = bulletin.fiche().SA_No_Salarie;
    const bool isKnown = cherche(file, salarie);
    F_RAPPELDEMANDE demande = duBulletin(salarie, bulletin.periode.fin);
    if (!isKnown || file->RD_Fin != bulletin.periode.fin || !estCommeDemande(*file, saisi)) {
        if (!saisi.isCode()) {
            demande.RD_Avant = saisi;
            demande.RD_Demande = bulletin.rappels->montant;
        }
        garde(file, isKnown, demande);
        return;
    }
    demande.RD_Avant = file->RD_Avant;
    QStringList autres;
    RappelsDemandes dus;
    {
        const LigneDAvant avant(ligne, demande.RD_Avant);
        remarque({bulletin.contexte, bulletin.periode, autres, &dus});
    }
    const double paye = saisi.value();
    demande.RD_Demande = dus.montant;
    demande.RD_Tape = saisi;
    garde(file, isKnown, demande);
    const int decimals = contexte.decimales.montant;
    const double du = ArrondiDecimales(decimals, demande.RD_Avant.value() + dus.montant);
    if (sontPareils(paye + bulletin.rappels->montant, du))
        return;
    for (const qsizetype rang : bulletin.rappels->rangs | std::views::reverse)
        bulletin.remarques.removeAt(rang);
    if (!sontPareils(du, paye))
        bulletin.say(u"CALRDT", formatAmount(paye, decimals), formatAmount(du, decimals),
                     rubrique->RU_Intitule.text());
}

} // namespace ravo
