#pragma once
// The object model's inner workings, shared by the .cpp files of this folder only.
#include "engine/core/Scene.h"

#include <span>

struct WakeEntry {
    Component* component;
    int order;
    uint32_t index; // in tree order
};

struct ObjectAccess::Impl {
    // Waking and switching off (Waking.cpp). Flags are written before the callbacks run.
    static void UpdateActiveFlags(Node&);
    static void Wake(std::span<Node* const> roots);
    static void WakeOne(Component*);
    static void SwitchOff(std::span<Node* const> roots);
    static void SwitchOff(Component*);
    static void Activate(Node&);   // flags, then callbacks
    static void Deactivate(Node&);

    // Destruction (Destruction.cpp)
    static void DestroyTrees(std::span<Node* const> roots);
    static void DestroyComponent(Component*);
    static void Hide(Component*);
    static void DestroyTarget(Object*);
    static void WorkOffDestroyQueue();
    static void FreeMemory(); // of what was destroyed; at the frame's end
    static void Kill(Object&);
    static void Bury(Node&);      // references die, memory waits for the frame's end
    static void Bury(Component*);

    // Tree (Node.cpp)
    static Node* NewTemplateRoot(std::string name);
    static Node* NewBareNode(std::string name);
    static Component* MakeComponent(const ClassInfo&, Node&);
    static void Attach(Node&, Node* parent);     // lists only
    static void Detach(Node&);
    static void SetTemplate(Node&, bool);
    static void List(Component*);                // in its class, for searches
    static void Unlist(Component*);
    static void ForgetMoved(Node&);
    static void TakeNote(Node&, int watcher);
    static Ref<Node> Copy(Node& source, Node* parent, const Vec3* position, const Quat* rotation);

    // Passes (Passes.cpp)
    static void JoinPasses(Component*);
    static void RunPass(uint32_t callback);
    static void RunStarted();
    static void AwaitStart(Component*);
    static void ForgetFreed();

    // Timed calls (TimedCalls.cpp) and routines (Routine.cpp)
    static void RunTimedCalls();
    static void EndCalls(Component*);
    static void EndRoutines(Component*);
    static void EndRoutinesOf(Object&);          // member functions of an object that dies
    static void ResumeAfterStep();
    static void ResumeInFrame();
    static void ResumeAtFrameEnd();
    static void ReportLostExceptions();

    // Authoring and scenes (Scene.cpp)
    static bool Holding();                       // a tree is being built: its waking waits
    static void Hold(Node&);
    static void HoldAuthored(Component*);
    static Scene& CurrentScene();
    static Scene& Survivors();
    static void MoveRoot(Node&, Scene&);
    static void CloseAll();
    static void ChangeScene();                   // a requested one, at the frame's end

    static RoutineTask*& Routines(Component& c) { return c.routines; }
    static uint32_t& BoundRoutines(Object& o) { return o.boundRoutines; }
    static bool& HasCalls(Component& c) { return c.hasCalls; }
};
using Model = ObjectAccess::Impl;
