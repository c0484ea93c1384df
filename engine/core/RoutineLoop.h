#pragma once
// What the frame loop and dying objects ask of the routines.
class Object;

namespace model {
void ResumeAfterStep();
void ResumeInFrame();
void ResumeAtFrameEnd();
void EndRoutinesOf(Object&); // those that are member functions of it
} // namespace model
