#pragma once
// The steps of a generation endpoint before the charge. Families of endpoints run them in different orders, which
// decides the error for a request with several faults. A step that only one family needs is next to the models of that
// family.
#include "service/web/lumora_web/http_server/endpoints/generate/generate.h"

namespace generation_steps {

Result<void, CommonWebError> test_payment_failure(Generation& generation);
// Both accept anonymous callers and reject banned users.
Result<void, CommonWebError> find_caller(Generation& generation);
Result<void, CommonWebError> find_caller_else_refuse(Generation& generation);  // 401 if the session is invalid, not 500
Result<void, CommonWebError> require_login(Generation& generation);
// Writes the request to the debug log for staff. If the submission fails, that is written there, too.
Result<void, CommonWebError> write_debug_log(Generation& generation);

Result<void, CommonWebError> check_token_format(Generation& generation);
// Mark the client's idempotency token as used, whatever becomes of the request. They differ only in their error
// message.
Result<void, CommonWebError> use_token_else_repeated(Generation& generation);
Result<void, CommonWebError> use_token_else_invalid(Generation& generation);

// ---- Media ----

Result<void, CommonWebError> look_up_images(Generation& generation);  // an empty list counts as none
Result<void, CommonWebError> look_up_frames(Generation& generation);  // rejects a last frame without a first one
// Accepts a last frame without a first one. It is recorded, but not used for the video.
Result<void, CommonWebError> look_up_any_frame(Generation& generation);

Result<void, CommonWebError> require_and_look_up_images(Generation& generation);

// Steps of the older endpoints that start from a single image. They accept only JPG and PNG.
Result<void, CommonWebError> require_image(Generation& generation);
Result<void, CommonWebError> look_up_image(Generation& generation);           // 404 if it doesn't exist
Result<void, CommonWebError> look_up_first_and_last(Generation& generation);  // 400 if one doesn't exist
// Removes surrounding white space. A missing prompt becomes an empty one.
Result<void, CommonWebError> trim_prompt(Generation& generation);

// Building blocks for such steps. Both fail unless all files exist. look_up_media() also records the files with the
// prompt.
Result<void, CommonWebError> look_up_media(Generation& generation, std::vector<mysql_queries::PromptContextItem> items);
Result<void, CommonWebError> fetch_media(Generation& generation, const MediaFileTokens& tokens,
                                         bool must_be_pictures = false);

// ---- The steps of families of endpoints ----

inline constexpr GenerationStep multi_function_image[] = {
    test_payment_failure, check_token_format, find_caller, require_login, look_up_images, use_token_else_repeated};
inline constexpr GenerationStep multi_function_video[] = {
    test_payment_failure, find_caller, require_login, check_token_format, look_up_frames, use_token_else_repeated};
inline constexpr GenerationStep image_to_video[] = {test_payment_failure, find_caller,        require_login,
                                                    require_image,        check_token_format, use_token_else_invalid,
                                                    look_up_image,        trim_prompt};

inline constexpr GenerationStep edit_of_images[] = {
    test_payment_failure, check_token_format,         find_caller,
    require_login,        require_and_look_up_images, use_token_else_repeated};

}  // namespace generation_steps
