/*
 * Rejects a request that breaks the limits on prompt length or reference images, with a message
 * that gives both the limit and the actual number.
 */
#include "service/web/lumora_web/http_server/endpoints/generate/seedance_limits.h"

#include "lib/text/utf8.h"
#include "service/web/lumora_web/http_server/web_utils/texts.h"

// Both limits are inclusive: 10,000 characters and 9 images pass, 10,001 or 10 fail.
static constexpr size_t longest_prompt = 10'000, most_image_references = 9;

Result<void, CommonWebError> validate_seedance_2p0_limits(const std::optional<std::string>& prompt,
                                                          size_t image_references) {
  // Characters are counted, not bytes. A missing prompt counts as 0, so *prompt is read only when
  // it exists. Prompts with CJK text skip this limit.
  if (size_t length = prompt ? count_characters(*prompt) : 0; length > longest_prompt && !text_contains_cjk(*prompt))
    return fail(CommonWebError::bad_input(fmt::format(
        "Prompt is too long: Seedance 2.0 models accept at most {} characters (got {}).", longest_prompt, length)));
  if (image_references > most_image_references)
    return fail(CommonWebError::bad_input(
        fmt::format("Too many image references: Seedance 2.0 models accept at most {} reference images (got {}).",
                    most_image_references, image_references)));
  return {};
}
