#pragma once

#include "kit/conference/messages/ModuleMessage.h"

struct pdu_ft_offer {
    static constexpr uint16_t type = 0x0C01;
    uint32_t handle = 0;
    std::string name{}; // a peer's word: never a path
    std::string extension{};
    UserId owner{};
    uint32_t size = 0;
};

struct pdu_ft_withdraw {
    static constexpr uint16_t type = 0x0C02;
    uint32_t handle = 0;
    uint8_t flag = 1; // the message counts only with 1
    std::string text{};
};

using FtPdu = ModulePdu<pdu_ft_offer, pdu_ft_withdraw>;
