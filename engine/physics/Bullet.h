#pragma once
// Vectors to and from Bullet, and how its objects are marked. Bullet stays within this folder: only .cpp files include
// this, and the headers that include it.
#include "engine/math/Vec.h"
#include <LinearMath/btTransform.h>
#include <cmath>

inline btVector3 ToBullet(Vec3 v) { return {v.x, v.y, v.z}; }
inline btQuaternion ToBullet(Quat q) { return {q.x, q.y, q.z, q.w}; }
inline Vec3 FromBullet(const btVector3& v) { return {float(v.x()), float(v.y()), float(v.z())}; }
inline Quat FromBullet(const btQuaternion& q) { return {float(q.x()), float(q.y()), float(q.z()), float(q.w())}; }
inline bool Finite(const btVector3& v) { return std::isfinite(v.x() + v.y() + v.z()); }

// Broad-phase groups. Filters say only what can never change while an object is in the world.
enum ObjectGroup { groupBody = 1, groupStatic = 2, groupBodyTrigger = 4, groupStaticTrigger = 8, groupCarried = 16 };

// What a Bullet object's user index tells about its user pointer.
enum ObjectTag { tagBody = 1, tagCollider = 2 };
