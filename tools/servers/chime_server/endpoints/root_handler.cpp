/*
 * Serves the help page, a fixed text compiled into the program. It depends neither on the
 * configuration nor on what is playing, which is why the handler takes no ServerState and why the
 * page also appears when no sound is configured. Routes, setting names and mixing rules are
 * written out by hand, so a change to the alerts table, to NotifyConfig or to the player's
 * behavior has to be repeated here.
 */
#include "tools/servers/chime_server/endpoints/endpoints.h"

// The raw string ends only at its own delimiter, so the quotes and parentheses in the page need no
// escapes. The styles are part of the page and it loads no scripts or images, so one response is
// enough to show it. As an example of the fallback it describes, a base gap of 5000 with only the
// setting for stage 2 given as 1000 yields the gaps 5000, 5000, 1000 and 1000.
static constexpr std::string_view help_page = R"html(<!DOCTYPE html>
<html lang="en">
<head>
<meta charset="utf-8">
<title>Chime Server</title>
<style>
  body { font-family: system-ui, sans-serif; max-width: 720px; margin: 40px auto; padding: 0 16px; color: #222; }
  .subtitle { color: #666; }
  .note { color: #666; font-size: 14px; }
  code { background: #f2f2f2; padding: 1px 4px; border-radius: 3px; }
  table { width: 100%; border-collapse: collapse; }
  th, td { text-align: left; padding: 8px 10px; border-bottom: 1px solid #eee; }
  th { background: #fafafa; font-weight: 600; }
  section { margin-top: 32px; }
  .pill { background: #e6f0ff; color: #124a9c; font-size: 12px; padding: 2px 8px; border-radius: 10px; }
</style>
</head>
<body>
<h1>Chime Server</h1>
<p class="subtitle">Local audio-cue HTTP server for long-running agents.</p>

<section>
<h2>One-shot alerts</h2>
<table>
  <tr><th>Endpoint</th><th>Behavior</th></tr>
  <tr><td><code>GET /alert_beep</code></td><td>Play <em>alert_beep</em> once.</td></tr>
  <tr><td><code>GET /alert_done</code></td><td>Play <em>alert_done</em> once.</td></tr>
  <tr><td><code>GET /alert_await</code></td><td>Play <em>alert_await_user_input</em> once.</td></tr>
</table>
</section>

<section>
<h2>Looping alerts <span class="pill">replaces existing loop</span></h2>
<table>
  <tr><th>Endpoint</th><th>Behavior</th></tr>
  <tr><td><code>GET /loop_beep</code></td><td>Loop <em>alert_beep</em>. Replaces any prior loop.</td></tr>
  <tr><td><code>GET /loop_done</code></td><td>Loop <em>alert_done</em>. Replaces any prior loop.</td></tr>
  <tr><td><code>GET /loop_await</code></td><td>Loop <em>alert_await_user_input</em>. Replaces any prior loop.</td></tr>
</table>
<p class="note">A single voice waits <code>loop_alert_timeout_millis</code> between iterations before replaying. Stages 1
to 3 can override it via <code>loop_alert_timeout_millis_{1,2,3}</code>, each falling back to the previous stage when
unset, so that the loop speeds up as it escalates. <code>loop_alert_jitter_millis[_1|_2|_3]</code> apply
<code>+/- rand(0..=jitter)</code> per sleep.</p>
<p class="note"><strong>Escalation:</strong> after the loop starts, a second voice joins at <code>escalate_wait_1</code>
seconds, a third at <code>escalate_wait_2</code> and a fourth at <code>escalate_wait_3</code>. Each new voice is drawn
from the extra sounds of that loop; when they run out the pool cycles, doubling voices already playing. All voices of a
loop share the current stage's gap, so running voices speed up too when the loop advances. Voices are independent and
drift relative to one another.</p>
</section>

<section>
<h2>Stop</h2>
<table>
  <tr><td><code>GET /stop</code></td><td>Stop all playback (loops and queued one-shots).</td></tr>
</table>
</section>

<section>
<h2>State <span class="pill">read-only</span></h2>
<table>
  <tr><td><code>GET /state</code></td><td>JSON snapshot of audio engine + config. Does not change playback.</td></tr>
</table>
<p class="note">The <code>audio</code> object shows the current loop (<code>loop_name</code> = <em>beep</em> /
<em>done</em> / <em>await</em>), how many concurrent voices are active, the current escalation stage, the gap and jitter
applied right now and how long the loop has been running. The <code>config</code> object mirrors the loaded YAML, so
that you can verify it parsed correctly.</p>
</section>

<section>
<h2>Mixing rules</h2>
<ul>
  <li>A one-shot mixes with whatever is looping — both play simultaneously.</li>
  <li>Requesting a new loop replaces the prior loop.</li>
  <li><code>/stop</code> halts everything.</li>
</ul>
</section>
</body>
</html>
)html";

// Copies the page into each response, because the body is a string of its own and not a view. The
// charset in the header agrees with the one in the page; it matters because the text contains a
// dash outside ASCII.
http::Response root_handler() {
  return {.headers = {{"Content-Type", "text/html; charset=utf-8"}}, .body = std::string(help_page)};
}
