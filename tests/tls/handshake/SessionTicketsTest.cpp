/*
 * Issues session tickets, decodes them again and checks that the session comes back only in time,
 * unchanged and with the same certificate. The fixture supplies a fixed clock and session, so the
 * results don't depend on when the tests run. The last test drives the key store alone, where
 * passing a later time is what makes the keys change.
 */
#include <gtest/gtest.h>

#include "tls/handshake/SessionTickets.h"

namespace vornask {
namespace {

using namespace std::chrono_literals;

class SessionTickets : public testing::Test {
 protected:
  SessionTickets() {
    session_.Protocol = TVlSSLProtocol::spTls13;
    session_.CipherAlgorithm = TVlSSLCipherAlgorithm::caAES_256_GCM_SHA384;
    session_.MasterSecret = TSecretBytes(48, 7);
    session_.SessionId = TBytes(32, 8);
  }

  std::chrono::sys_seconds now_{std::chrono::sys_days(std::chrono::year(2030) / 5 / 1)};
  TVlSecurityOptions options_;
  TVlSSLSessionInfo session_;
  const TBytes certificate_ = {1, 2, 3};
};

TEST_F(SessionTickets, GiveTheSessionBack) {
  TVlNewSessionTicket ticket;
  for (int i = 0; i < 4; ++i)
    ticket = CreateNewSessionTicket(session_, certificate_, options_, now_);
  // The nonce is an eight-byte counter from 0 with the highest byte first, so the fourth ticket
  // carries 3.
  EXPECT_EQ(ticket.Nonce, (TBytes{0, 0, 0, 0, 0, 0, 0, 3}));
  const auto decoded = DecodeTicket(ticket.Ticket, certificate_, options_, now_ + 600s);
  ASSERT_TRUE(decoded);
  EXPECT_EQ(decoded->Protocol, session_.Protocol);
  EXPECT_EQ(decoded->CipherAlgorithm, session_.CipherAlgorithm);
  EXPECT_EQ(decoded->MasterSecret, session_.MasterSecret);
  EXPECT_EQ(decoded->SessionId, session_.SessionId);
  EXPECT_EQ(decoded->TicketNonce, ticket.Nonce);
}

TEST_F(SessionTickets, AreRefusedWhenLateChangedOrFromElsewhere) {
  const TBytes ticket = CreateNewSessionTicket(session_, certificate_, options_, now_).Ticket;
  // Both ends of the lifetime are sharp: 600 seconds after issue still decodes in the test above,
  // 601 doesn't, and neither does a second before issue.
  EXPECT_FALSE(DecodeTicket(ticket, certificate_, options_, now_ + 601s));
  EXPECT_FALSE(DecodeTicket(ticket, certificate_, options_, now_ - 1s));
  EXPECT_FALSE(DecodeTicket(std::span(ticket).first(191), certificate_, options_, now_));
  for (std::size_t i = 0; i < ticket.size(); ++i) {
    TBytes changed = ticket;
    changed[i] ^= 1;
    EXPECT_FALSE(DecodeTicket(changed, certificate_, options_, now_)) << i;
  }
  EXPECT_FALSE(DecodeTicket(ticket, {}, options_, now_));
}

TEST_F(SessionTickets, SurviveOneChangeOfTheKey) {
  TTicketKeys keys;
  const TBytes first = keys.GetTicketKeys(now_).Name;
  // A key serves for 24 hours inclusive and is replaced a second later, but can still be found by
  // name for tickets already issued. The call at 72h replaces the second key too, and that drops
  // the first.
  EXPECT_EQ(keys.GetTicketKeys(now_ + 24h).Name, first);
  EXPECT_NE(keys.GetTicketKeys(now_ + 24h + 1s).Name, first);
  EXPECT_TRUE(keys.GetTicketKeyByName(first));
  keys.GetTicketKeys(now_ + 72h);
  EXPECT_FALSE(keys.GetTicketKeyByName(first));
}

}  // namespace
}  // namespace vornask
