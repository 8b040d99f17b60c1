#include "core/datamodel/helpers/identifiers.h"

#include "core/forms/user_settings.h"

#include <gtest/gtest.h>

namespace ravo {
namespace {

TEST(Identifiers, TheKeyOfANirCountsCorsicaAs19And18)
{
    const std::pair<const char*, const char*> keys[] = {
        {"2550814168025", "38"}, {"1850578006084", "91"}, {"185052A006084", "35"},
        {"1850519006084", "35"}, {"185052B006084", "62"}, {"1850518006084", "62"}};
    for (const auto& [nir, expected] : keys) {
        QString key;
        EXPECT_FALSE(PRG_X_CalculeCleNIR(nir, key)) << nir;
        EXPECT_EQ(key.toStdString(), expected) << nir;
        EXPECT_TRUE(PRG_X_VerifieCleNIR(nir, expected)) << nir;
        EXPECT_FALSE(PRG_X_VerifieCleNIR(nir, "12")) << nir;
        EXPECT_FALSE(PRG_X_VerifieCleNIR(nir, "")) << nir;
    }
    QString key;
    EXPECT_TRUE(PRG_X_VerifieCleNIR("185057800608", "12"));
    EXPECT_TRUE(PRG_X_CalculeCleNIR("185057800608", key));
    EXPECT_EQ(key, "97");
}

TEST(Identifiers, ASiretNeedsBothItsCheckDigitsUnlessTheCheckIsOff)
{
    EXPECT_TRUE(PRG_X_SIRETValide("73282932000074"));
    // The last passes as a whole, but its SIREN does not.
    for (const char* wrong :
         {"73282932000075", "7328293200007", "7328293200007A", "73282932100072"})
        EXPECT_FALSE(PRG_X_SIRETValide(wrong)) << wrong;

    interfaceSettings().ControleSIRET = 0;
    EXPECT_TRUE(PRG_X_SIRETValide("1"));
    interfaceSettings().ControleSIRET = 1;
}

} // namespace
} // namespace ravo
