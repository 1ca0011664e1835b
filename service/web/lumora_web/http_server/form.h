#pragma once
// Handlers of multipart forms take the form as their first argument after the call, and answer() reads it like the
// others:
//
//   namespace { Result<Reply, MediaFileUploadError> upload_image(Call& call, Form<UploadImageForm> form) {...} }
//   http::Response upload_image_handler(Call& call) { return answer(call, upload_image); }
#include "service/web/lumora_web/http_server/answer.h"

// The maximum sizes of a form's file and of each of its texts, in bytes.
struct FormSizes {
  uint64_t file = UINT64_MAX, text = UINT64_MAX;
};

// A form with one file, in the field "file". The record contains the other fields. It may also limit the sizes, and set
// another name for the field of the file:
//   static constexpr FormSizes largest{.file = 512 << 20, .text = 2048};
//   static constexpr std::string_view file_field = "snapshot";
template <class Record>
struct Form {
  Record value{};
  http::FormPart file;
  const Record* operator->() const { return &value; }
  const Record& operator*() const { return value; }

  static constexpr FormSizes sizes() {
    if constexpr (requires { Record::largest; }) return Record::largest;
    else return {};
  }
  static constexpr std::string_view file_field() {
    if constexpr (requires { Record::file_field; }) return Record::file_field;
    else return "file";
  }
};

// A form that the handler reads by itself. The record names its texts. Its file is in the field "file".
template <class Record>
struct UnreadForm {
  static void describe(EndpointDescription& description) { description.takes_form(reflect::type_of<Record>(), "file"); }
};

// Reads the form. Returns nullopt on success, and the error response if the form is invalid.
std::optional<http::Response> read_form(Call& call, const reflect::Type& record, void* into, http::FormPart& file,
                                        FormSizes largest, std::string_view file_field);

template <class Reply, class E, class Record, class... P>
http::Response answer(Call& call, Result<Reply, E> (*handler)(Call&, Form<Record>, P...)) {
  Arguments arguments(call);
  std::tuple<std::optional<P>...> taken{arguments.take<P>()...};
  if (arguments.refusal) return *std::move(arguments.refusal);
  Form<Record> form;
  auto refusal = read_form(call, reflect::type_of<Record>(), &form.value, form.file, form.sizes(), form.file_field());
  if (refusal) return *std::move(refusal);
  if (call.description) return describe_reply<Reply>(*call.description);
  Result<Reply, E> result =
      std::apply([&](auto&... argument) { return handler(call, std::move(form), std::move(*argument)...); }, taken);
  return result ? write_reply(reflect::type_of<Reply>(), &*result) : result.error().error_response();
}
