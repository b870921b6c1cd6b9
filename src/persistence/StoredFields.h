#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <memory>
#include <ranges>
#include <type_traits>

#include "persistence/QuillarksArchive.h"

// What a class stores stands in one list, a line for each field, in the order in which archives hold them:
//
//     template <typename Self, typename Walk>
//     void Lamp::ListFields(Self& lamp, Walk& walk) {
//         walk.Field(lamp.colour);
//         walk.Field(lamp.flickers, Since::Flicker);
//         walk.Detail(lamp.flickerRate, Since::Flicker, 2);
//         walk.Other(lamp, &Lamp::WriteBulb, &Lamp::ReadBulb);
//     }
//
// A FieldWriter writes what stands there, a FieldReader reads it, and FieldLosses tell whether archives of the
// compatible version lose anything. A field that came later names the first version that holds it, and its value for
// older ones; such a value is no loss. A detail never is: it means something only together with the fields around it,
// or is found out anew. What a line cannot say is left to functions: one that writes, one that reads, and one that
// finds losses.

// Does the value hold anything that archives of the compatible version leave out?
template <typename Value>
bool NeedsNewerArchive(const Value& value) {
    if constexpr (requires { value.NeedsExtendedFormat(); }) {
        return value.NeedsExtendedFormat();
    } else if constexpr (requires { typename Value::deleter_type; }) {
        return value && NeedsNewerArchive(*value);
    } else if constexpr (requires { value.second; }) {
        return NeedsNewerArchive(value.second);
    } else if constexpr (std::ranges::range<Value>) {
        return std::ranges::any_of(value, [](const auto& element) { return NeedsNewerArchive(element); });
    } else {
        return false;
    }
}

class FieldWriter {
  public:
    explicit FieldWriter(QuillarksArchive& archive) : archive(archive) {}

    template <typename Value>
    void Field(const Value& field) {
        archive.Write(field);
    }
    template <typename Value>
    void Field(const Value& field, int32_t since, const std::type_identity_t<Value>& /*missing*/ = {}) {
        // Nobody writes archives older than the compatible ones.
        if (since <= QuillarksArchive::CompatibleVersion || archive.GetVersion() >= since) archive.Write(field);
    }
    template <typename Value>
    void Detail(const Value& field, int32_t since, const std::type_identity_t<Value>& /*missing*/ = {}) {
        Field(field, since);
    }
    // Bytes that stand as whole numbers.
    void Numbers(const auto& bytes) {
        for (const uint8_t byte : bytes) archive.Write(int32_t(byte));
    }
    template <typename Self, typename Write, typename Read, typename IsLost = int>
    void Other(const Self& object, Write write, Read /*read*/, IsLost /*isLost*/ = {}) {
        std::invoke(write, object, archive);
    }
    // What follows from the fields read so far.
    template <typename Self, typename Follow>
    void AfterReading(const Self& /*object*/, Follow /*follow*/) {}

  private:
    QuillarksArchive& archive;
};

class FieldReader {
  public:
    explicit FieldReader(QuillarksArchive& archive) : archive(archive) {}

    template <typename Value>
    void Field(Value& field) {
        archive.Read(field);
    }
    template <typename Value>
    void Field(Value& field, int32_t since, const std::type_identity_t<Value>& missing = {}) {
        if (archive.GetVersion() >= since)
            archive.Read(field);
        else
            field = missing;
    }
    template <typename Value>
    void Detail(Value& field, int32_t since, const std::type_identity_t<Value>& missing = {}) {
        Field(field, since, missing);
    }
    void Numbers(auto& bytes) {
        for (uint8_t& byte : bytes) byte = uint8_t(archive.Get<int32_t>());
    }
    template <typename Self, typename Write, typename Read, typename IsLost = int>
    void Other(Self& object, Write /*write*/, Read read, IsLost /*isLost*/ = {}) {
        std::invoke(read, object, archive);
    }
    template <typename Self, typename Follow>
    void AfterReading(Self& object, Follow follow) {
        std::invoke(follow, object, archive);
    }

  private:
    QuillarksArchive& archive;
};

class FieldLosses {
  public:
    template <typename Value>
    void Field(const Value& field) {
        any = any || NeedsNewerArchive(field);
    }
    template <typename Value>
    void Field(const Value& field, int32_t since, const std::type_identity_t<Value>& missing = {}) {
        any = any || (since > QuillarksArchive::CompatibleVersion && !(field == missing)) || NeedsNewerArchive(field);
    }
    template <typename Value>
    void Detail(const Value& /*field*/, int32_t /*since*/, const std::type_identity_t<Value>& /*missing*/ = {}) {}
    void Numbers(const auto& /*bytes*/) {}
    template <typename Self, typename Write, typename Read>
    void Other(const Self& /*object*/, Write /*write*/, Read /*read*/) {}
    template <typename Self, typename Write, typename Read, typename IsLost>
    void Other(const Self& object, Write /*write*/, Read /*read*/, IsLost isLost) {
        any = any || std::invoke(isLost, object);
    }
    template <typename Self, typename Follow>
    void AfterReading(const Self& /*object*/, Follow /*follow*/) {}

    bool any = false;
};
