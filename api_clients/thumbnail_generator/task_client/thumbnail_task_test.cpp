#include "api_clients/thumbnail_generator/task_client/thumbnail_task.h"

#include <gtest/gtest.h>

#include "tests/testing/stand_in.h"
#include "tests/testing/support.h"

TEST(ThumbnailTask, SendsOneTaskPerFormat) {
  StandIn service;
  service.answer("POST", "/tasks", {.status = 500});
  service.answer("POST", "/tasks", {.status = 202});
  SetEnvironment address("THUMBNAIL_GENERATOR_API_URL", service.url() + "/tasks");
  SetEnvironment credentials("THUMBNAIL_GENERATOR_API_BASIC_AUTH", "dTpw");
  ThumbnailTaskBuilder builder{.source_mimetype = ThumbnailTaskInputMimeType::MOV,
                               .bucket = "media",
                               .path = "/media/x/y/abc.mp4",
                               .output_suffix = "thumb",
                               .event_id = "m_1"};
  EXPECT_EQ(builder.send_all().error(), ThumbnailTaskError::RequestError);
  EXPECT_TRUE(builder.send_all());

  auto requests = service.requests();
  ASSERT_EQ(requests.size(), 4);
  EXPECT_EQ(requests[0].headers.get("Authorization"), "Basic dTpw");
  EXPECT_EQ(requests[0].body,
            R"({"event_id":"m_1","input":{"bucket":"media","path":"/media/x/y/abc.mp4","type":"video/quicktime"},)"
            R"("output":{"bucket":"media","path":"/media/x/y/abc.mp4-thumb.jpg","type":"image/jpeg"},"tags":[]})");
  EXPECT_NE(requests[1].body.find(R"("path":"/media/x/y/abc.mp4-thumb.gif","type":"image/gif"})"), std::string::npos);

  builder.path = std::nullopt;
  EXPECT_EQ(builder.build(thumbnail_formats[0]).error().display(), "path is required");
  EXPECT_EQ(builder.send_all().error(), ThumbnailTaskError::InvalidTask);
  EXPECT_EQ(service.requests().size(), 4);
}

TEST(ThumbnailTask, SendsNothingIfThereIsNoService) {
  SetEnvironment address("THUMBNAIL_GENERATOR_API_URL", "");
  ThumbnailTaskBuilder builder{.bucket = "media", .path = "/media/abc.mp4", .event_id = "m_1"};
  EXPECT_TRUE(builder.send_all());
}
