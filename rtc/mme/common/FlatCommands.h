#pragma once

#include "rtc/mme/MmeCommands.h"
#include "rtc/src/util/Result.h"

#include <tuple>
#include <type_traits>

// Commands for flat functions, whose signature follows from the function's parameters: a word for a text, and a number
// for anything else.
namespace rtc {
namespace flat_commands {

template <class Parameter>
constexpr bool IsNumber = std::is_arithmetic_v<std::remove_cvref_t<Parameter>>;

template <class... Parameters>
inline constexpr char Signature[] = {(IsNumber<Parameters> ? 'd' : 's')..., '\0'};

struct Position {
    size_t word = 0;
    size_t number = 0;
};

template <class Parameter>
std::remove_cvref_t<Parameter> take(const CommandArguments& given, Position& next) {
    if constexpr (IsNumber<Parameter>)
        return static_cast<std::remove_cvref_t<Parameter>>(int32_t(given.numbers[next.number++]));
    else
        return given.words[next.word++];
}

template <class... Parameters>
std::tuple<std::remove_cvref_t<Parameters>...> takeAll([[maybe_unused]] const CommandArguments& given) {
    [[maybe_unused]] Position next;
    // Braces are evaluated from left to right.
    return {take<Parameters>(given, next)...};
}

/// Empty for a function that gives nothing.
template <class Function, class Arguments>
std::string resultOf(Function&& function, const Arguments& arguments) {
    if constexpr (std::is_void_v<decltype(std::apply(function, arguments))>)
        return std::apply(function, arguments), std::string();
    else
        return std::to_string(std::apply(function, arguments));
}

} // namespace flat_commands

/// The line gives all arguments.
template <class Result, class... Parameters>
Command plainCommand(Result (*function)(Parameters...)) {
    return {flat_commands::Signature<Parameters...>, [=](const CommandArguments& given) {
                return flat_commands::resultOf(function, flat_commands::takeAll<Parameters...>(given));
            }};
}

/// The first argument is given here, and the line gives the others.
template <class First, class Result, class Parameter, class... Parameters>
Command boundCommand(const First& first, Result (*function)(Parameter, Parameters...)) {
    return {flat_commands::Signature<Parameters...>, [=](const CommandArguments& given) {
                return flat_commands::resultOf(std::bind_front(function, first),
                                               flat_commands::takeAll<Parameters...>(given));
            }};
}

/// The first argument is the stream for which the file is run, and the line gives the others.
template <class... Parameters>
Command streamCommand(int (*function)(uint32_t, Parameters...)) {
    return {flat_commands::Signature<Parameters...>, [=](const CommandArguments& given) {
                return flat_commands::resultOf(std::bind_front(function, given.stream),
                                               flat_commands::takeAll<Parameters...>(given));
            }};
}

/// The line gives an address and a port, and the result line is the new stream's id.
template <class Text>
Command openCommand(int (*open)(Text, uint32_t, uint32_t&)) {
    return {"sd", [=](const CommandArguments& given) {
                uint32_t id = 0;
                return open(given.words[0], given.numbers[0], id) == ZOS_OK ? std::optional(std::to_string(id))
                                                                            : std::nullopt;
            }};
}

/// The result line is a text about the stream.
inline Command textCommand(std::optional<std::string> (*function)(uint32_t)) {
    return {"", [=](const CommandArguments& given) { return function(given.stream); }};
}

/// The line gives a codec's name, and the result line is the given fields of its record.
template <class Text, class Codec, class... Fields>
Command getCodecCommand(int (*get)(uint32_t, Text, Codec&), Fields Codec::*... fields) {
    return {"s", [=](const CommandArguments& given) -> std::optional<std::string> {
                Codec codec;
                if (get(given.stream, given.words[0], codec) != ZOS_OK)
                    return std::nullopt;
                return ((" " + std::to_string(uint32_t(codec.*fields))) + ...).substr(1);
            }};
}

/// The line gives a codec's name and new values for the given fields of its record.
template <class Text, class Codec, class Set, class... Fields>
Command setCodecCommand(int (*get)(uint32_t, Text, Codec&), Set set, Fields Codec::*... fields) {
    return {flat_commands::Signature<Text, Fields...>,
            [=](const CommandArguments& given) -> std::optional<std::string> {
                Codec codec;
                if (get(given.stream, given.words[0], codec) != ZOS_OK)
                    return std::nullopt;
                std::tie(codec.*fields...) = flat_commands::takeAll<Fields...>(given);
                return std::to_string(set(given.stream, codec));
            }};
}

} // namespace rtc
