#pragma once
// Operations of a component that other players' machines may call. The component derives from NetCallable
// and lists them:
//     CALLS(RPC_SetBusted, ApplyDamageRPC)
// Argument types come from the functions; a last parameter `const MessageInfo&` tells who called.
#include "engine/core/Fields.h"
#include "engine/net/Session.h"

#include <tuple>

struct IncomingCall {
    std::string_view name;
    std::span<const uint8_t> arguments;
    const MessageInfo& info;
};

struct NetCallable {
    virtual ~NetCallable() = default;
    virtual bool TakeCall(const IncomingCall&) = 0; // false: it lists no such name; throws BadMessage for other types
};

namespace netCalls {
template<class A> A Take(ByteReader& in, const IncomingCall& call)
{
    if constexpr (std::is_same_v<A, MessageInfo>) return call.info;
    else return TakeValue<A>(in);
}

template<class... A> std::tuple<std::decay_t<A>...> TakeAll(const IncomingCall& call)
{
    constexpr int wanted = (0 + ... + int(!std::is_same_v<std::decay_t<A>, MessageInfo>));
    try {
        ByteReader in(call.arguments);
        if (in.Read<uint8_t>() != wanted) throw WrongType();
        std::tuple<std::decay_t<A>...> values{Take<std::decay_t<A>>(in, call)...}; // braces: from left to right
        return values;
    } catch (const BytesEnded&) {
        throw WrongType();
    }
}

template<class T, class Owner, class R, class... A>
bool Run(T& self, R (Owner::*method)(A...), const IncomingCall& call)
{
    auto values = TakeAll<A...>(call);
    std::apply([&](auto&... value) { (self.*method)(value...); }, values);
    return true;
}

template<class Base, class T> bool RunOfBase(T& self, const IncomingCall& call)
{
    if constexpr (std::is_void_v<Base>) return false;
    else return self.Base::TakeCall(call);
}

template<class... A> Bytes Pack(const A&... arguments)
{
    ByteWriter out;
    out.Write(uint8_t(sizeof...(A)));
    (PutValue(out, arguments), ...);
    return std::move(out.bytes);
}
} // namespace netCalls

#define CALLS(...) MORE_CALLS(void, __VA_ARGS__)
#define MORE_CALLS(Base, ...) /* beside those that the base class lists */                                             \
public:                                                                                                                \
    bool TakeCall(const IncomingCall& call_) override                                                                  \
    {                                                                                                                  \
        __VA_OPT__(FIELDS_EXPAND(CALLS_EACH(__VA_ARGS__)))                                                             \
        return netCalls::RunOfBase<Base>(*this, call_);                                                                \
    }
#define CALLS_EACH(method, ...)                                                                                        \
    if (call_.name == #method) return netCalls::Run(*this, &std::remove_reference_t<decltype(*this)>::method, call_);  \
    __VA_OPT__(CALLS_AGAIN FIELDS_PARENS(__VA_ARGS__))
#define CALLS_AGAIN() CALLS_EACH
