#pragma once
// How the frame loop moves the clocks.
struct FrameClock {
    static void Advance();                                     // waits for the frame's turn, then all clocks go on
    static bool BeginStep(double frameTime, float frameDelta); // false: none due. Afterwards time is that of the step
    static void EndSteps(double frameTime, float frameDelta);
};
