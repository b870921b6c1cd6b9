#pragma once

#include "agents/kinds/CompoundAgent.h"

// A compound agent with a cabin, in which other agents travel.
class Vehicle : public CompoundAgent {
  public:
    // For an archive to fill.
    Vehicle();
    Vehicle(const Classifier& kind, const FilePath& gallery, int32_t imageCount, int32_t firstImage, int32_t plane);

    const char* GetClassName() const override { return "Vehicle"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;
    void DetachLinks() override;

    void Update() override;
    bool SetAttributes(uint32_t newAttributes) override;
    void SetCameraShy(bool isShy) override;

    // --- The cabin ---

    FloatRect GetCabin() const override;
    int32_t GetCabinRoom() const override { return cabinRoom; }
    bool HasRoomFor(const Agent& agent) const override;
    int32_t GetCarriedPlane() const override { return GetPlane(0) + cabinPlane; }
    void ApplyPlane(int32_t plane) override;
    void UpdateDependentLayers() override;

    // --- Passengers ---

    bool CanCarry(const AgentHandle& agent) override;
    void PickUp(const AgentHandle& agent) override;
    void Drop(const AgentHandle& agent) override;
    void DropAll();
    // Any one of them.
    AgentHandle GetCarried() const override;
    void MoveTo(Vector2 newPosition) override;
    // Passengers have moved along: what hangs on them follows.
    void PlaceDependents(uint32_t pass) override;

    FloatRect cabin;                      // from the position
    int32_t cabinPlane = 1;               // of the passengers, counted from the vehicle's
    int32_t cabinCapacity = 0;            // 0 for any number, all on one plane; else each has one of its own
    int32_t cabinRoom = -1;               // that passengers believe to be in; -1 for the one around them
    std::vector<AgentHandle> passengers;  // in the order in which they came; dead ones read as null

  private:
    bool isPassingOn = false;  // to its passengers: vehicles may carry one another in a circle

    bool Fits(const Agent& agent) const;
    // From the given one on, on their planes.
    void PlacePassengers(size_t first) const;
    Vector2 FindPlaceInCabin(const Agent& agent) const;
};
