/*
 * Registers the pages that a browser can open: the app under /kiv, and the demo and staff pages
 * around it. A request for the app takes its HTML from `appPage` or from the build in `dist`, puts
 * a script with globals in place of a placeholder and sends the result. Other handlers look up
 * sessions, people and appointments of the clinic in `state` and answer with HTML, text or a
 * redirect. Some also change that data, by opening a session or setting the status of a video
 * visit. The fixed routes under /kiv must be registered before the wildcard for static files.
 */
import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { HttpBindings } from "@hono/node-server";
import { serveStatic } from "@hono/node-server/serve-static";
import type { Hono } from "hono";
import { getCookie, setCookie } from "hono/cookie";
import { centres, isKnownDbName } from "../demo/centres.ts";
import { invitedPatientId, mayUseBackOffice, people } from "../demo/people.ts";
import { addProviderPages } from "../providers/payment-pages.ts";
import { getPrescriptionScripts, getVoiceCallScript } from "../providers/scripts.ts";
import { appointments } from "../resources/appointments-store.ts";
import { findSession, openSession } from "../resources/sessions-store.ts";
import { createIdentityRegistrationToken } from "../resources/tokens.ts";
import type { PlatformOptions, PlatformState } from "../start-platform.ts";
import {
  clinicPages,
  createDoctorCalendarPage,
  createOneTimeUserMessagePage,
  createRequestFormPage,
  prescriptionServicePage,
} from "./clinic-pages.ts";
import { createHtmlPage, escapeHtml } from "./html.ts";

/**
 * Must be exactly the same text as in the app's HTML. Otherwise `replace` finds nothing and the
 * page arrives without its globals.
 */
const globalsPlaceholder = "<!-- page-globals -->";

/** Converts a value to JSON for a script element. `<` is escaped, because "</script>" would end the element. */
const toScriptJson = (value: unknown) => JSON.stringify(value).replace(/</g, "\\u003c");

/** Returns the host that the browser has requested if it is 127.0.0.1, otherwise the default host. */
const getServerHost = (requestedHost: string | undefined, defaultHost: string) => {
  const port = defaultHost.split(":").at(-1);
  return requestedHost === `127.0.0.1:${port}` ? requestedHost : defaultHost;
};

/**
 * Reads the HTML for embedding the app from the guide `ONLINE.md`, and replaces the example host by this server's host.
 */
const readEmbedSnippet = async (host: string) => {
  const guide = await readFile(new URL("../../ONLINE.md", import.meta.url), "utf8");
  // Takes the first html block of the guide. If there is none, the result is empty and the
  // clinic's page appears without the app's frame.
  return /```html\n([\s\S]*?)```/.exec(guide)?.[1]?.replaceAll("https://clinic.example", `http://${host}`) ?? "";
};

/**
 * The path is relative to this module, so the working directory of the process does not matter.
 * The file is read again for each request.
 */
const readPageFile = (name: string) => readFile(new URL(name, import.meta.url), "utf8");

export const addPages = (
  router: Hono<{ Bindings: HttpBindings }>,
  state: PlatformState,
  { dist, appPage }: PlatformOptions,
): void => {
  // `appPage` takes precedence over `dist`. A build that cannot be read gives an empty text
  // instead of an error, which the caller turns into status 503.
  const page = async (url: string) => {
    if (appPage) return appPage(url);
    return dist ? readFile(join(dist, "index.html"), "utf8").catch(() => "") : "";
  };

  router.get("/", (context) => context.redirect("/kiv/index.php"));
  router.get("/kiv", (context) => context.redirect("/kiv/index.php"));
  // Without this route, the wildcard below would answer /kiv/ with the plain index.html from
  // `dist`, in which the globals are not filled in.
  router.get("/kiv/", (context) => context.redirect("/kiv/index.php"));
  // The questionnaire that booking forms show in a frame. The app expects it at this URL.
  router.get("/kiv/survey/index.html", async (context) => context.html(await readPageFile("survey.html")));
  router.get("/kiv/index.php", async (context) => {
    const { pathname, search } = new URL(context.req.url);
    const html = await page(`${pathname}${search}`);
    if (!html) return context.text("The app is not built yet: run `npm start`.", 503);
    const requestedDbName = context.req.query("dbName") ?? "";
    // These values become `window.KIV_globals` in the browser. An unknown or absent `dbName` in
    // the URL falls back to the current clinic's.
    const globals = {
      dbName: isKnownDbName(requestedDbName) ? requestedDbName : state.clinic.dbName,
      portalInstances: centres,
      hostname: getServerHost(context.req.header("host"), state.host),
      page: "",
      voiceCallScript: getVoiceCallScript(state.host),
      prescriptionScripts: getPrescriptionScripts(state.host),
    };
    // The replacement is a function because `replace` would interpret sequences such as `$&` in a
    // replacement string, and the JSON may contain them.
    return context.html(
      html.replace(globalsPlaceholder, () => `<script>window.KIV_globals = ${toScriptJson(globals)}</script>`),
    );
  });
  // Checked once, at registration. If the folder appears only later, these files are not served
  // until the pages are added again, although index.html is read for each request.
  if (dist && existsSync(dist)) {
    router.get(
      "/kiv/*",
      serveStatic({
        root: dist,
        precompressed: true,
        // The files lie directly in `dist`, so /kiv/assets/a.js is looked up as /assets/a.js.
        rewriteRequestPath: (path) => path.replace(/^\/kiv/, ""),
        // Files in `assets` can be cached forever, because their names contain a hash of their content.
        onFound: (path, context) => {
          if (path.includes("/assets/")) context.header("cache-control", "public, max-age=31536000, immutable");
        },
      }),
    );
  }

  router.get("/demo/embed.html", async (context) => {
    const [clinicPage, frame] = await Promise.all([readPageFile("embed.html"), readEmbedSnippet(state.host)]);
    // A function again, so that a `$` in the guide's HTML is inserted literally.
    return context.html(clinicPage.replace("<!-- app -->", () => frame));
  });

  router.post("/demo/request-form", async (context) =>
    context.html(createRequestFormPage(new URLSearchParams(await context.req.text()))),
  );
  router.get("/index.php", (context) => {
    // Read from `state` on each request, not once in `addPages`, so that a clinic assigned to
    // `state` later takes effect.
    const { clinic } = state;
    const sessionid = getCookie(context, "sessionid") ?? "";
    const person = people(clinic).get(findSession(clinic, sessionid)?.userid ?? "");
    // The session must lead to a known person who also has back office rights. A patient who is
    // signed in gets 403 like a visitor without a session.
    if (!person || !mayUseBackOffice(person)) return context.text("This calendar is for the clinic's staff.", 403);
    return context.html(createDoctorCalendarPage(clinic, context.req.query()));
  });

  for (const [name, markup] of Object.entries(clinicPages)) {
    router.get(`/demo/${name}`, (context) => context.html(markup));
  }
  // Status of a video appointment: 0 not started, 1 started, 2 ended, 3 the patient is waiting.
  router.get("/demo/meeting/:resid/:join?", (context) => {
    const appointment = appointments(state.clinic).get(context.req.param("resid"));
    if (!appointment) return context.text("There is no such video visit.", 404);
    const isPatient = context.req.param("join") === "join";
    // `||=` writes 3 only while the status is 0 or not set, so a patient who joins late does not
    // turn a started or ended visit back into a waiting one. The doctor's visit to the page sets 1
    // from any status except 2, so an ended visit stays ended.
    if (isPatient) appointment.meeting_status ||= 3;
    else if (appointment.meeting_status !== 2) appointment.meeting_status = 1;
    return context.text(
      isPatient ? "Here the video visit with your doctor would begin." : "Here the doctor would meet the patient.",
    );
  });

  router.get("/demo/prescription", (context) => context.html(prescriptionServicePage));
  router.get("/demo/outside-record", (context) =>
    context.text("Here the patient's health record elsewhere would open."),
  );
  // An example for the setting `resourceCustomButton`: the page that the doctor's custom button on an appointment opens
  // in a frame.
  router.get("/demo/visit-form", (context) =>
    context.html(
      createHtmlPage("Visit form", `<p>Appointment ${escapeHtml(context.req.query("res_resid") ?? "")}</p>`),
    ),
  );

  // The link in an invitation email. It signs the patient in, unless the patient has already chosen a password.
  router.get("/demo/invitation", (context) => {
    const { clinic } = state;
    const invited = people(clinic).get(invitedPatientId);
    if (invited && !invited.password) setCookie(context, "sessionid", openSession(clinic, invited).sessionid);
    // The redirect happens in either case. Without a new cookie, the browser keeps whatever
    // session it already had.
    return context.redirect(`/kiv/index.php?dbName=${clinic.dbName}#profile/invitation`);
  });

  router.get("/demo/visit-message", (context) =>
    context.html(createOneTimeUserMessagePage(state.clinic, context.req.query("dbName"))),
  );

  router.get("/demo/identity", async (context) => context.html(await readPageFile("identity.html")));
  router.post("/demo/identity", async (context) => {
    const form = new URLSearchParams(await context.req.text());
    const { clinic } = state;
    const [pageName, route] = [form.get("page") ?? "", form.get("route") ?? ""];
    // Avoids naming the page twice: page "profile" with route "profile/data" gives "profile/data",
    // and so does route "data". With an empty route, the target is just "profile".
    const target = [pageName, route.replace(new RegExp(`^${pageName}/?`), "")].filter(Boolean).join("/");
    const person = people(clinic).get("1001");
    const query = new URLSearchParams(form.get("query") ?? "");
    // Set after the form's own query is parsed, so it replaces a `dbName` that was sent along.
    query.set("dbName", clinic.dbName);
    // A new person gets no session here. The token carries the page and route along to the
    // registration instead.
    if (form.get("who") === "new" || !person) {
      return context.redirect(
        `/kiv/index.php?${query}#profile/spid/${createIdentityRegistrationToken(clinic, { page: pageName, route })}`,
        303,
      );
    }
    // The session travels in the URL here, not in a cookie as for the invitation.
    query.set("oauthSession", openSession(clinic, person).sessionid);
    // Status 303 makes the browser load the app with GET after this POST. `encodeURI` leaves the
    // slashes of the route intact.
    return context.redirect(`/kiv/index.php?${query}#${encodeURI(target)}`, 303);
  });

  addProviderPages(router, state);

  router.notFound((context) => context.text("There is nothing at this address.", 404));
};
