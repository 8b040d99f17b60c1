// What keeps a record from being deleted, and how the user is told.
#include "core/datamodel/links/references.h"

#include "core/database/transaction.h"
#include "core/datamodel/records/F_ENTREVAL.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_POSTE.h"
#include "core/datamodel/records/F_PREVOYANCE.h"
#include "core/datamodel/records/F_RUB.h"
#include "support/company/company_fixture.h"

namespace ravo::test {
namespace {

class References : public CompanyTest {
protected:
    template <DictionaryRecord R>
    static std::string useOf(const R& record)
    {
        const std::optional<Emploi> emploi = premierEmploi(record);
        return emploi ? emploi->text().toStdString() : "";
    }

    F_KES fund(int code, const char* title, int groupedWith = 0)
    {
        return create<F_KES>([=](F_KES& caisse) {
            caisse.KE_Code = code;
            caisse.KE_Intitule1 = title;
            caisse.KE_DUCS_.P_.CaisseRegroupement = groupedWith;
        });
    }
};

TEST_F(References, AFundThatAnotherIsGroupedWithIsKept)
{
    const F_KES alone = fund(1, "URSSAF", 1);
    EXPECT_EQ(useOf(alone), "") << "its own grouping does not count";
    // Nor does that of its copy by an establishment, which goes with it.
    create<F_ETC>([](F_ETC& copie) {
        copie.ET_Code = "1";
        copie.KE_CodeCaisse = copie.EC_PDUCS_.CaisseRegroupement = 1;
    });
    EXPECT_EQ(useOf(alone), "");

    create<F_PREVOYANCE>([](F_PREVOYANCE& contrat) {
        contrat.CP_Code = "PREV";
        contrat.CP_Intitule = "Cadres";
        contrat.CP_Caisse = 2;
    });
    EXPECT_EQ(useOf(fund(2, "Prévoyance", 1)), "Contrats de prévoyance : PREV - Cadres");
    EXPECT_EQ(useOf(alone), "Caisses de cotisations : 2 - Prévoyance");
    Transaction transaction;
    ASSERT_TRUE(deleteDependances(alone) && transaction.commit());
    EXPECT_TRUE(all<F_ETC>().empty());
    EXPECT_EQ(all<F_KES>().size(), 2u);
}

TEST_F(References, WhatClosedPayslipsAndInterviewsNameIsKept)
{
    const int numero = hire("0001", "DUPONT");
    const F_RUB item = create<F_RUB>([](F_RUB& rubrique) { rubrique.RU_Rubrique = 2100; });
    EXPECT_EQ(useOf(item), "");
    create<F_HCOT>([=](F_HCOT& paid) {
        paid.SA_No_Salarie = numero;
        paid.HC_Rubrique = 2100;
    });
    EXPECT_EQ(useOf(item), "Historiques rubriques (Cotis.) : 0001 - DUPONT");

    const F_POSTE poste = create<F_POSTE>([](F_POSTE& each) {
        each.PCC_Type = 1;
        each.PCC_Poste = "SOUDEUR";
    });
    EXPECT_EQ(useOf(poste), "");
    create<F_ENTREVAL>([](F_ENTREVAL& entretien) {
        entretien.SA_Matricule = "0001";
        entretien.ECC_Poste = "SOUDEUR";
    });
    EXPECT_EQ(useOf(poste), "Entretiens d'évaluation : 0001 - DUPONT");
}

} // namespace
} // namespace ravo::test
