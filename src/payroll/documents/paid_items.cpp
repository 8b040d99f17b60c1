#include "payroll/documents/paid_items.h"

#include "datamodel/company/company.h"
#include "datamodel/lines/cumuls.h"
#include "datamodel/lines/payslip_lines.h"
#include "datamodel/records/F_HBNS.h"
#include "datamodel/records/F_HCOT.h"
#include "datamodel/records/F_HCUM.h"
#include "payroll/calculation/payslip_line.h"
#include "runtime/amounts.h"

namespace ravo {
namespace {

constexpr int byPayslip = 2;

double rounded(double amount)
{
    return ArrondiDecimales(parametresPaie().PP_NbDecimales_Montant, amount);
}

bool isTaken(const F_RUB& item)
{
    const BitSet<4> none;
    return std::ranges::any_of(std::array{item.RU_Divers_EnPlus, item.RU_Divers_EnMoins,
                                          item.RU_Divers_EnPlus2, item.RU_Divers_EnMoins2,
                                          item.RU_Crc_EnPlus, item.RU_Crc_EnMoins},
                               [&](const BitSet<4>& set) { return set != none; });
}

// Gives `take` the lines of the employee's closed payslips from that day on, in a single walk.
template <typename R, typename Take>
void walk(const File<R>& lines, int numero, DayNumber from, Day R::*date, const Take& take)
{
    SVIDER(lines);
    lines->SA_No_Salarie = numero;
    (*lines).*date = from;
    for (R& line : recordsFromKey(lines, byPayslip)) {
        if (line.SA_No_Salarie != numero || line.*date == DateSansFin)
            break;
        take(line);
    }
}

} // namespace

int MoisEcart(DayNumber date, DayNumber reference)
{
    const CalendarDate a = DateDepuisJour(date);
    const CalendarDate b = DateDepuisJour(reference);
    return 12 * (b.annee - a.annee) + b.mois - a.mois + 1;
}

DayNumber dernierePaie(DossierSalarie& dossier)
{
    const int numero = dossier.salarie().SA_No_Salarie;
    const auto payslips = dossier.files().add<F_HAFF>();
    PrepareCleHistoAffectation(*payslips, numero, DateSansFin, 0);
    SCHERCHER(payslips, 1);
    return hasRecord(SRECULER(payslips, 1)) && payslips->SA_No_Salarie == numero
               ? payslips->HA_Date.get()
               : DayNumber(0);
}

PaieDesDocuments::PaieDesDocuments(DossierSalarie& dossier, DayNumber depuis) : dossier_(dossier)
{
    readItems();
    readClosed(depuis);
    if (dossier.bulletinCalcule())
        readOpen();
}

void PaieDesDocuments::readItems()
{
    for (const F_RUB& item : records(dossier_.files().add<F_RUB>(), 1)) {
        if (isTaken(item))
            rubriques_.push_back(item);
    }
}

void PaieDesDocuments::readClosed(DayNumber from)
{
    const int numero = dossier_.salarie().SA_No_Salarie;
    const auto bulletins = dossier_.files().add<F_HAFF>();
    PrepareCleHistoAffectation(*bulletins, numero, from, 0);
    for (const F_HAFF& bulletin : recordsFromKey(bulletins, 1)) {
        if (bulletin.SA_No_Salarie != numero || bulletin.HA_Date == DateSansFin)
            break;
        bulletins_.push_back({bulletin});
    }
    walk(dossier_.files().add<F_HBNS>(), numero, from, &F_HBNS::HB_Date, [&](const F_HBNS& line) {
        valeurs_[{line.HB_Rubrique, line.HB_Date, line.HB_TypeDuBulletin}] = {
            rounded(line.HB_Montant), rounded(line.HB_Base)};
    });
    walk(dossier_.files().add<F_HCOT>(), numero, from, &F_HCOT::HC_Date, [&](const F_HCOT& line) {
        valeurs_[{line.HC_Rubrique, line.HC_Date, line.HC_TypeDuBulletin}] = {
            rounded(line.HC_Montant_Salarial), rounded(line.HC_Base), rounded(line.HC_.ValeurBase)};
    });
}

void PaieDesDocuments::readOpen()
{
    const auto& salaire = dossier_.fiche().FP_Salaire_;
    BulletinDeDocument open;
    open.ouvert = true;
    open.SA_No_Salarie = dossier_.salarie().SA_No_Salarie;
    open.HA_Date = SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
    // A payslip closed within the month leaves room for this one.
    open.HA_TypeDuBulletin = 255;
    open.HA_DatePaiement = salaire.DateDePaie;
    open.HA_DebutPaiement = salaire.DebutPeriodePaie;
    open.HA_FinPaiement = salaire.FinPeriodePaie;
    open.HA_Devise = parametresPaie().PP_MonnaieTenuePaie.Code;
    bulletins_.push_back(open);

    Class_BulletinSalarie& lines = Get_PBulletinSalarie(dossier_);
    for (const F_RUB& item : rubriques_) {
        const LigneBulletin line(lines, item);
        if (!line.estActive())
            continue;
        Valeurs& values = valeurs_[{item.RU_Rubrique, open.HA_Date, open.HA_TypeDuBulletin}];
        values = {rounded(line.valeur(Element::MontantSalarial)),
                  rounded(line.valeur(Element::Base))};
        if (const F_COTSAL* contribution = line.cotisation())
            values.valeurBase = rounded(contribution->CB_Rub_.ValeurBase);
    }
}

std::vector<BulletinDeDocument> PaieDesDocuments::entre(DayNumber debut, DayNumber fin) const
{
    std::vector<BulletinDeDocument> within;
    std::ranges::copy_if(bulletins_, std::back_inserter(within),
                         [=](const BulletinDeDocument& bulletin) {
                             return bulletin.HA_Date >= debut && bulletin.HA_Date <= fin;
                         });
    return within;
}

template <typename Takes>
double PaieDesDocuments::sum(const ZoneDeDocument& zone, const BulletinDeDocument& bulletin,
                             Takes takes) const
{
    double total = 0;
    for (const F_RUB& item : rubriques_) {
        const int sign = sensDeclare(item, zone.ensemble, zone.element);
        if (sign == 0 || !takes(item))
            continue;
        const auto found =
            valeurs_.find({item.RU_Rubrique, bulletin.HA_Date, bulletin.HA_TypeDuBulletin});
        if (found == valeurs_.end())
            continue;
        const Valeurs& values = found->second;
        if (item.RU_type != RubriqueCotisation)
            total += zone.gains ? sign * values.montant : 0;
        else if (zone.cotisations != ZoneDeDocument::Aucune)
            total += sign * std::array{0.0, values.montant, values.base,
                                       values.valeurBase}[zone.cotisations];
    }
    return rounded(total);
}

double PaieDesDocuments::somme(const ZoneDeDocument& zone, const BulletinDeDocument& bulletin) const
{
    return sum(zone, bulletin, [](const F_RUB&) { return true; });
}

double PaieDesDocuments::somme(const ZoneDeDocument& zone,
                               const std::vector<BulletinDeDocument>& bulletins) const
{
    double total = 0;
    for (const BulletinDeDocument& bulletin : bulletins)
        total += somme(zone, bulletin);
    return rounded(total);
}

double PaieDesDocuments::rappels(const ZoneDeDocument& zone, int periodicite,
                                 const BulletinDeDocument& bulletin) const
{
    return sum(zone, bulletin,
               [=](const F_RUB& item) { return item.RU_AATPeriodicite == periodicite; });
}

double PaieDesDocuments::cumul(int numero, const BulletinDeDocument& bulletin) const
{
    if (numero == 0)
        return 0;
    if (bulletin.ouvert) {
        const F_CUMSAL* open = CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(dossier_), numero);
        return open ? open->VB_.ValeurCum_.Intermediaire.get() : 0;
    }
    const auto closed = dossier_.files().add<F_HCUM>();
    PrepareCleHistoConstante(*closed, bulletin.SA_No_Salarie, numero, bulletin.HA_Date,
                             bulletin.HA_TypeDuBulletin);
    return found(SCHERCHER(closed, 1)) ? closed->HU_ValeurCumul.get() : 0;
}

} // namespace ravo
