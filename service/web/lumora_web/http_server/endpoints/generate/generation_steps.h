#pragma once
// What a generation endpoint does before it charges. Families of endpoints take the steps in different orders, which
// shows when a request has more than one fault.
#include "service/web/lumora_web/http_server/endpoints/generate/generate.h"

namespace generation_steps {

Result<void, CommonWebError> test_payment_failure(Generation& generation);
Result<void, CommonWebError> find_caller(Generation& generation);
Result<void, CommonWebError> require_login(Generation& generation);
Result<void, CommonWebError> check_token_format(Generation& generation);
// The client's token is used from then on, whatever becomes of the request. The messages differ.
Result<void, CommonWebError> use_token_else_repeated(Generation& generation);
Result<void, CommonWebError> use_token_else_invalid(Generation& generation);

// ---- media ----

Result<void, CommonWebError> look_up_images(Generation& generation);
// An end frame counts only beside a start frame.
Result<void, CommonWebError> look_up_frames(Generation& generation);

// The older endpoints take JPG and PNG alone, and don't record the frames beside the prompt.
Result<void, CommonWebError> require_start_frame(Generation& generation);
Result<void, CommonWebError> look_up_start_picture(Generation& generation);   // 404 when it's missing
Result<void, CommonWebError> look_up_frame_pictures(Generation& generation);  // 400
// Without white space around it; none becomes the empty text.
Result<void, CommonWebError> trim_prompt(Generation& generation);

// ---- what families of endpoints do ----

inline constexpr GenerationStep multi_function_image[] = {
    test_payment_failure, check_token_format, find_caller, require_login, look_up_images, use_token_else_repeated};
inline constexpr GenerationStep multi_function_video[] = {
    test_payment_failure, find_caller, require_login, check_token_format, look_up_frames, use_token_else_repeated};
inline constexpr GenerationStep image_to_video[] = {test_payment_failure,  find_caller,        require_login,
                                                    require_start_frame,   check_token_format, use_token_else_invalid,
                                                    look_up_start_picture, trim_prompt};
inline constexpr GenerationStep frames_to_video[] = {
    test_payment_failure,   find_caller,        require_login,          require_start_frame,
    look_up_frame_pictures, check_token_format, use_token_else_invalid, trim_prompt};

}  // namespace generation_steps
