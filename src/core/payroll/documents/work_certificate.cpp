#include "core/payroll/documents/work_certificate.h"

#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_HST_AFFECTATION.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/memo_codes.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/stays.h"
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

constexpr QStringView memoPrevoyance = u"PREVO"; // of the items for an incapacity or a death

// Who never had it keeps none, as a student who was exempt. Months of another program and a company
// without such items don't tell.
bool avaitUneCouverture(const F_SAL& salarie, const F_RENSSAL& sejour)
{
    constexpr int aYear = 12;
    const DayNumber fin = DonneFinDeMois(finDeSonContrat(sejour));
    HistoriqueDePaie paie;
    paie.read(salarie,
              {std::max(sejour.FP_Societe_.DateDEmbauche.get(), AjouteMois(fin, -aYear)), fin},
              true);
    bool known = false;
    const auto items = openFile<F_RUB>();
    for (const F_RUB& item : records(items, 1)) {
        const QString memo = item.RU_CodeMemo.text();
        if (memo != memoSante && memo != memoPrevoyance)
            continue;
        for (const BulletinPaye& bulletin : paie.bulletins()) {
            known |= !bulletin.lignes.empty();
            const LignePayee* ligne = bulletin.ligne(item.RU_Rubrique);
            if (ligne && (ligne->valeurs[std::size_t(Element::MontantSalarial)] != 0 ||
                          ligne->valeurs[std::size_t(Element::MontantPatronal)] != 0))
                return true;
        }
    }
    return !known;
}

} // namespace

F_RENSSAL CertificatDeTravail::sejour() const
{
    if (image.sortie != 0)
        return sejourDu(dossier.fiche(), image.sortie);
    for (const TPresenceSociete& presence : presencesDe(dossier.fiche()) | std::views::reverse) {
        if (presence.DateDepart != 0 && presence.DateDepart <= auPlusTard)
            return sejourDu(dossier.fiche(), presence.DateDEmbauche);
    }
    return dossier.fiche();
}

void CertificatDeTravail::compute(bool /*nouveau*/)
{
    image = {};
    const F_RENSSAL fiche = sejour();
    const auto& identite = fiche.FP_Identite_;
    signe(image, *this);
    image.CodeContact = parametresSociete().PS_CodeContactResponsable;
    image.entree = entreeDuSejour(dossier.fiche(), fiche);
    const DayNumber fin = finDeSonContrat(fiche);
    image.date = jourDeRemise(fin);
    image.sortie = fin != 0 ? fin : fiche.FP_Salaire_.FinPeriodePaie.get();
    proposition_ = proposeDuSejour();
    image.portabilite = proposition_.portabilite;
    image.salarie = QStringList{LibelleCodeTable(tableCivilites, identite.Civilite + 1),
                                identite.Nom, identite.Prenom}
                        .join(' ')
                        .simplified();
    findPeriodes();
}

CertificatDeTravail::PropositionDuSejour CertificatDeTravail::proposeDuSejour()
{
    const F_RENSSAL fiche = sejour();
    readSonEtablissement();
    return {dossier.etablissement().ET_Adr.Commune,
            Byte(fiche.FP_PortabiliteCouverture ||
                 (gardeSaCouverture(fiche) && avaitUneCouverture(dossier.salarie(), fiche)))};
}

// What the user has typed or ticked stays.
void CertificatDeTravail::followDates()
{
    if (sameBytes(image.periodes, proposees_))
        findPeriodes();
    const PropositionDuSejour avant = std::exchange(proposition_, proposeDuSejour());
    if (image.LieuAttestation == avant.lieu)
        image.LieuAttestation = proposition_.lieu;
    if (image.portabilite == avant.portabilite)
        image.portabilite = proposition_.portabilite;
}

void CertificatDeTravail::findPeriodes()
{
    const F_RENSSAL& fiche = dossier.fiche();
    std::vector<TPresenceSociete> presences = presencesDe(fiche, {image.entree, image.sortie});
    if (presences.empty())
        presences.push_back(sejour().FP_Societe_);
    std::vector<PeriodeEmploi> held;
    for (std::size_t rang = 0; rang < presences.size(); ++rang) {
        const F_RENSSAL sien = sejourDu(fiche, presences[rang].DateDEmbauche);
        const Periode jours{rang == 0 ? image.entree.get() : presences[rang].DateDEmbauche.get(),
                            rang + 1 == presences.size() ? image.sortie.get()
                                                         : finDeSonContrat(sien)};
        std::ranges::copy(periodesDuSejour(sien, jours), std::back_inserter(held));
    }
    const std::size_t shown = std::min(held.size(), periodesAuPlus);
    image.periodes = {};
    std::ranges::copy(std::span(held).last(shown), image.periodes.begin());
    proposees_ = image.periodes;
}

// A history record holds what was true until its date. The dates of entry into a post and of exit
// from it count where they leave a gap.
std::vector<CertificatDeTravail::PeriodeEmploi>
CertificatDeTravail::periodesDuSejour(const F_RENSSAL& sejour, Periode jours) const
{
    constexpr int kind = TypeHistorique::Affectation;
    std::vector<PeriodeEmploi> held;
    DayNumber start = jours.debut;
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
            post.DateSortie != sejour.FP_Societe_.DateDepart)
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

    const ShortString<10>& matricule = sejour.SA_Matricule;
    const RecordFile file = HST_PrepareCle(dossier, kind, matricule, Jour31Decembre1979);
    if (file) {
        for (const F_HST_AFFECTATION& past :
             recordsOf(file.as<F_HST_AFFECTATION>(), 1, &F_HST_AFFECTATION::SA_Matricule,
                       &F_HST_AFFECTATION::ZR_AO_Entite)) {
            // A change on the day of the hiring corrects it.
            if (past.AO_Date > jours.debut && past.AO_Date < jours.fin)
                add(past.AO_affectation_, past.AO_Date);
        }
    }
    add(sejour.FP_Affectation_, jours.fin);
    return held;
}

} // namespace ravo
