/**
 * Finds the first route, in the order given, whose segments fit the wanted text.
 */
export interface FoundRoute<Handler> {
  endpoint: string;
  handler: Handler;
  parameters: Record<string, string>;
}

/** `wanted` is written like the routes' names, with the path as it was sent. */
export function findRoute<Handler>(
  routes: Record<string, Handler>,
  wanted: string,
): FoundRoute<Handler> | undefined {
  const segments = wanted.split("/");
  for (const [endpoint, handler] of Object.entries(routes)) {
    const names = endpoint.split("/");
    const isMatch = names.every((name, index) => name.startsWith(":") || name === segments[index]);
    // Also drops a route ending in ":id" when that segment is missing, which the check above lets
    // pass.
    if (!isMatch || names.length !== segments.length) continue;
    // Decoded only after splitting, so an encoded slash stays inside its parameter.
    const parameters = names.flatMap((name, index) =>
      name.startsWith(":") ? [[name.slice(1), decodeURIComponent(segments[index] ?? "")]] : [],
    );
    return { endpoint, handler, parameters: Object.fromEntries(parameters) };
  }
  return undefined;
}
