/*
 * Computes hashes with OpenSSL and returns them as hexadecimal text, Crockford's base 32, raw
 * bytes or a number. The functions for plain digests of bytes in memory share hash(), which
 * combines an algorithm with an encoding and offloads large inputs. Files are read piece by piece
 * instead, so that their size doesn't matter for memory. Both ways use Digest, which takes its
 * input in any number of pieces before it is finished.
 */
#include "lib/hashing/hashing.h"

#include <fcntl.h>
#include <openssl/core_names.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <openssl/params.h>
#include <unistd.h>

#include "lib/random/random.h"
#include "lib/runtime/client.h"
#include "lib/text/hex.h"
#include "lib/text/text.h"

namespace {
// Call finish() once, after the last add(). The bytes it returns belong to this object and are
// gone when it is destroyed.
class Digest {
 public:
  explicit Digest(const EVP_MD* kind) { EVP_DigestInit_ex(context_.get(), kind, nullptr); }
  void add(std::string_view bytes) { EVP_DigestUpdate(context_.get(), bytes.data(), bytes.size()); }
  std::span<const unsigned char> finish() {
    unsigned size = 0;
    EVP_DigestFinal_ex(context_.get(), digest_.data(), &size);
    return {digest_.data(), size};
  }

 private:
  std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context_{EVP_MD_CTX_new(), EVP_MD_CTX_free};
  std::array<unsigned char, EVP_MAX_MD_SIZE> digest_;
};
}  // namespace

static std::string hexadecimal(std::span<const unsigned char> bytes) {
  return to_hex({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

// Each character stands for five bits.
static std::string crockford(std::span<const unsigned char> bytes) {
  std::string text;
  unsigned bits = 0, count = 0;
  for (unsigned char byte : bytes) {
    bits = bits << 8 | byte;
    // At most four bits remain from the previous byte, so twelve are in use, and "& 31" hides
    // older ones. The byte 10100101 gives the character for 10100 and leaves 101 for the next
    // round. Fewer than five bits at the end would be dropped, but the 160 bits of SHA-1 make
    // exactly 32 characters.
    for (count += 8; count >= 5; count -= 5) text += crockford_lower[bits >> (count - 5) & 31];
  }
  return text;
}

template <class Encode>
static std::string hash(const EVP_MD* kind, std::string_view bytes, Encode encode) {
  auto work = [&] {
    Digest digest(kind);
    digest.add(bytes);
    // The encoding has to happen here, while the digest that owns the bytes still exists.
    return encode(digest.finish());
  };
  constexpr size_t about_a_millisecond = 512 * 1024;
  return bytes.size() < about_a_millisecond ? work() : runtime::offload(runtime::Effort::Long, work);
}

std::string sha256_hash_bytes(std::string_view bytes) { return hash(EVP_sha256(), bytes, hexadecimal); }

std::string sha1_hash_bytes_as_crockford(std::string_view bytes) { return hash(EVP_sha1(), bytes, crockford); }

std::string md5_hash_bytes(std::string_view bytes) { return hash(EVP_md5(), bytes, hexadecimal); }

// Addresses that differ only in case or in surrounding spaces get the same hash.
std::string email_to_gravatar_hash(std::string_view address) { return md5_hash_bytes(to_lower(trim(address))); }

static Result<std::string> hash_file(const std::string& path) {
  // Reads errno when it is called, so nothing that could change errno may come between the failed
  // call and this.
  auto failure = [&] { return fail(fmt::format("cannot read {}: {}", path, std::strerror(errno))); };
  int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return failure();
  Digest digest(EVP_sha256());
  std::vector<char> buffer(256 * 1024);
  ssize_t count;
  while ((count = read(file, buffer.data(), buffer.size())) > 0)
    digest.add({buffer.data(), static_cast<size_t>(count)});
  if (count < 0) {
    // The message must be made before close(), which may set errno itself.
    auto error = failure();
    close(file);
    return error;
  }
  close(file);
  return hexadecimal(digest.finish());
}

Result<std::string> sha256_hash_file(const std::string& path) {
  return runtime::offload_unless_disconnected(runtime::Effort::Long, [&] { return hash_file(path); });
}

std::string hmac_sha256(std::string_view key, std::string_view bytes) {
  unsigned char digest[EVP_MAX_MD_SIZE];
  unsigned size = 0;
  HMAC(EVP_sha256(), key.data(), static_cast<int>(key.size()), reinterpret_cast<const unsigned char*>(bytes.data()),
       bytes.size(), digest, &size);
  // These are the 32 bytes themselves, not hexadecimal text, so they may include zero bytes.
  return {reinterpret_cast<char*>(digest), size};
}

uint64_t siphash_1_3(std::string_view bytes) {
  static EVP_MAC* const siphash = EVP_MAC_fetch(nullptr, OSSL_MAC_NAME_SIPHASH, nullptr);
  // A calculation changes the context, so each thread has its own and reuses it for later calls.
  thread_local const std::unique_ptr<EVP_MAC_CTX, decltype(&EVP_MAC_CTX_free)> context{EVP_MAC_CTX_new(siphash),
                                                                                       EVP_MAC_CTX_free};
  constexpr unsigned char key[16]{};
  unsigned rounds = 1, final_rounds = 3;
  // Asks for 8 bytes, because OpenSSL's SipHash would otherwise produce 16, too many for the
  // number.
  size_t size = sizeof(uint64_t);
  // The parameters only point to the variables above, which must exist until EVP_MAC_init() has
  // read them.
  const OSSL_PARAM parameters[] = {OSSL_PARAM_construct_uint(OSSL_MAC_PARAM_C_ROUNDS, &rounds),
                                   OSSL_PARAM_construct_uint(OSSL_MAC_PARAM_D_ROUNDS, &final_rounds),
                                   OSSL_PARAM_construct_size_t(OSSL_MAC_PARAM_SIZE, &size), OSSL_PARAM_construct_end()};
  unsigned char digest[sizeof(uint64_t)];
  // Starts afresh, so nothing of the thread's previous calculation enters this one.
  EVP_MAC_init(context.get(), key, sizeof key, parameters);
  EVP_MAC_update(context.get(), reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size());
  EVP_MAC_final(context.get(), digest, &size, sizeof digest);
  uint64_t number;  // written in little-endian order, like the numbers of this machine
  std::memcpy(&number, digest, sizeof number);
  return number;
}
