/*
 * Puts a small web server, set up from the instructions in `ONLINE.md`, in front of the simulated
 * platform and opens the app through it. The server sends the start page with the guide's headers,
 * serves the built files and forwards the remaining requests. `beforeAll` starts the platform
 * before the server, which needs its port. The tests then check that the guide's policies let the
 * app work and stop scripts inside documents.
 */
import { readFile } from "node:fs/promises";
import { createServer, request, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { extname, join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Platform, startPlatform } from "../platform/server.ts";
import { clientOf } from "../platform/testing.ts";
import { builtApp, launchBrowser, signIn } from "./browser.ts";

/**
 * Browsers run module scripts only with a JavaScript type, so the file ending has to decide.
 * Unlisted endings are sent as plain bytes.
 */
const types: Record<string, string> = {
  ".css": "text/css",
  ".js": "text/javascript",
  ".json": "application/json",
  ".svg": "image/svg+xml",
  ".wasm": "application/wasm",
};

let platform: Platform;
let server: Server;

/**
 * The proxied paths, the start page's headers and the policy for documents are all cut out of this
 * text by patterns. They depend on the layout of the guide's configuration blocks, including
 * indentation.
 */
const guide = await readFile("ONLINE.md", "utf8");

/** What of the app's own folder the guide leaves to the platform. */
const passedOn = Array.from(guide.matchAll(/location (\/kiv\/\S+) \{\s+proxy_pass/g), ([, path = ""]) => path);

const ownAddress = () => `http://localhost:${(server.address() as AddressInfo).port}`;

/** What the guide to putting the app online tells a web server to send with the start page. */
async function toldHeaders(): Promise<[string, string][]> {
  const scripts = /"(.*)"/.exec(await readFile(join(builtApp, "scripts.conf"), "utf8"))?.[1] ?? "";
  // The block ends at the first closing brace that is indented by exactly two spaces, so deeper
  // braces inside it do not cut it short.
  const startPage = /location = \/kiv\/index\.php \{([\s\S]*?)\n {2}\}/.exec(guide)?.[1] ?? "";
  return [...startPage.matchAll(/add_header (\S+) "(.*)";/g)].map(([, name = "", value = ""]) => [
    name,
    value.replace("$app_scripts", scripts),
  ]);
}

beforeAll(async () => {
  platform = await startPlatform({ port: 0 });
  platform.control({
    people: { "1001": { dossier_privacy: 1, dossier_strong_auth: 1 } },
    settings: { dossierOTPVerification: 0 },
  });
  const headers = await toldHeaders();
  // If the patterns found nothing, the list would be empty and the app would be tested without any
  // policy. This stops the run instead.
  expect(headers.map(([name]) => name)).toContain("Content-Security-Policy");
  // The clinic's values come from a script file of the same server, so the page needs no inline
  // script for them.
  const page = (await readFile(join(builtApp, "index.html"), "utf8")).replace(
    "<!-- page-globals -->",
    '<script src="/kiv/clinic.js"></script>',
  );
  server = createServer(async (asked, answer) => {
    const { pathname } = new URL(asked.url ?? "", "http://localhost");
    if (pathname === "/kiv/index.php") {
      for (const [name, value] of headers) answer.setHeader(name, value);
      answer.setHeader("content-type", "text/html").end(page);
    } else if (pathname === "/kiv/clinic.js") {
      const clinic = { dbName: "demo", hostname: asked.headers.host };
      answer.setHeader("content-type", "text/javascript").end(`window.KIV_globals = ${JSON.stringify(clinic)}`);
    } else if (pathname.startsWith("/kiv/") && !passedOn.some((path) => pathname.startsWith(path))) {
      // A file that cannot be read gives `undefined`, which becomes a 404 with an empty body.
      const file = await readFile(join(builtApp, pathname.slice("/kiv/".length))).catch(() => undefined);
      answer.writeHead(file ? 200 : 404, { "content-type": types[extname(pathname)] ?? "application/octet-stream" });
      answer.end(file);
    } else {
      const { url, method, headers: sent } = asked;
      // An uncompressed reply is requested, because the platform's address is replaced in its text
      // below.
      const question = request(
        { port: platform.port, path: url, method, headers: { ...sent, "accept-encoding": "identity" } },
        async (reply) => {
          const content = Buffer.concat(await reply.toArray());
          const [, path = "", policy = ""] = /\$document_policy \{\s+~(\S+) "(.*)";/.exec(guide) ?? [];
          if (new RegExp(path).test(pathname)) answer.setHeader("content-security-policy", policy);
          // Only the status and the content type are taken over. The original length could be
          // wrong after the replacement.
          answer.writeHead(reply.statusCode ?? 502, { "content-type": reply.headers["content-type"] ?? "" });
          // The stand-in knows itself by its own port; a clinic's platform knows the host that patients see.
          const isText = /json|html/.test(String(reply.headers["content-type"]));
          const own = `localhost:${platform.port}`;
          // Binary content is passed on untouched, since a conversion to a string and back would
          // damage it.
          answer.end(isText ? content.toString().replaceAll(own, String(sent.host)) : content);
        },
      );
      // Passes on the request's body and also ends the forwarded request, which would otherwise
      // never be complete.
      asked.pipe(question);
    }
  });
  await new Promise<void>((resolve) => server.listen(0, "localhost", resolve));
});

afterAll(async () => {
  // Open connections are cut first, because `close` alone lets them finish. The `?.` covers a
  // start that failed halfway.
  server?.closeAllConnections();
  server?.close();
  await platform?.close();
});

test("a clinic's own web server shows the app under a strict policy", async () => {
  const browser = await launchBrowser();
  const page = await browser.newPage();
  // Collects policy violations and uncaught errors from before the first page load, so the one
  // check at the end covers the whole visit.
  const refused: string[] = [];
  page.on("console", (message) => {
    if (message.text().includes("Content Security Policy")) refused.push(message.text());
  });
  page.on("pageerror", (error) => refused.push(String(error)));
  await page.goto(`${ownAddress()}/kiv/index.php#login`);
  await signIn(page);
  await page.goto(`${page.url().replace(/#.*/, "")}#reservations`);
  await page.getByText("Cardiology visit").first().waitFor();
  await page.goto(`${page.url().replace(/#.*/, "")}#availabilities/query/activityid%3D101`);
  await page
    .getByRole("button", { name: /^\d?\d:\d\d/ })
    .first()
    .waitFor();
  const questionnaire = await page.request.get(`${ownAddress()}/kiv/survey/index.html`);
  expect(await questionnaire.text()).toContain("</form>");
  await page.goto(`${page.url().replace(/#.*/, "")}#dossier/user/1001/documents/9201`);
  await page.getByRole("button", { name: "Open", exact: true }).click();
  await page.getByText("Total cholesterol 182 mg/dl").waitFor({ state: "attached" });
  expect(refused).toEqual([]);
  await browser.close();
});

test.each([
  [
    "a page",
    "text/html",
    "<p>Blood count</p><script>document.title = 'Run'</script><iframe src='/kiv/index.php'></iframe>",
  ],
  [
    "a picture",
    "image/svg+xml",
    "<svg xmlns='http://www.w3.org/2000/svg'><title>Blood count</title><script>document.title = 'Run'</script></svg>",
  ],
])("a document that is %s runs no script of its own, nor the app in a frame", async (_, type, text) => {
  // This `signIn` belongs to the client and returns a session id; within the test it hides the
  // imported one, which works on a page.
  const { rest, signIn } = clientOf(() => platform);
  const sessionid = await signIn("patient@demo.example");
  const send = async (path: string, data: object) =>
    (await rest("POST", path, sessionid, data)).return as { downloadid: string; token: string };
  const file = { filename: "results", content: `data:${type};base64,${btoa(text)}` };
  // The upload has to come first, because the token is issued for the `downloadid` that it
  // returns.
  const { downloadid } = await send("reservations/7003/downloads", file);
  const { token } = await send("token", { entity: "Download", entity_id: downloadid, reason: 11 });

  const browser = await launchBrowser();
  const page = await browser.newPage();
  await page.goto(`${ownAddress()}/token.php?service=download&fn=document&dbName=demo&mobile=0&token=${token}`);
  // Shows that the document was really displayed, without which the next two checks would also
  // pass on an error page. `documentElement` works for HTML and for SVG.
  expect(await page.evaluate(() => document.documentElement.textContent)).toContain("Blood count");
  expect(await page.title()).not.toBe("Run");
  expect(page.frames().filter((frame) => frame.url().includes("/kiv/"))).toEqual([]);
  await browser.close();
});
