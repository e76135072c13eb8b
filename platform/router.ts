/*
 * Builds the local platform's HTTP router. The three API styles each reduce their URL to a kind
 * and a name and pass them to handleCall, which applies the simulated delay and failures,
 * dispatches the call to the endpoints, translates the answer and logs it. Middleware around the
 * routes sets headers, admits local origins, compresses responses and cancels unpaid appointments.
 * Control requests change the same shared state that handleCall reads during a call, so their
 * orders affect the calls that follow.
 */
import { setTimeout as pause } from "node:timers/promises";
import type { HttpBindings } from "@hono/node-server";
import { RESPONSE_ALREADY_SENT } from "@hono/node-server/utils/response";
import { type Context, Hono } from "hono";
import { compress } from "hono/compress";
import { getCookie } from "hono/cookie";
import { cors } from "hono/cors";
import { isKnownDbName } from "./demo/centres.ts";
import { translateToItalian } from "./demo/italian.ts";
import { createRangeResponse } from "./kernel/byte-range.ts";
import type { Clinic } from "./kernel/clinic.ts";
import { type ControlRequest, type Failure, maskPasswords, takeMatchingFailure } from "./kernel/control.ts";
import { dispatch, type IncomingCall } from "./kernel/dispatch.ts";
import { toText } from "./kernel/fields.ts";
import { varyResponse } from "./kernel/response-variants.ts";
import { EndpointError, type Envelope, isLostResponse } from "./kernel/responses.ts";
import { addPages } from "./pages/index.ts";
import { endpoints } from "./resources/index.ts";
import { cancelUnpaidAppointments } from "./resources/unpaid-appointments.ts";
import type { PlatformOptions, PlatformState } from "./start-platform.ts";

type HonoContext = Context<{ Bindings: HttpBindings }>;

/**
 * Anchored at both ends: any port on localhost passes, but a longer host name that merely starts
 * with localhost does not.
 */
const localOriginPattern = /^https?:\/\/(localhost|127\.0\.0\.1)(:\d+)?$/;

/**
 * Translates the response to Italian if the request asks for Italian. Requests without a language get the clinic's
 * default language.
 */
const translateResponse = (context: HonoContext, { settings }: Clinic, envelope: unknown): unknown =>
  (context.req.query("lang") || settings.defaultLanguage) === "it" ? translateToItalian(envelope) : envelope;

const simulateFailure = (context: HonoContext, clinic: Clinic, failure: Failure): Response => {
  // Closes the connection without an answer, as a network failure would. The returned constant
  // tells the Node adapter not to write a response to the destroyed connection.
  if (failure.drop) {
    context.env.outgoing.destroy();
    return RESPONSE_ALREADY_SENT;
  }
  const { answer: responseBody } = failure;
  // An explicit status wins. A failure with its own answer otherwise gets 200, and one without an
  // answer gets 500.
  const status = failure.status ?? (responseBody === undefined ? 500 : 200);
  // A text answer is sent as an HTML page and is not translated. It lets the app meet a body that
  // is not JSON.
  if (typeof responseBody === "string")
    return new Response(responseBody, { status, headers: { "content-type": "text/html" } });
  const envelope = responseBody ?? {
    result: "EXCEPTION",
    exception: "VELQUIN_SERVICE_UNAVAILABLE",
    msg: "The booking service is not available at the moment.",
  };
  return Response.json(translateResponse(context, clinic, envelope), { status });
};

const logCrashAndCreateEnvelope = (error: unknown): Envelope => {
  console.error(error);
  return { result: "EXCEPTION", exception: "STAND_IN_BROKEN", msg: `The local platform failed: ${String(error)}` };
};

export const createPlatformRouter = (state: PlatformState, options: PlatformOptions) => {
  const router = new Hono<{ Bindings: HttpBindings }>();

  const handleCall = async (context: HonoContext, request: Pick<IncomingCall, "api" | "name">): Promise<Response> => {
    const { method } = context.req;
    const label = `${method} ${request.api === "function" ? "fn=" : ""}${request.name}`;
    const query = new URL(context.req.url).search.slice(1);
    const body = method === "POST" || method === "PUT" ? await context.req.text() : "";
    // Created before the delay, so the time is that of the request's arrival. Passwords in the
    // body are masked before the entry reaches the log.
    const logEntry = { time: state.clinic.now().toISOString(), call: label, query, body: maskPasswords(body) };
    // Returns the response that it logs, so that each way out of handleCall can log and return in
    // one step.
    const logCall = (response: Response, loggedEnvelope: Partial<Envelope>, isAppMistake = false) => {
      const { result = "", exception = "", msg = "" } = loggedEnvelope;
      if (isAppMistake) console.error(`${label}: ${msg}`);
      state.log.push({ ...logEntry, status: response.status, result, exception, msg, mistake: isAppMistake });
      // Drops the oldest entry, so the log holds at most the latest 2000 calls.
      if (state.log.length > 2000) state.log.shift();
      return response;
    };

    if (state.delay) await pause(state.delay);
    const failure = takeMatchingFailure(state.failures, label);
    // A simulated failure returns before dispatch, so the endpoint does not run and the call
    // changes no clinic data.
    if (failure) return logCall(simulateFailure(context, state.clinic, failure), {});

    let envelope: Envelope;
    let isAppMistake = false;
    try {
      const incomingCall: IncomingCall = {
        ...request,
        method,
        query,
        body,
        bearer: /^Bearer (.+)$/.exec(context.req.header("authorization") ?? "")?.[1] ?? "",
        cookieSessionId: getCookie(context, "sessionid") ?? "",
      };
      const setSessionCookie = (id: string) => {
        if (!state.clinic.setsSessionCookie) return;
        // An empty id deletes the cookie, because Max-Age=0 makes it expire at once.
        context.header("set-cookie", `sessionid=${id}; Path=/; HttpOnly; SameSite=Lax${id ? "" : "; Max-Age=0"}`);
      };
      const endpointResponse = await dispatch(state.clinic, endpoints, incomingCall, setSessionCookie);
      if (endpointResponse instanceof Response) {
        // Here the endpoint has already run, so its changes remain and the log says OK, but the
        // app sees a broken connection.
        if (isLostResponse(endpointResponse))
          return logCall(simulateFailure(context, state.clinic, { match: "", drop: true }), { result: "OK" });
        return logCall(await createRangeResponse(endpointResponse, context.req.header("range")), { result: "OK" });
      }
      envelope = endpointResponse;
    } catch (error) {
      if (!(error instanceof EndpointError)) console.error(label);
      envelope = error instanceof EndpointError ? error.envelope : logCrashAndCreateEnvelope(error);
      // A crash counts as a mistake just like an endpoint error that is marked as one. Ordinary
      // refusals do not.
      isAppMistake = !(error instanceof EndpointError) || error.isAppMistake;
    }
    const sentEnvelope = options.skipsResponseVariants ? envelope : varyResponse(envelope);
    // The app gets the varied and translated envelope, while the log keeps the one that the
    // endpoint produced.
    return logCall(context.json(translateResponse(context, state.clinic, sentEnvelope)), envelope, isAppMistake);
  };

  router.use("*", async (context, next) => {
    // The headers are set after the handler has run, so a cache-control header that the handler
    // chose is kept.
    await next();
    if (!context.res.headers.has("cache-control")) context.header("cache-control", "no-store");
    // Security headers like those of a clinic's web server: files that patients have uploaded must not run scripts in
    // the app's origin.
    context.header("x-content-type-options", "nosniff");
    if (context.req.path === "/token.php") {
      context.header("content-security-policy", "script-src 'none'; form-action 'none'; frame-src 'none'");
    }
  });
  router.use(
    "*",
    cors({
      // Echoes the exact origin, because browsers reject a wildcard for requests with credentials.
      // For other origins, null leaves out the header that would allow them.
      origin: (origin) => (localOriginPattern.test(origin) ? origin : null),
      credentials: true,
      allowHeaders: ["Authorization", "Content-Type", "Cache-Control"],
      allowMethods: ["GET", "POST", "PUT", "DELETE"],
    }),
  );

  router.use("*", compress());

  // Runs before the handlers, so that they no longer see appointments whose payment is overdue.
  router.use("*", (_, next) => {
    cancelUnpaidAppointments(state.clinic);
    return next();
  });

  // Rejects control requests from other websites. Otherwise any website in the developer's browser could change this
  // platform.
  router.use("/_control", async (context, next) => {
    const origin = context.req.header("origin");
    // Requests without an Origin header, such as those of command-line tools, are let through.
    if (origin === undefined || localOriginPattern.test(origin)) return next();
    return context.json({ result: "ERROR", msg: `Orders from ${origin} are not taken.` }, 403);
  });
  router.post("/_control", async (context) => {
    try {
      // An empty body counts as an empty order. Invalid JSON throws and is answered with status
      // 400.
      state.control(JSON.parse((await context.req.text()) || "{}") as ControlRequest);
      return context.json({ result: "OK" });
    } catch (error) {
      return context.json({ result: "ERROR", msg: toText((error as Error).message) }, 400);
    }
  });
  router.get("/_control/log", (context) => context.json(state.log));

  router.all("/json.php", (context) => handleCall(context, { api: "function", name: context.req.query("fn") ?? "" }));
  for (const file of ["token.php", "guest.php", "backoffice.php"]) {
    router.all(`/${file}`, (context) => {
      // Missing parts are left out. The service "user" with the function
      // "validateSecondaryContact" on token.php becomes "token.php/user/validateSecondaryContact".
      const name = [file, context.req.query("service"), context.req.query("fn")].filter(Boolean).join("/");
      return handleCall(context, { api: "service", name });
    });
  }
  router.all("/api/v3/*", (context) => {
    const [dbName = "", ...path] = new URL(context.req.url).pathname.split("/").slice(3);
    // For a known database, /api/v3/<name>/users/12 becomes "users/12". An unknown one keeps its
    // full path, so the call does not pass for one to a known clinic.
    const name = isKnownDbName(dbName) ? path.join("/") : `api/v3/${dbName}/${path.join("/")}`;
    return handleCall(context, { api: "rest", name });
  });

  // Added last, so that the API and control routes above are matched first.
  addPages(router, state, options);
  return router;
};
