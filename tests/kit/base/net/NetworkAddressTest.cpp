/*
 * Checks how CNetAddress is read from text and written back. Reading takes the port from the
 * scheme where the text names none; writing leaves out a port equal to the default, 80 unless the
 * caller passes another.
 */
#include <arpa/inet.h>
#include <gmock/gmock.h>

#include "kit/base/core/ResultCodes.h"
#include "kit/base/net/CNetAddress.h"

TEST(NetworkAddress, IsReadFromAText) {
    // A port keeps its low 16 bits: 65616 - 65536 = 80. The colon in "/path:1" belongs to the path
    // and gives no port.
    const struct {
        const char* text;
        const char* host;
        int port;
    } cases[] = {
        {"tcp://10.1.2.3:8000", "10.1.2.3", 8000},
        {"http://a.test:8080/path:1", "a.test", 8080},
        {"http://a.test/path:1", "a.test", 80},
        {"https://a.test", "a.test", 443},
        {"a.test", "a.test", 0},
        {"a.test:", "a.test", 0},
        {"a.test:65616", "a.test", 80},
        {"", "", 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        CNetAddress address;
        EXPECT_EQ(address.Set(c.text), RESULT_OK);
        EXPECT_EQ(address.host, c.host);
        EXPECT_EQ(address.GetPort(), c.port);
        EXPECT_EQ(address.address.sin_addr.s_addr, 0); // until it is resolved
    }
    CNetAddress address;
    EXPECT_EQ(address.Set(std::string(256, 'a') + ":80"), RESULT_WRONG_STATE);
}

TEST(NetworkAddress, IsWrittenWithoutTheDefaultPort) {
    EXPECT_EQ(CNetAddress("a", 80).ToString(), "a");
    EXPECT_EQ(CNetAddress("a", 8000).ToString(), "a:8000");
    EXPECT_EQ(CNetAddress("a", 80).ToString(443), "a:80");
    // With an empty host the numeric address is written instead.
    CNetAddress address("", 80);
    address.address.sin_addr.s_addr = inet_addr("10.0.0.1");
    EXPECT_EQ(address.ToString(), "10.0.0.1");
}
