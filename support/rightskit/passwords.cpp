// Hashes of passwords, and passwords that have to be sent on.
#include <crypt.h>
#include <string.h>
#include "dataset/dataset.h"
#include "global_record.h"
#include "platform/value_file.h"
#include "rightskit.h"
#include "slotio/slotio.h"
#include "textops/textops.h"
#include "users.h"

static constexpr char own_hash[] = "$y$";

// The setting may be a bare salt or a whole stored hash, as crypt reads method and salt from its
// beginning. Failure comes as null or as a text beginning with '*'; both become "", which callers
// must refuse.
static std::string crypted(const char* typed, const char* setting) {
  void* room = nullptr;
  int size = 0;
  const char* made = crypt_ra(typed, setting, &room, &size);
  const std::string hash = made && *made != '*' ? made : "";
  // The work area may still hold the typed password, so it is wiped before it goes back to the
  // heap.
  if (room) explicit_bzero(room, size);
  free(room);
  return hash;
}

std::string new_salt() {
  char* made = crypt_gensalt_ra(own_hash, 0, nullptr, 0);
  const std::string salt = made ? made : "";
  free(made);
  return salt;
}

// `out` needs out_max + 1 bytes. A hash longer than out_max is refused, not cut, since a cut one
// could never match again.
int hash_password(const char* typed, char* out, std::size_t out_max) {
  *out = 0;
  const std::string hash = *typed ? crypted(typed, new_salt().c_str()) : "";
  if (hash.empty() || hash.size() > out_max) return 0;
  text_copy_max(out, hash.c_str(), static_cast<int>(out_max));
  return 1;
}

// Takes as long whatever the texts are.
static bool equal(const char* a, std::size_t a_length, const char* b, std::size_t b_length) {
  // Unequal lengths already decide the result, yet the loop still runs and takes b round again:
  // with lengths 5 and 3, a[3] meets b[0].
  unsigned char different = a_length != b_length;
  for (std::size_t n = 0; n < a_length && b_length; ++n) different |= a[n] ^ b[n % b_length];
  return !different;
}

bool is_password_hash(const char* stored) { return std::string_view(stored).starts_with(own_hash); }

// The stored text counts up to its 0xFF. Without the prefix it is compared as clear text;
// otherwise the typed password is hashed with the stored hash as setting and must give the same
// text.
int password_matches(const char* stored, const char* typed) {
  if (!*typed || !*stored) return 0;
  const std::size_t length = strcspn(stored, "\xFF");
  const std::string kept(stored, length);
  if (!is_password_hash(stored)) return equal(kept.data(), length, typed, strlen(typed));
  const std::string hash = crypted(typed, kept.c_str());
  return !hash.empty() && equal(kept.data(), length, hash.data(), hash.size());
}

// "company.secrets" beside "company.dat".
static std::string secrets_file() {
  std::string path = occ_text(get_global_record()->database_names, 1, current_database());
  path.resize(std::min(path.find('\xFF'), path.size()));
  path.resize(std::min(path.rfind('.'), path.size()));
  return path + ".secrets";
}

int get_secret(const char* key, char* out, std::size_t out_max) {
  std::string value = read_value(secrets_file().c_str(), key);
  text_copy_max(out, value.c_str(), static_cast<int>(out_max));
  explicit_bzero(value.data(), value.size());
  return *out != 0;
}

int put_secret(const char* key, const char* value) {
  return write_value(secrets_file().c_str(), key, value, true);
}
