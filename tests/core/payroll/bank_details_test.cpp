#include "core/payroll/employees/bank_details.h"

#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/table_types.h"
#include "support/company/company_fixture.h"

namespace ravo::test {
namespace {

using namespace ZoneBancaire;

class BankDetails : public CompanyTest {
protected:
    BankDetails()
    {
        create<F_TAB>([](F_TAB& pays) {
            TABLE_PrepareCle(pays, TypeTable::Pays, "250");
            pays.TA_CodeISO2 = "FR";
        });
        rib.CodePays = "250";
        compte.ChargeCodePays(owner());
    }

    // As a field does: the text is stored only when its handler accepts it.
    Answer send(FieldEvent event, int zone, const QString& text = {})
    {
        DescripteurChamp field;
        field.CodeChamp = zone;
        field.donnee = compte.DonneZone(zone);
        ValueCopy typed(field.donnee);
        typed.ref().setText(text);
        FieldCall call{event, field, typed.ref()};
        const Answer answer =
            zone == CleRib ? compte.GereChampRIB(call) : compte.ControleZoneIBAN(call);
        if (event == FieldEvent::Validate && accepts(answer))
            typed.storeInto(field.donnee);
        return answer;
    }
    Answer type(int zone, const QString& text) { return send(FieldEvent::Validate, zone, text); }

    void typeAccount()
    {
        type(CodeBanque, "20041");
        type(CodeGuichet, "1005");
        type(NumeroCompte, "500013M026");
    }

    TRib rib;
    TRibCFONB cfonb;
    TIBANClass compte{rib, cfonb, MessageCleIBAN::PremierCompte};
};

TEST_F(BankDetails, ARibGivesItsKeyAndItsIban)
{
    typeAccount();
    send(FieldEvent::Enter, CleRib);
    EXPECT_EQ(cfonb.Cle, "06");
    EXPECT_EQ(compte.DonneZone(IbanFormate).text(), "FR14 2004 1010 0505 0001 3M02 606");
    EXPECT_EQ(send(FieldEvent::Display, PremierGroupe), Answer::Disabled);

    compte.RecomposeIBAN(true);
    compte.FixeFormatIBAN(true);
    cfonb = {};
    compte.DecomposeIBAN();
    EXPECT_EQ(compte.DonneIBAN(), "FR1420041010050500013M02606");
    EXPECT_EQ(compte.ControleCleIBAN(), TIBANClass::Controle::Correct);
    EXPECT_TRUE(user.messages.empty());
}

TEST_F(BankDetails, AnIbanIsPastedAsItIsWritten)
{
    compte.FixeFormatIBAN(true);
    for (const char* pasted :
         {"FR14 2004 1010 0505 0001 3M02 606", "FR14-2004-1010-0505-0001-3M02-606"}) {
        compte.FixeIBANTexte(QString(pasted).replace(u' ', QChar::Nbsp));
        compte.DecomposeIBAN();
        EXPECT_EQ(compte.DonneIBAN(), "FR1420041010050500013M02606");
    }
}

TEST_F(BankDetails, WithoutACountryARibHasNoIban)
{
    rib.CodePays = "999";
    compte.ChargeCodePays(owner());
    typeAccount();
    EXPECT_EQ(compte.DonneIBAN(), "");
}

TEST_F(BankDetails, AWrongRibKeyIsReplacedOnlyWhenTheUserAgrees)
{
    typeAccount();
    user.answers = {Reponse::Non, Reponse::Oui};
    type(CleRib, "7");
    EXPECT_EQ(cfonb.Cle, "07");
    type(CleRib, "7");
    EXPECT_EQ(cfonb.Cle, "06");

    // The mouse may skip that field: saving checks it too.
    cfonb.Cle = "07";
    user.answers = {Reponse::Non, Reponse::Oui};
    EXPECT_EQ(compte.ControleCleIBAN(), TIBANClass::Controle::Annule);
    EXPECT_EQ(cfonb.Cle, "07");
    EXPECT_EQ(compte.ControleCleIBAN(), TIBANClass::Controle::Correct);
    EXPECT_EQ(cfonb.Cle, "06");
    EXPECT_EQ(user.messageNumbers(), (std::vector{124, 124, 124, 124}));
}

TEST_F(BankDetails, AnIbanIsTypedGroupByGroupAndItsDigitsAreChecked)
{
    compte.FixeFormatIBAN(true);
    EXPECT_EQ(type(PremierGroupe + 3, "0505"), Answer::No);
    int zone = PremierGroupe;
    for (const QString& group : QString("fr15 2004 1010 0505 0001 3m02 606").split(' '))
        EXPECT_TRUE(accepts(type(zone++, group)));
    EXPECT_EQ(type(PremierGroupe + 1, "200"), Answer::No);
    EXPECT_EQ(rib.Code_Banque.text() + '|' + rib.Code_Guichet.text(),
              "FR152004101005050|0013M02606");
    EXPECT_EQ(cfonb.CodeBanque.text() + cfonb.NumeroCompte.text(), "200410500013M026");

    user.answers = {Reponse::Annuler};
    EXPECT_EQ(compte.ControleCleIBAN(), TIBANClass::Controle::Annule);
    type(PremierGroupe, "DE14");
    EXPECT_EQ(compte.ControleCleIBAN(), TIBANClass::Controle::Conserve);
    type(PremierGroupe, "FR14");
    EXPECT_EQ(compte.ControleCleIBAN(), TIBANClass::Controle::Correct);

    EXPECT_TRUE(ControleCoherenceIBAN(compte, "PSSTFRPPLIL"));
    EXPECT_FALSE(ControleCoherenceIBAN(compte, "DEUTDEFF"));
    EXPECT_TRUE(ControleCoherenceIBAN(compte, ""));
    type(PremierGroupe, "CH14"); // Switzerland
    user.answers = {Reponse::Oui};
    EXPECT_FALSE(ControleCoherenceIBAN(compte, ""));
    EXPECT_EQ(user.messageNumbers(), (std::vector{460, 460, 458, 465}));
}

} // namespace
} // namespace ravo::test
