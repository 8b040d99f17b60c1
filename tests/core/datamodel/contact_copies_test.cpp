#include "core/database/transaction.h"
#include "core/datamodel/links/contact_copies.h"
#include "core/datamodel/links/references.h"
#include "core/datamodel/records/F_CEMET.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_KES.h"
#include "support/company/company_fixture.h"
#include "support/database/write_faults.h"

namespace ravo::test {
namespace {

class ContactCopies : public CompanyTest {
protected:
    template <typename R>
    void edit(const std::function<void(R&)>& change)
    {
        const auto file = openFile<R>();
        ASSERT_TRUE(hasRecord(SPREMIERE(file, 1)));
        change(*file);
        ASSERT_TRUE(written(SMODIFIER(file)));
    }

    // What each record says of him.
    QStringList copies()
    {
        const F_PSC company = all<F_PSC>()[0];
        return {company.PS_NomResponsable,      company.PS_Telephone,
                company.PS_ResponsableDUCS1,    all<F_ETA>()[0].ET_Adr.Commune,
                all<F_CEMET>()[0].CEM_Emetteur, all<F_KES>()[0].KE_Adr.Commentaire,
                all<F_CONTACT>()[0].CNT_Nom};
    }
};

TEST_F(ContactCopies, AChangeReachesEveryRecordThatNamesHimOrNone)
{
    const F_CONTACT before = create<F_CONTACT>([](F_CONTACT& contact) {
        contact.CNT_CodeContact = "GIRARD";
        contact.CNT_Nom = "GIRARD";
        contact.CNT_Adr.Telephone1 = "0241000000";
    });
    create<F_CEMET>([](F_CEMET& sender) { sender.CEM_CodeContact = "GIRARD"; });
    create<F_KES>([](F_KES& fund) {
        fund.KE_Code = 1;
        fund.KE_CodeContact = "GIRARD";
    });
    EXPECT_TRUE(premierEmploi(before));
    edit<F_PSC>([](F_PSC& company) {
        company.PS_CodeContactResponsable = company.PS_CodeContactDUCS = "GIRARD";
        company.PS_Telephone = "0241000000";
    });
    edit<F_ETA>([](F_ETA& site) { site.ET_CodeContact = "GIRARD"; });

    const QStringList unchanged = copies();
    const int writes = failEachWrite(
        [&] {
            const auto contact = openFile<F_CONTACT>();
            SPREMIERE(contact, 1);
            Transaction transaction;
            contact->CNT_Nom = "BERGER";
            contact->CNT_Adr.Telephone1 = "0241999999";
            contact->CNT_Adr.Commune = "Saumur";
            return written(SMODIFIER(contact)) &&
                   CONTACT_G_PropageContact(before, F_CONTACT(*contact)) && transaction.commit();
        },
        [&] { EXPECT_EQ(copies(), unchanged); });
    EXPECT_EQ(writes, 5);
    EXPECT_EQ(copies(), QStringList({"M. BERGER", "0241999999", "BERGER", "Saumur", "BERGER",
                                     "M. BERGER", "BERGER"}));
    EXPECT_EQ(parametresSociete().PS_NomResponsable, "M. BERGER");
}

} // namespace
} // namespace ravo::test
