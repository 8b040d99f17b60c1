// What the shell lets run, and beside what.
#include "app/shell/commands/command_checks.h"
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/platform/switches.h"
#include "core/runtime/program.h"
#include "core/session/commands.h"
#include "core/session/records/F_INSTANCE.h"
#include "core/session/rights.h"
#include "core/session/run_mode.h"
#include "support/core/recorded_interaction.h"
#include "support/program/program_fixture.h"

#include <QScopedValueRollback>

namespace ravo::test {
namespace {

// What reserves itself, and is no command.
constexpr int otherProcessings[] = {NumeroSession, NumeroTraitementGeneral,
                                    2000,          2001,
                                    2005,          2007,
                                    2009,          2010,
                                    2011,          2012,
                                    2013,          2014,
                                    2015,          2016,
                                    2017,          2018,
                                    2019,          2020,
                                    2024,          2025,
                                    2026,          2200,
                                    2201,          2202,
                                    2203,          2210,
                                    2211,          2212,
                                    2213,          2214,
                                    2220,          2221,
                                    2222,          2230,
                                    2231,          2232,
                                    2250,          2251,
                                    2252,          2253,
                                    2254,          2255,
                                    2256,          2258,
                                    2259,          2261,
                                    2500,          2501,
                                    2502,          2504,
                                    2507,          2509,
                                    2510,          2530,
                                    2531,          2532,
                                    2533,          2534};

F_INSTANCE entry(int numero, const char* user, const char* company = "001")
{
    F_INSTANCE entry;
    entry.IN_Proprietaire = company;
    entry.IN_Utilisateur = user;
    entry.IN_Numero = std::uint16_t(numero);
    return entry;
}

QByteArray list(const std::vector<int>& numbers)
{
    QByteArray text;
    for (const int number : numbers)
        text += ' ' + QByteArray::number(number);
    return text + '\n';
}

// Each test leaves what it saw in a file, for scripts/behaviour to compare.
class CommandRules : public ProgramTest {
protected:
    CommandRules() { SocieteCourante->DonnePAI().Charge(); }

    static QByteArray states()
    {
        QByteArray text;
        for (const int commande : registeredCommands())
            text += QByteArray::number(commande) + ' ' +
                    QByteArray::number(int(etatCommande(commande))) + '\n';
        return text;
    }
};

TEST_F(CommandRules, ACommandIsOfferedByTheCompanyItsPeriodThePlanAndTheUser)
{
    enum { Etablissements = 116, Calcul = 140, OuvrirMois = 141, Utilisateurs = 47, Creer = 245 };
    using enum EtatCommande;
    QByteArray all;
    const auto keep = [&](const QByteArray& title) { all += "== " + title + '\n' + states(); };
    const auto expect = [](const std::map<int, EtatCommande>& expected) {
        for (const auto& [commande, etat] : expected)
            EXPECT_EQ(etatCommande(commande), etat) << commande;
    };

    TDescripteurBase& bases = GSOC_DonneBases();
    for (const char* user : {"", "MDU"}) {
        setCurrentUserCode(user);
        for (const bool sql : {false, true}) {
            const QScopedValueRollback connexion(bases.connexion, UInt32(sql));
            for (const FileType type :
                 {FileType::Company, FileType::UserPlan, FileType::StandardPlan}) {
                const QScopedValueRollback opened(bases.typeFichier, Byte(int(type)));
                for (const bool open : {true, false}) {
                    SocieteCourante->DonnePAI()->PP_Mois_Ouvert = open;
                    keep(QByteArray("user '") + user + "', SQL " + QByteArray::number(sql) +
                         ", type " + QByteArray::number(int(type)) + ", open " +
                         QByteArray::number(open));
                }
            }
        }
    }
    expect({{Etablissements, Active},
            {Calcul, Grisee},
            {OuvrirMois, Active},
            {Utilisateurs, Retiree}});
    setCurrentUserCode(codeAdministrateur);
    expect({{Utilisateurs, Active}});
    setArguments({"/GAACCES"});
    keep("/GAACCES");
    setArguments({});

    user.command("Fermer la société");
    expect({{Etablissements, Grisee}, {Calcul, Grisee}, {OuvrirMois, Grisee}, {Creer, Active}});
    keep("no company");
    setCurrentUserCode("MDU");
    keep("no company, user 'MDU'");
    setCurrentUserCode(codeAdministrateur);
    writeFile("states.txt", all);
}

TEST_F(CommandRules, ACommandNeedsItsRight)
{
    enum { Utilisateurs = 47, Creer = 245, NouveauSalarie = 11701 };
    constexpr int droitOuvrirSociete = 24600;
    const RecordedInteraction told;
    const QScopedValueRollback rights(currentRights());
    const auto needs = [](int commande, int fonction) {
        currentRights() = {};
        currentRights().set(fonction, noRights);
        return !PRGROOT_DroitCommande(commande) || !requireRight(findCommand(commande)->droit);
    };
    QByteArray all;
    for (const int commande : registeredCommands()) {
        std::set<int> needed = {commande, commande * 100, droitOuvrirSociete,
                                findCommand(commande)->droit};
        std::erase_if(needed, [=](int fonction) { return !needs(commande, fonction); });
        all += QByteArray::number(commande) + ':' + list({needed.begin(), needed.end()});
    }
    EXPECT_TRUE(needs(Creer, Creer * 100) && needs(Creer, droitOuvrirSociete));
    EXPECT_TRUE(needs(NouveauSalarie, NouveauSalarie));
    EXPECT_FALSE(needs(Utilisateurs, Creer * 100));
    writeFile("rights.txt", all);
}

TEST_F(CommandRules, OneWaitsForAnotherUsersThatDisturbsIt)
{
    const auto conflict = [](int wanted, int held, bool sql = false) {
        return PRGROOT_CompatibiliteTraitement(entry(wanted, "MOI"), entry(held, "LUI"), sql);
    };
    std::vector<int> numbers = registeredCommands();
    std::ranges::copy(otherProcessings, std::back_inserter(numbers));
    QByteArray all;
    for (const bool sql : {false, true}) {
        for (const char* company : {"001", "002"}) {
            all += QByteArray("== company ") + company + ", SQL " + QByteArray::number(sql) + '\n';
            for (const int wanted : numbers) {
                std::vector<int> inTheWay;
                std::ranges::copy_if(numbers, std::back_inserter(inTheWay), [&](int held) {
                    return PRGROOT_CompatibiliteTraitement(entry(wanted, "MOI"),
                                                           entry(held, "LUI", company), sql);
                });
                all += QByteArray::number(wanted) + ':' + list(inTheWay);
            }
        }
    }
    writeFile("conflicts.txt", all);

    enum { Aide = 1, Acomptes = 142, Regroupement = 144, Calcul = 140, Cloture = 139, Creer = 245 };
    enum { EcritureDesRubriques = 2250 };
    EXPECT_FALSE(conflict(Acomptes, Acomptes));
    EXPECT_TRUE(conflict(Acomptes, Regroupement));
    EXPECT_TRUE(conflict(Creer, Creer));
    EXPECT_TRUE(conflict(Calcul, EcritureDesRubriques));
    EXPECT_TRUE(conflict(EcritureDesRubriques, Calcul));
    EXPECT_TRUE(conflict(Cloture, NumeroSession));
    EXPECT_TRUE(conflict(NumeroSession, Cloture));
    EXPECT_FALSE(conflict(Aide, Regroupement));
    EXPECT_FALSE(PRGROOT_CompatibiliteTraitement(entry(Creer, "MOI"), entry(Creer, "MOI"), false));
}

TEST_F(CommandRules, ACommandIsRegisteredWhileItRuns)
{
    enum { Etablissements = 116, Quitter = 0 };
    const auto registered = [](const RecordFile& file) {
        QByteArray entries;
        for (const F_INSTANCE& held : records(file.as<F_INSTANCE>(), 1)) {
            if (held.IN_Numero != NumeroSession)
                entries += ' ' + held.IN_Proprietaire.text().toLatin1() + '/' +
                           QByteArray::number(held.IN_Numero);
        }
        return entries;
    };
    QByteArray all;
    for (const int commande : registeredCommands()) {
        const Reservation held = reserveCommande(commande);
        EXPECT_TRUE(held) << commande;
        const QByteArray entries =
            registered(fichierTraitementsSociete()) + registered(fichierTraitements());
        if (commande == Etablissements || commande == Quitter) {
            EXPECT_EQ(entries, commande == Quitter ? "" : " SOC/116");
        }
        all += QByteArray::number(commande) + ':' + entries + '\n';
    }
    writeFile("registered.txt", all);
}

} // namespace
} // namespace ravo::test
