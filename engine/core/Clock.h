#pragma once
#include <cstdint>

struct Clock {
    static inline double time = 0;           // s, scaled game time; inside a physics step the time of that step
    static inline float deltaTime = 0;       // s, scaled frame time; inside a physics step the length of that step
    static inline double physicsTime = 0;    // s, of the latest step; only grows
    static inline double sceneTime = 0;      // s, scaled, since the scene was loaded
    static inline double unscaledTime = 0;   // s, real time at the frame's start
    static inline float unscaledDelta = 0;   // s, true length of the last frame, never capped
    static inline uint64_t frame = 0;        // rendered frames
    static inline float timeScale = 1;       // written and read back bit for bit; counts from the next frame
    static inline float fixedStep = 0.02f;   // s, likewise; counts from the next step
    static inline float forcedFrameTime = 0; // s; above 0: each frame advances game time by this * timeScale
    static inline int frameRateLimit = -1;   // frames a second, -1 none; counts only with verticalSync 0
    static inline int verticalSync = 1;
    static inline bool presentsPaced = false; // the window's own buffer swap waits for the display

    static double RealTime();                  // s since start, read at the call; follows the test clock
    static double Stopwatch();                 // s, always true, better than a microsecond
    static void UseTestClock(float frameTime); // every frame lasts exactly this long and nothing sleeps; 0 = wall clock
    static bool TestClock();
    static void Restart();      // all values as at program start
    static float StepBlend();   // 0..1, unspent part of a step, for the picture between two steps
    static void SkipRealTime(); // real time since the last frame belongs to no frame (loading, background)
};
