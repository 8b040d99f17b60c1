// The control of a declaration, and its transfer.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/online/online_services.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "features/dadsu/rules/file/declaration_file.h"
#include "features/dadsu/rules/generation/generator.h"
#include "features/dadsu/rules/records/F_TDU_DECLARATION.h"
#include "features/dadsu/rules/records/F_TDU_ENTETE.h"
#include "features/dadsu/screens/dadsu_screens.h"
#include "toolkit/launcher/run_report.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"

#include <QFile>

namespace ravo {
namespace {

enum Message {
    Illisible = 6806,
    Refus = 6807,
    NonEcrit = 6808,
    NonNote = 6809,
    PaiesChangees = 6829,
    DejaTransferee = 6830,
};
constexpr int commandeImprimer = 610;
constexpr int familleDetail = 1;

class ResultatDADSU : public ContexteStandard {
public:
    ResultatDADSU(int declaration, const QString& conclusion, ControleDADSU controle)
        : conclusion_(conclusion), controle_(std::move(controle)),
          aucuneAnomalie_(controle_.anomalies.empty())
    {
        bind("conclusion", conclusion_);
        bind("sansAnomalie", aucuneAnomalie_);
        bind("qui", montree_.qui);
        bind("rubrique", montree_.rubrique);
        bind("libelle", montree_.libelle);
        bind("message", montree_.message);
        bind("donnee", donnee_);
        bind("detail", detail_);
        MemoryRows& anomalies = MemoryRows::declare(
            *this, 1, controle_.anomalies, [this](const AnomalieDADSU& each) { montree_ = each; });
        anomalies.onSelection = [this, &anomalies] {
            detail_ = anomalies.hasCurrent() ? controle_.anomalies[anomalies.current()].message
                                             : QString();
            ReappliqueModes(*this, {familleDetail});
        };
        MemoryRows::declare(
            *this, 2, [this] { return int(controle_.nonDeclares.size()); },
            [this](int row) { donnee_ = controle_.nonDeclares[row]; });
        FIN_STD_DeclareCommande(commandeImprimer, [declaration] {
            editDADSU(declaration, EtatDADSU::Anomalies);
            return ScreenAnswer::Stay;
        });
    }

private:
    QString conclusion_;
    ControleDADSU controle_;
    bool aucuneAnomalie_;
    AnomalieDADSU montree_;
    QString donnee_;
    QString detail_; // of the selected one, whose column may cut it
};

void show(int declaration, const QString& conclusion, ControleDADSU controle)
{
    OuvreEcran(EcranDADSU::Controle,
               std::make_shared<ResultatDADSU>(declaration, conclusion, std::move(controle)),
               {.modes = {0, familleDetail}, .alwaysModal = true});
}

bool isRead(const ControleDADSU& controle)
{
    if (!controle.lu)
        MAIN_AfficheMessage(Boite::Information, Illisible);
    return controle.lu;
}

// Those that don't keep the file from being written.
QString remarksOf(const ControleDADSU& controle)
{
    const auto count = std::ranges::count(controle.anomalies, false, &AnomalieDADSU::refusee);
    return count == 0   ? QString()
           : count == 1 ? QString(" Un point est à vérifier.")
                        : QString(" %1 points sont à vérifier.").arg(count);
}

QString countOf(const ControleDADSU& controle)
{
    const auto count = std::ranges::count_if(controle.anomalies, &AnomalieDADSU::refusee);
    return (count == 0   ? QString("Aucune anomalie.")
            : count == 1 ? QString("Une anomalie est à corriger.")
                         : QString("%1 anomalies sont à corriger.").arg(count)) +
           remarksOf(controle);
}

// Whether most of its employees are in that one too: somebody may have moved between two sites that
// are declared apart.
bool declaresTheSame(const BaseDADSU& base, int declaration, int other)
{
    const auto salaries = base.fichier<F_TDU_SALARIE>();
    const auto others = base.fichier<F_TDU_SALARIE>();
    int all = 0, both = 0;
    for (const F_TDU_SALARIE& each : records(salaries, 1)) {
        if (each.TDU_Declaration != declaration)
            continue;
        ++all;
        PrepareCleSalarieDADSU(others, other, each.NumeroSalarie);
        both += found(SCHERCHER(others, 2));
    }
    return 2 * both >= all;
}

// When another one that isn't said to replace it was sent for the same days; 0 for none.
DayNumber normaleTransferee(const BaseDADSU& base, const F_TDU_DECLARATION& declaration,
                            const F_TDU_ENTETE& entete)
{
    constexpr std::array normales{"51", "52"};
    const auto isNormal = [&](const F_TDU_ENTETE& each) {
        return std::ranges::find(normales, each.TypeDeclaration) != normales.end();
    };
    DayNumber sent = 0;
    const auto entetes = base.fichier<F_TDU_ENTETE>();
    for (const F_TDU_DECLARATION& each : records(base.fichier<F_TDU_DECLARATION>(), 1)) {
        PrepareCleEnteteDADSU(entetes, each.IdDeclaration);
        if (each.IdDeclaration != declaration.IdDeclaration && each.DateTransfert != 0 &&
            isNormal(entete) && found(SCHERCHER(entetes, 1)) && isNormal(entetes) &&
            entetes->Nature == entete.Nature && entetes->Fraction == entete.Fraction &&
            entetes->DebutPeriode == entete.DebutPeriode &&
            entetes->FinPeriode == entete.FinPeriode &&
            declaresTheSame(base, declaration.IdDeclaration, each.IdDeclaration))
            sent = each.DateTransfert;
    }
    return sent;
}

bool noteTransfer(const BaseDADSU& base, const F_TDU_DECLARATION& declaration)
{
    const auto declarations = base.fichier<F_TDU_DECLARATION>();
    PrepareCleDeclarationDADSU(declarations, declaration.IdDeclaration);
    if (!found(SCHERCHER(declarations, 1)))
        return false;
    declarations->DateTransfert = DonneDateDuJour();
    return written(SMODIFIER(declarations));
}

void send(const F_TDU_ENTETE& entete, const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return;
    const auto date = [](DayNumber day) { return toQDate(day).toString(Qt::ISODate); };
    TKelmLiaisonDeclarative liaison(GenreDeclaration::Dadsu);
    liaison.declaration = {.libelle = "DADS-U",
                           .debut = date(entete.DebutPeriode),
                           .fin = date(entete.FinPeriode),
                           .siret = entete.Siege_SIREN + entete.Siege_NIC.text(),
                           .societe = entete.Siege_Nom};
    showReponse(liaison.Transmet(QString::fromLatin1(file.readAll())));
}

} // namespace

ControleDADSU controleDADSU(int declaration)
{
    const Sablier wait;
    const BaseDADSU base(GSOC_CheminBase());
    ControleDADSU controle = checkDeclaration(base, declaration);
    const std::optional<QStringList> changed = paiesChangees(base, declaration);
    controle.lu &= changed.has_value();
    for (const QString& each : changed.value_or(QStringList()))
        controle.anomalies.push_back(
            {each, {}, "Paie", "Ses bulletins ont changé : préparez à nouveau la déclaration."});
    return controle;
}

void checkDADSU(int declaration)
{
    ControleDADSU controle = controleDADSU(declaration);
    const QString conclusion = countOf(controle);
    if (isRead(controle))
        show(declaration, conclusion, std::move(controle));
}

void declareControlSample()
{
    declareScreenSample(EcranDADSU::Controle, [] {
        const ControleDADSU controle{
            .anomalies = {{"DUPONT Marie", "S30.G01.00.001", "Numéro de Sécurité sociale",
                           "Le numéro est obligatoire"}},
            .nonDeclares = {"Montant sans rubrique"}};
        show(1, countOf(controle), controle);
    });
}

void transferDADSU(int declaration, bool envoi)
{
    const BaseDADSU base(GSOC_CheminBase());
    const auto declarations = base.fichier<F_TDU_DECLARATION>();
    const auto entetes = base.fichier<F_TDU_ENTETE>();
    PrepareCleDeclarationDADSU(declarations, declaration);
    PrepareCleEnteteDADSU(entetes, declaration);
    if (!found(SCHERCHER(declarations, 1)) || !found(SCHERCHER(entetes, 1)))
        return;
    if (const char* const reason = refusDeTransfert(declarations->Genre)) {
        MAIN_AfficheMessage(Boite::Information, Refus, reason);
        return;
    }
    ControleDADSU controle;
    std::optional<QStringList> changed;
    {
        const Sablier wait;
        controle = checkDeclaration(base, declaration);
        changed = paiesChangees(base, declaration);
        controle.lu &= changed.has_value();
    }
    if (!isRead(controle))
        return;
    if (std::ranges::any_of(controle.anomalies, &AnomalieDADSU::refusee)) {
        const QString conclusion = countOf(controle) + " Le fichier n'a pas été écrit.";
        show(declaration, conclusion, std::move(controle));
        return;
    }
    if (const DayNumber sent = normaleTransferee(base, declarations, entetes);
        sent != 0 &&
        MAIN_AfficheMessage(Boite::Confirmation, DejaTransferee, FormateDate(sent)) != Reponse::Oui)
        return;
    if (!changed->isEmpty() && MAIN_AfficheMessage(Boite::Confirmation, PaiesChangees,
                                                   listeAbregee(*changed)) != Reponse::Oui)
        return;
    const QString path = cheminFichierDADSU(base, declaration);
    if (const QString failure = writeFichierDADSU(base, declaration, path); !failure.isEmpty()) {
        MAIN_AfficheMessage(Boite::Information, NonEcrit, failure);
        return;
    }
    if (!noteTransfer(base, declarations))
        MAIN_AfficheMessage(Boite::Information, NonNote);
    const QString conclusion = (remarksOf(controle) + " Le fichier est écrit : " + path).trimmed();
    show(declaration, conclusion, std::move(controle));
    if (envoi)
        send(entetes, path);
}

} // namespace ravo
