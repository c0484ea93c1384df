#pragma once
class btCollisionDispatcher;

// Contacts between two bodies, or a body and a static collider, are found by this folder.
void UseBodyPairs(btCollisionDispatcher&);

