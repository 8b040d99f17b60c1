#include "core/payroll/skills/code_forms.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/records/F_COMPETENCESDEMANDEES.h"
#include "core/datamodel/records/F_DIP.h"
#include "core/datamodel/records/F_ENTREVAL.h"
#include "core/datamodel/records/F_LANGUE_SALARIE.h"
#include "core/datamodel/records/F_PER.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/forms/input_masks.h"
#include "core/forms/lists/file_position.h"
#include "core/payroll/skills/posts.h"

namespace ravo {

namespace {

using Code = ShortString<10>;

MasqueSaisie masqueDeSaisie(const TMasqueCode& masque)
{
    DefinitMasqueCode(masque);
    return MASQUE_Lit(masqueDesCodes);
}

// `field` answers the code of a record, or null when it is of another table.
template <typename R>
bool recode(const MasqueSaisie& masque, Code* (*field)(R&))
{
    const auto file = openFile<R>();
    const auto recoded = [&](const Code& code) {
        return masque.complete(code.text().trimmed(), false, Code::capacity);
    };
    std::vector<RecordNumber> changed;
    for (R& record : records(file, 1)) {
        const Code* code = field(record);
        if (code && !code->isBlank() && !(*code == recoded(*code)))
            changed.push_back(record.NoEnreg);
    }
    return std::ranges::all_of(changed, [&](RecordNumber number) {
        if (!readAt(file, number))
            return false;
        Code& code = *field(*file);
        code = recoded(code);
        return written(SMODIFIER(file));
    });
}

template <typename R>
bool recodeCompetencesDe(const MasqueSaisie& masque)
{
    return recode<R>(masque, [](R& record) { return &record.TCC_CodeCompetence; });
}

template <int Table>
bool recodeTable(const MasqueSaisie& masque)
{
    constexpr bool profils = Table == TableCompetences::Profils;
    return recode<F_TABGCC>(
               masque,
               [](F_TABGCC& code) { return code.TCC_Type == Table ? &code.TCC_Code : nullptr; }) &&
           recode<F_DESCOMP>(masque, [](F_DESCOMP& ligne) {
               const bool profil = ligne.CCC_TypeFiche == ProprietaireCompetences::ProfilsRequis;
               return profil == profils ? &ligne.CCC_Code : nullptr;
           });
}

bool recodePostes(const MasqueSaisie& masque)
{
    return recode<F_POSTE>(masque,
                           [](F_POSTE& p) {
                               return genreDe(p) == GenrePoste::Poste ? &p.PCC_Poste : nullptr;
                           }) &&
           recode<F_POSTE>(masque,
                           [](F_POSTE& p) {
                               return genreDe(p) == GenrePoste::Poste ? &p.PCC_CodePere : nullptr;
                           }) &&
           recode<F_DESCOMP>(masque,
                             [](F_DESCOMP& ligne) {
                                 return ligne.CCC_TypeEntite == ProprietaireCompetences::Poste
                                            ? &ligne.CCC_CodeEntite
                                            : nullptr;
                             }) &&
           recode<F_SAL>(masque, [](F_SAL& salarie) { return &salarie.PCC_poste; }) &&
           recode<F_RENSSAL>(masque, [](F_RENSSAL& fiche) { return &fiche.PCC_Poste; }) &&
           recode<F_HST_POSTE>(masque, [](F_HST_POSTE& passe) { return &passe.PCC_Poste; }) &&
           recode<F_ENTREVAL>(masque, [](F_ENTREVAL& entretien) { return &entretien.ECC_Poste; });
}

} // namespace

bool formeAcceptable(CodesCarriere codes, const TMasqueCode& masque)
{
    const MasqueSaisie saisie = masqueDeSaisie(masque);
    const auto fits = [&](const Code& code) { return saisie.accepts(code.text().trimmed()); };
    if (codes == CodesCarriere::Postes)
        return std::ranges::all_of(tousLesPostes(GenrePoste::Poste), fits, &F_POSTE::PCC_Poste);
    const int table =
        codes == CodesCarriere::Profils ? TableCompetences::Profils : TableCompetences::Competences;
    for (const F_TABGCC& code : records(openFile<F_TABGCC>(), 1)) {
        // The codes that the program gives to languages and diplomas begin with "_".
        if (code.TCC_Type == table && !fits(code.TCC_Code.text().replace(u'_', u'A')))
            return false;
    }
    return true;
}

bool recodeCarriere(CodesCarriere codes, const TMasqueCode& masque)
{
    const MasqueSaisie saisie = masqueDeSaisie(masque);
    Transaction transaction;
    switch (codes) {
    case CodesCarriere::Postes:
        return recodePostes(saisie) && transaction.commit();
    case CodesCarriere::Profils:
        return recodeTable<TableCompetences::Profils>(saisie) && transaction.commit();
    default:
        return recodeTable<TableCompetences::Competences>(saisie) &&
               recodeCompetencesDe<F_COMPETENCESDEMANDEES>(saisie) &&
               recodeCompetencesDe<F_PER>(saisie) && recodeCompetencesDe<F_DIP>(saisie) &&
               recodeCompetencesDe<F_LANGUE_SALARIE>(saisie) && transaction.commit();
    }
}

} // namespace ravo
