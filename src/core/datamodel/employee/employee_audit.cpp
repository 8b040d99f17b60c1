#include "core/datamodel/employee/employee_audit.h"

#include "core/database/audit/audit_trail.h"
#include "core/database/company/bases.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

// Labels that each list several wordings.
enum Liste {
    Operandes = 732,
    OperandesPatronaux = 733,
    Periodes = 734,
    Limites = 735,
    Bases = 736,
    Acompte = 737,
    Paiement = 738,
    Versement = 739,
    Divers = 740,
};
constexpr int labelNonSaisi = 743;
constexpr int labelEtatsDePaie = 744;
constexpr int labelNonOui = 5300;

constexpr ChampAChoix champsAChoix[] = {
    {offsetof(F_RENSSAL, FP_Salaire_.EtaPaie), labelEtatsDePaie},
    {offsetof(F_RENSSAL, FP_Societe_.SalarieASupprimer), labelNonOui},
    {offsetof(F_RENSSAL, FP_Etab_.MiseEnSommeil), labelNonOui},
    {offsetof(F_RENSSAL, FP_Etab_.LieuDifferent), labelNonOui},
    {offsetof(F_RENSSAL, FP_AccidentT_.ok), labelNonOui},
    {offsetof(F_RENSSAL, FP_AccidentT_.AvecArret), labelNonOui},
    {offsetof(F_RENSSAL, FP_AccidentT_.Mortel), labelNonOui},
    {offsetof(F_RENSSAL, FP_Handicape_.Travailleur), labelNonOui},
    {offsetof(F_RENSSAL, FP_Handicape_.SuiteAAccident), labelNonOui},
    {offsetof(F_RENSSAL, FP_Salaire_.RegulSystematique), labelNonOui},
    {offsetof(F_RENSSAL, FP_Fiscales_.EnCharge_.FraisProf), labelNonOui},
    {offsetof(F_RENSSAL, FP_Fiscales_.DeductionSupp_.Opt), labelNonOui},
    {offsetof(F_RENSSAL, FP_Fiscales_.AuPourboire), labelNonOui},
    {offsetof(F_RENSSAL, FP_Fiscales_.TravailALetranger), labelNonOui},
    {offsetof(F_RENSSAL, FP_Fiscales_.TravailFrontalier), labelNonOui},
    {offsetof(F_RENSSAL, FP_InfosDADSU_.MultiEmpNonConnu), labelNonOui},
    {offsetof(F_RENSSAL, FP_InfosDADSU_.EnfantsNonConnu), labelNonOui},
    {offsetof(F_RENSSAL, FP_InfosDADSU_.CodeBenefAssedic), labelNonOui},
    {offsetof(F_RENSSAL, FP_InfosDADSUBTP_.AutresRembour), labelNonOui},
    {offsetof(F_RENSSAL, FP_AutresDADSU_.EnRegBaseOblig), labelNonOui},
    {offsetof(F_RENSSAL, FP_AdresseOrganismeETA), labelNonOui},
    {offsetof(F_RENSSAL, FP_AlsaceMoselle), labelNonOui},
    {offsetof(F_RENSSAL, FP_ExonereDAGFF), labelNonOui},
    {offsetof(F_RENSSAL, FP_ClauseDeNonConcurrence), labelNonOui},
    {offsetof(F_RENSSAL, FP_PaiementBanqueEnTaux), labelNonOui},
    {offsetof(F_RENSSAL, FP_PGNValidationQualigaz), labelNonOui},
    {offsetof(F_RENSSAL, FP_RemunereALaTache), labelNonOui},
    {offsetof(F_RENSSAL, FP_SynchronisationChantiers), labelNonOui},
    {offsetof(F_RENSSAL, FP_ResidentFiscalEpargne), labelNonOui},
    {offsetof(F_RENSSAL, FP_SoumisCSGEpargne), labelNonOui},
    {offsetof(F_RENSSAL, FP_BulletinDematerialise), labelNonOui},
    {offsetof(F_RENSSAL, FP_PortabiliteCouverture), labelNonOui},
    {offsetof(F_RENSSAL, FP_AEDTransmise), labelNonOui},
};

enum Mode { ModeBulletin = 1, ModeCumuls = 2 };

QString operandText(const Operand& operand)
{
    return operand.kind != Operand::Literal ? operand.code().text()
                                            : SUIVI_TexteReel(operand.value());
}

// Records the differences between the two states of one line.
class LineAudit {
public:
    LineAudit(const QString& matricule, Mode mode, QChar prefix, int number,
              int code = EvenementSuivi::Valeur)
    {
        event_.code = code;
        event_.mode = mode;
        event_.cle = matricule;
        event_.element = prefix + QString::number(number);
    }

    void record(int code) const
    {
        EvenementSuivi event = event_;
        event.code = code;
        SUIVI_Evenement(event);
    }

    void text(Liste list, int rank, const QString& before, const QString& after) const
    {
        if (before == after)
            return;
        EvenementSuivi event = event_;
        event.libelle = SUIVI_Libelle(list, rank);
        event.ancienne = before;
        event.nouvelle = after;
        SUIVI_Evenement(event);
    }

    void number(Liste list, int rank, int before, int after) const
    {
        text(list, rank, QString::number(before), QString::number(after));
    }

    void real(Liste list, int rank, double before, double after) const
    {
        if (before != after)
            text(list, rank, SUIVI_TexteReel(before), SUIVI_TexteReel(after));
    }

    void operand(Liste list, int rank, const Operand& before, const Operand& after) const
    {
        if (before != after)
            text(list, rank, before.isEntered() ? operandText(before) : LibelleCodeC(labelNonSaisi),
                 operandText(after));
    }

    // The month, quarter and year move together: the first that differs tells the story.
    template <typename Sums>
    void periods(const Sums& before, const Sums& after) const
    {
        if (before.Mois != after.Mois)
            real(Periodes, 1, before.Mois, after.Mois);
        else if (before.Trimestre != after.Trimestre)
            real(Periodes, 2, before.Trimestre, after.Trimestre);
        else
            real(Periodes, 3, before.Annee, after.Annee);
    }

private:
    EvenementSuivi event_;
};

void compare(const LineAudit& audit, const F_BNSSAL& stored, const F_BNSSAL& line)
{
    const auto &before = stored.RB_Rub_, &after = line.RB_Rub_;
    audit.operand(Operandes, 1, before.EltNombre, after.EltNombre);
    audit.operand(Operandes, 2, before.Element_BaseDeCalcul, after.Element_BaseDeCalcul);
    audit.operand(Operandes, 3, before.Element_TauxSal, after.Element_TauxSal);
    audit.operand(Operandes, 4, before.Element_MontantSal, after.Element_MontantSal);
    const auto sums = [](const auto& rub) {
        return TCumulsPeriodes{rub.Val_Monsal_Mois, rub.Val_Monsal_Trim, rub.Val_Monsal_annee};
    };
    audit.periods(sums(before), sums(after));
}

void compare(const LineAudit& audit, const F_COTSAL& stored, const F_COTSAL& line)
{
    const auto &before = stored.CB_Rub_, &after = line.CB_Rub_;
    const TOperandesCotisation &was = before.Elements_, &is = after.Elements_;
    audit.operand(Operandes, 1, was.Nombre, is.Nombre);
    audit.operand(Operandes, 2, was.BaseDeCalcul, is.BaseDeCalcul);
    audit.operand(Operandes, 3, was.TauxSalarial, is.TauxSalarial);
    audit.operand(Operandes, 4, was.MontantSal, is.MontantSal);
    audit.operand(OperandesPatronaux, 1, was.TauxPat, is.TauxPat);
    audit.operand(OperandesPatronaux, 2, was.MontantPat, is.MontantPat);
    audit.operand(Limites, 1, before.Plafond, after.Plafond);
    audit.operand(Limites, 2, before.Plancher, after.Plancher);
    audit.operand(Limites, 3, before.RapportTB, after.RapportTB);
    audit.operand(Limites, 4, before.RapportTC, after.RapportTC);
    audit.operand(Bases, 1, before.Base, after.Base);

    audit.periods(before.Plafond_, after.Plafond_);
    audit.periods(before.Plancher_, after.Plancher_);
    audit.periods(before.RapportTB_, after.RapportTB_);
    audit.periods(before.RapportTC_, after.RapportTC_);
    audit.periods(before.Basecal_, after.Basecal_);
    audit.periods(before.Montantsal_, after.Montantsal_);
    audit.periods(before.Montantpar_, after.Montantpar_);
    audit.real(Bases, 2, before.AssietteMens, after.AssietteMens);
    audit.real(Bases, 3, before.Assiette, after.Assiette);
}

bool isFullyActive(const F_BNSSAL& line)
{
    return line.RB_Rub_.Mode_Active && line.RB_Rub_.Sal_Active;
}

bool isFullyActive(const F_COTSAL& line)
{
    return line.CB_Rub_.Mod_Active && line.CB_Rub_.Sal_Active;
}

template <typename Line>
void comparePayslipLines(const QString& matricule, const Class_BulletinSalarie& stored,
                         const Class_BulletinSalarie& bulletin)
{
    const auto auditOf = [&](const Line* line) {
        return LineAudit(matricule, ModeBulletin, u'R', lineCode(line));
    };
    for (const Line* line : stored.lignes<Line>()) {
        if (!bulletin.LireLigne<Line>(lineCode(line)))
            auditOf(line).record(EvenementSuivi::LigneRetiree);
    }
    for (const Line* line : bulletin.lignes<Line>()) {
        if (const Line* before = stored.LireLigne<Line>(lineCode(line)))
            compare(auditOf(line), *before, *line);
        else
            auditOf(line).record(isFullyActive(*line) ? EvenementSuivi::LigneActiveAjoutee
                                                      : EvenementSuivi::LigneAjoutee);
    }
}

void compareCumul(const QString& matricule, const F_CUMSAL* stored, const F_CUMSAL& cumul)
{
    const LineAudit audit(matricule, ModeCumuls, u'C', cumul.VB_Numero);
    // A raise changes a salary that may have come with an import or the plan.
    if (stored || cumul.VB_.ElementCum.isEntered()) {
        Operand before = stored ? stored->VB_.ElementCum : Operand();
        if (!before.isCode() && before.value() != 0)
            before.flags |= Operand::Entered;
        audit.operand(Divers, 2, before, cumul.VB_.ElementCum);
    }
    if (!stored)
        return;
    const TValeursPeriodes &before = stored->VB_.ValeurCum_, &after = cumul.VB_.ValeurCum_;
    audit.real(Periodes, 1, before.Mois, after.Mois);
    audit.real(Periodes, 2, before.Trimestre, after.Trimestre);
    audit.real(Periodes, 3, before.Annee, after.Annee);
}

void compareAdvance(const QString& matricule, const F_CUM2SAL* stored, const F_CUM2SAL& acompte)
{
    const LineAudit audit(matricule, ModeCumuls, u'A',
                          acompte.VC_Numero - NumeroCumul::PremierAcompte + 1,
                          EvenementSuivi::Acompte);
    const auto& after = acompte.VC_Cumul_;
    if (!stored)
        return audit.operand(Acompte, 3, {}, after.ElementAVerser);

    const auto& before = stored->VC_Cumul_;
    audit.number(Acompte, 1, before.EtatAcompte, after.EtatAcompte);
    audit.operand(Acompte, 2, before.ElementAcompte, after.ElementAcompte);
    audit.operand(Acompte, 3, before.ElementAVerser, after.ElementAVerser);
    audit.number(Paiement, 2, before.ModeDePaiement + 1, after.ModeDePaiement + 1);
    audit.number(Paiement, 3, before.BanqueSalarie + 1, after.BanqueSalarie + 1);
    audit.number(Versement, 1, before.BanqueEtab + 1, after.BanqueEtab + 1);
    audit.text(Versement, 2, FormateDate(before.DateDePaiement), FormateDate(after.DateDePaiement));
    audit.number(Divers, 1, before.RubriqueAcompte, after.RubriqueAcompte);
}

QString matriculeOf(const TBaseF& set, int numero)
{
    const File<F_RENSSAL> fiche = set.file<F_RENSSAL>();
    return fiche->SA_No_Salarie == numero ? fiche->SA_Matricule : set.file<F_SAL>()->SA_Matricule;
}

} // namespace

void SUIVI_Salarie(const TBaseF& set, ChangementSalarie changement)
{
    if (!SUIVI_Actif())
        return;
    const File<F_RENSSAL> fiche = set.file<F_RENSSAL>();
    if (changement != ChangementSalarie::Modification) {
        EvenementSuivi event;
        event.code = int(changement);
        event.cle = fiche->SA_Matricule;
        return SUIVI_Evenement(event);
    }
    if (!SUIVI_Suit(SuiviFichePersonnel))
        return;
    const File<F_RENSSAL> stored = openFile<F_RENSSAL>(set.bases());
    if (!stored || !found(readRecord(stored, fiche.recordNumber())))
        return;
    stored->FP_ModiFiche_ = fiche->FP_ModiFiche_; // each row tells who and when
    SUIVI_CompareFiches(F_RENSSAL::notes(), fiche->SA_Matricule, stored.buffer(), fiche.buffer(),
                        champsAChoix);
}

void SUIVI_Salarie(const TBaseF& set, const Class_BulletinSalarie& bulletin, int numero)
{
    if (!SUIVI_Suit(SuiviBulletin))
        return;
    Class_BulletinSalarie stored(set.bases());
    if (!stored.LireFichier(numero))
        return;
    comparePayslipLines<F_BNSSAL>(matriculeOf(set, numero), stored, bulletin);
    comparePayslipLines<F_COTSAL>(matriculeOf(set, numero), stored, bulletin);
}

void SUIVI_Salarie(const TBaseF& set, const Class_CumulSalarie& cumuls, int numero)
{
    if (!SUIVI_Suit(SuiviCumuls))
        return;
    Class_CumulSalarie stored(set.bases());
    if (!stored.LireFichier(numero))
        return;
    const QString matricule = matriculeOf(set, numero);
    for (const F_CUMSAL* cumul : cumuls.lignes<F_CUMSAL>())
        compareCumul(matricule, stored.LireLigne<F_CUMSAL>(cumul->VB_Numero), *cumul);
    for (const F_CUM2SAL* acompte : cumuls.lignes<F_CUM2SAL>())
        compareAdvance(matricule, stored.LireLigne<F_CUM2SAL>(acompte->VC_Numero), *acompte);
}

} // namespace ravo
