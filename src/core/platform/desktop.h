// The user's desktop: document types, the web browser, the system account.
#pragma once

#include <QString>

namespace ravo {

struct DocumentType {
    const char* extension; // ".RVB"
    const char* name;      // "CV30RVO"
    const char* description;
    const char* icon;
    bool inMenu = false; // whose entry starts the program from the desktop's menu too
};

// Writes, or removes, the user's MIME type and desktop entry that open such files with `program`.
void OREGISTR_AssocieExtension(const DocumentType& type, const QString& program,
                               const QString& folder);
void OREGISTR_SupprimeAssociation(const DocumentType& type);

// The program that opens web pages; empty when there is none.
QString UTIL_FindPathKey();

// Starts `browser`, or the usual one, with the address as its only argument and no shell.
bool OREGISTR_ExecWEBExplorer(const QString& browser, const QString& address);

// The account that runs the program, asked of the system and not of the environment.
QString systemAccount();

} // namespace ravo
