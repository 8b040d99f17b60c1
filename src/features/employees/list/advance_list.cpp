// The advances: the list shows one of the five at a time.
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/payroll/loans/advances.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/employees/list/amount_lists.h"
#include "features/employees/list/list_messages.h"
#include "toolkit/common/advance_deductions.h"
#include "toolkit/launcher/run_report.h"
#include "toolkit/screens/standard/standard_screen.h"
#include "toolkit/windows/command_states.h"

namespace ravo {

using namespace CommandeListe;

namespace {

constexpr int ecranHistorique = 403;
constexpr int ecranMontantCommun = 438;
constexpr int ecranDetail = 441;
constexpr int ecranSaisie = 1058;
constexpr int tableEtats = 1743;
constexpr int groupeLigne = 210;
constexpr int groupeSaisie = 213;

QString libelleEtat(const Acompte& acompte)
{
    if (attendSonVersement(acompte))
        return programText(u"SLAVER");
    return LibelleCodeTable(tableEtats, acompte.EtatAcompte + 1);
}

bool receivesAcomptes(TBaseF& set)
{
    const F_SAL& salarie = set.file<F_SAL>();
    return estPresent(salarie) && !salarie.SA_MiseEnSommeil;
}

bool confirmeLeRemplacement(TBaseF& set, int numero)
{
    constexpr int boxDefaultingToNo = 4951;
    const double ecrit = acompteComptabilise(set, numero);
    return MAIN_AfficheBoite(
               boxDefaultingToNo,
               programText(u"SLDEJ1").arg(formatAmount(acompteVerse(set, numero).value_or(0))),
               programText(u"SLDEJ2"),
               ecrit != 0 ? programText(u"SLDEJ4").arg(formatAmount(ecrit)) : QString()) ==
           Reponse::Oui;
}

// What closed payslips took back of one advance.
struct HistoriqueDAcompte : ContexteListe {
    HistoriqueDAcompte(const F_SAL& salarie, int numero)
        : numeroSalarie(salarie.SA_No_Salarie), cumul(numero),
          titre(identiteSalarie(salarie) + " - " + libelleAcompte(numero))
    {
        bind(202, 3, titre);
        prepareCle(Bord::Debut);
        FSS_L_InitContexteListe({.fichier = historique});
    }

    RowAnswer acceptLigne() override
    {
        const bool inRange =
            historique->SA_No_Salarie == numeroSalarie && historique->HU_Constante == cumul;
        return inRange ? RowAnswer::Accept : RowAnswer::Stop;
    }

    bool prepareCle(Bord bord) override
    {
        using Days = std::numeric_limits<DayNumber>;
        PrepareCleHistoConstante(historique, numeroSalarie, cumul,
                                 bord == Bord::Debut ? Days::min() : Days::max(), 0);
        return true;
    }

    const File<F_HCUM> historique = files().add<F_HCUM>();
    const int numeroSalarie;
    const int cumul;
    QString titre;
};

struct DetailDesAcomptes : ContexteEcran {
    struct Ligne {
        QString libelle;
        double montant = 0;
        QString etat;
    };

    DetailDesAcomptes()
    {
        for (int number = 0; Ligne & ligne : lignes) {
            bind(211, ++number, ligne.montant);
            bind(212, number, ligne.etat);
            bind(213, number, ligne.libelle);
        }
        bind(202, 3, identite);
        bind(groupeLigne, 11, total);
        bind(groupeLigne, 12, verse);
        bind(groupeLigne, 13, restant);
    }

    std::array<Ligne, nombreDAcomptes> lignes;
    QString identite;
    double total = 0;
    double verse = 0;
    double restant = 0;
};

} // namespace

QString libelleAcompte(int numero)
{
    const int rank = numero - NumeroCumul::PremierAcompte;
    const QString given = parametresPaie().PP_Tab_Acomptes[rank].text().trimmed();
    return given.isEmpty() ? programText(u"SLACPT").arg(rank + 1) : given;
}

ListeAcomptes::ListeAcomptes(const ProfilListe& profil)
    : ListeMontants(profil), libelle_(libelleAcompte(numero_))
{
    bind(groupeLigne, 1, ligne_.demande);
    bind(groupeLigne, 2, ligne_.aVerser);
    bind(groupeLigne, 7, montantCommun_);
    bind(groupeLigne, 8, ligne_.etat);
    bind(groupeLigne, 9, libelle_);
    bind(groupeSaisie, 1, saisi_.ElementAcompte);
    bind(groupeSaisie, 2, saisi_.ElementAVerser);
    bind(groupeSaisie, 3, saisi_.ModeDePaiement);
    bind(groupeSaisie, 4, saisi_.BanqueSalarie);
    bind(groupeSaisie, 8, etatSaisi_);
    bind(groupeSaisie, 10, saisi_.DateDePaiement);

    const bool ownList = genre() == GenreListe::Acomptes;
    for (int rank = 0; rank < nombreDAcomptes; ++rank) {
        const int numero = NumeroCumul::PremierAcompte + rank;
        onListCommand(ChoisirAcompte + rank, ownList ? Needs::Nothing : Needs::Row,
                      [this, numero, ownList] {
                          chooseAcompte(numero);
                          if (!ownList)
                              enterAcompte();
                      });
        offre(HistoriqueAcompte + rank, true, [this, numero] { showHistorique(numero); });
    }
    offre(HistoriqueAcompteCourant, true, [this] { showHistorique(numero_); });
    offre(SaisirAcompte, true, [this] { enterAcompte(); });
    offre(DetailAcomptes, true, [this] { showDetail(); });
    if (ownList)
        declareMarkedCommands();
}

void ListeAcomptes::init()
{
    ListeMontants::init();
    for (int rank = 0; rank < nombreDAcomptes; ++rank) {
        const QString libelle =
            libelleAcompte(NumeroCumul::PremierAcompte + rank).replace('&', "&&");
        MENU_RenommeCommande(libelle, ChoisirAcompte + rank);
        MENU_RenommeCommande(libelle, HistoriqueAcompte + rank);
    }
    if (genre() == GenreListe::Acomptes)
        setSubtitle(libelle_);
}

void ListeAcomptes::chooseAcompte(int numero)
{
    numero_ = numero;
    libelle_ = libelleAcompte(numero);
    if (genre() == GenreListe::Acomptes)
        setSubtitle(libelle_);
}

void ListeAcomptes::loadLigne()
{
    ListeMontants::loadLigne();
    if (genre() != GenreListe::Acomptes)
        return;
    LIRE_SAL(files(), salarie->SA_No_Salarie, LireSal::Acomptes);
    const Acompte acompte = SAL_L_LitAcompte(files(), numero_).value_or(Acompte{});
    ligne_ = {display(acompte.ElementAcompte), display(acompte.ElementAVerser),
              libelleEtat(acompte)};
}

void ListeAcomptes::ligneChoisie()
{
    ListeMontants::ligneChoisie();
    for (int rank = 0; genre() == GenreListe::Acomptes && rank < nombreDAcomptes; ++rank)
        MENU_CocheCommande(numero_ == NumeroCumul::PremierAcompte + rank, ChoisirAcompte + rank);
}

void ListeAcomptes::enterAcompte()
{
    if (!exige(DroitListe::Acomptes))
        return;
    Acompte lu{};
    enter(
        ecranSaisie,
        [&](TBaseF& set) {
            saisi_ = lu = acompteASaisir(set, numero_);
            etatSaisi_ = libelleEtat(lu);
        },
        [&] { return std::memcmp(&saisi_, &lu, sizeof lu) != 0; },
        [this](TBaseF& set) {
            if (replaceAcompteVerse(set, numero_, saisi_) &&
                !(confirmeLeRemplacement(set, numero_) && oublieAcompteVerse(set, numero_)))
                return false;
            return SAL_L_EcritAcompte(set, numero_, saisi_);
        });
}

void ListeAcomptes::setForMarked(const NouveauMontant& montant)
{
    QStringList dejaVerses;
    editMarques([&](TBaseF& set) {
        const std::optional<Operand> aVerser = montant(set);
        if (!aVerser || !receivesAcomptes(set))
            return true;
        Acompte acompte = acompteASaisir(set, numero_);
        acompte.ElementAVerser = *aVerser;
        if (!replaceAcompteVerse(set, numero_, acompte))
            return SAL_L_EcritAcompte(set, numero_, acompte);
        dejaVerses << identiteSalarie(set.file<F_SAL>());
        return true;
    });
    if (!dejaVerses.isEmpty())
        MAIN_AfficheBoite(Boite::Information, programText(u"SLDEJ3"), listeAbregee(dejaVerses));
}

void ListeAcomptes::declareMarkedCommands()
{
    surLesMarques(AcompteCommun, [this] {
        if (WINSTD_OuvreEcranStandard(*this, ecranMontantCommun) != Commande::Valider)
            return;
        setForMarked([this](TBaseF&) { return montantCommun_; });
    });
    surLesMarques(ReprendreAcomptes, [this] {
        if (MAIN_AfficheMessage(Boite::Question, MessageListe::ReprendreAcomptes, choisis()) !=
            Reponse::Oui)
            return;
        // What was typed for this month alone stays with whoever has no usual one.
        setForMarked([this](TBaseF& set) {
            const Operand habituel =
                SAL_L_LitAcompte(set, numero_).value_or(Acompte{}).ElementAcompte;
            return habituel.isCode() || habituel.value() != 0 ? std::optional(habituel)
                                                              : std::nullopt;
        });
    });
    surLesMarques(VerserAcomptes, [this] { noteAsPaid(); });
}

// Who and how much, then also on the payslips of the month, as after a transfer.
void ListeAcomptes::noteAsPaid()
{
    const DayNumber today = DonneDateDuJour();
    QStringList montants;
    std::map<int, Acompte> demandes; // by employee, as the question shows them
    std::vector<AcompteVerse> aRetenir;
    forEachChoisi([&](TBaseF& set) {
        const double saisi = evaluate(*set.owner(), acompteASaisir(set, numero_).ElementAVerser);
        const double verse = acompteVerse(set, numero_).value_or(saisi);
        if (!receivesAcomptes(set) || verse == 0)
            return;
        QString montant =
            programText(u"SLVER3").arg(identiteSalarie(set.file<F_SAL>()), formatAmount(verse));
        if (formatAmount(verse) != formatAmount(saisi))
            montant += programText(u"SLVER4").arg(formatAmount(saisi));
        montants << montant;
        demandes[set.file<F_SAL>()->SA_No_Salarie] = acompteASaisir(set, numero_);
        if (mayWithholdAcompte(set.file<F_SAL>()))
            aRetenir.push_back({*set.file<F_SAL>(), numero_ - NumeroCumul::PremierAcompte + 1});
    });
    if (montants.isEmpty()) {
        MAIN_AfficheBoite(Boite::Information, programText(u"SLVER5").arg(choisis()));
        return;
    }
    if (MAIN_AfficheBoite(Boite::Question, programText(u"SLVER1").arg(libelle_),
                          listeAbregee(montants),
                          programText(aRetenir.empty() ? u"SLVER2" : u"SLVER6")) != Reponse::Oui)
        return;
    QStringList changes;
    editMarques([&](TBaseF& set) {
        const auto demande = demandes.find(set.file<F_SAL>()->SA_No_Salarie);
        const Acompte actuel = acompteASaisir(set, numero_);
        if (demande == demandes.end() || !receivesAcomptes(set))
            return true;
        if (!sameAmount(actuel, demande->second)) {
            changes << identiteSalarie(set.file<F_SAL>());
            demandes.erase(demande);
            return true;
        }
        const bool paid =
            payAcompte(set, numero_, evaluate(*set.owner(), actuel.ElementAVerser), today);
        demande->second = acompteASaisir(set, numero_);
        return paid;
    });
    if (!changes.isEmpty())
        MAIN_AfficheBoite(Boite::Information, programText(u"SLCHAN"), listeAbregee(changes));
    std::erase_if(aRetenir, [&](AcompteVerse& acompte) {
        const auto paye = demandes.find(acompte.salarie.SA_No_Salarie);
        if (paye != demandes.end())
            acompte.saisi = paye->second;
        return paye == demandes.end();
    });
    if (const QStringList refus = withholdAcomptes(aRetenir, today); !refus.isEmpty())
        MAIN_AfficheBoite(Boite::Information, programText(u"ACOREF"), listeAbregee(refus),
                          programText(u"ACOREP"));
}

void ListeAcomptes::showDetail()
{
    if (!exige(DroitListe::Acomptes) || !LIRE_SAL(files(), salarie->SA_No_Salarie, LireSal::Tout))
        return;
    const auto detail = std::make_shared<DetailDesAcomptes>();
    detail->identite = identiteSalarie(salarie);
    for (int numero = NumeroCumul::PremierAcompte; auto& ligne : detail->lignes) {
        const Acompte acompte = SAL_L_LitAcompte(files(), numero).value_or(Acompte{});
        ligne = {libelleAcompte(numero++), evaluate(*this, acompte.ElementAVerser),
                 libelleEtat(acompte)};
        detail->total += ligne.montant;
        (isOpened(acompte.EtatAcompte) ? detail->verse : detail->restant) += ligne.montant;
    }
    OuvreEcran(ecranDetail, detail, {.alwaysModal = true});
}

void ListeAcomptes::showHistorique(int numero)
{
    if (!exige(DroitListe::Acomptes))
        return;
    chooseAcompte(numero);
    OuvreEcran(ecranHistorique, std::make_shared<HistoriqueDAcompte>(salarie, numero),
               {.alwaysModal = true});
}

} // namespace ravo
