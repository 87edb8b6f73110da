/*
 * Makes certificates on the spot and runs an OpenSSL server in memory. Accept starts a connection
 * and must come before the first Exchange. Exchange puts the client's bytes into one memory BIO,
 * lets SSL_read advance the handshake and the data, and returns what the other BIO has gathered.
 * Settings of the context, such as those of SetVersion, count for connections accepted afterwards,
 * and its sessions outlast a connection.
 */
#include "OpenSSLServer.h"

#include <openssl/err.h>
#include <openssl/evp.h>

namespace vornask {
namespace {

// The result takes over key. The signature covers the other fields, so X509_sign comes last;
// subject and issuer are the same, as the certificate is signed with its own key. For Ed25519
// digest must be null.
TTestCertificate Sign(EVP_PKEY* key, const EVP_MD* digest) {
  TTestCertificate result{TEvpKey(key), TX509(X509_new())};
  X509* certificate = result.Certificate.get();
  X509_set_version(certificate, X509_VERSION_3);
  ASN1_INTEGER_set(X509_get_serialNumber(certificate), 1);
  X509_gmtime_adj(X509_getm_notBefore(certificate), -3600);
  X509_gmtime_adj(X509_getm_notAfter(certificate), 3600);
  X509_set_pubkey(certificate, key);
  X509_NAME* name = X509_get_subject_name(certificate);
  X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC,
                             reinterpret_cast<const unsigned char*>("localhost"), -1, -1, 0);
  X509_set_issuer_name(certificate, name);
  X509_sign(certificate, key, digest);
  return result;
}

template <class Object>
TBytes ToDer(const Object* object, int (*encode)(const Object*, unsigned char**)) {
  // With a null pointer the encoder allocates the buffer itself, and OPENSSL_free has to release
  // it.
  unsigned char* der = nullptr;
  const int size = encode(object, &der);
  const TBytes bytes(der, der + size);
  OPENSSL_free(der);
  return bytes;
}

}  // namespace

const TTestCertificate& TTestCertificate::RSA() {
  // Static, so that the slow making of a key happens once and references to the certificate stay
  // valid.
  static const TTestCertificate certificate = Sign(EVP_RSA_gen(2048), EVP_sha256());
  return certificate;
}

const TTestCertificate& TTestCertificate::RSAForPSS() {
  static const TTestCertificate certificate = [] {
    EVP_PKEY* key = nullptr;
    EVP_PKEY_CTX* context = EVP_PKEY_CTX_new_id(EVP_PKEY_RSA_PSS, nullptr);
    EVP_PKEY_keygen_init(context);
    EVP_PKEY_CTX_set_rsa_keygen_bits(context, 2048);
    EVP_PKEY_keygen(context, &key);
    EVP_PKEY_CTX_free(context);
    return Sign(key, EVP_sha256());
  }();
  return certificate;
}

const TTestCertificate& TTestCertificate::EC() {
  static const TTestCertificate certificate = Sign(EVP_EC_gen("P-256"), EVP_sha256());
  return certificate;
}

const TTestCertificate& TTestCertificate::Ed25519() {
  static const TTestCertificate certificate =
      Sign(EVP_PKEY_Q_keygen(nullptr, nullptr, "ED25519"), nullptr);
  return certificate;
}

TBytes TTestCertificate::GetDer() const { return ToDer<X509>(Certificate.get(), i2d_X509); }
TBytes TTestCertificate::GetKeyDer() const { return ToDer<EVP_PKEY>(Key.get(), i2d_PrivateKey); }

TOpenSSLServer::TOpenSSLServer(const TTestCertificate& certificate)
    : context_(SSL_CTX_new(TLS_server_method())) {
  // Level 0 lets in what the tests need and higher levels bar, such as SHA-1 signatures and
  // anonymous suites.
  SSL_CTX_set_security_level(GetContext(), 0);
  SSL_CTX_set_min_proto_version(GetContext(), TLS1_VERSION);
  SSL_CTX_set_cipher_list(GetContext(), "ALL:COMPLEMENTOFALL");
  // DHE and anonymous Diffie-Hellman need parameters; OpenSSL now picks them itself.
  SSL_CTX_set_dh_auto(GetContext(), 1);
  SSL_CTX_use_certificate(GetContext(), certificate.Certificate.get());
  SSL_CTX_use_PrivateKey(GetContext(), certificate.Key.get());
  const unsigned char id[] = "test";
  SSL_CTX_set_session_id_context(GetContext(), id, sizeof(id));
}

void TOpenSSLServer::SetVersion(int version) {
  SSL_CTX_set_min_proto_version(GetContext(), version);
  SSL_CTX_set_max_proto_version(GetContext(), version);
}

bool TOpenSSLServer::Knows(std::uint16_t suite) {
  const STACK_OF(SSL_CIPHER)* suites = SSL_CTX_get_ciphers(GetContext());
  for (int i = 0; i < sk_SSL_CIPHER_num(suites); ++i) {
    if (SSL_CIPHER_get_protocol_id(sk_SSL_CIPHER_value(suites, i)) == suite) return true;
  }
  return false;
}

SSL* TOpenSSLServer::Accept() {
  // Who doesn't say goodbye has no session to resume.
  if (connection_) SSL_set_shutdown(GetConnection(), SSL_SENT_SHUTDOWN | SSL_RECEIVED_SHUTDOWN);
  // Frees the last connection, so pointers to it end here.
  connection_.reset(SSL_new(GetContext()));
  SSL_set_bio(GetConnection(), BIO_new(BIO_s_mem()), BIO_new(BIO_s_mem()));
  SSL_set_accept_state(GetConnection());
  text_.clear();
  // The error queue belongs to the thread, so older errors would otherwise show up in GetError.
  ERR_clear_error();
  return GetConnection();
}

TBytes TOpenSSLServer::Exchange(TByteView received) {
  BIO_write(SSL_get_rbio(GetConnection()), received.data(), static_cast<int>(received.size()));
  char text[1024];
  // SSL_read also carries on the handshake. A count of 0 or less ends the loop, as it does
  // normally when the received bytes run out.
  for (int count; (count = SSL_read(GetConnection(), text, sizeof(text))) > 0;)
    text_.append(text, static_cast<std::size_t>(count));
  BIO* const out = SSL_get_wbio(GetConnection());
  TBytes answer(BIO_ctrl_pending(out));
  BIO_read(out, answer.data(), static_cast<int>(answer.size()));
  return answer;
}

std::string TOpenSSLServer::GetError() const {
  char text[256] = "no error";
  if (const unsigned long error = ERR_peek_last_error()) ERR_error_string_n(error, text, 256);
  return text;
}

}  // namespace vornask
