/*
 * Checks which comments a listing shows and what a deletion leaves behind, using a test database
 * with one real user. The fixture's `write` and `list` default to the same media file, so a test
 * names an entity only when it needs a different one.
 */
#include "schema/database/mysql_queries/queries/comments/comments.h"

#include <gmock/gmock.h>

#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

using testing::IsEmpty;
using testing::SizeIs;
using enum CommentEntityType;

class CommentsTest : public testing::Test {
 protected:
  // A default argument can't refer to the member `ann`, so nullopt stands for her. The comments
  // share one idempotency token, so the tests rely on the table accepting repeated ones.
  CommentToken write(std::string text, CommentEntityToken entity = {MediaFile, "m_1"},
                     std::optional<UserToken> user = std::nullopt) {
    return must(insert_comment(db, {entity, "uuid", user.value_or(ann), text, "<p>" + text + "</p>", "10.0.0.1"}));
  }
  std::vector<Comment> list(CommentEntityToken entity = {MediaFile, "m_1"}) {
    return must(list_comments_for_entity(db, entity));
  }
  TestDatabase db;
  // Must be declared after `db`, because members are initialized in order and `make_user` writes
  // to the database.
  UserToken ann = make_user(db, {.username = "ann"});
};

TEST_F(CommentsTest, TheFiftyNewestOfAnEntityAreListed) {
  for (int i = 0; i < 51; ++i) write(std::to_string(i));
  // The author has no row in `users`, so the join drops this comment; otherwise it would come
  // before "50".
  write("orphan", {MediaFile, "m_1"}, UserToken("user_none"));
  // The same token under another type must not mix with the media file's comments.
  write("about a voice", {TtsModel, "m_1"});
  auto comments = list();
  ASSERT_THAT(comments, SizeIs(50));
  EXPECT_EQ(comments[0].comment_markdown, "50");
  EXPECT_EQ(comments[0].comment_rendered_html, "<p>50</p>");
  EXPECT_EQ(comments[0].username, "ann");
  EXPECT_EQ(comments[0].user_gravatar_hash, "hash_ann");
  EXPECT_EQ(comments[0].creator_ip_address, "10.0.0.1");
  EXPECT_EQ(comments[0].editor_ip_address, "10.0.0.1");
  // Of "0" to "50", the limit of 50 cuts off only the oldest, "0".
  EXPECT_EQ(comments[49].comment_markdown, "1");
  EXPECT_THAT(list({TtsModel, "m_1"}), SizeIs(1));
  EXPECT_THAT(list({User, "m_1"}), IsEmpty());
}

TEST_F(CommentsTest, UserModeratorAndObjectOwnerCanEachDeleteOne) {
  // Belongs to another entity, so `list()` can be empty after each deletion, and its survival
  // shows that a deletion touches one comment only.
  write("stays", {MediaFile, "m_2"});
  struct Case {
    DeleteCommentAs party;
    // Points to the field of `Comment` that this party's deletion must set.
    std::optional<DateTime> Comment::* deleted_at;
  };
  for (const Case& c : {Case{DeleteCommentAs::User, &Comment::user_deleted_at},
                        Case{DeleteCommentAs::Moderator, &Comment::mod_deleted_at},
                        Case{DeleteCommentAs::ObjectOwner, &Comment::object_owner_deleted_at}}) {
    auto token = write("text");
    must(delete_comment(db, token, c.party));
    EXPECT_THAT(list(), IsEmpty());
    auto comment = must(get_comment(db, token));
    ASSERT_TRUE(comment);
    EXPECT_EQ(comment->user_token, ann);
    EXPECT_TRUE((*comment).*c.deleted_at);
    // The flags add up as integers: a moderator's deletion gives 0 + 1 + 0. A sum of 1 means that
    // no other party's column was set.
    EXPECT_EQ(comment->user_deleted_at.has_value() + comment->mod_deleted_at.has_value() +
                  comment->object_owner_deleted_at.has_value(),
              1);
  }
  EXPECT_THAT(list({MediaFile, "m_2"}), SizeIs(1));
  must(delete_comment(db, CommentToken("comment_none"), DeleteCommentAs::User));
  EXPECT_FALSE(must(get_comment(db, CommentToken("comment_none"))));
}

}  // namespace
}  // namespace mysql_queries
