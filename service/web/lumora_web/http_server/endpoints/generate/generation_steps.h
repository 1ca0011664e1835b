#pragma once
// What a generation endpoint does before it charges. Families of endpoints take the steps in different orders, which
// shows when a request has more than one fault. A step that only one family has stands beside its models.
#include "service/web/lumora_web/http_server/endpoints/generate/generate.h"

namespace generation_steps {

Result<void, CommonWebError> test_payment_failure(Generation& generation);
Result<void, CommonWebError> find_caller(Generation& generation);
Result<void, CommonWebError> find_caller_else_refuse(Generation& generation);  // 401 for a session nobody can read
Result<void, CommonWebError> require_login(Generation& generation);
// For staff; a submission that fails is written there, too.
Result<void, CommonWebError> write_debug_log(Generation& generation);

Result<void, CommonWebError> check_token_format(Generation& generation);
// The client's token is used from then on, whatever becomes of the request. The messages differ.
Result<void, CommonWebError> use_token_else_repeated(Generation& generation);
Result<void, CommonWebError> use_token_else_invalid(Generation& generation);

// ---- media ----

Result<void, CommonWebError> look_up_images(Generation& generation);  // no images are as good as none given
Result<void, CommonWebError> look_up_frames(Generation& generation);  // the last one counts only beside a first
// A last frame may stand alone. It is recorded, though no video is made from it.
Result<void, CommonWebError> look_up_any_frame(Generation& generation);

Result<void, CommonWebError> require_and_look_up_images(Generation& generation);

// The older endpoints that make something of one image. They take JPG and PNG alone.
Result<void, CommonWebError> require_image(Generation& generation);
Result<void, CommonWebError> look_up_image(Generation& generation);           // 404 when it's missing
Result<void, CommonWebError> look_up_first_and_last(Generation& generation);  // 400
// Without white space around it; none becomes the empty text.
Result<void, CommonWebError> trim_prompt(Generation& generation);

// What such steps are made of. The files must all be there; the first also records them beside the prompt.
Result<void, CommonWebError> look_up_media(Generation& generation, std::vector<mysql_queries::PromptContextItem> items);
Result<void, CommonWebError> fetch_media(Generation& generation, const MediaFileTokens& tokens,
                                         bool must_be_pictures = false);

// ---- what families of endpoints do ----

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
