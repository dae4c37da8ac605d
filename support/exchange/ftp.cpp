// Uploads, through libcurl.
#include <curl/curl.h>

#include <mutex>

#include "exchange.h"
#include "textops/textops.h"

// "FTP:host,folder,user,password"
bool is_site(std::string_view line) {
  return line.size() >= 3 && !text_compare_n_nocase(std::string(line.substr(0, 3)).c_str(), "FTP", 3);
}

ftp_site site_of(std::string_view line) {
  if (!is_site(line)) return {};
  line.remove_prefix(3);
  if (line.starts_with(':')) line.remove_prefix(1);
  // A line of nothing but slashes gives npos here; min brings that down to the length, since
  // remove_prefix beyond the end is undefined.
  line.remove_prefix(std::min(line.find_first_not_of("/\\"), line.size()));
  const std::string site(line.substr(0, 299));
  const auto part = [&](int n) {
    char text[100];
    return trimmed(text_get_token(site.c_str(), ',', n, text, sizeof text - 1));
  };
  return {part(1), part(3), part(4)};
}

namespace {

struct end_transfer {
  void operator()(CURL* c) const { curl_easy_cleanup(c); }
  void operator()(CURLU* u) const { curl_url_cleanup(u); }
  void operator()(curl_slist* s) const { curl_slist_free_all(s); }
  void operator()(FILE* f) const { std::fclose(f); }
};
template <class T>
using owned = std::unique_ptr<T, end_transfer>;

// A line break inside a value would end the FTP command there, and the rest would go out as a
// command of its own.
bool breaks_line(const std::string& text) { return text.find_first_of("\r\n") != std::string::npos; }

// The path is set apart from the host so that curl encodes it: a # or ? in a file name stays part
// of the path. Gives null if curl refuses one of the two.
owned<CURLU> address_of(const ftp_site& site, const std::string& path) {
  owned<CURLU> url(curl_url());
  const std::string host = "ftp://" + site.host + "/";
  if (curl_url_set(url.get(), CURLUPART_URL, host.c_str(), 0) ||
      curl_url_set(url.get(), CURLUPART_PATH, ("/" + path).c_str(), CURLU_URLENCODE))
    return nullptr;
  return url;
}

}

// It goes up under a name that nobody looks for, so that the partner never reads half a file.
std::string ftp_upload(const ftp_site& site, const std::string& local, const std::string& remote) {
  constexpr long connecting_s = 10, answer_s = 15, least_bytes_a_second = 1, silent_s = 20, whole_s = 300;
  static std::once_flag begun;
  std::call_once(begun, [] { curl_global_init(CURL_GLOBAL_DEFAULT); });
  if (site.host.empty()) return "no FTP site is known";
  if (breaks_line(site.host) || breaks_line(site.user) || breaks_line(site.password) || breaks_line(remote) ||
      site.host.find_first_of("/@?#\\ ") != std::string::npos)
    return "the FTP site isn't written properly";
  // Without a slash rfind gives npos, and npos + 1 wraps to 0, so the name begins at the start.
  // "in/a.txt" becomes "in/~a.txt.TMP".
  const std::size_t slash = remote.rfind('/') + 1;
  const std::string unfinished = remote.substr(0, slash) + "~" + remote.substr(slash) + ".TMP";
  const owned<FILE> file(std::fopen(host_path(local.c_str()).c_str(), "rb"));
  const owned<CURL> c(curl_easy_init());
  const owned<CURLU> url = address_of(site, unfinished);
  if (!file || !c || !url) return "the file can't be read";

  curl_slist* steps = nullptr;
  for (const std::string& step : {"*DELE " + remote, "RNFR " + unfinished, "RNTO " + remote})
    steps = curl_slist_append(steps, step.c_str());  // '*': there may be none to delete
  // curl keeps just the pointer to the list, so the list must live until the transfer is over. The
  // strings themselves were copied by curl_slist_append.
  const owned<curl_slist> afterwards(steps);
  curl_easy_setopt(c.get(), CURLOPT_CURLU, url.get());
  curl_easy_setopt(c.get(), CURLOPT_PROTOCOLS_STR, "ftp");
  curl_easy_setopt(c.get(), CURLOPT_PROXY, "");
  curl_easy_setopt(c.get(), CURLOPT_USERNAME, site.user.c_str());
  curl_easy_setopt(c.get(), CURLOPT_PASSWORD, site.password.c_str());
  // As curl changes no folder, the full names in the RNFR and RNTO steps mean the same place as
  // the path of the upload.
  curl_easy_setopt(c.get(), CURLOPT_FTP_FILEMETHOD, CURLFTPMETHOD_NOCWD);
  curl_easy_setopt(c.get(), CURLOPT_UPLOAD, 1L);
  curl_easy_setopt(c.get(), CURLOPT_READDATA, file.get());
  // These run after an upload without error, in the order of the list; RNTO must directly follow
  // RNFR. A failing step without '*' makes the whole transfer count as failed.
  curl_easy_setopt(c.get(), CURLOPT_POSTQUOTE, steps);
  curl_easy_setopt(c.get(), CURLOPT_NOSIGNAL, 1L);
  curl_easy_setopt(c.get(), CURLOPT_CONNECTTIMEOUT, connecting_s);
  curl_easy_setopt(c.get(), CURLOPT_SERVER_RESPONSE_TIMEOUT, answer_s);
  curl_easy_setopt(c.get(), CURLOPT_LOW_SPEED_LIMIT, least_bytes_a_second);
  curl_easy_setopt(c.get(), CURLOPT_LOW_SPEED_TIME, silent_s);
  curl_easy_setopt(c.get(), CURLOPT_TIMEOUT, whole_s);
  const CURLcode result = curl_easy_perform(c.get());
  return result == CURLE_OK ? "" : curl_easy_strerror(result);
}
