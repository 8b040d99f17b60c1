#include "features/care/currency_screens.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/maintenance/conversion/currency/currency_conversion.h"
#include "core/platform/switches.h"
#include "core/runtime/amounts.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "core/session/reservations.h"
#include "core/session/rights.h"
#include "features/parameters/constants/constant_print.h"
#include "features/parameters/items/items.h"
#include "toolkit/launcher/progress.h"
#include "toolkit/launcher/run_report.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {
namespace {

enum Ecran { Lancement = 1486, Monnaies, Montants, MontantsRepris, Avertissement, Fin, EnCours };
constexpr std::array pages{Monnaies, Montants, Avertissement, Lancement};

enum Commandes {
    Convertir = 384,
    Reprendre = 200,
    Lancer = 201,
    ImprimerConstantes = 202,
    ImprimerRubriques = 203,
};
enum Champ { Option = 20, BoutonReprendre };
enum Message {
    Confirmation = 390,
    DejaConvertie = 392,
    CopieImpossible = 8653,
    TexteTropLong,
    Interrompue,
    Echec,
    MonnaiesInvalides,
    SansCopie,
    PlanAbsent,
    CotationInconnue,
    MontantsNonMarques,
};

class ConversionDeMonnaie : public ContexteStandard {
public:
    ConversionDeMonnaie()
    {
        for (const auto& [name, monnaie, centieme] :
             {std::tuple{"tenue.", &monnaies_.tenue, &monnaies_.centimeTenue},
              {"equivalence.", &monnaies_.equivalence, &monnaies_.centimeEquivalence}}) {
            bind(QString(name) + "code", monnaie->Code);
            bind(QString(name) + "nom", monnaie->Intitule);
            bind(QString(name) + "centieme", *centieme);
        }
        bind("cotation", monnaies_.cotation);
        bind("taux", monnaies_.taux);
        bind("constantes", constantes_);
        bind("rubriques", rubriques_);
        bind("copie", copie_);
        bind("impression", impression_);
        bind("passe", passe_);
        for (std::size_t etape = 0; etape < etapes_.size(); ++etape)
            bind(QString("etape%1").arg(etape + 1), etapes_[etape]);

        onValidate(monnaies_.tenue.Code, [this](FieldCall& call) {
            return quotedAfter(call, monnaies_.equivalence.Code, monnaies_.equivalence.Code);
        });
        onValidate(monnaies_.equivalence.Code, [this](FieldCall& call) {
            return quotedAfter(call, monnaies_.tenue.Code, call.value.text());
        });
        onValidate(monnaies_.cotation, [this](FieldCall& call) {
            const QString code = call.value.text();
            if (code == monnaies_.tenue.Code.text() || code == monnaies_.equivalence.Code.text())
                return Answer::Yes;
            MAIN_AfficheMessage(Boite::Information, CotationInconnue);
            return Answer::No;
        });
        onValidate(Option, [](FieldCall&) { return Answer::YesRedisplay; });
        enabledIf(BoutonReprendre, [this] { return constantes_ || rubriques_; });

        FIN_STD_DeclareCommande(Commande::Precedente, [this] { return tourne(-1); });
        FIN_STD_DeclareCommande(Commande::Suivante, [this] { return tourne(1); });
        FIN_STD_DeclareCommande(Reprendre, [this] { return resume(); });
        FIN_STD_DeclareCommande(Lancer, [this] { return convert(); });
        FIN_STD_DeclareCommande(ImprimerConstantes, [] {
            CST_E_ImprimeConstantesConversion();
            return ScreenAnswer::Stay;
        });
        FIN_STD_DeclareCommande(ImprimerRubriques, [] {
            RUB_E_EditeRubriques();
            return ScreenAnswer::Stay;
        });
        FIN_STD_DeclareCommande(Commande::Valider, [this] {
            if (impression_)
                print();
            return ScreenAnswer::Close;
        });
        setSubtitle(GSOC_CheminBase());
    }

private:
    // One of the two currencies must stay the quoted one when the code of either changes.
    Answer quotedAfter(FieldCall& call, const QString& autre, const QString& parDefaut)
    {
        if (!call.changed())
            return Answer::Yes;
        const QString cotee = monnaies_.cotation;
        if (cotee != autre && cotee != call.value.text())
            monnaies_.cotation = parDefaut;
        return Answer::YesRedisplay;
    }

    ScreenAnswer tourne(int sens)
    {
        page_ = std::clamp(page_ + sens, 0, int(pages.size()) - 1);
        SUNT_ChangeEcranActif(pages[page_]);
        return ScreenAnswer::Redisplay;
    }

    static bool confirme(const QString& question)
    {
        return MAIN_AfficheMessage(Boite::Confirmation, Confirmation, question) == Reponse::Oui;
    }

    ScreenAnswer resume()
    {
        if (!confirme(programText(u"EURMAR")))
            return ScreenAnswer::Stay;
        auto reprise = ReprisePlan::Faite;
        {
            const Sablier sablier;
            if (constantes_)
                reprise = B_EURO_RecopieIndicateursConstantes();
            if (rubriques_ && reprise != ReprisePlan::Refusee)
                reprise = std::max(reprise, B_EURO_RecopieIndicateursRubriques());
        }
        if (reprise == ReprisePlan::Faite) {
            SUNT_ChangeEcranActif(MontantsRepris);
            return ScreenAnswer::Redisplay;
        }
        MAIN_AfficheMessage(Boite::Information, reprise == ReprisePlan::PlanAbsent
                                                    ? int(PlanAbsent)
                                                    : MessageStandard::EcritureRefusee);
        return ScreenAnswer::Stay;
    }

    ScreenAnswer convert()
    {
        if (!confirme(programText(u"EURCON").arg(monnaies_.equivalence.Intitule.text())))
            return ScreenAnswer::Stay;
        const Reservation reservation = ReserveSocieteExclusive();
        if (!reservation)
            return ScreenAnswer::Stay;
        ResultatConversion resultat;
        if (ParametrePresent(u"/NOAFFEURO")) {
            const Sablier sablier;
            resultat = convertMonnaie(monnaies_);
        } else {
            progression_.pendant(
                [&] {
                    resultat = convertMonnaie(
                        monnaies_, [this](const AvancementConversion& a) { return display(a); });
                },
                EnCours);
        }
        if (!raconte(resultat))
            return ScreenAnswer::Stay;
        SUNT_ChangeEcranActif(Fin);
        return ScreenAnswer::Redisplay;
    }

    bool display(const AvancementConversion& avancement)
    {
        passe_ = programText(u"EURPAS").arg(avancement.passe).arg(AvancementConversion::Passes);
        for (std::size_t etape = 0; etape < etapes_.size(); ++etape)
            etapes_[etape] = int(etape) < avancement.etapes;
        return progression_.avance(avancement.faits, avancement.total);
    }

    // True when the company is converted.
    static bool raconte(const ResultatConversion& resultat)
    {
        using enum ResultatConversion::Issue;
        static const std::map<ResultatConversion::Issue, int> messages{
            {FaiteSansCopie, SansCopie},
            {ResultatConversion::MonnaiesInvalides, Message::MonnaiesInvalides},
            {SansMarques, MontantsNonMarques},
            {DejaFaite, DejaConvertie},
            {SauvegardeImpossible, CopieImpossible},
            {ResultatConversion::TexteTropLong, Message::TexteTropLong},
            {ResultatConversion::Interrompue, Message::Interrompue},
            {ResultatConversion::Echec, Message::Echec},
        };
        if (const auto message = messages.find(resultat.issue); message != messages.end())
            MAIN_AfficheMessage(Boite::Information, message->second, resultat.detail);
        return resultat.issue == Faite || resultat.issue == FaiteSansCopie;
    }

    void print()
    {
        if (compteRendu_.open(LibelleCodeI(17, 2)) != ResultatEdition::Faite)
            return;
        const std::pair<QStringView, QString> lignes[] = {
            {u"EURANC", monnaies_.tenue.Intitule},
            {u"EURNOU", monnaies_.equivalence.Intitule},
            {u"EURTAU", formatAmount(monnaies_.taux, 5)},
            {u"EURCOP", copie_},
        };
        for (const auto& [texte, valeur] : lignes)
            compteRendu_.conclusion(programText(texte).arg(valeur));
        compteRendu_.conclusion(programText(u"EURREC"));
        compteRendu_.finish();
    }

    MonnaiesDeConversion monnaies_ = MonnaiesDeConversion::deLaSociete();
    QString copie_ = cheminSauvegardeAvantConversion();
    int page_ = 0;
    bool constantes_ = true;
    bool rubriques_ = true;
    bool impression_ = false;
    QString passe_;
    std::array<bool, AvancementConversion::Etapes> etapes_{};
    Progression progression_{*this};
    CompteRendu compteRendu_{*this};
};

void open(int ecran)
{
    OuvreEcran(ecran, std::make_shared<ConversionDeMonnaie>());
}

} // namespace

void registerCurrencyConversion()
{
    registerCommand({.numero = Convertir,
                     .prealables = {Prealable::FermerTout, Prealable::Societe},
                     .besoin = Besoin::SocieteOuPlan,
                     .run = [] {
                         if (requireRight(100 * Convertir, TousLesDroits))
                             open(Monnaies);
                     }});
    for (int ecran = Lancement; ecran <= Fin; ++ecran)
        declareScreenSample(ecran, [ecran] { open(ecran); });
    declareScreenSample(EnCours, [] {
        const auto conversion = std::make_shared<ConversionDeMonnaie>();
        conversion->onField(champTravail, [](FieldCall&) { return Answer::No; });
        OuvreEcran(EnCours, conversion);
    });
}

} // namespace ravo
