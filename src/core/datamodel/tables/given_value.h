// A value that a chosen code puts in a record: the job's PCS code, the rate of a kind of loan.
#pragma once

namespace ravo {

// When the code changes, what the new one gives replaces the value. When it gives nothing, only
// what `former` had given goes: the user's own stays.
template <typename Value>
void followCode(Value& value, const Value& former, const Value& now, const Value& own = Value())
{
    if (now != Value())
        value = now;
    else if (value == former)
        value = own;
}

} // namespace ravo
