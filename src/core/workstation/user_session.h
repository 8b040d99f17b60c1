// A user's stay in the program: his entry in the shared processing file, his rights, his settings
// and the audit trail. One code is connected at most once, on whatever workstation.
#pragma once

#include "core/session/presence.h"
#include "core/session/processings.h"
#include "core/session/records/F_USER.h"

#include <memory>

namespace ravo {

class UserSession {
public:
    // The user has been authenticated. Null, once he is told why, when he cannot come in.
    static std::unique_ptr<UserSession> open(const F_USER& user);

    // By "/U=" and "/P=", with the same check as the login screen; null when they do not pass.
    static std::unique_ptr<UserSession> openFromCommandLine();

    // For a guest, who works for a user whom its caller has authenticated: his rights and his audit
    // trail, with no entry and nothing written back. Null when he is unknown or cannot come in.
    static std::unique_ptr<UserSession> borrow(const QString& code);

    ~UserSession();

private:
    UserSession(Presence presence, Reservation entry)
        : presence_(std::move(presence)), entry_(std::move(entry))
    {
    }

    Presence presence_;
    Reservation entry_; // none when borrowed
};

} // namespace ravo
