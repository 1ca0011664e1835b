#pragma once
// Nobody waits for one shared thing while he holds another: all who need that one would wait with him. So whatever may
// wait long, for its turn, another program or the network, calls assert_no_resource_held() first, and nobody comes
// there with a connection that he has borrowed. One who does is logged as an error, and ends the tests
// (ABORT_ON_BROKEN_RULES).
namespace runtime {

void assert_no_resource_held();

}  // namespace runtime
