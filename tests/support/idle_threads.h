#pragma once

/// Returns once every other thread of this process sleeps: each has dealt with what it was given and has set the
/// deadline that it sleeps towards, however little processor time it gets. The event loop does not run meanwhile.
/// Threads that never come to rest are given up on after some seconds.
///
/// TestClock::Advance, WaitFor and RunEventsFor call it, so a test seldom has to.
void AwaitIdleThreads();
