// The computation of the declarations, and the purge of the old ones.
#include "core/datamodel/employee/full_name.h"
#include "features/ducs/screens/ducs_screens.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/tables/funds.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/constants/formulas.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/plurals.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "core/session/reservations.h"
#include "core/session/rights.h"
#include "features/ducs/rules/computation/payslips.h"
#include "features/ducs/rules/ducs_computation.h"
#include "features/ducs/rules/ducs_declared.h"
#include "features/ducs/rules/ducs_payments.h"
#include "features/ducs/rules/ducs_records.h"
#include "features/ducs/screens/ducs_fields.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/launcher/progress.h"
#include "toolkit/launcher/run_report.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_screen.h"
#include "toolkit/windows/open_screen.h"

#include <set>

namespace ravo {

namespace {

enum Champ { Options = 6, Rubrique = 13, Changements };
enum CommandeCalcul { ChangementsDeTaux = 219, ValiderChangements = 230 };
enum Message {
    Oublis = 6401,
    RienADeclarer = 6402,
    Echec = 6403,
    SansPaiement = 6404,
    Supprimees = 6405,
    Manquants = 6409,
    DejaDeclarees = 6411,
    Autres,
    Reprises,
    Recapitulatifs,
    Remplacer,
    Reclamees,
    Ailleurs = 6420,
    Incompletes,
    Depassees = 6424,
    Purgees = 6427,
    Deduites = 6432,
    Suivantes,
    Anterieures,
    ToutDeclare = 6437,
    PasEncoreDus = 6443,
    SansAffiliation = 6445,
};
constexpr int masqueJournal = 'M' - 'A' + 1;
constexpr int tableJournal = 15;
constexpr int libelleFin = 812;
constexpr int libelleOubli = 6400; // then one for each reason
constexpr int libelleSansPaiement = 6404;
constexpr int libelleAbandon = 6405;
constexpr int libelleManquant = 6406;
constexpr int libelleAutre = 6407;
constexpr int longueurSalaries = 130; // of a line of names

// The blocks of the report, with those of BlocCompteRendu for its remarks and its last words.
enum Bloc { Declaration = 1, Total, Salaries };

// How the latest were made.
bool lastWereElectronic()
{
    std::tuple<int, int, bool> last;
    for (const F_DUCS1& entete : records(openFile<F_DUCS1>(), 1))
        last = std::max(last,
                        {entete.D1_DateModif, entete.D1_HeureModif, !isPaper(entete.D1_TypeDUCS)});
    return std::get<bool>(last);
}

// What no declaration holds. A site that is not attached to a fund owes it every item: one line.
QStringList describe(const std::map<MontantNonDeclare, double>& oublis)
{
    const auto rubriques = openFile<F_RUB>();
    std::map<std::tuple<int, QString, QString>, double> sums;
    for (const auto& [oubli, montant] : oublis) {
        QString what = QString::number(oubli.rubrique);
        PrepareCleRubrique(*rubriques, oubli.rubrique);
        if (oubli.raison == MontantNonDeclare::SansRattachement && found(SCHERCHER(rubriques, 2)))
            what = nomDeLaCaisse(rubriques->RU_Caisse);
        sums[{oubli.raison, oubli.etablissement.trimmed(), what}] += montant;
    }
    QStringList lines;
    for (const auto& [key, montant] : sums) {
        const auto& [raison, etablissement, what] = key;
        const QString text = raison == MontantNonDeclare::SansCaisse
                                 ? "PRV002"
                                 : QString("C%1").arg(libelleOubli + raison);
        lines << programText(text).arg(what, etablissement, formatAmount(montant));
    }
    return lines;
}

// Funds that are declared together on a day are one line.
QStringList pasEncoreDus(const std::vector<F_DUCS1>& aVenir)
{
    std::map<DayNumber, QStringList> funds;
    for (const F_DUCS1& entete : aVenir)
        funds[PeriodeDUCS(entete).fin] << nomDeLaCaisse(entete.EC_Caisse);
    QStringList lines;
    for (auto& [fin, names] : funds) {
        names.removeDuplicates();
        lines << programText(u"DUCAVN").arg(names.join(", "), FormateDate(fin));
    }
    return lines;
}

class EcranCalculDUCS : public ContexteStandard {
public:
    EcranCalculDUCS()
    {
        options_.plage = PlageDUCS::entiere();
        options_.edi = lastWereElectronic();
        declarePlage(*this, options_.plage);
        bind("genre", genre_);
        bind("debut", debut_);
        bind("fin", fin_);
        bind("regroupement", options_.rupture);
        bind("edi", options_.edi);
        bind("neant", options_.neant);
        bind("recapitulatifUrssaf", options_.recapitulatifUrssaf);
        bind("recapitulatifAssedic", options_.recapitulatifAssedic);
        bind("journal", journal_);
        bindRecord(entete_);
        bind("caisse", caisse_);
        bind("etablissement", etablissement_);
        bind("periode", periode_);
        bind("aPayer", aPayer_);
        followKind();
        declareFields();
        declareRateChanges();
        FIN_STD_DeclareCommande(Commande::Valider, [this] { return run(); });
    }

private:
    void proposePeriod()
    {
        const Periode periode = DUCS_E_CalculeBornes(GenreDUCS(genre_));
        debut_ = periode.debut;
        fin_ = periode.fin;
    }

    void followKind()
    {
        typed_.follow(
            DUCS_E_CalculeBornes(GenreDUCS(genre_)),
            [this](const Periode& typed) { return wholePeriod(typed.debut); }, debut_, fin_);
    }

    // A declaration is that of the month, quarter or year of its first day: it holds no other.
    Periode wholePeriod(DayNumber jour) const { return periodeContenant(jour, GenreDUCS(genre_)); }

    Answer takeStart(FieldCall& call)
    {
        if (typedDate(call) == 0)
            call.value.setNumber(DUCS_E_CalculeBornes(GenreDUCS(genre_)).debut);
        const Periode periode = wholePeriod(typedDate(call));
        call.value.setNumber(periode.debut);
        if (isBefore(fin_, periode.debut) || isBefore(periode.fin, fin_))
            fin_ = periode.fin;
        return Answer::YesRedisplay;
    }

    Answer takeEnd(FieldCall& call)
    {
        if (typedDate(call) == 0)
            call.value.setNumber(wholePeriod(debut_).fin);
        return dateInOrder(typedDate(call), debut_, wholePeriod(debut_).fin) ? Answer::YesRedisplay
                                                                             : Answer::No;
    }

    void declareFields()
    {
        const auto dated = [this](FieldCall&) {
            return GenreDUCS(genre_) == GenreDUCS::SelonCaisse ? Answer::Hidden : Answer::Yes;
        };
        onField(debut_, {.display = dated,
                         .validate = [this](FieldCall& call) { return takeStart(call); }});
        onField(fin_,
                {.display = dated, .validate = [this](FieldCall& call) { return takeEnd(call); }});
        onField(genre_, {.display =
                             [this](FieldCall&) {
                                 return options_.recapitulatif() ? Answer::Disabled : Answer::Yes;
                             },
                         .validate =
                             [this](FieldCall& call) {
                                 if (!call.changed())
                                     return Answer::Yes;
                                 if (isOnlyRecapitulated(options_.edi, call.value.integer()))
                                     return Answer::No;
                                 genre_ = Byte(call.value.integer());
                                 followKind();
                                 return Answer::YesRedisplay;
                             }});
        onValidate(options_.edi, [this](FieldCall& call) {
            const bool edi = call.value.integer() != 0;
            if (!edi) {
                options_.recapitulatifUrssaf = options_.recapitulatifAssedic = false;
                followRecapitulatif(false);
            } else if (isOnlyRecapitulated(edi, genre_) && !options_.recapitulatif()) {
                genre_ = Byte(GenreDUCS::SelonCaisse);
                followKind();
            }
            return Answer::YesRedisplay;
        });
        onField(Options, {.display =
                              [this](FieldCall& call) {
                                  return options_.edi || isEmptyOption(call) ? Answer::Yes
                                                                             : Answer::Disabled;
                              },
                          .validate = [this](FieldCall& call) { return chooseOption(call); }});
    }

    bool isEmptyOption(const FieldCall& call) const
    {
        return call.field.donnee == ValueRef(const_cast<bool&>(options_.neant));
    }

    // The year of an electronic declaration.
    static bool isOnlyRecapitulated(bool edi, qint64 genre)
    {
        return edi && GenreDUCS(genre) == GenreDUCS::Annee;
    }

    // One of the three at most.
    Answer chooseOption(FieldCall& call)
    {
        if (!call.changed())
            return Answer::Yes;
        options_.neant = options_.recapitulatifUrssaf = options_.recapitulatifAssedic = false;
        followRecapitulatif(call.value.integer() != 0 && !isEmptyOption(call));
        return Answer::YesRedisplay;
    }

    // It sums up a year that is over, which in January is the last one.
    void followRecapitulatif(bool recapitulatif)
    {
        if (!remplacee_.follow(recapitulatif, genre_, debut_, fin_))
            return;
        const Periode annee = anneeClose();
        debut_ = annee.debut;
        fin_ = std::min(annee.fin, finDesPaies());
    }

    void declareRateChanges()
    {
        for (std::size_t i = 0; i < options_.changements.size(); ++i) {
            ChangementDeTaux& changement = options_.changements[i];
            bind(QString("rubrique%1").arg(i + 1), changement.rubrique);
            bind(QString("intitule%1").arg(i + 1), changement.intitule);
            bind(QString("date%1").arg(i + 1), changement.date);
        }
        onValidate(Rubrique, [this](FieldCall& call) { return takeItem(call); });
        enabledIf(Changements, [this] { return options_.recapitulatif(); });
        FIN_STD_DeclareCommande(ChangementsDeTaux, [this] {
            const auto before = options_.changements;
            if (WINSTD_OuvreEcranStandard(*this, EcranDUCS::ChangementsDeTaux) !=
                ValiderChangements)
                options_.changements = before;
            return ScreenAnswer::Stay;
        });
    }

    Answer takeItem(FieldCall& call)
    {
        const auto changement =
            std::ranges::find_if(options_.changements, [&](ChangementDeTaux& each) {
                return call.field.donnee == ValueRef(each.rubrique);
            });
        if (changement == options_.changements.end())
            return Answer::No;
        if (!call.zoom() && !call.changed())
            return Answer::Yes;
        FileOwner apart;
        const auto rubriques = apart.files().add<F_RUB>();
        const IssueCode issue = ChoisitCodeParNature(
            {.owner = apart,
             .nature = NatureCode::Rubrique,
             .code = call.value,
             .liste = call.zoom(),
             .accepte = [&] { return rubriques->RU_type == RubriqueCotisation; }});
        if (issue == IssueCode::Refuse)
            return Answer::No;
        *changement = {};
        if (!hasCode(issue))
            return Answer::YesRedisplay;
        changement->rubrique = int(call.value.integer());
        changement->intitule = rubriques->RU_Intitule;
        changement->caisse = rubriques->RU_Caisse;
        changement->code = rubriques->RU_CodeDUCS;
        return Answer::YesRedisplay;
    }

    ScreenAnswer run()
    {
        options_.genre = GenreDUCS(genre_);
        options_.periode = {debut_, fin_};
        CompteRendu compteRendu(*this);
        if (journal_)
            compteRendu.open(LibelleCodeI(tableJournal, masqueJournal));
        BilanDUCS bilan;
        QStringList repris;
        std::set<int> nommes; // who changed establishment comes for each
        progression_.pendant([&] {
            bilan = DUCS_E_LanceCalcul(
                options_,
                [&](const F_SAL& salarie, int total) {
                    if (nommes.insert(salarie.SA_No_Salarie).second)
                        repris << nomComplet(salarie);
                    return progression_.avance(salarie, total);
                },
                [](const QStringList& declarations) {
                    return MAIN_AfficheMessage(Boite::Question, Remplacer,
                                               listeAbregee(declarations)) == Reponse::Oui;
                });
        });
        report(bilan, repris, compteRendu);
        return bilan.issue == BilanDUCS::Calculee ? ScreenAnswer::Close : ScreenAnswer::Stay;
    }

    // Those whose payslip of the month has no contributions yet.
    QStringList notCalculated(const Periode& declaree) const
    {
        QStringList names;
        const auto etablissements = openFile<F_ETA>();
        for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
            if (EstDansMoisDePaie(declaree.debut, declaree.fin) && attendSonCalcul(salarie) &&
                ChercheEtablissement(etablissements, salarie.ET_Etablissement) &&
                options_.plage.contient(*etablissements))
                names << identiteSalarie(salarie);
        }
        return names;
    }

    // Each with what it asks for, the first due first; then whose payslips they count.
    void listeDeclarations(const BilanDUCS& bilan, const QStringList& repris,
                           CompteRendu& compteRendu)
    {
        std::vector<F_DUCS1> faites;
        for (const F_DUCS1& faite : bilan.faites) {
            if (const std::optional<F_DUCS1> stored = findDUCS(faite))
                faites.push_back(*stored);
        }
        std::ranges::stable_sort(faites, isBefore, [](const F_DUCS1& entete) {
            return DayNumber(entete.D1_.DateLimiteDepot);
        });
        double total = 0;
        for (const F_DUCS1& entete : faites) {
            entete_ = entete;
            caisse_ = nomDeLaCaisse(entete.EC_Caisse);
            etablissement_ = nomEtablissement(entete.ET_Etablissement);
            periode_ = libellePeriodeDUCS(entete);
            aPayer_ = montantDemande(entete);
            total += aPayer_;
            compteRendu.ligne({Declaration});
        }
        aPayer_ = enCentimes(total);
        if (!faites.empty())
            compteRendu.ligne({Total});
        if (repris.isEmpty())
            return;
        const QString salaries =
            accordeEnNombre(programText(u"DUCSAL").arg(repris.size())) + repris.join(", ");
        for (const QString& ligne : enLignes(salaries, longueurSalaries))
            compteRendu.ligne({Salaries}, ligne);
    }

    // What is missing comes before what went well.
    void report(const BilanDUCS& bilan, const QStringList& repris, CompteRendu& compteRendu)
    {
        const bool done = bilan.issue == BilanDUCS::Calculee || bilan.issue == BilanDUCS::Rien;
        QStringList oublis, manquants;
        if (done) {
            if (!options_.neant && !options_.recapitulatif())
                manquants = notCalculated(bilan.periode);
            oublis = describe(bilan.oublis);
        }
        const QStringList aVenir = pasEncoreDus(bilan.aVenir);
        if (compteRendu) {
            for (const QString& oubli : oublis)
                compteRendu.conclusion(oubli);
            if (!oublis.isEmpty())
                compteRendu.conclusion(programText(u"NOU01"));
            for (const QString& salarie : manquants)
                compteRendu.ligne({BlocCompteRendu::Detail},
                                  programText(QString("C%1").arg(libelleManquant)).arg(salarie));
            for (const QString& caisse : bilan.sansPaiement)
                compteRendu.ligne({BlocCompteRendu::Detail},
                                  programText(QString("C%1").arg(libelleSansPaiement)).arg(caisse));
            for (const QString& autre : bilan.autres)
                compteRendu.ligne({BlocCompteRendu::Detail},
                                  programText(QString("C%1").arg(libelleAutre)).arg(autre));
            for (const QString& changee : bilan.changeesApresEnvoi + bilan.changeesApresImpression)
                compteRendu.ligne({BlocCompteRendu::Detail}, changee);
            for (const QString& gardee : bilan.depassees + bilan.purgees)
                compteRendu.ligne({BlocCompteRendu::Detail}, programText(u"DUCGAR").arg(gardee));
            listeDeclarations(bilan, repris, compteRendu);
            for (const QString& caisse : aVenir)
                compteRendu.conclusion(caisse);
            if (bilan.toutDeclare != 0 && aVenir.isEmpty())
                compteRendu.conclusion(programText(u"B6437A").arg(FormateDate(bilan.toutDeclare)));
            compteRendu.conclusion(LibelleCodeC(done ? libelleFin : libelleAbandon));
            compteRendu.finish();
        }
        if (bilan.issue == BilanDUCS::Echec)
            MAIN_AfficheMessage(Boite::Information, Echec);
        if (bilan.toutDeclare != 0 && !aVenir.isEmpty())
            MAIN_AfficheMessage(Boite::Information, PasEncoreDus, listeAbregee(aVenir));
        else if (bilan.toutDeclare != 0 && oublis.isEmpty())
            MAIN_AfficheMessage(Boite::Information, ToutDeclare, FormateDate(bilan.toutDeclare));
        else if (bilan.issue == BilanDUCS::Rien && manquants.isEmpty() && oublis.isEmpty() &&
                 bilan.autres.isEmpty() && bilan.purgees.isEmpty())
            MAIN_AfficheMessage(Boite::Information, RienADeclarer);
        if (!oublis.isEmpty())
            MAIN_AfficheMessage(Boite::Information, Oublis, listeAbregee(oublis));
        if (!manquants.isEmpty())
            MAIN_AfficheMessage(Boite::Information, Manquants, listeAbregee(manquants));
        for (const auto& [message, names] :
             {std::pair(int(MessageDUCS::ChangeesApresEnvoi), bilan.changeesApresEnvoi),
              std::pair(int(MessageDUCS::ChangeesApresImpression), bilan.changeesApresImpression),
              std::pair(int(Depassees), bilan.depassees),
              std::pair(int(DejaDeclarees), bilan.dejaDeclarees),
              std::pair(int(Ailleurs), bilan.ailleurs),
              std::pair(int(Incompletes), bilan.incompletes),
              std::pair(int(SansAffiliation), bilan.sansAffiliation),
              std::pair(int(Reprises), bilan.reprises), std::pair(int(Deduites), bilan.deduites),
              std::pair(int(Autres), bilan.autres), std::pair(int(Purgees), bilan.purgees),
              std::pair(int(Recapitulatifs), bilan.recapitulatifs),
              std::pair(int(Suivantes), parPeriode(bilan.suivantes)),
              std::pair(int(Anterieures), parPeriode(bilan.anterieures)),
              std::pair(int(SansPaiement), bilan.sansPaiement)}) {
            if (!names.isEmpty())
                MAIN_AfficheMessage(Boite::Information, message, listeAbregee(names));
        }
    }

    OptionsDUCS options_;
    Byte genre_ = 0;
    Day debut_;
    Day fin_;
    PeriodeRemplacee remplacee_;
    PeriodeTapee typed_;
    bool journal_ = true;
    // What the report prints of a declaration.
    F_DUCS1 entete_;
    QString caisse_;
    QString etablissement_;
    QString periode_;
    Real aPayer_;
    Progression progression_{*this};
};

class EcranPurge : public ContexteStandard {
public:
    EcranPurge()
    {
        bind("limite", limite_);
        FIN_STD_DeclareCommande(Commande::Valider, [this] {
            if (limite_ == 0) {
                MAIN_AfficheBoite(Boite::Information, programText(u"DUCLIM"));
                return ScreenAnswer::FirstField;
            }
            QStringList claimed;
            for (const F_DUCS1& entete : reclameesApresPurge(limite_))
                claimed << nomDeLaDeclaration(entete);
            claimed.removeDuplicates();
            if (!claimed.isEmpty() && MAIN_AfficheMessage(Boite::Question, Reclamees,
                                                          listeAbregee(claimed)) != Reponse::Oui)
                return ScreenAnswer::Stay;
            const std::optional<int> deleted = purgeDUCS(limite_);
            if (deleted)
                MAIN_AfficheMessage(Boite::Information, Supprimees, QString::number(*deleted));
            else
                MAIN_AfficheMessage(Boite::Information, Echec);
            return deleted ? ScreenAnswer::Close : ScreenAnswer::Stay;
        });
    }

private:
    Day limite_;
};

} // namespace

void DUCS_E_OuvreCalcul()
{
    constexpr int modifierDeclarations = 18602;
    if (!requireRight(modifierDeclarations))
        return;
    if (const Reservation reservation = ReserveSocieteExclusive())
        OuvreEcran(EcranDUCS::Calcul, std::make_shared<EcranCalculDUCS>());
}

void DUCS_P_PurgeDeclarations()
{
    OuvreEcran(EcranDUCS::Purge, std::make_shared<EcranPurge>());
}

void declareDucsRunSamples()
{
    declareScreenSample(EcranDUCS::Calcul, DUCS_E_OuvreCalcul);
    declareScreenSample(EcranDUCS::Purge, DUCS_P_PurgeDeclarations);
    declareScreenSample(EcranDUCS::ChangementsDeTaux, [] {
        const auto contexte = std::make_shared<EcranCalculDUCS>();
        OuvreEcran(EcranDUCS::ChangementsDeTaux, contexte);
    });
}

} // namespace ravo
