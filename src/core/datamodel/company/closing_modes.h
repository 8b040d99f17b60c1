// When the yearly total of an item or of a cumul starts again: RU_Cloture, or the low byte of
// CT_Operande3.
#pragma once

namespace ravo {

struct F_ETA;
// The last month of its own leave year; 0 when it has the company's.
int moisClotureDuSite(const F_ETA& site);

namespace ModeTotaux {

enum : int {
    AnneeDePaie = 0,
    AnneeDeConges = 1,
    SansFin = 2,
    MoisSeul = 3,
    DepuisFevrier = 4, // and so on
    DepuisJanvier = 15,
};

} // namespace ModeTotaux
} // namespace ravo
