#pragma once
// The run-time side of bodies and colliders. Only .cpp files of this folder include it.
#include "engine/core/Node.h"
#include "engine/physics/Contact.h"
#include "engine/physics/ContactSolver.h"
#include "engine/physics/PhysicsWorld.h"
#include <BulletCollision/CollisionDispatch/btGhostObject.h>
#include <BulletCollision/CollisionShapes/btBvhTriangleMeshShape.h>
#include <cstring>
#include <unordered_map>
#include <unordered_set>

struct BodyCore;

// What a Bullet object's user index tells about its user pointer.
enum ObjectTag { tagBody = 1, tagCollider = 2 };

// Broad-phase groups. Filters say only what can never change while an object is in the world.
enum ObjectGroup { groupBody = 1, groupStatic = 2, groupBodyTrigger = 4, groupStaticTrigger = 8, groupCarried = 16 };

struct CollisionShapes { // shared by all colliders of one mesh
    std::unique_ptr<btTriangleIndexVertexArray> triangles;
    std::unique_ptr<btBvhTriangleMeshShape> surface;
    std::vector<btVector3> hull; // few points
    Box bounds;
};

// ---- colliders ----

enum class ShapeKind : uint8_t { None, Box, Sphere, Capsule, Hull, Surface };

struct ColliderCore;

// The fields that shape a collider, as they were when it was built. They are compared over and over, so the records lie
// side by side.
struct BuiltFields {
    ColliderCore* core;
    const Collider* owner;
    char* fields;                         // of the owner, as they are now
    uint64_t built[4] = {};
    LayerMask excluded = 0;
    uint32_t restsAt = 0;                 // step from which it counts as resting; 0: never
    uint8_t bytes = 0, numbers = 0;       // the first ones are floats
    bool trigger = false;

    bool Changed() const
    {
        if (owner->trigger != trigger || owner->excludedLayers != excluded) return true;
        if (bytes % 8) return std::memcmp(fields, built, bytes) != 0;
        uint64_t now, differ = 0;
        for (int i = 0; i < bytes / 8; ++i) std::memcpy(&now, fields + 8 * i, 8), differ |= now ^ built[i];
        return differ;
    }
    void Take()
    {
        trigger = owner->trigger;
        excluded = owner->excludedLayers;
        std::memcpy(built, fields, bytes);
    }
};

struct ColliderCore {
    explicit ColliderCore(Collider&);
    ~ColliderCore();
    ColliderCore(const ColliderCore&) = delete;
    static ColliderCore* Of(const Collider& c) { return c.core.get(); } // null while switched off

    Collider& owner;
    uint32_t visit;                       // a new number each time it comes: triggers report a newcomer
    BodyCore* body = nullptr;             // null: static
    bool isTrigger = false;

    ShapeKind kind = ShapeKind::None;
    btCollisionShape* shape = nullptr;
    btVector3 half{0, 0, 0}; // Box: half the edges. Sphere, Capsule: x = radius, y = half the straight part
    btTransform centre;                   // of the shape on its own node
    btTransform local;                    // of the shape on its body's node, or in the world
    btCollisionObject* object = nullptr;  // its own one; null while the shape belongs to its body's
    std::shared_ptr<CollisionShapes> meshShapes;
    Vec3 scale;                           // of the node, when built
    int touches = 0;                      // contacts of this static collider

    bool wasBuilt = false, refused = false; // a bad value, last time
    int watched = -1, dirtyAt = -1;       // places in the world's lists; -1 for wheels

    struct Visitor { // triggers only: who is inside
        Ref<Collider> collider;
        uint32_t visit;
        uint32_t step;                    // seen last
    };
    std::vector<Visitor> inside;

    const void* Toucher() const;          // what contacts are kept for: its body, or itself
    int Touches() const;
    btTransform WorldPose() const;        // of the shape
    Box LocalBounds() const { return owner.LocalBounds(); }
    btTransform MeasureLocal(btVector3& scale) const;
    void FindBody();                      // after the tree or the bodies in it changed
    void Moved();                         // after its node was written
    void Build();                         // after fields, scale or body changed
    void PlaceObject();                   // own object of a moving body, or static
    void Remove();                        // shape and object; what rests on a static one wakes

private:
    void AcceptFields();                  // numbers that are not finite go back to their last value
    btCollisionShape* MakeShape(const btVector3& scale, bool solidOnBody);
    int Group() const;
    void AddObject();
    void Detach();
};

// ---- bodies ----

struct BodyPose {
    Vec3 position;
    Quat rotation;
};

struct BodyCore {
    explicit BodyCore(Body&);
    ~BodyCore();
    BodyCore(const BodyCore&) = delete;
    static BodyCore* Of(const Body& b) { return b.core.get(); } // null while switched off

    Body& owner;
    struct NodeUse& use;                  // of its node
    btCompoundShape shape{true};
    btRigidBody rigid;
    bool inWorld = false;                 // false while it is carried
    BodyCore* above = nullptr;            // nearest body above in the tree
    int depth = 0;                        // of the node in the tree

    std::vector<ColliderCore*> colliders; // all below this body, wheels too
    std::vector<ColliderCore*> solids;    // children of the compound, in its order
    int wheels = 0;
    int touches = 0;                      // pairs in contact

    bool massDirty = true;                // colliders, mass or scale changed
    btVector3 centre{0, 0, 0};            // of mass, from the node's origin along its axes, in metres
    Vec3 inertia = Vec3::One();           // in use
    btScalar slimness = 0;                // m, half the shortest edge of the box around its solid colliders

    // What the getters read: as written, or as the last step left it.
    BodyPose pose;
    Vec3 velocity, spin;

    BodyPose shown;                       // what this folder last put into the node
    BodyPose earlier, later;              // end-of-step poses for the picture
    bool blended = false;                 // the node shows a pose between the two
    bool written = false;                 // the node holds a pose that waits for the next step
    uint32_t nodeStep = 0;                // last step that moved the node

    bool moving = false;                  // MoveTo waits for the step
    BodyPose target;
    bool posed = false;                   // placed or moved since the last step

    bool sleptAtFreeze = false;           // asleep when it became kinematic, at this pose
    BodyPose frozenAt;
    bool maySleepOn = false;              // no longer kinematic; the next step looks whether it stands as before

    bool holdsTriggers = false;
    bool thrown = false;                  // out of all numbers, in the last step
    btVector3 velocityBefore, spinBefore, centreBefore; // before the solver, for the reports
    btVector3 putBack;                    // in this step, to where it met something

    BodyCore* carrier = nullptr;          // this part is carried
    bool IsFitted() const;                // false when a carried part was just taken off in the tree
    std::vector<BodyCore*> parts;         // carried by this body

    bool Free() const { return inWorld && !owner.kinematic; }
    btTransform NodeFrame() const;        // of the node, in double precision
    BodyPose CurrentPose() const;
    void FindAbove();

    void Write(const BodyPose&);          // a write through the body: node and everything below go along
    void Place(const BodyPose&, bool jump); // jump: the picture does not blend across it
    void PlaceFromNode(bool jump);
    bool NodeWasWritten() const;
    void NoteShown() { shown = {owner.node->Position(), owner.node->Rotation()}; }
    void PlaceObjects();                  // triggers and carried parts have objects of their own
    void PutRigid();                      // Bullet's transform from the pose
    void ReadBack();

    void UpdateMass();
    void UpdateKinematic();
    void UpdateGravity();
    void KinematicChanged();
    void SetVelocities(const btVector3& linear, const btVector3& angular);
    void Pushed();
    void Wake();
    void FallAsleep();

    void AddSolid(ColliderCore&);
    void RemoveSolid(ColliderCore&);
    void SolidMoved(ColliderCore&);
    void Carry(BodyCore* by);             // null lets it go
    void Release();

private:
    void Enter();
    void Leave();
    void RebuildColliders();
};

inline const void* ColliderCore::Toucher() const { return body ? static_cast<const void*>(body) : this; }
inline int ColliderCore::Touches() const { return body ? body->touches : touches; }

// ---- contacts between two bodies, or a body and a static collider ----

struct TouchKey {
    const void *a, *b; // BodyCore or ColliderCore, a < b
    bool operator==(const TouchKey&) const = default;
};
struct TouchHash {
    size_t operator()(const TouchKey& k) const
    {
        return (size_t(k.a) * 0x9E3779B97F4A7C15ull ^ size_t(k.b) * 0xC2B2AE3D27D4EB4Full) >> 12;
    }
};
struct Touch {
    BodyCore* body[2] = {};         // null: static
    ColliderCore* fixed[2] = {};
    Ref<Collider> colliders[2];     // of the strongest point, in the last step with an impulse
    float strongest = 0;            // N·s, its size
    uint32_t firstStep = 0;
    uint32_t lastStep = 0;          // with an impulse
    uint32_t lastNear = 0;          // with an impulse or hardly a gap
    int report = -1;                // of this step
};

// Where two convex shapes met when `a` came to its place, seen from b.
struct Meeting {
    btScalar back = 0;         // m, how far `a` has gone since
    btVector3 normal;          // out of b
    int count = 0;
    btVector3 points[4];       // on b
};

struct FirstTouch { // of this step
    btPersistentManifold* manifold;
    ColliderCore *first, *second;
    btVector3 way{0, 0, 0};    // of the first against the second, in the last step
    bool found = false;        // the meeting
    Meeting meeting{};
    bool late = false;         // another part of the same body was there before
};

enum class ReportKind : uint8_t { Began, Stayed, Ended };
struct ContactReport {
    ReportKind kind;
    uint8_t count = 0;
    Ref<Node> bodies[2];            // nodes of the bodies
    Ref<Collider> colliders[2];
    ContactPoint points[8];         // normals into side 0
    float strength[8];              // N·s
    btVector3 impulse{0, 0, 0};     // on side 0
    Vec3 relativeVelocity;          // of side 0 against side 1
    void Add(const ContactPoint&, float size);
};
struct TriggerReport {
    uint32_t callback;
    Ref<Collider> colliders[2];
};

// ---- the world ----

struct NodeUse { // what of this folder sits on a node
    BodyCore* body = nullptr;
    std::vector<ColliderCore*> colliders;
    bool moved = false;   // in the world's list of nodes to take over
    bool written = false; // holds a pose for the body that waits for the step
    bool outside = false; // ... from code that runs between the steps
};

class PhysicsDispatcher : public btCollisionDispatcher {
public:
    using btCollisionDispatcher::btCollisionDispatcher;
    bool needsCollision(const btCollisionObject*, const btCollisionObject*) override;
    bool needsResponse(const btCollisionObject*, const btCollisionObject*) override;
};

class DynamicsWorld : public btDiscreteDynamicsWorld {
public:
    using btDiscreteDynamicsWorld::btDiscreteDynamicsWorld;
    void updateAabbs() override {} // kept right after every move
    void solveConstraints(btContactSolverInfo&) override;
};

inline bool Finite(const btVector3& v) { return std::isfinite(v.x() + v.y() + v.z()); }

struct World {
    World();
    ~World();
    static World& Get(); // made at first use and after each start of a game

    btDefaultCollisionConfiguration configuration;
    PhysicsDispatcher dispatcher;
    btDbvtBroadphase broadphase;
    btGhostPairCallback ghosts;
    ContactSolver solver;
    DynamicsWorld bullet;

    std::vector<BodyCore*> bodies;       // parents before children
    bool bodiesUnsorted = false;
    std::vector<BuiltFields> watched;    // all colliders but wheels; the resting ones first
    size_t resting = 0, nextResting = 0; // solid, static and long unchanged: a few of them are compared in each step
    uint32_t rearrangeAt = 0;            // step by which a new scene has reached the broad phase's tree of resting things
    std::vector<ColliderCore*> dirty;    // to be built
    std::vector<ColliderCore*> triggers;
    std::unordered_map<const Node*, NodeUse> nodes;
    std::vector<Node*> moved;            // written and not taken over yet
    uint32_t step = 1;
    bool inCallbacks = false;            // between a step's beginning and Bullet's part of it

    std::unordered_map<TouchKey, Touch, TouchHash> touches;
    std::vector<FirstTouch> firstTouches;
    std::vector<ContactReport> endedEarly; // one side is gone; the other hears of it in the next step
    std::vector<ContactReport> reports, delivering;
    std::vector<TriggerReport> triggerReports, triggersDelivering;

    NodeUse& Use(Node&);
    void Forget(Node&, BodyCore*, ColliderCore*);
    void NoteMoves();                    // takes the pose watcher's list over into `moved`
    void NoteWritten();
    void TakeOver(size_t ofResting);     // everything written to nodes and fields reaches Bullet
    void CompareFields(size_t ofResting);
    void SwapWatched(size_t a, size_t b);
    void Rouse(ColliderCore&);           // it no longer counts as resting
    void MarkDirty(ColliderCore&);
    bool Touching(const Collider&, const Collider&) const; // their bodies do
    void WakeTouching(const void* core); // what rests on it
    void LoseTouches(const void* core);

    void BodyLeaves(btRigidBody&);       // tells the joints

    void BeginStep();
    void Step(float dt);
    void PrepareBodies(float dt);        // pending moves, kinematic flags, damping
    void ReadBack(float dt);
    void StopAtSurface(BodyCore&, float dt);
    bool Supported(BodyCore&);           // something solid is within 2 cm
    void Blend();
    void Deliver();

    void BeforeSolver(const btContactSolverInfo&);
    void MakeFirstTouches(const btContactSolverInfo&);
    void PutBack(FirstTouch&);
    void AfterSolver();
    void AddToTouch(btPersistentManifold&, ColliderCore& first, ColliderCore& second);
    void EndTouches();
    static void ReportEnd(const Touch&, std::vector<ContactReport>&, int goneSide = -1);
    static void Uncount(const Touch&);
    void TestTriggers();
    void TestVisitor(ColliderCore& trigger, ColliderCore&, bool triggerHears);
};

btTransform PoseOn(const Node& node, const Node& top, btVector3& scale); // along top's axes, in metres
uint32_t CallbacksOf(const Node&);                                       // of all its components
