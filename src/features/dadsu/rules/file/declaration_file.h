// The file of a declaration, for the administration: one rubric to a line,
// S41.G01.00.010,'Menuisier'.
#pragma once

#include "features/dadsu/rules/file/declaration_records.h"

namespace ravo {

// What a declaration would be refused for, or what is only to be looked at.
struct AnomalieDADSU {
    QString qui;
    QString rubrique; // its identifier; empty when the anomaly is about none
    QString libelle;
    QString message;
    bool refusee = true;
};

struct ControleDADSU {
    bool lu = false; // the declaration was read to its end
    std::vector<AnomalieDADSU> anomalies;
    QStringList nonDeclares; // the data that no rubric declares
};
ControleDADSU checkDeclaration(const BaseDADSU& base, int declaration);

// Null, or why these declarations have no file.
const char* refusDeTransfert(int genre);

// In the folder of the transfers: "DEMO-DADSU-2026-1.TXT", by the year and the
// declaration's number: another of the same year has a file of its own.
QString cheminFichierDADSU(const BaseDADSU& base, int declaration);

// Empty when it is written, else why it is not. Check the declaration first.
[[nodiscard]] QString writeFichierDADSU(const BaseDADSU& base, int declaration,
                                        const QString& chemin);

} // namespace ravo
