import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { HttpBindings } from "@hono/node-server";
import { serveStatic } from "@hono/node-server/serve-static";
import type { Hono } from "hono";
import { getCookie, setCookie } from "hono/cookie";
import { centres, isInstance } from "../demo/centres.ts";
import { invitedPerson, mayUseBackOffice, people } from "../demo/people.ts";
import { addProviderPages } from "../providers/pages.ts";
import { appointments } from "../resources/appointments-store.ts";
import { findSession, openSession } from "../resources/sessions-store.ts";
import { newIdentityToken } from "../resources/tokens.ts";
import type { PlatformOptions, PlatformState } from "../server.ts";
import { escapeMarkup, markupPage } from "./markup.ts";
import { calendarPage, clinicPages, prescriptionPage, requestFormPage, visitMessage } from "./written.ts";

const marker = "<!-- page-globals -->";

/** JSON that cannot end the script element around it. */
const scriptJson = (value: unknown) => JSON.stringify(value).replace(/</g, "\\u003c");

/** The host that the browser used, when it is one of this server's own names; anything else gets the usual one. */
const ownHost = (asked: string | undefined, host: string) => {
  const port = host.split(":").at(-1);
  return asked === `127.0.0.1:${port}` ? asked : host;
};

/** The frame that the guide tells clinics to put into their pages. It names the app's host, as on any other site. */
const guidedFrame = async (host: string) => {
  const guide = await readFile(new URL("../../ONLINE.md", import.meta.url), "utf8");
  return /```html\n([\s\S]*?)```/.exec(guide)?.[1]?.replaceAll("https://clinic.example", `http://${host}`) ?? "";
};

const demoFile = (name: string) => readFile(new URL(name, import.meta.url), "utf8");

export const addPages = (
  app: Hono<{ Bindings: HttpBindings }>,
  state: PlatformState,
  { dist, appPage }: PlatformOptions,
): void => {
  const page = async (url: string) => {
    if (appPage) return appPage(url);
    return dist ? readFile(join(dist, "index.html"), "utf8").catch(() => "") : "";
  };

  app.get("/", (context) => context.redirect("/kiv/index.php"));
  app.get("/kiv", (context) => context.redirect("/kiv/index.php"));
  app.get("/kiv/", (context) => context.redirect("/kiv/index.php"));
  // Framed by booking forms, so it has to lie beside the app.
  app.get("/kiv/survey/index.html", async (context) => context.html(await demoFile("survey.html")));
  app.get("/kiv/index.php", async (context) => {
    const { pathname, search } = new URL(context.req.url);
    const html = await page(`${pathname}${search}`);
    if (!html) return context.text("The app is not built yet: run `npm start`.", 503);
    const asked = context.req.query("dbName") ?? "";
    const globals = {
      dbName: isInstance(asked) ? asked : state.clinic.dbName,
      portalInstances: centres,
      hostname: ownHost(context.req.header("host"), state.host),
      page: "",
    };
    return context.html(html.replace(marker, () => `<script>window.KIV_globals = ${scriptJson(globals)}</script>`));
  });
  if (dist && existsSync(dist)) {
    app.get(
      "/kiv/*",
      serveStatic({
        root: dist,
        precompressed: true,
        rewriteRequestPath: (path) => path.replace(/^\/kiv/, ""),
        // Built files carry a stamp of their content in their name.
        onFound: (path, context) => {
          if (path.includes("/assets/")) context.header("cache-control", "public, max-age=31536000, immutable");
        },
      }),
    );
  }

  app.get("/demo/embed.html", async (context) => {
    const [site, frame] = await Promise.all([demoFile("embed.html"), guidedFrame(state.host)]);
    return context.html(site.replace("<!-- app -->", () => frame));
  });

  app.post("/demo/request-form", async (context) =>
    context.html(requestFormPage(new URLSearchParams(await context.req.text()))),
  );
  app.get("/index.php", (context) => {
    const { clinic } = state;
    const sessionid = getCookie(context, "sessionid") ?? "";
    const person = people(clinic).get(findSession(clinic, sessionid)?.userid ?? "");
    if (!person || !mayUseBackOffice(person)) return context.text("This calendar is for the clinic's staff.", 403);
    return context.html(calendarPage(clinic, context.req.query()));
  });

  for (const [name, markup] of Object.entries(clinicPages)) {
    app.get(`/demo/${name}`, (context) => context.html(markup));
  }
  // 0 not started, 1 started, 2 ended, 3 the patient waits
  app.get("/demo/meeting/:resid/:join?", (context) => {
    const visit = appointments(state.clinic).get(context.req.param("resid"));
    if (!visit) return context.text("There is no such video visit.", 404);
    const isPatient = context.req.param("join") === "join";
    if (isPatient) visit.meeting_status ||= 3;
    else if (visit.meeting_status !== 2) visit.meeting_status = 1;
    return context.text(
      isPatient ? "Here the video visit with your doctor would begin." : "Here the doctor would meet the patient.",
    );
  });

  app.get("/demo/prescription", (context) => context.html(prescriptionPage));
  app.get("/demo/outside-record", (context) => context.text("Here the patient's health record elsewhere would open."));
  // Shown in a frame by the clinic's own button on an appointment.
  app.get("/demo/visit-form", (context) =>
    context.html(markupPage("Visit form", `<p>Appointment ${escapeMarkup(context.req.query("res_resid") ?? "")}</p>`)),
  );

  // The link in an invitation's e-mail signs in until its reader has chosen a password.
  app.get("/demo/invitation", (context) => {
    const { clinic } = state;
    const invited = people(clinic).get(invitedPerson);
    if (invited && !invited.password) setCookie(context, "sessionid", openSession(clinic, invited).sessionid);
    return context.redirect(`/kiv/index.php?dbName=${clinic.dbName}#profile/invitation`);
  });

  app.get("/demo/visit-message", (context) => context.html(visitMessage(state.clinic, context.req.query("dbName"))));

  app.get("/demo/identity", async (context) => context.html(await demoFile("identity.html")));
  app.post("/demo/identity", async (context) => {
    const form = new URLSearchParams(await context.req.text());
    const { clinic } = state;
    const [pageName, route] = [form.get("page") ?? "", form.get("route") ?? ""];
    const target = [pageName, route.replace(new RegExp(`^${pageName}/?`), "")].filter(Boolean).join("/");
    const person = people(clinic).get("1001");
    const query = new URLSearchParams(form.get("query") ?? "");
    query.set("dbName", clinic.dbName);
    if (form.get("who") === "new" || !person) {
      return context.redirect(
        `/kiv/index.php?${query}#profile/spid/${newIdentityToken(clinic, { page: pageName, route })}`,
        303,
      );
    }
    query.set("oauthSession", openSession(clinic, person).sessionid);
    return context.redirect(`/kiv/index.php?${query}#${encodeURI(target)}`, 303);
  });

  addProviderPages(app, state);

  app.notFound((context) => context.text("There is nothing at this address.", 404));
};
