// The charts of accounts, and the journals.
#include "core/database/company/bases.h"
#include "core/database/file_set.h"
#include "core/datamodel/records/F_CPA.h"
#include "core/datamodel/records/F_CPG.h"
#include "core/datamodel/records/F_CPX.h"
#include "core/datamodel/records/F_JNL.h"
#include "core/datamodel/records/F_PLAN.h"
#include "core/datamodel/tables/accounting_entries.h"
#include "core/datamodel/tables/lookups.h"
#include "core/runtime/text_forms.h"
#include "features/import/rules/kinds/records/breakdown_import.h"
#include "features/import/rules/kinds/records/record_rules.h"
#include "features/import/rules/report.h"

namespace ravo {

using namespace ErreurImportation;

namespace {

template <std::size_t N, std::size_t M>
void abrege(ShortString<N>& abrege, const ShortString<M>& intitule)
{
    if (abrege.isBlank())
        abrege = intitule.text().left(N);
}

} // namespace

int verifyCompteGeneral(FicheLue& ligne)
{
    F_CPG& compte = ligne.lue<F_CPG>();
    abrege(compte.CG_IntituleAbrege, compte.CG_Intitule);
    constexpr Byte both = CompteCollectif | CompteAAnalytique;
    return (compte.ZR_CG_Caracteristique & both) == both ? int(DeuxCaracteristiques) : 0;
}

int verifyCompteAuxiliaire(FicheLue& ligne)
{
    F_CPX& compte = ligne.lue<F_CPX>();
    abrege(compte.CX_IntituleAbrege, compte.CX_Intitule);
    const auto generaux = ligne.owner.files().add<F_CPG>();
    PrepareCleCompte(generaux, compte.CX_Collectif);
    const bool collective =
        compte.CX_Collectif.isBlank() ||
        (found(SCHERCHER(generaux, 1)) && generaux->ZR_CG_Caracteristique & CompteCollectif);
    return collective ? 0 : int(PasUnCollectif);
}

void prepareJournal(RecordBytes fiche)
{
    constexpr Byte pieceLibre = 127;
    ficheDe<F_JNL>(fiche).ZR_JL_Piece = pieceLibre;
}

// Its plan gives it a form.
void cleSection(RecordBytes fiche)
{
    F_CPA& section = ficheDe<F_CPA>(fiche);
    const QString code = codeDeSection(section.CA_Plan)(section.CA_Compte.text().trimmed());
    if (!code.isEmpty())
        section.CA_Compte = code;
}

int verifyCompteAnalytique(FicheLue& ligne)
{
    F_CPA& section = ligne.lue<F_CPA>();
    abrege(section.CA_IntituleAbrege, section.CA_Intitule);
    if (section.CA_Plan != 0 && !CherchePlan(ligne.owner.files().add<F_PLAN>(), section.CA_Plan))
        return PlanInconnu;
    return codeDeSection(section.CA_Plan)(section.CA_Compte.text()).isEmpty() ? int(CleInvalide)
                                                                              : 0;
}

int verifyVentilation(FicheLue& ligne)
{
    return ligne.ventilations.part(ligne);
}

} // namespace ravo
