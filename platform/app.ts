/*
 * Builds the Hono app that answers booking calls on a local machine. Calls to the PHP-style and
 * REST addresses are reduced to a kind and a name, and answerCall then either plays out a planned
 * failure or dispatches them to the resources. Its outcomes are logged in the shared state. The
 * middleware is registered before the routes, so it wraps them, and the orders posted to /_control
 * change what later calls meet.
 */
import { setTimeout as pause } from "node:timers/promises";
import type { HttpBindings } from "@hono/node-server";
import { RESPONSE_ALREADY_SENT } from "@hono/node-server/utils/response";
import { type Context, Hono } from "hono";
import { compress } from "hono/compress";
import { getCookie } from "hono/cookie";
import { cors } from "hono/cors";
import { isInstance } from "./demo/centres.ts";
import { inItalian } from "./demo/italian.ts";
import { type Envelope, isLost, Refusal } from "./kernel/answers.ts";
import type { Clinic } from "./kernel/clinic.ts";
import { type Control, type Failure, takeFailure, withoutSecrets } from "./kernel/control.ts";
import { dispatch, type Incoming } from "./kernel/dispatch.ts";
import { text } from "./kernel/fields.ts";
import { inItsForms } from "./kernel/manner.ts";
import { requestedPart } from "./kernel/partial.ts";
import { addPages } from "./pages/index.ts";
import { endpoints } from "./resources/index.ts";
import { cancelUnpaid } from "./resources/unpaid.ts";
import type { PlatformOptions, PlatformState } from "./server.ts";

type PlatformContext = Context<{ Bindings: HttpBindings }>;

/**
 * Anchored at both ends, so a host that merely begins with localhost fails, while http or https
 * and any port number pass.
 */
const localOrigin = /^https?:\/\/(localhost|127\.0\.0\.1)(:\d+)?$/;

/** Before the app knows a language, it is the clinic's. */
const inTheirLanguage = (context: PlatformContext, { settings }: Clinic, envelope: unknown): unknown =>
  (context.req.query("lang") || settings.defaultLanguage) === "it" ? inItalian(envelope) : envelope;

/**
 * A failure's own status wins. Without one, a failure with no answer gives 500 and the default
 * envelope, and one with an answer gives 200. Text goes out as HTML, objects as JSON.
 */
const fail = (context: PlatformContext, clinic: Clinic, failure: Failure): Response => {
  if (failure.drop) {
    // Closes the connection with no answer. The returned constant tells the Node adapter not to
    // write a response of its own.
    context.env.outgoing.destroy();
    return RESPONSE_ALREADY_SENT;
  }
  const { answer } = failure;
  const status = failure.status ?? (answer === undefined ? 500 : 200);
  if (typeof answer === "string") return new Response(answer, { status, headers: { "content-type": "text/html" } });
  const envelope = answer ?? {
    result: "EXCEPTION",
    exception: "VELQUIN_SERVICE_UNAVAILABLE",
    msg: "The booking service is not available at the moment.",
  };
  return Response.json(inTheirLanguage(context, clinic, envelope), { status });
};

const brokenStandIn = (error: unknown): Envelope => {
  console.error(error);
  return { result: "EXCEPTION", exception: "STAND_IN_BROKEN", msg: `The local platform failed: ${String(error)}` };
};

export const createApp = (state: PlatformState, options: PlatformOptions) => {
  const app = new Hono<{ Bindings: HttpBindings }>();

  const answerCall = async (context: PlatformContext, request: Pick<Incoming, "api" | "name">): Promise<Response> => {
    const { method } = context.req;
    const label = `${method} ${request.api === "function" ? "fn=" : ""}${request.name}`;
    const query = new URL(context.req.url).search.slice(1);
    const body = method === "POST" || method === "PUT" ? await context.req.text() : "";
    // Taken before the delay, so the log shows when the call came in. Only this copy of the body
    // goes through withoutSecrets; dispatch gets the original.
    const entry = { time: state.clinic.now().toISOString(), call: label, query, body: withoutSecrets(body) };
    // Returns the response it was given, so that each return below can log and answer in one step.
    const record = (response: Response, answer: Partial<Envelope>, isMistake = false) => {
      const { result = "", exception = "", msg = "" } = answer;
      if (isMistake) console.error(`${label}: ${msg}`);
      state.log.push({ ...entry, status: response.status, result, exception, msg, mistake: isMistake });
      // Drops the oldest entry once there are 2001, which keeps the log at 2000.
      if (state.log.length > 2000) state.log.shift();
      return response;
    };

    if (state.delay) await pause(state.delay);
    // Looked up by label, such as "GET fn=logout". A planned failure ends the call here, before
    // dispatch can change the clinic.
    const failure = takeFailure(state.failures, label);
    if (failure) return record(fail(context, state.clinic, failure), {});

    let envelope: Envelope;
    let isMistake = false;
    try {
      const incoming: Incoming = {
        ...request,
        method,
        query,
        body,
        bearer: /^Bearer (.+)$/.exec(context.req.header("authorization") ?? "")?.[1] ?? "",
        cookieSessionId: getCookie(context, "sessionid") ?? "",
      };
      // The app clears this cookie itself when a session ends, so its script must be able to see it.
      const setSessionCookie = (id: string) =>
        context.header("set-cookie", `sessionid=${id}; Path=/; SameSite=Lax${id ? "" : "; Max-Age=0"}`);
      const reply = await dispatch(state.clinic, endpoints, incoming, setSessionCookie);
      if (reply instanceof Response) {
        // Dispatch has already finished, so the log says OK although the client gets no answer.
        if (isLost(reply)) return record(fail(context, state.clinic, { match: "", drop: true }), { result: "OK" });
        return record(await requestedPart(reply, context.req.header("range")), { result: "OK" });
      }
      envelope = reply;
    } catch (error) {
      if (!(error instanceof Refusal)) console.error(label);
      envelope = error instanceof Refusal ? error.envelope : brokenStandIn(error);
      // Errors other than a Refusal count as mistakes; a Refusal says so itself.
      isMistake = !(error instanceof Refusal) || error.mistake;
    }
    const answer = options.plain ? envelope : inItsForms(envelope);
    // The log receives the plain envelope, before its forms and language are changed for the
    // client.
    return record(context.json(inTheirLanguage(context, state.clinic, answer)), envelope, isMistake);
  };

  app.use("*", async (context, next) => {
    // Waits for the route first, since the next line must see whether it has set its own
    // cache-control.
    await next();
    if (!context.res.headers.has("cache-control")) context.header("cache-control", "no-store");
    // As a clinic's web server sends them: what people have uploaded opens beside the app, and must not act in its name.
    context.header("x-content-type-options", "nosniff");
    if (context.req.path === "/token.php") {
      context.header("content-security-policy", "script-src 'none'; form-action 'none'; frame-src 'none'");
    }
  });
  app.use(
    "*",
    cors({
      origin: (origin) => (localOrigin.test(origin) ? origin : null),
      credentials: true,
      allowHeaders: ["Authorization", "Content-Type", "Cache-Control"],
      allowMethods: ["GET", "POST", "PUT", "DELETE"],
    }),
  );

  app.use("*", compress());

  app.use("*", (_, next) => {
    // Runs before the routes, so a call meets the clinic with this step already done.
    cancelUnpaid(state.clinic);
    return next();
  });

  // Any website that is open on the same computer can send a form here; only its browser says whose it is.
  app.use("/_control", async (context, next) => {
    const origin = context.req.header("origin");
    if (origin === undefined || localOrigin.test(origin)) return next();
    return context.json({ result: "ERROR", msg: `Orders from ${origin} are not taken.` }, 403);
  });
  app.post("/_control", async (context) => {
    try {
      // An empty body counts as an order without changes; malformed JSON ends in the 400 below.
      state.control(JSON.parse((await context.req.text()) || "{}") as Control);
      return context.json({ result: "OK" });
    } catch (error) {
      return context.json({ result: "ERROR", msg: text((error as Error).message) }, 400);
    }
  });
  app.get("/_control/log", (context) => context.json(state.log));

  app.all("/json.php", (context) => answerCall(context, { api: "function", name: context.req.query("fn") ?? "" }));
  for (const file of ["token.php", "guest.php", "backoffice.php"]) {
    app.all(`/${file}`, (context) => {
      // Missing parts are left out: token.php without a query stays "token.php", with a service
      // and fn it becomes "token.php/service/fn".
      const name = [file, context.req.query("service"), context.req.query("fn")].filter(Boolean).join("/");
      return answerCall(context, { api: "service", name });
    });
  }
  app.all("/api/v3/*", (context) => {
    // Slicing at 3 skips the empty first part, "api" and "v3". For a known instance, the path
    // x/reservations/12 gives the name "reservations/12"; otherwise the name keeps the whole path.
    const [dbName = "", ...path] = new URL(context.req.url).pathname.split("/").slice(3);
    const name = isInstance(dbName) ? path.join("/") : `api/v3/${dbName}/${path.join("/")}`;
    return answerCall(context, { api: "rest", name });
  });

  // Added last, so the routes above match first.
  addPages(app, state, options);
  return app;
};
