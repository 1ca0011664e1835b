/*
 * Checks how multipart forms are read, both whole through Request::read_form() and part by part
 * through http::read_form() with a list of wanted fields. Bodies come from form_of() as a string,
 * or from a Source that produces them while they are read, so that sizes beyond memory can be
 * tried. Files left open show up as descriptors of temporary files, which are counted through
 * /proc, so the counts hold while nothing else in the process uses such files.
 */
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>
#include <zstd.h>

#include <csignal>
#include <fstream>

#include "lib/files/scoped_temp_dir.h"
#include "lib/files/temporary_folder.h"
#include "lib/http_server/body.h"
#include "lib/http_server/form.h"
#include "lib/random/random.h"
#include "tests/testing/disconnected_client.h"
#include "tests/testing/support.h"

namespace {

constexpr std::string_view image = "Content-Disposition: form-data; name=image; filename=a.png\r\n\r\n";

// The boundary contains a space, so the header must quote it, while the bodies have it bare, as
// "--bo undary". Tests that stream a body pass "" and set the source afterwards.
http::Request form_of(std::string body) {
  http::Request request;
  request.headers = {{"Content-Type", "multipart/form-data; boundary=\"bo undary\""}};
  request.given_body = std::move(body);
  return request;
}

// A body that is generated while it is read, in pieces of odd sizes.
struct Generated : http::Request::Source {
  std::string head;
  uint64_t left;
  std::string tail;
  // These views point into the strings above, so they must be declared after them and the object
  // must stay where it was built. The tests create it in place with make_shared.
  std::string_view rest_of_head = head, rest_of_tail = tail;

  Generated(std::string head, uint64_t content, std::string tail)
      : head(std::move(head)), left(content), tail(std::move(tail)) {}
  // Gives the head, then the filler, then the tail. Head and tail go out in at most 7 bytes at a
  // time, which splits delimiters and headers across reads. Once the tail is used up, copy()
  // yields 0, which ends the body.
  Result<size_t, http::BodyError> read(char* into, size_t room) override {
    auto& text = !rest_of_head.empty() ? rest_of_head : rest_of_tail;
    if (rest_of_head.empty() && left > 0) {
      size_t count = std::min<uint64_t>({room, left, 40'961});
      // A delimiter starts with '\r', so each filler byte looks like the beginning of one.
      memset(into, '\r', count);
      left -= count;
      return count;
    }
    size_t count = text.copy(into, std::min<size_t>(room, 7));
    text.remove_prefix(count);
    return count;
  }
  uint64_t length() const override { return 0; }
};

double resident_megabytes() {
  std::ifstream status("/proc/self/statm");
  uint64_t pages = 0, resident = 0;
  status >> pages >> resident;
  return static_cast<double>(resident) * getpagesize() / 1e6;
}

// Counts the open descriptors of temporary files, which have no names.
size_t open_temporary_files() {
  size_t count = 0;
  std::error_code gone;
  // The link of a removed file still shows its former path, so the prefix is enough to recognise
  // it. If a link can't be read, the error_code overload gives an empty path, which adds 0.
  for (auto& entry : std::filesystem::directory_iterator("/proc/self/fd"))
    count += std::filesystem::read_symlink(entry, gone).string().starts_with(temporary_folder().string() + "/lumora-");
  return count;
}

// The final line break belongs to the next delimiter and not to the content, so parts can be
// joined directly and closed with "--bo undary--".
std::string part_of(std::string_view name, std::string_view content) {
  return fmt::format("--bo undary\r\nContent-Disposition: form-data; name={}\r\n\r\n{}\r\n", name, content);
}

std::string packed_with_zstd(std::string_view bytes) {
  std::string packed(ZSTD_compressBound(bytes.size()), '\0');
  packed.resize(ZSTD_compress(packed.data(), packed.size(), bytes.data(), bytes.size(), 1));
  return packed;
}

// Returns the names of the parts that were read, with "*" after those in files, or the error message.
std::string names_in(http::Request request, const http::FormFields& wanted) {
  std::vector<std::string> names;
  // After an error, the names collected so far are dropped and just the message is returned.
  auto read = http::read_form(request, wanted, [&](const http::FormPart& part) -> Result<void, http::BodyError> {
    names.push_back(part.name + (part.spooled ? "*" : ""));
    return {};
  });
  return read ? fmt::to_string(fmt::join(names, " ")) : read.error().message;
}

}  // namespace

TEST(HttpForm, ReadsTextAndFilesAndSpoolsLargeOnes) {
  std::string large(3 << 20, 'x');
  // Overwrites 5 bytes at intervals of 97 with the first 5 of the 13 that make up a delimiter. The
  // length stays 3 MiB, as the bound on i keeps replace() from growing the string.
  for (size_t i = 0; i + 5 < large.size(); i += 97) large.replace(i, 5, "\r\n--b");  // nearly delimiters
  auto request = form_of(
      "preamble\r\n--bo undary\r\nContent-Disposition: form-data; name=\"text\"\r\n\r\nhello\r\n"
      "--bo undary\r\ncontent-disposition: form-data; name=image; filename=\"c:\\dir\\\\a "
      "\\\"b\\\".png\"\r\nContent-Type: image/png\r\n\r\n" +
      large +
      "\r\n--bo undary\r\nContent-Disposition: form-data; name=\"small\"; filename=x; "
      "filename*=UTF-8''%C3%BC\r\n\r\n\r\n"
      "--bo undary--\r\nepilogue");
  auto parts = request.read_form();
  ASSERT_TRUE(parts) << parts.error().message;
  ASSERT_EQ(parts->size(), 3);
  EXPECT_EQ((*parts)[0].name + "=" + (*parts)[0].bytes, "text=hello");
  auto& file = (*parts)[1];
  // The header holds c:\dir\\a \"b\".png. A backslash is dropped before another backslash or a
  // quote, but kept before the d.
  EXPECT_EQ(file.file_name, "c:\\dir\\a \"b\".png");
  EXPECT_EQ(file.content_type, "image/png");
  ASSERT_TRUE(file.spooled);
  EXPECT_TRUE(*file.read() == large);
  EXPECT_EQ(file.size, large.size());
  EXPECT_EQ((*parts)[2].file_name, "ü");
  EXPECT_FALSE((*parts)[2].spooled);
  // file() puts a part that was held in memory into a temporary file, too. With the spooled image,
  // that makes the 2 descriptors counted next. Both belong to the parts, so clearing these closes
  // them.
  EXPECT_EQ(std::filesystem::file_size(*(*parts)[2].file()), 0);
  EXPECT_EQ(open_temporary_files(), 2);
  parts->clear();
  EXPECT_EQ(open_temporary_files(), 0);
}

TEST(HttpForm, RejectsMalformedAndTooLargeForms) {
  const std::string part = "--bo undary\r\nContent-Disposition: form-data; name=a\r\n\r\n12345\r\n";
  const std::string file = "--bo undary\r\n" + std::string(image) + "12345\r\n";
  constexpr std::string_view incomplete = "Multipart stream is incomplete", malformed = "Error during field parsing",
                             no_disposition =
                                 "Content-Disposition header was not found when parsing a \"form-data\" field";
  const std::pair<std::string, std::string_view> cases[] = {
      {"", incomplete},
      {"--other\r\n", incomplete},
      {part, incomplete},
      {part + "--bo undary", incomplete},
      {part + "--bo undary-\r\n", malformed},
      {"--bo undary\r\n\r\nabc\r\n--bo undary--", no_disposition},
      {"--bo undary\r\nContent-Disposition: form-data\r\n\r\nabc\r\n--bo undary--", no_disposition},
      {"--bo undary\r\nContent-Disposition: attachment; name=a\r\n\r\nabc\r\n--bo undary--", no_disposition},
      {"--bo undary\r\nnonsense\r\n\r\nabc\r\n--bo undary--", malformed},
      {"--bo undary\r\nX: " + std::string(60'000, 'x'), malformed},
      {part + part + "--bo undary--", "The text of the form is larger than 9 bytes"},
      {part + file + file + "--bo undary--", "The form is larger than 14 bytes"},
      {file + part + "--bo undary--", ""},
      {file + "--bo undary\r\n" + std::string(image) + "\r\n" + part + part + "--bo undary--",
       "The form has more than 3 parts"},
  };
  for (auto& [body, message] : cases) {
    // The limits count contents without headers. Two texts make 10 bytes, over 9; a text and two
    // files make 15, over 14; a file and a text make 10, of which 5 are text, and pass. In the
    // last case, the fourth part is refused before its content counts, which would have broken
    // both size limits as well.
    auto parts = form_of(body).read_form({.all_parts = 14, .text_parts = 9, .in_memory = 3, .parts = 3});
    EXPECT_EQ(parts ? "" : parts.error().message, message) << body.substr(0, 500);
  }
  // With in_memory at 3, the files of 5 bytes are spooled, so this shows that a form refused
  // halfway closes them.
  EXPECT_EQ(open_temporary_files(), 0);
  http::Request request;
  request.headers = {{"Content-Type", "application/json"}};
  EXPECT_EQ(request.read_form().error().message, http::not_a_form);
  request.headers = {{"Content-Type", "multipart/form-data; boundary=" + std::string(1000, 'b')}};
  EXPECT_EQ(request.read_form().error().message, "Multipart boundary is not found");
}

TEST(HttpForm, ReadsOnlyTheWantedFields) {
  // In the first case, the 10 bytes of the skipped "other" don't count towards all_parts, and 5 +
  // 4 is exactly 9. The text of 4 bytes isn't spooled although in_memory is 3. "file" has a limit
  // of its own, while "text" is bounded by text_parts.
  http::FormFields wanted{.fields = {{"file", true, 5}, {"text"}},
                          .rejects_repeated_fields = true,
                          .limits = {.all_parts = 9, .text_parts = 4, .in_memory = 3}};
  const std::pair<std::string, std::string_view> cases[] = {
      {part_of("other", "1234567890") + part_of("file", "12345") + part_of("other", "") + part_of("text", "1234"),
       "file* text"},
      {part_of("file", "123456"), "The field file is larger than 5 bytes"},
      {part_of("text", "12345"), "The text of the form is larger than 4 bytes"},
      {part_of("text", "") + part_of("text", ""), "Duplicate field found: text"},
      {"--bo undary\r\nContent-Type: multipart/mixed\r\n\r\n\r\n", "Nested multipart is not supported"}};
  for (auto& [body, outcome] : cases) EXPECT_EQ(names_in(form_of(body + "--bo undary--"), wanted), outcome);
}

TEST(HttpForm, CanSkipPartsWithoutAName) {
  // In the parts without content, the line break that ends the headers is also the one that the
  // next delimiter starts with, so "--bo undary" follows directly.
  for (std::string nameless : {"\r\nabc\r\n", "\r\n", "Content-Type: text/plain\r\n\r\n",
                               "Content-Disposition: form-data; filename=a\r\n\r\nabc\r\n",
                               "Content-Disposition: attachment\r\n\r\nabc\r\n"}) {
    auto request = form_of("--bo undary\r\n" + nameless + part_of("text", "a") + "--bo undary--");
    EXPECT_EQ(names_in(request, {.fields = {{"text"}}, .skips_nameless = true}), "text") << nameless;
  }
}

TEST(HttpForm, RejectsAnEncodedFormThatUnpacksToFarMoreThanWasSent) {
  constexpr std::string_view too_much = "The body is too large after decompression";
  const std::string zeros(5 << 20, '\0'), end = "--bo undary--";
  // The allowed size depends on the bytes sent: 100'000 random hex digits need about 50'000 bytes
  // when packed, which makes room for the same 5 MiB of zeros that are refused without them. The
  // refused zeros are in a wanted part, in a skipped one, before the first delimiter and after the
  // last.
  const std::pair<std::string, std::string_view> cases[] = {
      {part_of("file", zeros.substr(0, 250'000)) + end, "file*"},
      {part_of("file", random_characters("0123456789abcdef", 100'000) + zeros) + end, "file*"},
      {part_of("file", zeros) + end, too_much},
      {part_of("skipped", zeros) + end, too_much},
      {zeros + "\r\n" + end, too_much},
      {end + zeros, too_much}};
  for (const auto& [body, outcome] : cases) {
    auto request = form_of(packed_with_zstd(body));
    request.headers.add("Content-Encoding", "zstd");
    EXPECT_EQ(names_in(request, {.fields = {{"file", true}}}), outcome);
    EXPECT_NE(names_in(form_of(body), {.fields = {{"file", true}}}), too_much);
  }
}

// A decoder uses megabytes, which must not be occupied while waiting for a client that may never send the rest.
TEST(HttpForm, AnEncodedFormIsReceivedWholeBeforeItIsDecoded) {
  struct Sent : http::Request::Source {
    std::string_view rest;
    Result<size_t, http::BodyError> read(char* into, size_t room) override {
      size_t count = rest.copy(into, std::min<size_t>(room, 4001));
      rest.remove_prefix(count);
      return count;
    }
    uint64_t length() const override { return rest.size(); }
  };
  for (size_t size : {100, 30'000, 300'000}) {
    auto noise = random_characters("0123456789abcdef", size);
    auto packed = packed_with_zstd(part_of("text", "a") + part_of("file", noise) + "--bo undary--");
    auto sent = std::make_shared<Sent>();
    sent->rest = packed;
    auto request = form_of("");
    request.headers.add("Content-Encoding", "zstd");
    request.source = sent;
    std::string contents;
    DisconnectedClient worker;  // it doesn't wait for the response to its report
    auto read = http::read_form(request, {.fields = {{"text"}, {"file", true}}},
                                [&](const http::FormPart& part) -> Result<void, http::BodyError> {
                                  // If decoding began earlier, the short first part could be
                                  // complete while packed bytes were still to come.
                                  EXPECT_EQ(sent->rest, "");
                                  contents += part.read().value();
                                  return {};
                                });
    EXPECT_TRUE(read && contents == "a" + noise) << size;
  }
}

TEST(HttpForm, SpooledFilesAreInTheTemporaryFolderAndUseNoMemory) {
  auto folder = ScopedTempDirCreator::auto_setup().new_tempdir("uploads").value();
  SetEnvironment setting("TEMP_DIR", folder.path());
  auto file = "--bo undary\r\n" + std::string(image) + std::string(100'000, 'x') + "\r\n";
  auto parts = form_of(file + file + file + "--bo undary--").read_form({.in_memory = 1000});
  ASSERT_TRUE(parts);
  for (const auto& part : *parts) {
    EXPECT_EQ(std::filesystem::read_symlink(*part.spooled).parent_path(), folder.path());
    // A cleared string may keep its buffer, so the capacity is checked and not the size.
    EXPECT_LT(part.bytes.capacity(), 1000);
  }
}

TEST(HttpForm, UsesLittleMemoryForLargeForms) {
  constexpr uint64_t content = 150'000'000;
  auto request = form_of("");
  request.source =
      std::make_shared<Generated>("--bo undary\r\n" + std::string(image), content, "\r\n--bo undary--\r\n");
  double before = resident_megabytes();
  auto parts = request.read_form({.all_parts = content});
  EXPECT_LT(resident_megabytes() - before, 20);
  ASSERT_TRUE(parts) << parts.error().message;
  EXPECT_EQ(std::filesystem::file_size(*parts->front().spooled), content);

  request.source = std::make_shared<Generated>("--bo undary\r\n" + std::string(image), UINT64_MAX, "");
  EXPECT_EQ(request.read_form({.all_parts = 20'000'000}).error().status(), 413);
  // The one file left is that of the first form, still held by parts. The refused form must have
  // closed its own.
  EXPECT_EQ(open_temporary_files(), 1);
}

TEST(HttpForm, RejectsAnEndlessPartThatIsNotWanted) {
  auto request = form_of("");
  request.source = std::make_shared<Generated>(part_of("skipped", ""), UINT64_MAX, "");
  // The source could go on for UINT64_MAX bytes, so the read ends in time only if skipped bytes
  // count towards a limit, too.
  auto read = http::read_form(request, {.fields = {{"file", true}}, .limits = {.all_parts = 5'000'000, .parts = 1}},
                              [](const http::FormPart&) { return Result<void, http::BodyError>(); });
  EXPECT_EQ(read.error().status(), 413);
}

// The memory and the temporary files of the address's other requests count, too.
TEST(HttpForm, AnAddressThatUsesTooMuchGets429WhileOthersAreServed) {
  auto form = [](const std::string& parts, size_t size_of_image) {
    auto request = form_of("");
    request.source = std::make_shared<Generated>(parts + "--bo undary\r\n" + std::string(image), size_of_image,
                                                 "\r\n--bo undary--\r\n");
    return request;
  };
  auto body = [](const std::string& content, http::Headers headers = {}) {
    http::Request request{.headers = std::move(headers)};
    request.source = std::make_shared<Generated>(content, 0, "");
    return request;
  };
  auto status_for = [](std::string address, http::Request request) {
    // Asks is_over_limit() after the read has failed and ahead of the error's own status, so 429
    // takes precedence.
    auto status_of = [&](const auto& read) {
      return read ? 200 : http::is_over_limit(request) ? 429 : read.error().status();
    };
    runtime::task_values().caller = {std::move(address)};
    // The result is a temporary that is gone when this statement ends, so its memory and files
    // don't weigh on the next check.
    int status =
        request.header("Content-Type") ? status_of(request.read_form()) : status_of(request.read_body(1 << 20));
    runtime::task_values() = {};
    return status;
  };
  constexpr size_t in_memory = 1000, on_disk = 5'000'000;
  const auto text = random_characters("0123456789abcdef", 300'000), encoded_text = packed_with_zstd(text);
  const auto free = std::filesystem::space(temporary_folder()).available;

  // Both entries are set up while the caller is "greedy" and go on counting for it after the
  // caller is reset, so the loop can change its usage between requests.
  runtime::task_values().caller = {"greedy"};
  http::HeldMemory memory;
  memory.set(1);
  runtime::UsageByAddress::Entry files(bytes_in_temporary_files());
  runtime::task_values() = {};
  // Bytes in memory, bytes in files, then the status expected for a request that stays in memory
  // and for one that needs a file. 400 MiB with twice the free space is accepted. 512 MiB stops
  // both kinds, while four times the free space stops just the kind that needs a file.
  const std::tuple<uint64_t, uint64_t, int, int> cases[] = {
      {0, 0, 200, 200},
      {400 << 20, 2 * free, 200, 200},
      {512 << 20, 0, 429, 429},
      {0, 4 * free, 200, 429},
  };
  for (auto [bytes, bytes_on_disk, when_in_memory, when_on_disk] : cases) {
    EXPECT_TRUE(memory.set(bytes));
    files.set(bytes_on_disk);
    EXPECT_EQ(status_for("greedy", form("", in_memory)), when_in_memory) << bytes << " " << bytes_on_disk;
    EXPECT_EQ(status_for("greedy", form("", on_disk)), when_on_disk) << bytes << " " << bytes_on_disk;
    EXPECT_EQ(status_for("greedy", body(text)), when_in_memory) << bytes << " " << bytes_on_disk;
    // Most of an encoded body is kept in a file until it is decoded.
    EXPECT_EQ(status_for("greedy", body(encoded_text, {{"Content-Encoding", "zstd"}})), when_on_disk)
        << bytes << " " << bytes_on_disk;
    EXPECT_EQ(status_for("other", form("", on_disk)), 200);
  }

  files.set(0);
  // Leaves 500'000 bytes below 512 MiB: one text of 300'000 fits, but two need 600'000.
  EXPECT_TRUE(memory.set((512 << 20) - 500'000));
  EXPECT_EQ(status_for("greedy", form(part_of("a", text), 0)), 200);
  EXPECT_EQ(status_for("greedy", form(part_of("a", text) + part_of("b", text), 0)), 429);
}

TEST(HttpForm, AFullDiskIsAnError) {
  // Writing past RLIMIT_FSIZE raises SIGXFSZ, which ends the process by default. When it is
  // ignored, the write fails with an error instead, much as on a full disk.
  auto was = signal(SIGXFSZ, SIG_IGN);
  rlimit before;
  getrlimit(RLIMIT_FSIZE, &before);
  // The hard limit stays as it was, since an unprivileged process couldn't raise it again.
  rlimit small{.rlim_cur = 1'500'000, .rlim_max = before.rlim_max};
  setrlimit(RLIMIT_FSIZE, &small);
  auto parts =
      form_of("--bo undary\r\n" + std::string(image) + std::string(4'000'000, 'x') + "\r\n--bo undary--").read_form();
  // Restored before the assertions, because a failed ASSERT leaves the function and later tests
  // would run with the small limit.
  setrlimit(RLIMIT_FSIZE, &before);
  signal(SIGXFSZ, was);
  ASSERT_FALSE(parts);
  EXPECT_EQ(parts.error().status(), 500);
  EXPECT_EQ(open_temporary_files(), 0);
}
