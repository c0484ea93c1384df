#pragma once
#include <string>

void OfferLobbyRows();
void AddSampleLobby(const std::string& roomScene); // it goes along into that scene, with the chat
