#pragma once
// Never wait for one shared resource while holding another: everyone who needs the one you hold would have to wait too.
namespace runtime {

// Checks that the current task holds no shared resource, such as a connection from a pool. Call this first in every
// function that may wait long: for a permit, another program or the network. If the rule is broken, it logs an error.
// With the environment variable ABORT_ON_BROKEN_RULES, which the tests set, it also aborts.
void assert_no_resource_held();

}  // namespace runtime
