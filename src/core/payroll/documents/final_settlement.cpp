#include "core/payroll/documents/final_settlement.h"

#include "core/datamodel/helpers/amount_in_words.h"
#include "core/datamodel/helpers/date_texts.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/documents/paid_items.h"
#include "core/payroll/employees/stays.h"
#include "core/runtime/amounts.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/system_record.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

constexpr int tableModesPaiement = 6207;
constexpr int libelleAvantMontant = 226;
constexpr int firstElement = 23;
constexpr int lineLength = 70;

QString titreDuMode(int mode)
{
    return LibelleCodeTable(tableModesPaiement, mode + 1).trimmed();
}

} // namespace

F_RENSSAL SoldeDeToutCompte::sejour() const
{
    return sejourDu(dossier.fiche(), image.SC_.SC_DernierJour);
}

bool SoldeDeToutCompte::estDuDernierSejour() const
{
    return sejour().FP_Societe_.DateDepart == sejourQuitte(dossier.fiche()).FP_Societe_.DateDepart;
}

void SoldeDeToutCompte::propose()
{
    const DayNumber end = dossier.fiche().FP_Salaire_.FinPeriodePaie;
    const DayNumber left = sejourQuitte(dossier.fiche()).FP_Societe_.DateDepart;
    image.SC_.SC_DernierJour = left != 0 ? left : end != 0 ? end : DonneDateDeTravail();
    // As his pay is: those modes are a transfer, a cheque, cash, then others.
    constexpr std::array usual{Virement, Cheque, Especes};
    const std::size_t mode = dossier.fiche().FP_Salaire_.ModeDePayement;
    image.SC_.SC_ModePaiement = mode < usual.size() ? usual[mode] : Cheque;
}

void SoldeDeToutCompte::followFiche()
{
    if (const DayNumber left = sejour().FP_Societe_.DateDepart)
        image.SC_.SC_DernierJour = left;
}

void SoldeDeToutCompte::commence()
{
    const Day dernierJour = image.SC_.SC_DernierJour;
    const Byte mode = image.SC_.SC_ModePaiement;
    image = {};
    auto& zones = image.SC_;
    zones.SC_DernierJour = dernierJour;
    setDate(jourDeRemise(sejour().FP_Societe_.DateDepart));
    zones.SC_ModePaiement = mode;
    signe(zones, *this);
    for (std::size_t line = 0; line < zones.SomPercues_.size(); ++line)
        zones.SomPercues_[line].Nature = parametresPaie().PP_EA_SOLDE_SommesPercues[line];

    describePaiement();
}

void SoldeDeToutCompte::describePaiement()
{
    auto& zones = image.SC_;
    if (zones.NetAPayer < 0) { // he is paid nothing
        zones.Paiement = zones.NomBanque = "";
        return;
    }
    const int mode = zones.SC_ModePaiement;
    QString payment = titreDuMode(mode);
    if (mode == Cheque)
        payment += " N°  " + QString(20, '.');
    const std::optional<F_RIB> banque = dossier.banqueEmployeur();
    zones.NomBanque = banque && mode != Especes ? banque->RI_NomBanque.text() : QString();
    zones.Paiement = payment;
}

void SoldeDeToutCompte::setNet(double net)
{
    auto& zones = image.SC_;
    const bool owed = std::exchange(zones.NetAPayer, net) < 0;
    if (owed != (net < 0))
        describePaiement();
    const QString words =
        SOMLET_MontantEnLettres(net, {.decimales = parametresPaie().PP_NbDecimales_Montant,
                                      .prefixe = LibelleCodeC(libelleAvantMontant) + ' ',
                                      .longueurMaximale = 2 * lineLength,
                                      .capacite = 2 * lineLength});
    const int cut = SOMLET_PositionCoupure(words, lineLength);
    zones.NetLettre = words.left(cut);
    zones.SC_NetLettre2 = words.mid(cut).trimmed();
}

std::vector<SommeDite> SoldeDeToutCompte::sommes() const
{
    std::vector<SommeDite> dites{{programText(u"DOCSNP"), image.SC_.NetAPayer}};
    for (const auto& line : image.SC_.SomPercues_)
        dites.push_back({line.Nature.text().trimmed(), line.Montant});
    return dites;
}

// The last payslip that it may settle, unless the one that was kept has the net of others, each
// after the one before: it is still the receipt for these.
std::span<const BulletinDeDocument>
SoldeDeToutCompte::settled(const PaieDesDocuments& paie,
                           std::span<const BulletinDeDocument> payslips, DayNumber left) const
{
    const double kept = image.SC_.NetAPayer;
    const auto ofEnd = std::ranges::find_if(payslips, [=](const BulletinDeDocument& each) {
        return left != 0 && each.HA_FinPaiement >= left;
    });
    const std::size_t first = ofEnd - payslips.begin();
    for (std::size_t end = payslips.size(); kept != 0 && end > first; --end) {
        double net = 0;
        for (std::size_t start = end; start > first; --start) {
            net += paie.cumul(Cumul::NetAPayer, payslips[start - 1]);
            if (ArrondiDecimales(2, net - kept) == 0)
                return payslips.subspan(start - 1, end - start + 1);
        }
    }
    return payslips.last(std::min<std::size_t>(payslips.size(), 1));
}

void SoldeDeToutCompte::compute(bool nouveau)
{
    forgetGardes();
    const QString described = image.SC_.Paiement;
    if (nouveau)
        commence();
    else if (std::ranges::any_of(std::array{Cheque, Especes, Virement}, [&](int other) {
                 return other != image.SC_.SC_ModePaiement &&
                        described.startsWith(titreDuMode(other));
             }))
        describePaiement(); // he has chosen another
    // Whoever came back since has later payslips, which settle nothing of this stay.
    const DayNumber dernierJour = image.SC_.SC_DernierJour;
    const DayNumber retour = retourApres(dernierJour);
    const DayNumber left = sejourDu(dossier.fiche(), dernierJour).FP_Societe_.DateDepart;
    const bool cameBack = retour != 0;
    const DayNumber derniere = cameBack ? DonneDebutDeMois(dernierJour) : dernierePaie(dossier);
    // The sums that were paid (article L1234-20), whatever month they are for.
    const PaieDesDocuments paie(dossier,
                                left != 0 ? std::min(derniere, DonneDebutDeMois(left)) : derniere,
                                0, PaieDesDocuments::Absences::DeLeurBulletin);
    std::vector<BulletinDeDocument> payslips = paie.bulletins();
    if (cameBack)
        std::erase_if(payslips, [=](const BulletinDeDocument& each) {
            return each.HA_FinPaiement >= retour;
        });
    const auto last = std::span<const BulletinDeDocument>(payslips).last(
        std::min<std::size_t>(payslips.size(), 1));
    const auto settles = nouveau ? last : settled(paie, payslips, left);
    const bool after = !settles.empty() && left != 0 && settles.front().HA_DebutPaiement > left;
    seulementApres_ = after ? settles.back().HA_Date.get() : DayNumber(0);
    payeEnsuite_ = {};
    if (!settles.empty() && &settles.back() != &last.back())
        payeEnsuite_.date = (&settles.back() + 1)->HA_Date;
    sumPayslips(paie, settles, !nouveau);
}

void SoldeDeToutCompte::sumPayslips(const PaieDesDocuments& paie,
                                    std::span<const BulletinDeDocument> payslips, bool keeps)
{
    // What was typed and no payslip gives stays.
    const bool isPaid = !payslips.empty();
    keeps &= isPaid || !dossier.attendUnBulletin(jusquAu());
    double net = 0;
    for (const BulletinDeDocument& each : payslips)
        net += paie.cumul(Cumul::NetAPayer, each);
    if (isPaid || !keeps)
        setNet(ArrondiDecimales(2, net));
    else
        garde(programText(u"DOCSNP"), image.SC_.NetAPayer);
    for (std::size_t rank = 0; rank < image.SC_.SomPercues_.size(); ++rank) {
        auto& line = image.SC_.SomPercues_[rank];
        const ZoneDeDocument source{.element = firstElement + int(rank)};
        if (keeps && !(isPaid && paie.donne(source))) {
            garde(line.Nature.text().trimmed(), line.Montant);
            continue;
        }
        line.Montant = 0;
        for (const BulletinDeDocument& each : payslips)
            line.Montant += paie.somme(source, each);
    }
}

} // namespace ravo
