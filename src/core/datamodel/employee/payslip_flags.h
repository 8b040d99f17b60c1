// The bits of HA_FlagsBulletin, which says what has become of a closed payslip.
#pragma once

#include "core/runtime/stored_types.h"

namespace ravo {

constexpr Byte bulletinTransfere = 0x01; // its entries are in the books
constexpr Byte enMonnaieEquivalence = 0x02;
constexpr Byte bulletinSansJours = 0x04; // he had left before its period, so it pays no day
constexpr Byte corrigeDepuisSonTransfert = 0x08;
// The four high bits count the months by which it was late, up to the last value: that many or more
// (core/payroll/employees/late_payslips.h).
constexpr int bitDuRetard = 4, plusLongRetard = 15;

} // namespace ravo
