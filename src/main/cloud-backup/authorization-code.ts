/*
 * Gets an authorization code by way of the user's browser. A short-lived HTTP server starts on
 * this computer, the browser is sent to the authorize address, and the first request to the
 * expected path settles the wait. A failed opening or five minutes without an answer ends it too,
 * and in each case the server is closed again.
 */
import { once } from "node:events";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { shell } from "electron";

const oauthTimeoutMilliseconds = 300_000;
const ownHosts = ["127.0.0.1", "localhost"];

export interface AuthorizationCode {
  code: string;
  /** Where the browser returned to, as Dropbox knows it. */
  redirectUri: string;
}

/** Lets the user decide in the browser, which then returns to a server of this moment's own. */
export async function requestAuthorizationCode(
  configuredUri: string,
  state: string,
  createAuthorizeAddress: (redirectUri: string) => string,
): Promise<AuthorizationCode> {
  const { hostname, pathname, port, protocol } = new URL(configuredUri);
  if (protocol !== "http:" || !ownHosts.includes(hostname)) {
    throw new Error("Dropbox redirect URI must use localhost HTTP.");
  }
  const server = createServer();
  let timer: NodeJS.Timeout | undefined;
  try {
    server.listen(Number(port), hostname);
    await once(server, "listening");
    const { port: ownPort } = server.address() as AddressInfo;
    const redirectUri = `http://${hostname}:${ownPort}${pathname}`;
    const code = receiveCode(server, redirectUri, state);
    const timeOut = new Promise<never>((_resolve, reject) => {
      const giveUp = () => reject(new Error("Dropbox authorization timed out."));
      timer = setTimeout(giveUp, oauthTimeoutMilliseconds);
    });
    // The browser may return before the system says that it has opened it.
    const opened = shell.openExternal(createAuthorizeAddress(redirectUri)).then(() => code);
    // `opened` leads on to `code`, so a browser that has merely opened doesn't end the race, while
    // a failure to open it does.
    return { code: await Promise.race([code, opened, timeOut]), redirectUri };
  } finally {
    clearTimeout(timer);
    server.close();
    // close() only stops new connections; this also ends those that are still open.
    server.closeAllConnections();
  }
}

/** Ends with the first answer that the browser brings, once it has been shown one itself. */
function receiveCode(server: Server, redirectUri: string, state: string): Promise<string> {
  return new Promise((resolve, reject) => {
    server.on("error", reject);
    server.on("request", (request, response) => {
      const target = request.url ?? "";
      const returned = URL.canParse(target, redirectUri) ? new URL(target, redirectUri) : undefined;
      // Browsers ask for other things as well, such as /favicon.ico. These get a 404 and the wait
      // goes on.
      if (returned?.pathname !== new URL(redirectUri).pathname) {
        response.writeHead(404).end();
        return;
      }
      const { code, failure, message } = readReturn(returned.searchParams, state);
      // Settling only once the response has closed lets the page reach the browser before the
      // caller shuts the server down.
      response.once("close", () => (code ? resolve(code) : reject(new Error(failure))));
      response.writeHead(200, { "content-type": "text/html; charset=utf-8" });
      response.end(createOauthPage(message));
    });
  });
}

function readReturn(
  parameters: URLSearchParams,
  state: string,
): { code?: string; failure?: string; message: string } {
  // The state comes first, so neither a code nor an error is taken from a request that doesn't
  // belong to this attempt.
  if (parameters.get("state") !== state) {
    return {
      failure: "Dropbox authorization state did not match.",
      message: "Dropbox connection could not be verified.",
    };
  }
  const error = parameters.get("error");
  if (error !== null) {
    return {
      failure: `Dropbox authorization failed: ${error}`,
      message: "Dropbox connection was canceled.",
    };
  }
  const code = parameters.get("code");
  return code
    ? { code, message: "Dropbox is connected. You can return to Retrovane." }
    : {
        failure: "Dropbox authorization code is missing.",
        message: "Dropbox did not return an authorization code.",
      };
}

function createOauthPage(message: string): string {
  return `<!doctype html><title>Retrovane Dropbox</title><p>${message}</p>`;
}
