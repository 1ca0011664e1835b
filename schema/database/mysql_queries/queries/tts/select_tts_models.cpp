/*
 * Describes how the records of the older voices are read from tts_models and the tables joined to
 * it. The fields give the SQL expression behind a record's column, and the joins supply the
 * aliases that these expressions use.
 */
#include "schema/database/mysql_queries/queries/tts/select_tts_models.h"

namespace mysql_queries {

static constexpr RecordSource::Field fields[] = {
    {"creator_set_visibility", known_visibility},
    {"model_token", "m.token"},
    {"creator_username", "creator.username"},
    {"creator_display_name", "creator.display_name"},
    {"creator_gravatar_hash", "creator.email_gravatar_hash"},
    {"creator_is_banned", "creator.is_banned"},
    {"maybe_custom_vocoder",
     "IF(m.maybe_custom_vocoder_token IS NULL, NULL, JSON_OBJECT("
     "'vocoder_token', m.maybe_custom_vocoder_token, "
     "'vocoder_title', COALESCE(vocoder.title, ''), "
     "'creator_user_token', COALESCE(vocoder_user.token, ''), "
     "'creator_username', COALESCE(vocoder_user.username, ''), "
     "'creator_display_name', COALESCE(vocoder_user.display_name, ''), "
     "'creator_gravatar_hash', COALESCE(vocoder_user.email_gravatar_hash, '')))"},
    {"maybe_moderator_fields", "NULL"},
};

// The creator is required, whereas a missing vocoder or vocoder owner still leaves the voice
// readable. The owner's join refers to vocoder, so it must come after it.
static constexpr RecordSource::Join joins[] = {
    {"creator", "users AS creator ON creator.token = m.creator_user_token", true},
    {"vocoder", "vocoder_models AS vocoder ON vocoder.token = m.maybe_custom_vocoder_token"},
    {"vocoder_user", "users AS vocoder_user ON vocoder_user.token = vocoder.creator_user_token"},
};

// The extern declaration in the header gives this constant external linkage; without it, a const
// object would be local to this file.
const RecordSource tts_models{"tts_models", fields, joins};

}  // namespace mysql_queries
