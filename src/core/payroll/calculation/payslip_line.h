// Programs that drive this one from outside include it by this name.
#pragma once

#include "core/payroll/constants/payslip_line.h"
