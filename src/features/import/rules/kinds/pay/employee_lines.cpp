#include "features/import/rules/kinds/pay/employee_lines.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/loans/advances.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "features/import/rules/kinds/pay/earlier_import.h"
#include "features/import/rules/kinds/records/lookups.h"
#include "features/import/rules/kinds/records/record_kinds.h"

#include <QScopedValueRollback>

namespace ravo {
namespace {

using namespace ErreurImportation;

std::vector<F_RENSSAL> porteursDe(const QString& badge)
{
    std::vector<F_RENSSAL> porteurs;
    const auto fiches = openFile<F_RENSSAL>();
    fiches->FP_NumeroDeBadge = badge;
    for (const F_RENSSAL& fiche : recordsFromKey(fiches, 2)) {
        if (badge.isEmpty() || foldText(fiche.FP_NumeroDeBadge.text()) != foldText(badge))
            break;
        porteurs.push_back(fiche);
    }
    return porteurs;
}

} // namespace

LignesDesSalaries::LignesDesSalaries(JournalImportation& journal, bool toujoursCreer)
    : lu_(journal, toujoursCreer)
{
    const DonneesPartagees donnees = donneesDePaie(lu_.owner);
    donnees->horodatage = ImportRepete::suivant(openFile<F_GHRSAL>());
}

void LignesDesSalaries::declare()
{
    valeurs_.declare();
    evenements_.declare();
}

ValueRef LignesDesSalaries::champ(const DescripteurChamp& champ)
{
    const ValueRef valeur = valeurs_.champ(champ);
    return valeur ? valeur : evenements_.champ(champ);
}

// --- The employee

void LignesDesSalaries::commence(bool parBadge)
{
    valeurs_.commence();
    evenements_.commence(parBadge);
}

int LignesDesSalaries::open(const QString& matricule, int cle)
{
    commence(false);
    return select(matricule, cle);
}

int LignesDesSalaries::openBadge(const QString& badge)
{
    commence(true);
    return porteursDe(badge).empty() ? BadgeInconnu : 0;
}

// A badge is passed on: whoever was employed that day has the hours.
int LignesDesSalaries::openPorteur(const QString& badge, int cle)
{
    std::vector<F_RENSSAL> porteurs = porteursDe(badge);
    const auto keep = [&](const auto& accepts) {
        if (porteurs.size() > 1 && std::ranges::any_of(porteurs, accepts))
            std::erase_if(porteurs, std::not_fn(accepts));
    };
    const Periode jour{evenements_.jour(), evenements_.jour()};
    keep([&jour](const F_RENSSAL& fiche) { return !presencesDe(fiche, jour).empty(); });
    keep([](const F_RENSSAL& fiche) { return fiche.FP_Salaire_.EtaPaie != EtatPaie::Parti; });
    if (porteurs.size() != 1)
        return porteurs.empty() ? BadgeInconnu : BadgePartage;
    return select(porteurs.front().SA_Matricule, cle);
}

int LignesDesSalaries::select(const QString& matricule, int cle)
{
    const QString code = codeDeSalarie()(matricule.trimmed());
    if (code.trimmed().isEmpty())
        return matricule.startsWith('$') ? SalarieInconnu : Matricule;
    if (code != lu_.matricule) {
        if (!save())
            return EcritureRefusee;
        lu_.matricule.clear();
        if (const int error = openSalarie(code))
            return error;
        lu_.matricule = code;
    }
    return importDePaieAutorise(cle, lu_.salarie->SA_Confidentialite) ? 0 : int(DroitManquant);
}

int LignesDesSalaries::openSalarie(const QString& matricule)
{
    if (!found(ChercheSalarie(lu_.salarie, matricule)))
        return hasLostZeros(matricule) ? ZerosPerdus : SalarieInconnu;
    if (!UFILED_FonctionAutorisee(importerSalarie, lu_.salarie->SA_Confidentialite))
        return DroitManquant;
    // Held until the transaction ends.
    if (!found(SLOCK(lu_.salarie)))
        return SalarieVerrouille;
    return LIRE_SAL(lu_.owner.files(), lu_.salarie->SA_No_Salarie, LireSal::Fiche)
               ? 0
               : int(SalarieInconnu);
}

// --- The end of a line

void LignesDesSalaries::takeTravail(TravailDePaie travail, bool duBulletin,
                                    std::vector<ValeurDonnee> donnees)
{
    if (const int refus = duBulletin ? sansBulletinOuvert(lu_) : 0)
        return lu_.journal.refuse(refus);
    travaux_.push_back(
        {.ligne = lu_.journal.ligne, .fait = std::move(travail), .donnees = std::move(donnees)});
}

void LignesDesSalaries::noteAcompte()
{
    if (acomptes_.empty())
        acomptesAvant_ = employeesWithPendingAcompte();
    acomptes_[lu_.salarie->SA_No_Salarie] = lu_.journal.ligne;
}

void LignesDesSalaries::takeArret(const F_ArretDeTravail& arret)
{
    arrets_.take(arret);
    takeTravail([=, this](ContexteEvaluation& contexte) { return arrets_.write(contexte, arret); });
}

void LignesDesSalaries::takePasse(TravailDePaie travail,
                                  const std::optional<MoisRepris::Ligne>& mois)
{
    travaux_.push_back({lu_.journal.ligne, std::move(travail), true, mois});
}

// --- Writing

bool LignesDesSalaries::process(const TravailDeTemps& travail)
{
    const QScopedValueRollback line(lu_.journal.ligne);
    const QScopedValueRollback key(lu_.journal.cle, CleDeLigne{lu_.matricule.trimmed(), true});
    const IssueTemps issue = lot_.process(travail);
    lot_.commit();
    for (const QString& anomalie : lot_.anomalies())
        lu_.journal.avertit(anomalie);
    const bool done = issue == IssueTemps::Fait && lot_.perdus().isEmpty();
    lu_.journal.echec |= !done;
    return done;
}

bool LignesDesSalaries::save()
{
    if (valeurs_.empty() && evenements_.empty() && travaux_.empty())
        return true;
    const bool done = process([this](ContexteEvaluation& contexte) {
        valeurs_.write(contexte);
        if (std::ranges::none_of(travaux_, &TravailDeLigne::passe))
            faitLesTravaux(contexte);
        else if (!passe_.write(contexte, travaux_, [&] { faitLesTravaux(contexte); }))
            return false;
        return evenements_.write(contexte);
    });
    valeurs_.clear();
    evenements_.clear();
    travaux_.clear();
    return done;
}

bool LignesDesSalaries::saveAll()
{
    if (!save())
        return false;
    for (const QString& matricule : evenements_.matriculesEnAttente()) {
        lu_.matricule = matricule;
        if (openSalarie(matricule) != 0)
            return false;
        evenements_.reprends(matricule);
        if (!save())
            return false;
    }
    for (const QString& matricule : evenements_.matriculesPointes()) {
        lu_.matricule = matricule;
        if (openSalarie(matricule) != 0 || !process([this](ContexteEvaluation& contexte) {
                return evenements_.writePointages(contexte);
            }))
            return false;
    }
    return true;
}

void LignesDesSalaries::faitLesTravaux(ContexteEvaluation& contexte)
{
    constexpr std::array remarques{int(CompteurRemplace), int(AcompteEnPlus)};
    for (const TravailDeLigne& each : travaux_) {
        lu_.journal.ligne = each.ligne;
        Transaction line; // what is refused leaves nothing behind
        const int error = each.fait(contexte);
        const bool isOnlyToSay = std::ranges::count(remarques, error) != 0;
        if (error != 0 && !isOnlyToSay)
            lu_.journal.refuse(error);
        else if (!line.commit())
            lu_.journal.refuse(EcritureRefusee);
        else if (isOnlyToSay)
            lu_.journal.avertit(error);
        else
            std::ranges::for_each(each.donnees,
                                  [this](const auto& donnee) { lu_.noteSiDejaDonnee(donnee); });
    }
}

// Whoever was taken out of a corrected list would still be paid his.
void LignesDesSalaries::nommeLesAcomptesGardes()
{
    if (acomptes_.empty())
        return;
    const std::set<int> pending = employeesWithPendingAcompte();
    QStringList gardent;
    int redits = 0;
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        if (!acomptesAvant_.contains(salarie.SA_No_Salarie) ||
            !UFILED_FonctionAutorisee(importerSalarie, salarie.SA_Confidentialite))
            continue;
        if (acomptes_.contains(salarie.SA_No_Salarie))
            ++redits;
        else if (pending.contains(salarie.SA_No_Salarie))
            gardent << salarie.SA_Matricule.text().trimmed();
    }
    if (!gardent.isEmpty() && gardent.size() <= redits)
        lu_.journal.noteEnsemble(programText(u"IMDGAC"),
                                 std::ranges::max(std::views::values(acomptes_)), gardent,
                                 LigneImportation::Autres);
}

void LignesDesSalaries::finish()
{
    evenements_.finish();
    valeurs_.finish();
    passe_.finish();
    arrets_.finish();
    nommeLesAcomptesGardes();
}

} // namespace ravo
