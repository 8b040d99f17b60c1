// The assistant that converts the payroll currency (command 384).
#pragma once

namespace ravo {

void registerCurrencyConversion();

} // namespace ravo
