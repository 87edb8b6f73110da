// Keys in the binary form of SSH: RFC 4253, section 6.6, RFC 5656 and RFC 8709.
#pragma once

#include <string>

#include "foundation/Bytes.h"
#include "pubkey/SSHData.h"
#include "pubkey/VlKey.h"

namespace vornask {

// ssh-rsa, ecdsa-sha2-nistp256 ... seNotCompatibleFormatWithECKey for a curve that SSH doesn't use.
std::string SSHKeyType(const TVlKey& key);

void WriteSSHPublicKey(TSSHDataStream& stream, const TVlKey& key);
TVlKey ReadSSHPublicKey(TSSHDataReader& reader);

// All numbers of a key, as agents and OpenSSH's files hold them.
void WriteSSHPrivateKey(TSSHDataStream& stream, const TVlKey& key);
TVlKey ReadSSHPrivateKey(TSSHDataReader& reader);

}  // namespace vornask
