// The numbered messages that lists and record screens share.
#pragma once

namespace ravo::MessageStandard {

constexpr int CodeUtilise = 1;
constexpr int Abandon = 2;
constexpr int FicheUtilisee = 3;
constexpr int FichierPlein = 4;
constexpr int Consultation = 14;
constexpr int SelectionMultiple = 52;

} // namespace ravo::MessageStandard
