#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <tuple>

#include "persistence/PersistentObject.h"

// The kind of an agent, and with its event one script of that kind. As a pattern, 0 stands for any value.
class Classifier : public PersistentObject {
  public:
    Classifier() = default;
    Classifier(int32_t family, int32_t genus, int32_t species, int32_t event = 0)
        : family(family), genus(genus), species(species), event(event) {}

    const char* GetClassName() const override { return "Classifier"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    int32_t Family() const { return family; }
    int32_t Genus() const { return genus; }
    int32_t Species() const { return species; }
    int32_t Event() const { return event; }
    void SetEvent(int32_t number) { event = number; }

    // "2 15 1000", or with the event "2 15 1000 0".
    std::string Format(bool withEvent = false) const;
    // Adds " (name)" when the catalogue has a help name for the kind.
    void AppendHelpName(std::string& text) const;

    // Does the candidate fit this pattern? Events are not compared.
    bool Matches(const Classifier& candidate) const {
        return (family == 0 || family == candidate.family) && (genus == 0 || genus == candidate.genus) &&
               (species == 0 || species == candidate.species);
    }
    bool operator==(const Classifier& other) const {
        return family == other.family && genus == other.genus && species == other.species && event == other.event;
    }
    bool operator<(const Classifier& other) const { return AsKey() < other.AsKey(); }

  private:
    std::tuple<uint32_t, uint32_t, uint32_t, uint32_t> AsKey() const {
        return {uint32_t(family), uint32_t(genus), uint32_t(species), uint32_t(event)};
    }

    int32_t family = 0;
    int32_t genus = 0;
    int32_t species = 0;
    int32_t event = 0;
};

template <>
struct std::hash<Classifier> {
    size_t operator()(const Classifier& kind) const {
        uint64_t value = uint32_t(kind.Family());
        for (const int32_t next : {kind.Genus(), kind.Species(), kind.Event()})
            value = (value ^ (value >> 29)) * 0x9E3779B97F4A7C15ull + uint32_t(next);
        return value ^ (value >> 32);
    }
};

// The most specific catalogue tag of that name for the kind ("Agent Help 2 15 1000", then "2 15 0", then "2 0 0");
// empty when there is none.
std::string FindClassifierTag(std::string_view name, int32_t family, int32_t genus, int32_t species);
