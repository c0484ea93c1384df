#include "engine/core/Node.h"
#include "engine/math/Numbers.h"
#include "featurelab_demo/catalog/AvailabilityReasons.h"
#include "featurelab_demo/catalog/FeatureAccess.h"
#include "featurelab_demo/catalog/VOKA_FeatureLabCatalog.h"
#include "vehicle/core/VOKA.h"
#include "vehicle/core/VOKA_FuelTank.h"
#include "vehicle/damage/VOKA_Damage.h"
#include "vehicle/damage/VOKA_DamageMechanics.h"
#include "vehicle/damage/VOKA_DamageZone.h"
#include "vehicle/damage/VOKA_DeformationSolver.h"

using namespace featureaccess;

namespace {
Ref<VOKA_Damage> Damage(Context c) { return c.V()->Damage(); }
Ref<VOKA_DamageMechanics> Mechanics(Context c) { return c.V()->DamageMechanics(); }
Ref<VOKA_DeformationSolver> Solver(Context c) { return c.V()->DeformationSolver(); }
Ref<VOKA_FuelTank> FuelTank(Context c) { return Addon<&VOKA_OtherAddons::FuelTank>(c); }

int Percent(float share) { return RoundToInt(share * 100); }

void Repair(Context c) { VOKA::Repair(c.V()); }
std::string RepairStatus(Context c) { return Damage(c)->repaired ? "Intact" : "Damaged"; }
void Refuel(Context c) { FuelTank(c)->Refill(); }
std::string FuelLevel(Context c)
{
    return Format("{0:F1} L ({1}%)", FuelTank(c)->fuelTankCapacity, Percent(FuelTank(c)->fuelTankFillAmount));
}

std::string Stations(Context)
{
    return "Drive into the marked zones in the demo scene: GAS STATIONS refuel the tank over time, REPAIR STATIONS "
           "fix all damage instantly, and CUSTOMIZATION STATIONS open the mod shop.";
}
std::string SpikeStrips(Context)
{
    return "Spike strips puncture any tire that rolls over them — the wheel deflates and loses grip. Re-inflate with "
           "the Inflate Tires control in the Wheels category, or press Repair Vehicle (repair also re-inflates all "
           "tires).";
}

bool TracksZones(Context c) { return Damage(c) && Damage(c)->trackZoneHealth; }
int Health(Context c, VOKA_DamageZone zone) { return Percent(Damage(c)->GetZoneHealth(zone)); }
std::string ZoneHealth(Context c)
{
    return Format("F {0}  R {1}  L {2}  Rt {3}", Health(c, VOKA_DamageZone::Front), Health(c, VOKA_DamageZone::Rear),
                  Health(c, VOKA_DamageZone::Left), Health(c, VOKA_DamageZone::Right));
}
void HurtFront(Context c)
{
    float& health = Damage(c)->zoneHealth.at(static_cast<size_t>(VOKA_DamageZone::Front));
    health = Clamp(health - 25, 0.f, 100.f);
    Damage(c)->MarkDamaged();
}
std::string FrontStatus(Context c) { return Format("Front {0}/100", Health(c, VOKA_DamageZone::Front)); }

// Switches a helper of the damage module, which is made when it is first wanted and then stays.
template<auto Module, auto Flag> void SwitchHelper(Context c, bool on, const char* name)
{
    if (!Damage(c)) return;
    (*Damage(c)).*Flag = on;
    auto helper = Module(c);
    if (!helper && on) {
        helper = NewNode(name, Damage(c)->node)->Add<std::remove_reference_t<decltype(*helper)>>();
        helper->Initialize(c.V());
    }
    if (helper) helper->SetEnabled(on);
}
bool MechanicsOn(Context c)
{
    return Damage(c) && Damage(c)->mechanicalDamage && Mechanics(c) && Mechanics(c)->IsEnabled();
}
void SwitchMechanics(Context c, bool on)
{
    SwitchHelper<Mechanics, &VOKA_Damage::mechanicalDamage>(c, on, "VOKA_DamageMechanics");
}
std::string FireStatus(Context c)
{
    const Ref<VOKA_DamageMechanics> mechanics = Mechanics(c);
    if (!mechanics) return "— (turn Damage Mechanics on)";
    if (mechanics->IsOnFire()) return Format("BURNING {0}%", Percent(mechanics->FireIntensity01()));
    return Format("Not burning (heat {0}%)", Percent(mechanics->EngineHeat01()));
}

bool SolverRuns(Context c) { return Solver(c) && Solver(c)->IsActiveAndEnabled(); }
void SwitchSolver(Context c, bool on)
{
    SwitchHelper<Solver, &VOKA_Damage::softBodyDeformation>(c, on, "VOKA_DeformationSolver");
}
void SetStiffness(Context c, int preset)
{
    using Preset = VOKA_DeformationSolver::BodyStiffnessPreset;
    if (Solver(c)) Solver(c)->ApplyStiffnessPreset(static_cast<Preset>(Clamp(preset, 0, 3)));
}

enum class Side { Front, Rear, Left, Right };
template<Side side> void Dent(Context c)
{
    constexpr Vec3 directions[] = {{0, 0, 1}, {0, 0, -1}, {-1, 0, 0}, {1, 0, 0}};
    VOKA_FeatureLabCatalog::InjectPanelTestImpact(*c.V(), directions[static_cast<int>(side)]);
}
bool DentReady(Context c) { return SolverRuns(c) && Damage(c) && Damage(c)->meshDeformation; }
std::string DentStatus(Context c)
{
    return Solver(c)->IslandsBuilt() ? Format("{0} moving", Solver(c)->AwakeIslandCount()) : "building";
}
std::string SoftBodyState(Context c)
{
    const Ref<VOKA_DeformationSolver> solver = Solver(c);
    if (!solver->IslandsBuilt()) return "building...";
    int points = 0;
    for (int i = 0; i < solver->IslandCount(); i++) points += solver->GetIslandStats(i).particleCount;
    return Format("{0}/{1} moving, {2} pts", solver->AwakeIslandCount(), solver->IslandCount(), points);
}
} // namespace

void VOKA_FeatureLabCatalog::BuildDamage(Entries& entries)
{
    entries.push_back(T("damage-enabled", Category::Damage, "Collision Damage",
                        "Master switch for crash damage. Off stops new dents, wheel and light damage; it does not "
                        "smooth out dents you already have — use Repair Vehicle for that.",
                        IsOn<Damage>, Switch<Damage>, Has<Damage>, ReasonNoDamage, ""));
    entries.push_back(S("damage-deformation-multiplier", Category::Damage, "Deformation Strength",
                        "How strongly crashes dent the bodywork. 1 = subtle dents, 10 = full-strength deformation, 0 "
                        "= no denting at all. Only affects new impacts.",
                        Get<Damage, &VOKA_Damage::deformationMultiplier>,
                        Set<Damage, &VOKA_Damage::deformationMultiplier>, "x", "F1", 0, 10, Has<Damage>, ReasonNoDamage,
                        ""));
    entries.push_back(A("damage-repair", Category::Damage, "Repair Vehicle",
                        "Fixes everything in one click: body dents, broken lights, detached parts, and flat tires all "
                        "return to factory condition.",
                        "Repair Vehicle", Repair, RepairStatus, Has<Damage>,
                        "Repair routes through VOKA_Damage; vehicle has no damage component.", ""));
    entries.push_back(A("fuel-refill", Category::Damage, "Refuel Tank",
                        "Fills the fuel tank back to 100% instantly. The engine burns fuel while running and shuts "
                        "off when the tank runs dry.",
                        "Refuel Tank", Refuel, {}, Has<FuelTank>, ReasonNoFuelTank, ""));
    entries.push_back(R("fuel-level", Category::Damage, "Fuel Level",
                        "Fuel left in the tank, shown in liters and percent. It drains faster at high revs and full "
                        "throttle.",
                        FuelLevel, Has<FuelTank>, ReasonNoFuelTank, ""));
    entries.push_back(R("world-stations", Category::Damage, "Demo World Stations",
                        "Where to find the drive-in stations in the demo world and what each one does.", Stations, {},
                        "", ""));
    entries.push_back(R("world-spike-strip", Category::Damage, "Spike Strips & Flat Tires",
                        "What spike strips do to your tires and how to recover from a flat.", SpikeStrips, {}, "", ""));
    entries.push_back(R("damage-zone-health", Category::Damage, "Zone Health",
                        "Structural health of the four damage zones. Crashing the front lowers Front; mechanical "
                        "consequences (power loss, fire) need the Damage Mechanics component.",
                        ZoneHealth, TracksZones, ReasonNeedsZoneHealth, ""));
    entries.push_back(T("damage-mechanics-enabled", Category::Damage, "Damage Mechanics",
                        "Mechanical consequences of damage: engine power loss + overheating, steering pull from bent "
                        "wheels, slow tire leaks, and fire. Off = purely cosmetic damage.",
                        MechanicsOn, SwitchMechanics, Has<Damage>, "Vehicle has no VOKA_Damage component.", ""));
    entries.push_back(R("damage-fire-status", Category::Damage, "Fire Status",
                        "Whether the vehicle is burning. A fire kills the engine after a countdown unless you repair "
                        "in time.",
                        FireStatus, Has<Damage>, "Needs VOKA_Damage.", ""));
    entries.push_back(A("damage-front-zone-test", Category::Damage, "Damage Front Zone (Test)",
                        "Knocks 25 points off the front zone's health so you can watch power loss, smoke stages, and "
                        "fire without crashing. Repair Vehicle restores it.",
                        "Damage Front −25", HurtFront, FrontStatus, TracksZones, ReasonNeedsZoneHealth, ""));
    entries.push_back(T("damage-deformation-solver", Category::Damage, "Soft-Body Deformation",
                        "Panels flex, wobble and settle into a permanent dent instead of being pushed straight in. "
                        "Off falls back to the classic per-vertex denting, which is cheaper.",
                        SolverRuns, SwitchSolver, Has<Damage>,
                        "Needs VOKA_Damage — the solver takes its mesh list, deformation radius and repair requests "
                        "from it.",
                        ""));
    entries.push_back(E("damage-deformation-stiffness", Category::Damage, "Body Stiffness",
                        "How rigid the bodywork feels. Soft dents deeply and wobbles, Stiff resists and springs back "
                        "hard. Custom leaves hand-tuned values alone.",
                        {"Soft", "Standard", "Stiff", "Custom"},
                        GetChoice<Solver, &VOKA_DeformationSolver::stiffnessPreset>, SetStiffness, Has<Solver>,
                        ReasonSoftBodyOff, ""));
    entries.push_back(A("damage-deformation-impact-front", Category::Damage, "Dent Front Panel (Test)",
                        "Fires a medium test impact straight into the front bodywork so you can watch the panel flex "
                        "and keep the dent. Repair Vehicle pulls it back out.",
                        "Dent Front Panel", Dent<Side::Front>, DentStatus, DentReady, ReasonNeedsSoftBody, ""));
    entries.push_back(A("damage-deformation-impact-rear", Category::Damage, "Dent Rear Panel (Test)",
                        "Fires a medium test impact into the rear bodywork — the rear-end equivalent of the front "
                        "panel test. Repair Vehicle pulls it back out.",
                        "Dent Rear Panel", Dent<Side::Rear>, DentStatus, DentReady, ReasonNeedsSoftBody, ""));
    entries.push_back(A("damage-deformation-impact-left", Category::Damage, "Dent Left Panel (Test)",
                        "Fires a medium test impact into the left flank so you can watch a side panel flex and keep "
                        "the dent. Repair Vehicle pulls it back out.",
                        "Dent Left Panel", Dent<Side::Left>, DentStatus, DentReady, ReasonNeedsSoftBody, ""));
    entries.push_back(A("damage-deformation-impact-right", Category::Damage, "Dent Right Panel (Test)",
                        "Fires a medium test impact into the right flank so you can watch a side panel flex and keep "
                        "the dent. Repair Vehicle pulls it back out.",
                        "Dent Right Panel", Dent<Side::Right>, DentStatus, DentReady, ReasonNeedsSoftBody, ""));
    entries.push_back(R("damage-deformation-state", Category::Damage, "Soft-Body State",
                        "How many body panels are still moving, out of how many the solver built, and how many "
                        "simulated points they carry. 0 moving = everything has settled and the solver costs nothing.",
                        SoftBodyState, SolverRuns, ReasonSoftBodyOff, ""));
}
