#include "core/payroll/documents/work_certificate.h"

#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_HST_AFFECTATION.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/system_record.h"

namespace ravo {
namespace {

constexpr int tableCivilites = 22;

// Whoever may have unemployment benefits keeps the company's cover, which the certificate has to
// say (article L911-8 of the social security code). The reason of his departure tells: the end of a
// contract, a dismissal or an agreement, by their codes in the annual declaration.
bool gardeSaCouverture(const F_RENSSAL& fiche)
{
    constexpr int reasons[] = {MotifDeclare::FinDeContrat, MotifDeclare::Licenciement,
                               MotifDeclare::RuptureConventionnelle};
    return std::ranges::count(reasons, motifDeclare(fiche)) != 0 && !sonContratContinue(fiche);
}

} // namespace

void CertificatDeTravail::compute(bool /*nouveau*/)
{
    const F_RENSSAL& fiche = dossier.fiche();
    const auto& identite = fiche.FP_Identite_;
    image = {};
    image.date = DonneDateDeTravail();
    signe(image, dossier);
    image.CodeContact = parametresSociete().PS_CodeContactResponsable;
    image.entree = fiche.FP_Societe_.DateDEmbauche;
    const DayNumber fin = finDeSonContrat(fiche);
    image.sortie = fin != 0 ? fin : fiche.FP_Salaire_.FinPeriodePaie.get();
    image.portabilite = fiche.FP_PortabiliteCouverture || gardeSaCouverture(fiche);
    image.salarie = QStringList{LibelleCodeTable(tableCivilites, identite.Civilite + 1),
                                identite.Nom, identite.Prenom}
                        .join(' ')
                        .simplified() +
                    ',';
    const std::vector<PeriodeEmploi> held = periods();
    const std::size_t shown = std::min(held.size(), periodesAuPlus);
    std::ranges::copy(std::span(held).last(shown), image.periodes.begin());
}

// A history record holds what was true until its date. The dates of entry into a post and of exit
// from it count where they leave a gap.
std::vector<CertificatDeTravail::PeriodeEmploi> CertificatDeTravail::periods()
{
    constexpr int kind = TypeHistorique::Affectation;
    std::vector<PeriodeEmploi> held;
    DayNumber start = image.entree;
    DayNumber left = 0;
    const auto add = [&](const TAffectation& post, DayNumber end) {
        DayNumber from = start;
        const bool gap = left != 0 && post.DateEntree > left;
        if (gap) {
            from = post.DateEntree;
            left = 0;
        }
        DayNumber to = end;
        // He leaves his post with the company, and has it until his contract ends.
        if (post.DateSortie != 0 && post.DateSortie >= from && post.DateSortie <= end &&
            post.DateSortie != dossier.fiche().FP_Societe_.DateDepart)
            to = left = post.DateSortie;
        start = addDays(end, 1);
        if (to < from)
            return;
        // One that was empty then and is typed now was missing.
        const auto isSame = [&](const ShortString<30>& emploi) {
            return emploi.isBlank() || emploi == post.EmploiOccupe;
        };
        if (!held.empty() && !gap && isSame(held.back().emploi))
            held.back() = {held.back().debut, to, post.EmploiOccupe};
        else
            held.push_back({from, to, post.EmploiOccupe});
    };

    const ShortString<10>& matricule = dossier.fiche().SA_Matricule;
    const RecordFile file = HST_PrepareCle(dossier, kind, matricule, Jour31Decembre1979);
    if (file) {
        for (const F_HST_AFFECTATION& past :
             recordsOf(file.as<F_HST_AFFECTATION>(), 1, &F_HST_AFFECTATION::SA_Matricule,
                       &F_HST_AFFECTATION::ZR_AO_Entite)) {
            // A change on the day of the hiring corrects it.
            if (past.AO_Date > image.entree && past.AO_Date < image.sortie)
                add(past.AO_affectation_, past.AO_Date);
        }
    }
    add(dossier.fiche().FP_Affectation_, image.sortie);
    return held;
}

} // namespace ravo
