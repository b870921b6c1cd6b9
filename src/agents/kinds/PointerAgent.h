#pragma once

#include "agents/kinds/SimpleAgent.h"

// The user's hand. It follows the mouse, carries and clicks agents, and draws wires from port to port.
class PointerAgent : public SimpleAgent {
  public:
    // Bits of the button mode: without any, the left button activates and the right one picks up.
    enum ButtonMode : uint8_t { RightActivates = 1, LeftPicksUp = 2 };

    // For an archive to fill.
    PointerAgent();
    PointerAgent(const Classifier& kind, const FilePath& gallery, int32_t imageCount, int32_t firstImage);

    const char* GetClassName() const override { return "PointerAgent"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;
    void MakeGarbage() override;

    void Update() override;
    void HandlePickup(const Message&) override {}
    void HandleDrop(const Message&) override {}

    // Takes the mouse along.
    void MoveTo(Vector2 newPosition) override;
    // The creature that has its hand comes along.
    void MoveDependents(Vector2 delta, uint32_t pass) override;
    // To the mouse, with what it carries.
    void UpdateFloatingPosition() override;
    Vector2 GetThrowVelocity() const override { return velocity; }
    // As scripts and the view that leaves a metaroom ask for it: not what it is to bring from metaroom to metaroom.
    void LetGo();
    Vector2 GetCarryPoint(int32_t pose, bool isRelative) const override;
    int32_t GetCarriedPlane() const override;
    int32_t GetDrawingLayer() const override { return 2; }

    void Tint(TintManager* tint, int32_t part, bool currentFrameOnly) override;

    Vector2 GetPlaceOnScreen() const override;
    // The point that clicks, in the world.
    Vector2 GetHotspot() const;
    // The same as one of the agent's own points.
    OwnPoint GetHotspotFor(const Agent& agent) const;
    AgentHandle FindAgentUnderHotspot() const;

    bool followsMouse = true;
    bool handlesClicks = true;  // else scripts do
    uint8_t buttonMode = 0;
    Vector2 hotspot;  // from the position
    bool holdsHands = false;
    AgentHandle handHolder;  // the creature that has its hand
    int16_t lastAction = 0;  // what a click would do, as its script was last told
    std::string name;

  protected:
    // The mouse moves it, and nothing else.
    void MoveFree() override {}

  private:
    void TakeTurn();
    // The steps of a tick.
    void FollowMouseOrCreature();
    // False when the tick ends there.
    bool UpdateWire();
    void TellAction();
    void HandlePresses();
    // These are false when the further presses of the tick do not count.
    bool PickUpAtHotspot();
    bool ActivateAtHotspot();
    int32_t AskClickMessage(Agent& agent) const;
    void Click(const AgentHandle& clicked);
    void PressPort(Port& port, bool isInput);

    void RunEvent(int32_t event);
    void Send(const AgentHandle& to, int32_t message);
    void LetGoOfHand();
    bool IsConnecting() const { return chosenInput || chosenOutput; }
    // Is the port with the wire still there?
    bool HasWireOrigin() const;
    void StartWire(InputPort* input, OutputPort* output);
    void EndWire(int32_t event);

    // Where the wire begins: one of them at most. Ports come and go: ask HasWireOrigin first.
    InputPort* chosenInput = nullptr;
    OutputPort* chosenOutput = nullptr;
    AgentHandle wireAgent;
    bool hasReportedError = false;
};
