// The same questions and answers as ChoisitCodeParNature, for codes that only one screen knows how
// to search, to pick and to create.
#pragma once

#include "core/session/choosers.h"

namespace ravo {

IssueCode choisitCodeAvec(const Chooser& chooser, const DemandeCode& demande);

} // namespace ravo
