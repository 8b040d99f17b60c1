// What closed payslips forgot to keep of his salary for the first days of a stoppage.
#pragma once

namespace ravo {

struct ContexteEvaluation;

struct MaintienOublie {
    double salaire = 0;
    double indemnites = 0; // gross, that pay a part of it
};

// What the law had closed payslips keep for the first days of a stoppage that the open one goes on
// with: they had no line for it, or it was too short by then, and none has made up for it since.
MaintienOublie maintienOublie(ContexteEvaluation& contexte);

} // namespace ravo
