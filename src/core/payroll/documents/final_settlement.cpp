#include "core/payroll/documents/final_settlement.h"

#include "core/datamodel/helpers/amount_in_words.h"
#include "core/datamodel/helpers/date_texts.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/documents/paid_items.h"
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

void SoldeDeToutCompte::propose()
{
    const DayNumber end = dossier.fiche().FP_Salaire_.FinPeriodePaie;
    const DayNumber left = dossier.fiche().FP_Societe_.DateDepart;
    image.SC_.SC_DernierJour = left != 0 ? left : end != 0 ? end : DonneDateDeTravail();
    // As his pay is: those modes are a transfer, a cheque, cash, then others.
    constexpr std::array usual{Virement, Cheque, Especes};
    const std::size_t mode = dossier.fiche().FP_Salaire_.ModeDePayement;
    image.SC_.SC_ModePaiement = mode < usual.size() ? usual[mode] : Cheque;
}

void SoldeDeToutCompte::followFiche()
{
    if (const DayNumber left = dossier.fiche().FP_Societe_.DateDepart)
        image.SC_.SC_DernierJour = left;
}

void SoldeDeToutCompte::commence()
{
    const Day dernierJour = image.SC_.SC_DernierJour;
    const Byte mode = image.SC_.SC_ModePaiement;
    image = {};
    setDate(DonneDateDeTravail());
    auto& zones = image.SC_;
    zones.SC_DernierJour = dernierJour;
    zones.SC_ModePaiement = mode;
    signe(zones, dossier);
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
    QString payment = titreDuMode(mode) + ' ';
    if (mode == Cheque)
        payment += "N°  " + QString(20, '.') + "   ";
    const std::optional<F_RIB> banque = dossier.banqueEmployeur();
    zones.NomBanque = banque && mode != Especes ? banque->RI_NomBanque.text() : QString();
    // An IBAN alone names no bank.
    if ((mode == Cheque || mode == Virement) && !zones.NomBanque.isBlank())
        payment += "tiré sur ";
    zones.Paiement = payment.trimmed();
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

void SoldeDeToutCompte::compute(bool nouveau)
{
    const QString described = image.SC_.Paiement;
    if (nouveau)
        commence();
    else if (std::ranges::any_of(std::array{Cheque, Especes, Virement}, [&](int other) {
                 return other != image.SC_.SC_ModePaiement &&
                        described.startsWith(titreDuMode(other));
             }))
        describePaiement(); // he has chosen another
    // Whoever came back since has later payslips, which settle nothing of this stay.
    const DayNumber embauche = dossier.fiche().FP_Societe_.DateDEmbauche;
    const DayNumber dernierJour = image.SC_.SC_DernierJour;
    const bool cameBack = embauche > dernierJour;
    const PaieDesDocuments paie(dossier,
                                cameBack ? DonneDebutDeMois(dernierJour) : dernierePaie(dossier));
    std::vector<BulletinDeDocument> payslips = paie.bulletins();
    if (cameBack)
        std::erase_if(payslips, [=](const BulletinDeDocument& each) {
            return each.HA_FinPaiement >= embauche;
        });
    const bool paid = !payslips.empty();
    const DayNumber left = dossier.fiche().FP_Societe_.DateDepart;
    const bool after = paid && left != 0 && payslips.back().HA_DebutPaiement > left;
    seulementApres_ = after ? payslips.back().HA_Date.get() : DayNumber(0);
    setNet(paid ? paie.cumul(Cumul::NetAPayer, payslips.back()) : 0);
    for (std::size_t line = 0; line < image.SC_.SomPercues_.size(); ++line)
        image.SC_.SomPercues_[line].Montant =
            paid ? paie.somme({.element = firstElement + int(line)}, payslips.back()) : 0;
}

} // namespace ravo
