// The steps on accounts, on the pieces that model the company's entries, and on analytic
// breakdowns.
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_ANA.h"
#include "core/datamodel/records/F_AXE.h"
#include "core/datamodel/records/F_MOD.h"
#include "core/datamodel/records/F_PLAN.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/datamodel/tables/accounting_entries.h"
#include "core/maintenance/checks/steps.h"
#include "core/payroll/accounting/entry_models.h"

namespace ravo {

void Coherence::comptesAuxiliaires()
{
    const ShortString<13> collectif = parametresPaie().PP_CollectifSalarie;
    parcourt<F_CPX>([&](const File<F_CPX>& compte) {
        const std::optional<int> nature = codes_.comptesGeneraux.find(compte->CX_Collectif);
        if (nature && *nature & CompteCollectif)
            return;
        erreur(nature ? Incoherence::CompteNonCollectif : Incoherence::CompteGeneralInconnu,
               compte->CX_Compte, compte->CX_Collectif);
        repare<F_CPX>(compte, compte->CX_Compte, [&](F_CPX& each) {
            const bool changes = !collectif.isBlank() && each.CX_Collectif != collectif;
            if (changes)
                each.CX_Collectif = collectif;
            return changes;
        });
    });
}

// AXE_Code is a plan, but an axis for what is shared out by item or by cumul. The account of an
// axis is made of one section from each of its plans; "?" leaves one open.
bool Coherence::sectionExiste(const F_VAN& part)
{
    const int genre = part.VA_Ventilation;
    const bool byAxis = genre == 7 || genre == 8 || genre == 11 || genre == 12;
    if (!byAxis || part.AXE_Code == 0)
        return codes_.comptesAnalytiques.contient(part.AXE_Code, part.VA_CptAnalytique);

    const File<F_AXE> axes = openFile<F_AXE>();
    const File<F_PLAN> plans = openFile<F_PLAN>();
    PrepareCleAxe(axes, part.AXE_Code);
    if (!found(SCHERCHER(axes, 1)))
        return false;
    QString compte = part.VA_CptAnalytique;
    for (int rang = 0; rang < axes->AXE_NombreDePlans; ++rang) {
        const int plan = axes->AXE_Plans.at(rang);
        PrepareClePlan(plans, plan);
        if (!found(SCHERCHER(plans, 1)))
            return false;
        const QString section = compte.left(plans->PLAN_Format_.Longueur);
        compte.remove(0, section.size());
        if (section.count(u'?') != section.size() &&
            !codes_.comptesAnalytiques.contient(plan, section))
            return false;
    }
    return true;
}

void Coherence::ventilations()
{
    parcourt<F_VAN>([&](const File<F_VAN>& part) {
        const QString code = part->VA_CptGeneraux;
        const int genre = part->VA_Ventilation;
        if (genre == 0) {
            const std::optional<int> nature = codes_.comptesGeneraux.find(part->VA_CptGeneraux);
            if (!nature)
                erreur(Incoherence::CompteGeneralInconnu, position(), code);
            else if (!(*nature & CompteAAnalytique))
                erreur(Incoherence::CompteNonVentilable, position(), code);
        } else if (genre <= 4) {
            if (!codes_.organisations.contient(genre - 1, code))
                erreur(Incoherence::PremiereOrganisation + genre - 1, position(), code);
        } else if (genre == 5) {
            if (!codes_.etablissements.contient(code))
                erreur(Incoherence::NatureOuEtablissementInconnu, position(), code);
        } else if (genre == 6) {
            salarieDeLaFiche(code);
        }
        if (!sectionExiste(part))
            erreur(Incoherence::SectionInconnue, position(), code);
    });
}

void Coherence::journal(const ShortString<3>& code)
{
    if (!codes_.journaux.contient(code))
        erreur(Incoherence::JournalInconnu, position(), code);
}

void Coherence::compteGeneral(const ShortString<13>& code)
{
    if (!codes_.comptesGeneraux.contient(code))
        erreur(Incoherence::CompteGeneralInconnu, position(), code);
}

void Coherence::ecriture(int lien, int ligne)
{
    if (!codes_.ecritures.contient(0, lien, ligne))
        erreur(Incoherence::EcritureInconnue, position());
}

void Coherence::pieces()
{
    parcourt<F_ENT>([&](const File<F_ENT>& piece) {
        if (piece->PC_TypeEcriture != 0)
            erreur(Incoherence::PieceNonModele, position());
        journal(piece->JL_Journal);
    });
}

void Coherence::ecritures()
{
    parcourt<F_ECR>([&](const File<F_ECR>& ligne) {
        const int piece = ligne->ZR_EG_NoPiece;
        if (!codes_.pieces.contient(0, ligne->JL_Journal, piece, ligne->EG_DateComptable))
            erreur(Incoherence::PieceInconnue, position(), QString::number(piece));
        journal(ligne->JL_Journal);
        compteGeneral(ligne->EG_CompteGeneral);
        if (!ligne->CX_Compte.isEmpty() && !codes_.comptesAuxiliaires.contient(ligne->CX_Compte))
            erreur(Incoherence::CompteAuxiliaireInconnu, position(), ligne->CX_Compte);
    });
}

void Coherence::montants()
{
    parcourt<F_MOD>([&](const File<F_MOD>& montant) {
        const QString code = montant->MO_CodeElement;
        if (montant->MO_TypeElement <= 1 && !codes_.rubriques.contient(code.toInt()))
            erreur(Incoherence::RubriqueInconnue, position(), code);
        else if (isConstante(*montant) && !codes_.constantes.contient(code, 0))
            erreur(Incoherence::ConstanteInconnue, position(), code);
        ecriture(montant->MO_NoLien, montant->MO_NoLigne);
    });
}

void Coherence::analytiques()
{
    parcourt<F_ANA>([&](const File<F_ANA>& ligne) {
        compteGeneral(ligne->EA_CompteGeneral);
        if (!codes_.comptesAnalytiques.contient(0, ligne->CA_Compte))
            erreur(Incoherence::SectionInconnue, position(), ligne->CA_Compte);
        ecriture(ligne->ZR_EA_NoLien, ligne->ZR_EA_NoLigne);
    });
}

} // namespace ravo
