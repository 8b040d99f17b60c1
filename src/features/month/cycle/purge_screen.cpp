// The purge of histories, or of duplicates alone, up to a date.
#include "features/month/registration.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/payroll/periods/history_purge.h"
#include "core/payroll/periods/unsettled_nets.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/plurals.h"
#include "core/runtime/texts.h"
#include "features/ducs/rules/computation/undeclared.h"
#include "features/ducs/rules/ducs_names.h"
#include "features/payments/accounting/pay_journal.h"
#include "toolkit/launcher/run_report.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/open_screen.h"

#include <QLocale>

namespace ravo {

namespace {

constexpr int ecranPurge = 366;
constexpr int droitPurge = 5200;
constexpr int commandePurger = 1;
constexpr int commandeAnneesAnciennes = 2;

void purge(DayNumber limite, bool duplicatasSeuls)
{
    BilanPurge bilan;
    {
        std::optional<Progress> progress;
        const auto show = [&](const F_SAL&, int total) {
            if (!progress)
                progress.emplace(programText(u"PURENC"), total);
            return progress->step();
        };
        bilan = purgeHistoriques({limite, duplicatasSeuls, show});
    }
    const QString held = bilan.verrouilles.isEmpty()
                             ? QString()
                             : programText(u"LOTVER").arg(bilan.verrouilles.size());
    const QString kept = bilan.cddEnCours.isEmpty()
                             ? QString()
                             : programText(u"PURCDD").arg(listeAbregee(bilan.cddEnCours, " "));
    MAIN_AfficheBoite(Boite::Information,
                      programText(bilan.terminee ? u"PURFIN" : u"PURINT").arg(FormateDate(limite)),
                      held, kept);
}

QStringList periodesNonDeclarees(DayNumber limite)
{
    std::vector<F_DUCS1> reste = resteADeclarer();
    std::erase_if(reste, [=](const F_DUCS1& declaration) {
        return isBefore(limite, PeriodeDUCS(declaration).debut);
    });
    return parPeriode(reste);
}

QStringList moisNonComptabilises(DayNumber limite)
{
    QStringList lignes;
    for (const auto& [mois, bulletins] : bulletinsATransferer(limite))
        lignes << accordeEnNombre(
            programText(u"PURMOI")
                .arg(QLocale(QLocale::French).toString(toQDate(mois), u"MMMM yyyy"))
                .arg(bulletins));
    return lignes;
}

// No payment, declaration or entry finds the payslips afterwards.
QStringList resteAvantPurge(DayNumber limite)
{
    QStringList reste;
    for (const auto& [titre, lignes] : {std::pair(u"PURNET", netsAvantPurge(limite, droitPurge)),
                                        std::pair(u"PURDEC", periodesNonDeclarees(limite)),
                                        std::pair(u"PURCPT", moisNonComptabilises(limite))}) {
        if (!lignes.isEmpty())
            reste << programText(titre) + '\n' + listeAbregee(lignes);
    }
    return reste;
}

bool confirme(DayNumber limite, const QStringList& reste)
{
    const QString question = programText(u"PURCON").arg(FormateDate(limite));
    return (reste.isEmpty() ? MAIN_AfficheBoite(Boite::Question, question)
                            : MAIN_AfficheBoite(Boite::Question, reste.join("\n\n"), {},
                                                '\n' + question)) == Reponse::Oui;
}

class EcranPurge : public ContexteStandard {
public:
    explicit EcranPurge(ModePurge mode) : mode_(mode)
    {
        objet_ = programText(mode == ModePurge::Duplicatas ? u"PURDUP" : u"PURHIS");
        bornesPermises_ =
            programText(u"PURBOR").arg(FormateDate(bornes_.basse), FormateDate(bornes_.haute));
        bind(200, 1, limite_);
        bind(200, 4, objet_);
        bind(200, 5, bornesPermises_);
        onValidate(limite_, [this](FieldCall& call) {
            const auto day = call.value.integer();
            return yesIf(day != 0 && day <= bornes_.haute && day >= bornes_.basse);
        });
        FIN_STD_DeclareCommande(commandePurger, [this] { return run(limite_); });
        FIN_STD_DeclareCommande(commandeAnneesAnciennes, [this] { return run(bornes_.basse); });
    }

    void init() override
    {
        ContexteStandard::init();
        MENU_RetireCommande(mode_ != ModePurge::AuChoix, commandeAnneesAnciennes);
        if (mode_ == ModePurge::Duplicatas)
            FIN_STD_FixeTitre(ecran(), programText(u"PURTIT"));
    }

private:
    ScreenAnswer run(DayNumber limite)
    {
        const bool duplicatas = mode_ == ModePurge::Duplicatas;
        if (!confirme(limite, duplicatas ? QStringList() : resteAvantPurge(limite)))
            return ScreenAnswer::Stay;
        purge(limite, duplicatas);
        return ScreenAnswer::Close;
    }

    const ModePurge mode_;
    const BornesPurge bornes_ = bornesDePurge();
    Day limite_ = bornes_.basse; // the year just ended is still to be declared
    QString objet_;
    QString bornesPermises_;
};

} // namespace

void EMS_G_LanceEcran(ModePurge mode)
{
    SocieteCourante->DonnePAI().Charge();
    if (mode != ModePurge::AnneesAnciennes) {
        OuvreEcran(ecranPurge, std::make_shared<EcranPurge>(mode));
        return;
    }
    const DayNumber limite = bornesDePurge().basse;
    const QStringList reste = resteAvantPurge(limite);
    if (reste.isEmpty() || confirme(limite, reste))
        purge(limite, false);
}

} // namespace ravo
