#pragma once

void OfferTrafficSettings();
