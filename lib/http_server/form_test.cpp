#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <fstream>

#include "lib/http_server/body.h"
#include "lib/http_server/form.h"

namespace {

constexpr std::string_view image = "Content-Disposition: form-data; name=image; filename=a.png\r\n\r\n";

http::Request form_of(std::string body) {
  http::Request request;
  request.headers = {{"Content-Type", "multipart/form-data; boundary=\"bo undary\""}};
  request.given_body = std::move(body);
  return request;
}

// A body that is made while it is read, in pieces of odd sizes.
struct Generated : http::Request::Source {
  std::string head;
  uint64_t left;
  std::string tail;
  std::string_view rest_of_head = head, rest_of_tail = tail;

  Generated(std::string head, uint64_t content, std::string tail)
      : head(std::move(head)), left(content), tail(std::move(tail)) {}
  Result<size_t, http::BodyError> read(char* into, size_t room) override {
    auto& text = !rest_of_head.empty() ? rest_of_head : rest_of_tail;
    if (rest_of_head.empty() && left > 0) {
      size_t count = std::min<uint64_t>({room, left, 40'961});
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
  return static_cast<double>(resident) * 4096 / 1e6;
}

size_t uploads_in_temporary_folder() {
  size_t count = 0;
  for (auto& entry : std::filesystem::directory_iterator(std::filesystem::temp_directory_path()))
    count += entry.path().filename().string().starts_with(fmt::format("upload.{}.", getpid()));
  return count;
}

}  // namespace

TEST(HttpForm, ReadsTextAndFilesAndSpoolsLargeOnes) {
  std::string large(3 << 20, 'x');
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
  EXPECT_EQ(file.file_name, "c:\\dir\\a \"b\".png");
  EXPECT_EQ(file.content_type, "image/png");
  ASSERT_TRUE(file.spooled);
  EXPECT_TRUE(*file.read() == large);
  EXPECT_EQ(file.size, large.size());
  EXPECT_EQ((*parts)[2].file_name, "ü");
  EXPECT_FALSE((*parts)[2].spooled);
  EXPECT_EQ(std::filesystem::file_size(*(*parts)[2].file()), 0);
  EXPECT_EQ(uploads_in_temporary_folder(), 2);
  parts->clear();
  EXPECT_EQ(uploads_in_temporary_folder(), 0);
}

TEST(HttpForm, RefusesWhatIsMalformedOrTooMuch) {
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
    auto parts = form_of(body).read_form({.all_parts = 14, .text_parts = 9, .in_memory = 3, .parts = 3});
    EXPECT_EQ(parts ? "" : parts.error().message, message) << body.substr(0, 500);
  }
  EXPECT_EQ(uploads_in_temporary_folder(), 0);
  http::Request request;
  request.headers = {{"Content-Type", "application/json"}};
  EXPECT_EQ(request.read_form().error().message, http::no_form);
}

TEST(HttpForm, TakesOnlyTheFieldsThatAreAskedFor) {
  auto part = [](std::string_view name, std::string_view content) {
    return fmt::format("--bo undary\r\nContent-Disposition: form-data; name={}\r\n\r\n{}\r\n", name, content);
  };
  http::FormFields wanted{.fields = {{"file", true, 5}, {"text"}},
                          .each_once = true,
                          .limits = {.all_parts = 9, .text_parts = 4, .in_memory = 3}};
  const std::pair<std::string, std::string_view> cases[] = {
      {part("other", "1234567890") + part("file", "12345") + part("other", "") + part("text", "1234"), "file text"},
      {part("file", "123456"), "The field file is larger than 5 bytes"},
      {part("text", "12345"), "The text of the form is larger than 4 bytes"},
      {part("text", "") + part("text", ""), "Duplicate field found: text"},
      {"--bo undary\r\nContent-Type: multipart/mixed\r\n\r\n\r\n", "Nested multipart is not supported"}};
  for (auto& [body, outcome] : cases) {
    auto request = form_of(body + "--bo undary--");
    auto parts = http::read_form(request, wanted);
    EXPECT_EQ(parts ? parts->front().name + " " + parts->back().name : parts.error().message, outcome);
    EXPECT_TRUE(!parts || parts->front().spooled);
  }
}

TEST(HttpForm, TakesLittleMemoryHoweverLargeTheFormIs) {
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
  EXPECT_EQ(uploads_in_temporary_folder(), 1);
}

TEST(HttpForm, AFullDiskIsAnError) {
  auto was = signal(SIGXFSZ, SIG_IGN);
  rlimit before;
  getrlimit(RLIMIT_FSIZE, &before);
  rlimit small{.rlim_cur = 1'500'000, .rlim_max = before.rlim_max};
  setrlimit(RLIMIT_FSIZE, &small);
  auto parts =
      form_of("--bo undary\r\n" + std::string(image) + std::string(4'000'000, 'x') + "\r\n--bo undary--").read_form();
  setrlimit(RLIMIT_FSIZE, &before);
  signal(SIGXFSZ, was);
  ASSERT_FALSE(parts);
  EXPECT_EQ(parts.error().status(), 500);
  EXPECT_EQ(uploads_in_temporary_folder(), 0);
}
