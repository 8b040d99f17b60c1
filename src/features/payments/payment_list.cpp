#include "features/payments/payment_list.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/tables/bank_accounts.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/periods/advances.h"
#include "core/platform/switches.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

constexpr int deuxBanques = 2; // _SalChoixPaiement
constexpr std::array cumulsDuNet{Cumul::NetAPayer, Cumul::NetBanque1, Cumul::NetBanque2};

bool isBlankOrZeros(const QString& text)
{
    return text.count(u'0') == text.size();
}

CompteBancaire complete(FileOwner& owner, CompteBancaire compte)
{
    TIBANClass iban(compte.rib, compte.cfonb);
    iban.ChargeCodePays(owner);
    iban.DecomposeIBAN();
    compte.iban = iban.DonneIBAN();
    return compte;
}

CompteBancaire compteDuSalarie(FileOwner& owner, const F_RENSSAL& fiche, int banque)
{
    const auto& details = fiche.FP_Banque;
    const bool first = banque == 0;
    return complete(owner,
                    {.rib = fiche.FP_Banque_.Sal_[banque],
                     .cfonb = details._CFONB_[banque],
                     .banque = first ? details._Nom_1 : details._Nom_2,
                     .guichet = first ? details._NomGuichet_1 : details._NomGuichet_2,
                     .titulaire = first ? details._LibelleCompte_1 : details._LibelleCompte_2});
}

double rounded(double montant)
{
    return ArrondiDecimales(parametresPaie().PP_NbDecimales_Montant, montant);
}

} // namespace

QString designation(const F_SAL& salarie)
{
    return QString("%1 %2").arg(salarie.SA_Matricule.text().trimmed(), salarie.SA_Nom.text());
}

QString quelquesUns(const QStringList& noms)
{
    constexpr int mostNamed = 12;
    QString line = noms.mid(0, mostNamed).join(", ");
    if (noms.size() > mostNamed)
        line += ' ' + programText(u"LOTETC").arg(noms.size() - mostNamed);
    return line;
}

bool CompteBancaire::ibanValide() const
{
    return iban.size() >= 15 && cleIBAN(iban.left(2), iban.mid(4)) == iban.mid(2, 2);
}

bool CompteBancaire::bicValide() const
{
    const qsizetype length = rib.Bic.text().trimmed().size();
    return length == 8 || length == 11;
}

bool CompteBancaire::ribValide() const
{
    const QString banque = cfonb.CodeBanque, guichet = cfonb.CodeGuichet,
                  numero = cfonb.NumeroCompte;
    const QString all = banque + guichet + numero;
    return !isBlankOrZeros(banque) && !isBlankOrZeros(numero) && !guichet.isEmpty() &&
           !all.contains(u' ');
}

std::optional<F_RIB> readCompteEmetteur(FileOwner& owner, const CompteEmetteur& emetteur)
{
    const auto comptes = owner.files().add<F_RIB>();
    SVIDER(comptes);
    PrepareCleRib(comptes, ribEtablissement, emetteur.etablissement, Byte(emetteur.numero));
    return found(SCHERCHER(comptes, 1)) ? std::optional(*comptes) : std::nullopt;
}

CompteBancaire compteDe(FileOwner& owner, const F_RIB& compte)
{
    return complete(owner, {.rib = compte.RI_,
                            .cfonb = compte.RI_CFONB_,
                            .banque = compte.RI_NomBanque,
                            .guichet = compte.RI_NomGuichet,
                            .titulaire = compte.RI_TitulaireCompte});
}

const F_RENSSAL& ListeDesPaiements::recordOf(const F_SAL& salarie)
{
    const auto fiche = owner_.files().add<F_RENSSAL>();
    if (fiche->SA_No_Salarie != salarie.SA_No_Salarie)
        LIRE_SAL(owner_.files(), salarie.SA_No_Salarie, LireSal::Fiche);
    return *fiche;
}

void ListeDesPaiements::add(const F_SAL& salarie)
{
    options_.acompte ? payAdvance(salarie) : payNet(salarie);
}

// --- Net pay

// With this switch, nothing else is read of the payslip.
CumulsPayes ListeDesPaiements::netOfOpenPayslip(const F_SAL& salarie)
{
    if (!ParametrePresent(u"/PAIEMENTRAPIDE"))
        return paie_.cumuls(salarie, {.selecteur = SelecteurPeriode::Bulletin});
    CumulsPayes net;
    const auto cumuls = owner_.files().add<F_CUMSAL>();
    for (const int numero : cumulsDuNet) {
        SVIDER(cumuls);
        cumuls->SA_No_Salarie = salarie.SA_No_Salarie;
        cumuls->VB_Numero = numero;
        if (found(SCHERCHER(cumuls, 1)))
            net[numero] = cumuls->VB_.ValeurCum_.Intermediaire;
    }
    return net;
}

void ListeDesPaiements::payNet(const F_SAL& salarie)
{
    const int currentMode = recordOf(salarie).FP_Salaire_.ModeDePayement;
    const DayNumber openMonth = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    bool ofOpenMonth = false;
    std::map<int, Montants> byMode;
    const auto take = [&](int mode, const CumulsPayes& cumuls, DayNumber date) {
        if (!options_.modes.contains(mode))
            return;
        ofOpenMonth |= !isBefore(date, openMonth);
        Montants& montants = byMode[mode];
        for (std::size_t rank = 0; rank < cumulsDuNet.size(); ++rank) {
            if (const auto paid = cumuls.find(cumulsDuNet[rank]); paid != cumuls.end())
                montants[rank] += paid->second;
        }
    };
    const int state =
        options_.bulletinEnCours ? int(salarie.SA_Etat_Paie) : int(EtatPaie::HorsPaie);
    if (state == EtatPaie::ACloturer)
        take(currentMode, netOfOpenPayslip(salarie), openMonth);
    else if ((state == EtatPaie::Calcule ||
              (options_.bulletinEnCours && attendSonBulletin(salarie, recordOf(salarie)))) &&
             !salarie.SA_MiseEnSommeil && options_.modes.contains(currentMode))
        nonEdites << designation(salarie);
    const bool closed = options_.bulletinEnCours && !options_.historique &&
                        options_.modes.contains(currentMode) &&
                        salarie.SA_Cloture & IndicateurCloture::MensuelleDue;
    if (closed)
        clotures << designation(salarie);
    else if (state == EtatPaie::Parti)
        partis << designation(salarie);
    if (options_.historique) {
        const DemandeCumul closed{.periode = options_.periode, .sansBulletinEnCours = true};
        for (const F_HAFF& bulletin : paie_.bulletins(salarie, closed)) {
            const int mode =
                options_.modes.size() > 1 ? int(bulletin.HA_ModePaiement) : currentMode;
            const CumulsPayes cumuls = paie_.paie(salarie, bulletin).cumuls;
            take(mode, cumuls, bulletin.HA_Date);
            if (const auto net = cumuls.find(Cumul::NetAPayer);
                net != cumuls.end() && options_.modes.contains(mode))
                netsClotures[DonneDebutDeMois(bulletin.HA_Date)][salarie.SA_No_Salarie] +=
                    net->second;
        }
    }
    for (auto& [mode, montants] : byMode) {
        montants[0] += recordOf(salarie).FP_RompuBilletage_.Precedent;
        if (rounded(montants[0]) > 0)
            pay(salarie, mode, montants);
        else if (!closed)
            sansNet << designation(salarie);
    }
    if (ofOpenMonth && acomptesEnAttente_.contains(salarie.SA_No_Salarie))
        avecAcompte << designation(salarie);
}

// Only a transfer may go to two accounts.
void ListeDesPaiements::pay(const F_SAL& salarie, int mode, const Montants& montants)
{
    const F_RENSSAL& fiche = recordOf(salarie);
    const int choice = fiche.FP_Banque._SalChoixPaiement;
    const bool first = rounded(montants[1]) != 0, second = rounded(montants[2]) != 0;
    if (mode == ModePaiement::Virement && first && second) {
        // What is left of an earlier payment goes with the part that was not asked for.
        const double rompu = fiche.FP_RompuBilletage_.Precedent;
        const int rest = fiche.FP_ChoixPaiementBanque1Ou2 == 0 ? 1 : 0;
        for (int banque = 0; banque < 2; ++banque)
            add(salarie, mode, banque, montants[banque + 1] + (banque == rest ? rompu : 0));
        return;
    }
    const int banque = first || second        ? int(second)
                       : choice < deuxBanques ? choice
                                              : int(fiche.FP_ChoixPaiementBanque1Ou2);
    add(salarie, mode, std::min(banque, 1), montants[0]);
}

// --- Advances

void ListeDesPaiements::payAdvance(const F_SAL& salarie)
{
    if (salarie.SA_Etat_Paie == EtatPaie::HorsPaie || salarie.SA_Etat_Paie == EtatPaie::Parti ||
        salarie.SA_MiseEnSommeil)
        return;
    LIRE_SAL(owner_.files(), salarie.SA_No_Salarie, LireSal::Acomptes);
    const int numero = NumeroCumul::PremierAcompte + *options_.acompte;
    const F_CUM2SAL* acompte = CSAL_X_Lire_Cum2_Sal<F_CUM2SAL>(Get_PCumulSalarie(owner_), numero);
    if (!acompte || !options_.modes.contains(acompte->VC_Cumul_.ModeDePaiement))
        return;
    const auto details = acompte->VC_Cumul_;
    double montant = details.ElementAVerser.value();
    if (details.ElementAVerser.isCode()) {
        *owner_.files().add<F_SAL>() = salarie;
        LIRE_SAL(owner_.files(), salarie.SA_No_Salarie, LireSal::Tout); // all that it may name
        ContexteEvaluation contexte(owner_);
        montant = CALCCST_CalculConstanteParCode(contexte, nullptr,
                                                 details.ElementAVerser.code().text(), 0);
    }
    if (rounded(montant) == 0) {
        if (details.ElementAVerser.isCode())
            sansNet << designation(salarie);
        return;
    }
    add(salarie, details.ModeDePaiement, details.BanqueSalarie ? 1 : 0, montant);
    paiements.back().modeDeLaFiche = details.ModeDePaiement;
    paiements.back().parConstante = details.ElementAVerser.isCode();
    if (isOpened(details.EtatAcompte))
        dejaVerses << designation(salarie);
}

// ---

void ListeDesPaiements::add(const F_SAL& salarie, int mode, int banque, double montant)
{
    const F_RENSSAL& fiche = recordOf(salarie);
    const auto& details = fiche.FP_Banque;
    const CompteEmetteur own{salarie.ET_Etablissement,
                             details._ChoixEtab ? details._Choix_Etab_2 : details._Etablissement_1};
    paiements.push_back({.salarie = salarie,
                         .mode = mode,
                         .emetteur = options_.compteUnique.value_or(own),
                         .banque = banque,
                         .compte = compteDuSalarie(owner_, fiche, banque),
                         .montant = rounded(montant),
                         .modeDeLaFiche = fiche.FP_Salaire_.ModeDePayement});
}

void ListeDesPaiements::sort()
{
    std::ranges::stable_sort(paiements, std::less(), [](const Paiement& paiement) {
        const auto& [etablissement, numero] = paiement.emetteur;
        return std::tuple(paiement.mode, etablissement, numero);
    });
}

} // namespace ravo
