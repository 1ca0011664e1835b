/*
 * Keeps the routes in a tree with one level per path segment, and finds the handler of a request
 * by walking down it. add() and the lookup cut paths with the same function, so patterns and
 * requests are split alike. A node tries a fixed segment before its placeholder, and steps back if
 * that branch has no routes. The path picks the node first; only then does the method pick a
 * route, whose pattern gives the values their names.
 */
#include <ranges>

#include "lib/http_server/http_server.h"
#include "lib/log/log.h"
#include "lib/log/quota_scope.h"
#include "lib/text/utf8.h"

namespace http {

// Needs a path that is empty or starts with a slash, because each round drops the first character
// unseen. "/" gives one empty segment, "/tags/" gives "tags" and "", and an empty path gives none.
// The views point into `path`.
static std::vector<std::string_view> split_path(std::string_view path) {
  std::vector<std::string_view> segments;
  while (!path.empty()) {
    path.remove_prefix(1);  // its slash
    auto segment = path.substr(0, path.find('/'));
    segments.push_back(segment);
    path.remove_prefix(segment.size());
  }
  return segments;
}

static bool is_placeholder(std::string_view segment) { return segment.starts_with('{') && segment.ends_with('}'); }

struct Router::Node {
  std::map<std::string, Node, std::less<>> fixed;
  std::unique_ptr<Node> placeholder;
  std::vector<Route> routes;

  // Returns the node of a path, or null if it has no routes. Adds the values of the placeholders to `values`.
  const Node* find(std::span<const std::string> segments, std::vector<std::string>& values) const {
    if (segments.empty()) return routes.empty() ? nullptr : this;
    const std::string& segment = segments.front();
    if (auto next = fixed.find(segment); next != fixed.end())
      if (auto* found = next->second.find(segments.subspan(1), values)) return found;
    // An empty segment never fills a placeholder, so "/tags/" doesn't match "/tags/{tag}".
    if (!placeholder || segment.empty()) return nullptr;
    values.push_back(segment);
    if (auto* found = placeholder->find(segments.subspan(1), values)) return found;
    // Leaves `values` as it was, since the caller may go on to try its own placeholder.
    values.pop_back();
    return nullptr;
  }

  // Needs at least one route, which find() ensures for the nodes it returns.
  std::string allowed_methods() const {
    std::string methods;
    for (const Route& route : routes) methods.append(methods.empty() ? "" : ", ").append(route.method);
    if (routes.front().others == OtherMethods::EmptyHead && !has("HEAD")) methods += ", HEAD";
    return methods;
  }

  bool has(std::string_view method) const {
    return std::ranges::any_of(routes, [&](const Route& route) { return route.method == method; });
  }
};

// The tree is behind a shared pointer because a Node can't be copied, while a Router is copied
// when it becomes a Handler.
Router::Router() : root_(std::make_shared<Node>()), not_found_([](Request&) { return Response{.status = 404}; }) {}

void Router::set_not_found(Handler handler) { not_found_ = std::move(handler); }

void Router::add(Route route) {
  Node* node = root_.get();
  for (auto segment : split_path(route.pattern)) {
    if (!is_placeholder(segment)) {
      node = &node->fixed[std::string(segment)];
      continue;
    }
    if (!node->placeholder) node->placeholder = std::make_unique<Node>();
    node = node->placeholder.get();
  }
  // "/a/{b}" and "/a/{c}" lead to the same node, so they collide if their methods are equal.
  if (node->has(route.method)) {
    log_error("Two routes are registered for {} {}", route.method, route.pattern);
    std::abort();
  }
  node->routes.push_back(std::move(route));
}

Response Router::operator()(Request& request) const {
  logging::QuotaScope quota;  // separate, so that the middleware can still log the outcome if this one is used up
  std::vector<std::string> segments, values;
  // Decodes after splitting, so that "%2F" stays within its segment. A path such as "*" yields no
  // segments and ends at the root.
  if (request.path.starts_with('/'))
    for (auto segment : split_path(request.path)) segments.push_back(to_valid_utf8(percent_decode(segment)));
  const Node* node = root_->find(segments, values);
  if (!node) return not_found_(request);

  for (const Route& route : node->routes) {
    if (route.method != request.method) continue;
    request.route = route.pattern;
    // find() added one value per placeholder, from left to right, so one iterator pairs them with
    // the names in this route's pattern.
    auto value = values.begin();
    for (auto segment : split_path(route.pattern))
      if (is_placeholder(segment))
        request.path_values.emplace_back(segment.substr(1, segment.size() - 2), std::move(*value++));
    return route.handler(request);
  }

  // The route that was added first at this node decides for all other methods.
  const Route& route = node->routes.front();
  if (route.others == OtherMethods::NotFound) return not_found_(request);
  request.route = route.pattern;
  if (route.others == OtherMethods::EmptyHead && request.method == "HEAD") return Response{};
  return Response{.status = 405, .headers = {{"Allow", node->allowed_methods()}}};
}

// If a pattern repeats a name, the first value counts.
std::string_view Request::path_value(std::string_view placeholder) const {
  for (const auto& [name, value] : path_values)
    if (name == placeholder) return value;
  return {};
}

// Builds from the inside out: for {a, b} and a handler h, first b around h, then a around that. So
// a sees the request first and the response last.
Handler wrap(std::vector<Middleware> outermost_first, Handler innermost) {
  for (auto& middleware : outermost_first | std::views::reverse)
    innermost = [around = std::move(middleware), next = std::move(innermost)](Request& request) {
      return around(request, next);
    };
  return innermost;
}

}  // namespace http
