// The coherence check on sound companies, and on each kind of damage.
#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_ANA.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_BNSMOD.h"
#include "core/datamodel/records/F_COTSAL.h"
#include "core/datamodel/records/F_CPX.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_DIP.h"
#include "core/datamodel/records/F_ECR.h"
#include "core/datamodel/records/F_ENF.h"
#include "core/datamodel/records/F_ENT.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_HST_CONTRAT.h"
#include "core/datamodel/records/F_MOD.h"
#include "core/datamodel/records/F_MUL.h"
#include "core/datamodel/records/F_PER.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/maintenance/checks/coherence_check.h"
#include "core/runtime/dates.h"
#include "support/core/recorded_interaction.h"
#include "support/database/read_faults.h"
#include "support/sample/sample_fixture.h"

#include <QDir>

namespace ravo::test {
namespace {

// Runs one step, or all of them, and answers the lines of the list.
QStringList check(int step = 0)
{
    EtapesDeCoherence etapes;
    etapes.coche(step == 0);
    if (step > EtapesDeCoherence::premieres)
        etapes.serie2.set(step - EtapesDeCoherence::premieres - 1);
    else if (step > 0)
        etapes.serie1.set(step - 1);
    const BilanCoherence bilan = controlCoherence(etapes, [](const QString& titre, int faits, int) {
        EXPECT_FALSE(titre.isEmpty());
        return faits > 0;
    });
    QFile list(FichierErreursCoherence());
    EXPECT_TRUE(list.open(QIODevice::ReadOnly));
    const QStringList lines = QString::fromUtf8(list.readAll()).split("\r\n", Qt::SkipEmptyParts);
    EXPECT_EQ(bilan, lines.isEmpty() ? BilanCoherence::SansErreur : BilanCoherence::AvecErreurs);
    return lines;
}

std::string text(const QStringList& lines)
{
    return lines.join('\n').toStdString();
}

TEST(CoherenceCheck, FindsNothingInASoundCompany)
{
    RecordedInteraction user;
    for (const SampleCompany company : {SampleCompany::Demo, SampleCompany::Annual}) {
        const OpenSample sample(company);
        EXPECT_EQ(text(check()), "");
    }
}

// The place of a record that has no code, as a line gives it.
QString placeOf(RecordNumber number)
{
    return QString("%1 %2").arg(number & 0xFFFF).arg(number >> 16);
}

template <DictionaryRecord R>
using Change = std::function<void(R&)>;

// Changes the first record of a file, and answers it.
template <DictionaryRecord R>
R damage(const Change<R>& change)
{
    const File<R> file = openFile<R>();
    EXPECT_TRUE(hasRecord(SPREMIERE(file, 1))) << R::table().name;
    change(*file);
    EXPECT_TRUE(written(SMODIFIER(file))) << R::table().name;
    return *file;
}

// Creates a record, and answers its place.
template <DictionaryRecord R>
QString create(const Change<R>& fill)
{
    const File<R> file = openFile<R>();
    fill(*file);
    EXPECT_TRUE(written(SCREER(file))) << R::table().name;
    return placeOf(file.recordNumber());
}

// A record that hangs on an employee who does not exist.
template <DictionaryRecord R>
QString orphan()
{
    return create<R>([](R& fiche) { fiche.SA_Matricule = "ZZZZ"; });
}

struct Damage {
    int step;
    std::function<QStringList()> cause; // answers the lines that it must give
    int left = -1;                      // how many of them a second check still gives; -1 for all
};

const std::vector<Damage> damages{
    {1,
     [] {
         const QString code = damage<F_ETA>([](F_ETA& fiche) {
                                  fiche.CO_Convention = "ABSENTE";
                                  fiche.ET_Caisse = "CPAM";
                                  fiche.KE_Caisse = 999;
                              }).ET_Code;
         return QStringList{"Établissement " + code +
                                " : la convention collective ABSENTE n'existe pas",
                            "Établissement " + code + " : la caisse 999 n'existe pas"};
     }},
    {2,
     [] {
         create<F_CST>([](F_CST& fiche) {
             fiche.CT_Code = "^^ESSAI";
             fiche.CT_TypeCst = 1;
             fiche.CT_Constante2 = Operand::ofCode(u"ABSENTE");
         });
         create<F_CST>([](F_CST& fiche) {
             fiche.CT_Code = "ESSAI";
             fiche.CT_TypeCst = 9;
             fiche.CT_Constante1 = Operand::ofValue(12.9);
         });
         return QStringList{"Constante ESSAI : la rubrique 12 n'existe pas",
                            "Constante ^^ESSAI : ce code est réservé aux tests et aux barèmes",
                            "Constante ^^ESSAI : la constante ABSENTE n'existe pas"};
     }},
    {3,
     [] {
         const int rubrique = damage<F_RUB>([](F_RUB& fiche) {
                                  fiche.RU_Elements_.TauxPat = Operand::ofCode(u"ABSENTE");
                              }).RU_Rubrique;
         return QStringList{
             QString("Rubrique %1 : la constante ABSENTE n'existe pas").arg(rubrique)};
     }},
    {4,
     [] {
         const QString matricule =
             damage<F_SAL>([](F_SAL& salarie) { salarie.SA_Nom = "AUTRE"; }).SA_Matricule;
         return QStringList{"Salarié " + matricule +
                            " : le nom diffère entre la liste et la fiche de personnel"};
     }},
    {5,
     [] {
         const QString start = "Fiche de personnel " + damage<F_RENSSAL>([](F_RENSSAL& fiche) {
                                                           fiche.FP_Etab_.TypeDEntree = "ABSENT";
                                                           fiche.FP_NbDiplome = 9;
                                                       }).SA_Matricule +
                               " : ";
         return QStringList{start + "le type d'entrée ABSENT n'existe pas",
                            start + "le nombre de diplômes n'est pas celui de leurs fiches"};
     }},
    {6,
     [] {
         return QStringList{"Autres employeurs des salariés (fiche " + orphan<F_MUL>() +
                            ") : le salarié ZZZZ n'existe pas"};
     }},
    {7,
     [] {
         return QStringList{"Permis de conduire des salariés (fiche " + orphan<F_PER>() +
                            ") : le salarié ZZZZ n'existe pas"};
     }},
    {8,
     [] {
         return QStringList{"Diplômes des salariés (fiche " + orphan<F_DIP>() +
                            ") : le salarié ZZZZ n'existe pas"};
     }},
    {9,
     [] {
         return QStringList{"Enfants des salariés (fiche " + orphan<F_ENF>() +
                            ") : le salarié ZZZZ n'existe pas"};
     }},
    {10,
     [] {
         return QStringList{"Historiques administratifs (fiche " + orphan<F_HST_CONTRAT>() +
                            ") : le salarié ZZZZ n'existe pas"};
     }},
    {11,
     [] {
         const QString compte =
             damage<F_CPX>([](F_CPX& fiche) { fiche.CX_Collectif = "999"; }).CX_Compte;
         return QStringList{"Compte auxiliaire " + compte +
                            " : le compte général 999 n'existe pas"};
     },
     0},
    {12,
     [] {
         const auto part = [](int genre, const char* code, int plan, const char* section) {
             return "Ventilations analytiques (fiche " + create<F_VAN>([&](F_VAN& fiche) {
                        fiche.VA_Ventilation = Byte(genre);
                        fiche.VA_CptGeneraux = code;
                        fiche.AXE_Code = Byte(plan);
                        fiche.VA_CptAnalytique = section;
                    }) +
                    ") : ";
         };
         const QString unit = part(3, "ZZZZ", 0, "ZZZ");
         const QString establishment = part(5, "ZZZZ", 0, "ZZZ");
         return QStringList{
             unit + "ce code d'unité ou de service n'existe pas : ZZZZ",
             unit + "la section analytique n'existe pas (ZZZZ)",
             establishment + "ce code de nature de contrat ou d'établissement n'existe pas : ZZZZ",
             establishment + "la section analytique n'existe pas (ZZZZ)"};
     }},
    {13,
     [] {
         const QString start = "Pièces comptables (fiche " + create<F_ENT>([](F_ENT& piece) {
                                   piece.PC_TypeEcriture = 1;
                                   piece.JL_Journal = "ZZZ";
                               }) +
                               ") : ";
         return QStringList{start + "ce n'est pas un modèle de pièce",
                            start + "le journal ZZZ n'existe pas"};
     }},
    {14,
     [] {
         const QString start = "Lignes des pièces comptables (fiche " +
                               placeOf(damage<F_ECR>([](F_ECR& ligne) {
                                           ligne.ZR_EG_NoPiece = 9999;
                                           ligne.CX_Compte = "ZZZ";
                                       }).NoEnreg) +
                               ") : ";
         return QStringList{start + "la pièce 9999 n'existe pas",
                            start + "le compte auxiliaire ZZZ n'existe pas"};
     }},
    {15,
     [] {
         const QString start = "Montants des pièces comptables (fiche " +
                               create<F_MOD>([](F_MOD& montant) {
                                   montant.MO_NoLien = 9999;
                                   montant.MO_TypeElement = 2;
                                   montant.MO_CodeElement = "ABSENTE";
                               }) +
                               ") : ";
         return QStringList{start + "la constante ABSENTE n'existe pas",
                            start + "la ligne de la pièce n'existe pas"};
     }},
    {16,
     [] {
         const QString start = "Parts analytiques des pièces comptables (fiche " +
                               create<F_ANA>([](F_ANA& part) {
                                   part.ZR_EA_NoLien = 9999;
                                   part.EA_CompteGeneral = "ZZZ";
                                   part.CA_Compte = "ZZZZ";
                               }) +
                               ") : ";
         return QStringList{start + "le compte général ZZZ n'existe pas",
                            start + "la section analytique n'existe pas (ZZZZ)",
                            start + "la ligne de la pièce n'existe pas"};
     }},
    {17,
     [] {
         // A contribution, on a date when nobody was paid, with another employee's number.
         const QString place = create<F_HBNS>([](F_HBNS& ligne) {
             ligne.SA_Matricule = "0002";
             ligne.SA_No_Salarie = 60000;
             ligne.HB_Rubrique = 4100;
             ligne.HB_Date = JourDepuisDate(15, 3, 2020);
         });
         const QString start = "Historique des bruts et des nets (fiche " + place;
         return QStringList{start + ") : le salarié 0002 a un autre numéro interne",
                            start + ") : la rubrique 4100 n'est ni un brut ni un net",
                            start + " 0002 4100 200315) : le salarié n'a pas d'affectation à cette "
                                    "date (fiche, matricule, code et date en aammjj)"};
     }},
    {18,
     [] {
         const QString place = create<F_HCOT>([](F_HCOT& ligne) {
             ligne.SA_Matricule = "ZZZZ";
             ligne.SA_No_Salarie = 60000;
             ligne.HC_Rubrique = 100;
             ligne.HC_Date = JourDepuisDate(15, 3, 2020);
         });
         const QString start = "Historique des cotisations (fiche " + place;
         return QStringList{start + ") : le salarié ZZZZ n'existe pas",
                            start + ") : la rubrique 100 n'est pas une cotisation",
                            start + "  100 200315) : le salarié n'a pas d'affectation à cette date "
                                    "(fiche, matricule, code et date en aammjj)"};
     }},
    {19,
     [] {
         // From 256 on, only the employee is looked at.
         const auto line = [](int cumul) {
             return "Historique des constantes (fiche " + create<F_HCUM>([=](F_HCUM& ligne) {
                        ligne.SA_Matricule = "ZZZZ";
                        ligne.SA_No_Salarie = 60000;
                        ligne.HU_Constante = cumul;
                        ligne.HU_Date = JourDepuisDate(15, 3, 2020);
                    });
         };
         const QString low = line(210);
         return QStringList{low + ") : le salarié ZZZZ n'existe pas",
                            low + ") : la constante 210 n'existe pas",
                            low + "  210 200315) : le salarié n'a pas d'affectation à cette date "
                                  "(fiche, matricule, code et date en aammjj)",
                            line(256) + ") : le salarié ZZZZ n'existe pas"};
     }},
    {20,
     [] {
         const QString start = "Historique des affectations (fiche " +
                               placeOf(damage<F_HAFF>([](F_HAFF& ligne) {
                                           ligne.OR_Departement = "   ";
                                           ligne.OR_Unite = "ZZZ";
                                           ligne.ET_Etablissement = "ZZZZZ";
                                       }).NoEnreg) +
                               ") : ";
         return QStringList{start + "ce code de service ou d'unité n'existe pas : ZZZ",
                            start + "l'établissement ZZZZZ n'existe pas"};
     },
     1},
    {21,
     [] {
         const F_SAL salarie = damage<F_SAL>([](F_SAL&) {});
         create<F_COTSAL>([&](F_COTSAL& ligne) {
             ligne.SA_No_Salarie = salarie.SA_No_Salarie;
             ligne.CB_Numero = 9998;
         });
         return QStringList{"Bulletin du salarié " + salarie.SA_Matricule +
                            " : la rubrique 9998 n'existe pas"};
     }},
    {22,
     [] {
         const F_BMOD modele = damage<F_BMOD>([](F_BMOD&) {});
         create<F_BNSMOD>([&](F_BNSMOD& ligne) {
             ligne.RM_NumMod = UInt16(modele.BM_CompteurNumero);
             ligne.RM_Numero = 9999;
         });
         create<F_BMOD>([](F_BMOD& vide) { vide.BM_Code = 999; });
         return QStringList{
             QString("Bulletin modèle %1 : la rubrique 9999 n'existe pas").arg(modele.BM_Code),
             "Bulletin modèle 999 : il n'a aucune ligne"};
     }},
};

TEST(CoherenceCheck, NamesEachDamageAndRepairsOnlyWhatItCan)
{
    RecordedInteraction user;
    const OpenSample sample;
    for (const auto& [step, cause, left] : damages) {
        const Transaction undone;
        const QStringList expected = cause();
        EXPECT_EQ(text(check(step)), text(expected)) << "step " << step;
        EXPECT_EQ(text(check(step)), text(left < 0 ? expected : expected.first(left)))
            << "step " << step << " again";
    }
    EXPECT_EQ(text(check()), "");
    EXPECT_TRUE(user.messages.empty());
}

// A company that could not be read must not pass for sound, and the rest is still checked.
TEST(CoherenceCheck, TellsWhatItCouldNotRead)
{
    RecordedInteraction user;
    const OpenSample sample;
    for (const int step : {1, 22}) {
        EtapesDeCoherence etapes;
        step == 1 ? etapes.serie1.set(0) : etapes.serie2.set(6);
        const auto isSound = [&] {
            return controlCoherence(etapes, [](const QString&, int, int) { return true; }) ==
                   BilanCoherence::SansErreur;
        };
        failEachRead(isSound, [&] { EXPECT_FALSE(std::exchange(user.errors, {}).empty()); });
    }
}

TEST(CoherenceCheck, SaysWhyThereIsNoList)
{
    RecordedInteraction user;
    const OpenSample sample;
    ASSERT_TRUE(QDir().mkpath(FichierErreursCoherence() + "/occupied"));
    EXPECT_EQ(controlCoherence({}, [](const QString&, int, int) { return true; }),
              BilanCoherence::NonFait);
    EXPECT_EQ(user.messages.size(), 1);
}

} // namespace
} // namespace ravo::test
