#include "core/payroll/constants/paid_history.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/constants/payslip_line.h"

namespace ravo {
namespace {

constexpr int byPayslip = 2;

bool within(const BulletinPaye& bulletin, const Periode& periode)
{
    return periode.debut <= bulletin.affectation.HA_Date &&
           bulletin.affectation.HA_Date <= periode.fin;
}

// Gives `take` each line of those payslips, in a single walk.
template <typename R, typename Take>
void walkLines(const File<R>& file, Day R::*date, Byte R::*type, std::span<BulletinPaye> bulletins,
               const Take& take)
{
    if (bulletins.empty())
        return;
    const F_HAFF& first = bulletins.front().affectation;
    SVIDER(file);
    file->SA_No_Salarie = first.SA_No_Salarie;
    (*file).*date = first.HA_Date;
    auto bulletin = bulletins.begin();
    for (R& line : recordsOf(file, byPayslip, &R::SA_No_Salarie)) {
        const auto key = std::pair(int(line.*date), int(line.*type));
        const auto keyOf = [](const BulletinPaye& each) {
            return std::pair(int(each.affectation.HA_Date),
                             int(each.affectation.HA_TypeDuBulletin));
        };
        while (bulletin != bulletins.end() && keyOf(*bulletin) < key)
            ++bulletin;
        if (bulletin == bulletins.end())
            break;
        if (keyOf(*bulletin) == key)
            take(*bulletin, line);
    }
}

template <typename R>
void addLine(BulletinPaye& bulletin, int rubrique, R& stored)
{
    LignePayee& ligne = bulletin.lignes.emplace_back(rubrique, std::is_same_v<R, F_HCOT>);
    for (std::size_t element = 0; element < ligne.valeurs.size(); ++element) {
        if (const Real* value = valeurHistorique(stored, Element(element)))
            ligne.valeurs[element] = *value;
    }
}

} // namespace

double LignePayee::colonne(int colonne) const
{
    double sum = 0;
    for (const Element element : elementsOfColumn(colonne))
        sum += valeurs.at(std::size_t(element));
    return sum;
}

const LignePayee* BulletinPaye::ligne(int rubrique) const
{
    const auto found = std::ranges::lower_bound(lignes, rubrique, {}, &LignePayee::rubrique);
    return found != lignes.end() && found->rubrique == rubrique ? &*found : nullptr;
}

void HistoriqueDePaie::read(const F_SAL& salarie, const Periode& periode, bool cotisationsSeules)
{
    readClosed(salarie, periode, cotisationsSeules);
    if (countsOpenPayslip(salarie, {.periode = periode}))
        addOpen(salarie, cotisationsSeules);
    sortLines();
}

void HistoriqueDePaie::readEarlier(const F_SAL& salarie, const Periode& periode)
{
    readClosed(salarie, periode, false);
    sortLines();
}

void HistoriqueDePaie::sortLines()
{
    for (BulletinPaye& bulletin : bulletins_)
        std::ranges::sort(bulletin.lignes, {}, &LignePayee::rubrique);
}

void HistoriqueDePaie::readClosed(const F_SAL& salarie, const Periode& periode,
                                  bool cotisationsSeules)
{
    bulletins_.clear();
    const auto history = owner_.files().add<F_HAFF>();
    PrepareCleHistoAffectation(*history, salarie.SA_No_Salarie, periode.debut, 0);
    for (const F_HAFF& bulletin : recordsOf(history, 1, &F_HAFF::SA_No_Salarie)) {
        if (bulletin.HA_Date > periode.fin)
            break;
        bulletins_.emplace_back(bulletin);
    }
    walkLines(owner_.files().add<F_HCOT>(), &F_HCOT::HC_Date, &F_HCOT::HC_TypeDuBulletin,
              bulletins_,
              [](BulletinPaye& b, F_HCOT& line) { addLine(b, line.HC_Rubrique, line); });
    if (cotisationsSeules)
        return;
    walkLines(owner_.files().add<F_HBNS>(), &F_HBNS::HB_Date, &F_HBNS::HB_TypeDuBulletin,
              bulletins_,
              [](BulletinPaye& b, F_HBNS& line) { addLine(b, line.HB_Rubrique, line); });
    walkLines(
        owner_.files().add<F_HCUM>(), &F_HCUM::HU_Date, &F_HCUM::HU_TypeDuBulletin, bulletins_,
        [](BulletinPaye& b, F_HCUM& line) { b.cumuls[line.HU_Constante] = line.HU_ValeurCumul; });
}

BulletinPaye bulletinOuvert(FileOwner& fichiers, const F_SAL& salarie, bool cotisationsSeules)
{
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    BulletinPaye bulletin{.affectation = currentAssignment(salarie), .ouvert = true};
    bulletin.affectation.SA_No_Salarie = salarie.SA_No_Salarie;
    bulletin.affectation.HA_Date = bulletin.affectation.HA_FinPaiement = mois.fin;
    bulletin.affectation.HA_DebutPaiement = mois.debut;
    // Without that of its closing it would pass for one of another program.
    bulletin.affectation.HA_No_Cloture =
        std::uint16_t(fichiers.files().add<F_RENSSAL>()->FP_Salaire_.CompteurCloture + 1);

    Class_BulletinSalarie& lines = Get_PBulletinSalarie(fichiers);
    F_RUB rubrique; // its code and its type are enough to find a line
    const auto add = [&](int code, TypeRubrique type) {
        rubrique.RU_Rubrique = code;
        rubrique.RU_type = type;
        const LigneBulletin ligne(lines, rubrique);
        if (!ligne.estActive())
            return;
        LignePayee& payee = bulletin.lignes.emplace_back(code, type == RubriqueCotisation);
        for (std::size_t element = 0; element < payee.valeurs.size(); ++element) {
            if (Element(element) != Element::Assiette && ligne.has(Element(element)))
                payee.valeurs[element] = ligne.valeur(Element(element));
        }
    };
    for (const F_COTSAL* ligne : lines.lignes<F_COTSAL>())
        add(ligne->CB_Numero, RubriqueCotisation);
    if (!cotisationsSeules) {
        for (const F_BNSSAL* ligne : lines.lignes<F_BNSSAL>())
            add(ligne->RB_Numero, RubriqueBrut);
        for (const F_CUMSAL* cumul : Get_PCumulSalarie(fichiers).lignes<F_CUMSAL>())
            bulletin.cumuls[cumul->VB_Numero] = cumul->VB_.ValeurCum_.Intermediaire;
    }
    std::ranges::sort(bulletin.lignes, {}, &LignePayee::rubrique);
    return bulletin;
}

void HistoriqueDePaie::addOpen(const F_SAL& salarie, bool cotisationsSeules)
{
    const int parts = cotisationsSeules ? LireSal::Fiche | LireSal::Bulletin : LireSal::Tout;
    if (LIRE_SAL(owner_.files(), salarie.SA_No_Salarie, parts))
        bulletins_.push_back(bulletinOuvert(owner_, salarie, cotisationsSeules));
}

double HistoriqueDePaie::rubrique(int code, int colonne, const Periode& periode,
                                  const Filtre& filtre) const
{
    double sum = 0;
    for (const BulletinPaye& bulletin : bulletins_) {
        const LignePayee* ligne = within(bulletin, periode) ? bulletin.ligne(code) : nullptr;
        if (ligne && (!filtre || filtre(bulletin.affectation)))
            sum += ligne->colonne(colonne);
    }
    return sum;
}

double HistoriqueDePaie::assietteDue(int code, const Periode& periode, const Filtre& filtre) const
{
    constexpr int base = 1, montantPatronal = 5; // columns of the payslip
    double sum = 0;
    for (const BulletinPaye& bulletin : bulletins_) {
        const LignePayee* ligne = within(bulletin, periode) ? bulletin.ligne(code) : nullptr;
        if (ligne && ligne->colonne(montantPatronal) != 0 &&
            (!filtre || filtre(bulletin.affectation)))
            sum += ligne->colonne(base);
    }
    return sum;
}

double HistoriqueDePaie::cumul(int numero, const Periode& periode, const Filtre& filtre) const
{
    double sum = 0;
    for (const BulletinPaye& bulletin : bulletins_) {
        const auto cumul = bulletin.cumuls.find(numero);
        if (cumul != bulletin.cumuls.end() && within(bulletin, periode) &&
            (!filtre || filtre(bulletin.affectation)))
            sum += cumul->second;
    }
    return sum;
}

bool HistoriqueDePaie::contient(int rubrique, const Periode& periode) const
{
    return derniereLigne(rubrique, periode) != nullptr;
}

const LignePayee*
HistoriqueDePaie::derniereLigne(int rubrique, const Periode& periode,
                                const std::function<bool(const LignePayee&)>& test) const
{
    for (const BulletinPaye& bulletin : bulletins_ | std::views::reverse) {
        const LignePayee* ligne = within(bulletin, periode) ? bulletin.ligne(rubrique) : nullptr;
        if (ligne && (!test || test(*ligne)))
            return ligne;
    }
    return nullptr;
}

Periode HistoriqueDePaie::joursPayes(int rubrique, int colonne, const Periode& periode) const
{
    Periode jours;
    for (const BulletinPaye& bulletin : bulletins_) {
        const LignePayee* ligne = within(bulletin, periode) ? bulletin.ligne(rubrique) : nullptr;
        if (!ligne || ligne->colonne(colonne) == 0)
            continue;
        if (jours.debut == 0)
            jours.debut = bulletin.affectation.HA_DebutPaiement;
        jours.fin = bulletin.affectation.HA_FinPaiement;
    }
    return jours;
}

std::vector<F_HAFF> bulletinsClotures(DonneesDePaie& donnees, int salarie)
{
    const auto affectations = donnees.file<F_HAFF>();
    PrepareCleHistoAffectation(*affectations, salarie, 0, 0);
    std::vector<F_HAFF> bulletins;
    for (const F_HAFF& bulletin : recordsOf(affectations, 1, &F_HAFF::SA_No_Salarie)) {
        if (bulletin.HA_Date == DateSansFin)
            break;
        bulletins.push_back(bulletin);
    }
    return bulletins;
}

} // namespace ravo
