// The standard binder: which value each record group and field number names.
#include "core/datamodel/binder/standard_binder.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_JNL.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_QUESTION.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_SEL.h"
#include "core/forms/screen_context.h"
#include "core/runtime/calendar.h"
#include "support/company/company_fixture.h"

namespace ravo {
namespace {

class Binder : public test::CompanyTest {
protected:
    ValueRef bind(int groupe, int numero, const QString& code = {})
    {
        DescripteurChamp champ;
        champ.CodeFile = groupe;
        champ.CodeChamp = numero;
        champ.Code = code;
        return ResoutAdresseChamp(owner(), champ,
                                  [this](const DescripteurChamp&) { return ValueRef(fallback); });
    }

    int fallback = 0;
};

struct Binding {
    int groupe;
    int numero;
    ValueRef field;
};

TEST_F(Binder, NumbersNameTheirFields)
{
    F_RENSSAL& fiche = files().add<F_RENSSAL>();
    F_ETA& eta = files().add<F_ETA>();
    F_KES& caisse = files().add<F_KES>();
    F_CST& constante = files().add<F_CST>();
    F_SEL& selection = files().add<F_SEL>();
    F_RENSSAL& copie = owner().temporaries().add<F_RENSSAL>();
    F_PAI& parametres = owner().temporaries().add<F_PAI>();

    const Binding bindings[] = {
        {1, 1, SocieteCourante->DonnePSC()->PS_Societe},
        {51, 1, owner().temporaries().add<F_PSC>().PS_Societe},
        {8, 127, SocieteCourante->DonnePAI()->PP_MoisEnCours},
        {58, 23, parametres.PP_.Masque[1].Justification},
        {3, 21, caisse.KE_DUCS_.P_.LimitDepot.Reference},
        {3, 124, caisse.KE_Banque_[2].Prelev.Decalage},
        {4, 75, eta.ET_Adr.Telephone1},
        {4, 99, eta.ET_AdrCaisse.Pays},
        {4, 130, eta.ET_.AT_[14].Taux},
        {4, 186, eta.ET_.EntreeMois[0]},
        {5, 3, files().add<F_SAL>()->SA_Nom},
        {9, 105, files().add<F_ETC>()->EC_Banque_[2].Taux},
        {12, 8, constante.CT_Constante2},
        {12, 51, reinterpret_cast<Byte&>(constante.CT_Constante2.data[1])},
        {18, 46, files().add<F_JNL>()->ZR_JL_Option[2].Pieces[1]},
        {24, 33, files().add<F_RUB>()->RU_Intitule},
        {74, 19, owner().temporaries().add<F_RUB>().RU_AAjouter},
        {25, 23, selection.SE_Ventil[3].BorneInf},
        {25, 33, selection.SE_Ventil[3].BorneSup},
        {28, 11, files().add<F_BMOD>()->BM_Commentaire[1]},
        {47, 4, files().add<F_HAFF>()->OR_Departement},
        {31, 3, fiche.FP_Identite_.Nom},
        {81, 3, copie.FP_Identite_.Nom},
        {31, 9, fiche.FP_Identite_.Civilite},
        {32, 74, fiche.FP_Secu_.Adr_.CodePostal},
        {33, 27, fiche.FP_Arret[2].Fin},
        {35, 62, fiche.FP_Salaire_.Effectifs[11]},
        {89, 67, copie.FP_Banque_.Sal_[1].NoCompte},
        {41, 3, fiche.FP_Fiscales_.DeductionSupp_.Taux},
        {43, 103, fiche.FP_Langue_[9].Pratique},
        {93, 242, copie.FP_UniteDeTempsBTP},
    };
    for (const auto& [groupe, numero, field] : bindings)
        EXPECT_EQ(bind(groupe, numero), field) << groupe << '/' << numero;
}

TEST_F(Binder, EveryBoundFieldLiesInItsRecordAndTakesAValue)
{
    int bound = 0;
    for (int groupe = 2; groupe <= 47; ++groupe) {
        if (groupe == 8 || groupe == 29)
            continue;
        const int file = groupe >= 31 && groupe <= 43 ? 11 : groupe;
        const RecordBytes record = files().add(file).buffer();
        for (int numero = 0; numero <= 255; ++numero) {
            const ValueRef field = standardField(owner(), groupe, numero).value_or(ValueRef());
            if (!field)
                continue;
            SCOPED_TRACE(testing::Message() << groupe << '/' << numero);
            ++bound;
            ASSERT_GE(field.bytes().data(), record.data() + sizeof(RecordPosition));
            ASSERT_LE(std::to_address(field.bytes().end()), std::to_address(record.end()));
            if (field.isText()) {
                EXPECT_TRUE(field.setText(u"é") && field.text() == u"é");
            } else if (field.type() != ValueRef::Type::Bytes) {
                EXPECT_TRUE(field.setNumber(42) && field.number() == 42);
            }
        }
    }
    EXPECT_GT(bound, 1000);
}

TEST_F(Binder, WhatItDoesNotKnowGoesToTheFallback)
{
    files().add<F_HAFF>();
    for (const auto& [groupe, numero] : {std::pair{47, 10},
                                         {24, 43},
                                         {11, 1},
                                         {29, 1},
                                         {49, 1},
                                         {61, 1},
                                         {99, 1},
                                         {200, 1},
                                         {34, 41},
                                         {84, 50},
                                         {43, 164},
                                         {58, 132},
                                         {254, 7}})
        EXPECT_EQ(bind(groupe, numero), ValueRef(fallback)) << groupe << '/' << numero;
}

TEST_F(Binder, SomeNumbersBindNothing)
{
    owner().temporaries().add<F_PAI>();
    files().add<F_ETC>();
    // The last is a field of a file that the owner does not hold.
    for (const auto& [groupe, numero] : {std::pair{0, 4},
                                         {48, 1},
                                         {98, 1},
                                         {255, 1},
                                         {38, 1},
                                         {43, 71},
                                         {43, 126},
                                         {58, 27},
                                         {9, 112},
                                         {24, 33}})
        EXPECT_FALSE(bind(groupe, numero)) << groupe << '/' << numero;
}

TEST_F(Binder, ANameFindsItsValueAndGivesHandlersItsNumbers)
{
    installStandardBinder();
    ContexteEcran contexte;
    F_ETA& stored = contexte.files().add<F_ETA>();
    F_QUESTION& question = contexte.files().add<F_QUESTION>();
    contexte.files().add<F_RENSSAL>();
    F_RENSSAL& edited = contexte.temporaries().add<F_RENSSAL>();
    contexte.files().add<F_SAL>();
    F_SAL row, other;
    contexte.bindRecord(row);
    contexte.bindRecord(other, "superieur");
    contexte.bind("total", fallback);

    const std::pair<QString, Binding> cases[] = {
        {"F_ETA.ET_Adr.Telephone1", {4, 75, stored.ET_Adr.Telephone1}},
        {"F_ETA.ET_.AT_[14].Taux", {4, 130, stored.ET_.AT_[14].Taux}},
        {"F_RENSSAL.FP_Naissance_.Date", {82, 11, edited.FP_Naissance_.Date}},
        {"F_PSC.PS_Societe", {1, 1, SocieteCourante->DonnePSC()->PS_Societe}},
        {"F_QUESTION.QUEST_Code", {0, 0, question.QUEST_Code}},
        {"F_SAL.SA_Nom", {5, 3, row.SA_Nom}},
        {"superieur.SA_Nom", {0, 0, other.SA_Nom}},
        {"total", {0, 0, fallback}},
        {"totale", {}},
        {"F_ETA.ET_Adr", {}},
        {"F_ETA.ET_.AT_[99].Taux", {}},
        {"F_RUB.RU_Intitule", {24, namedField("F_RUB.RU_Intitule").numero, {}}}, // not held
    };
    for (const auto& [name, expected] : cases) {
        SCOPED_TRACE(name.toStdString());
        DescripteurChamp champ;
        champ.NomDonnee = name;
        contexte.giveNumbers(champ);
        EXPECT_TRUE(contexte.resolve(champ) == expected.field);
        EXPECT_EQ(champ.CodeFile, expected.groupe);
        EXPECT_EQ(champ.CodeChamp, expected.numero);
    }
}

TEST_F(Binder, ProgramValues)
{
    EXPECT_EQ(bind(254, 0, "B").text(), "RVO");
    EXPECT_EQ(bind(254, 5).text(), parametresSociete().PS_Raison.text());
    EXPECT_EQ(bind(58, 130).integer(), DonneDateDuJour());
    EXPECT_EQ(bind(0, 11).bytes().size(), sizeof(F_RENSSAL));
}

} // namespace
} // namespace ravo
