import { readFile } from "node:fs/promises";
import { createServer, request, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { extname, join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { appointments } from "../platform/resources/appointments-store.ts";
import { type Platform, startPlatform } from "../platform/start-platform.ts";
import { createTestClient } from "../platform/testing.ts";
import { builtAppFolder, launchBrowser, signIn } from "./browser.ts";

const contentTypes: Record<string, string> = {
  ".css": "text/css",
  ".js": "text/javascript",
  ".json": "application/json",
  ".svg": "image/svg+xml",
  ".wasm": "application/wasm",
};

let platform: Platform;
let clinicServer: Server;

const guide = await readFile("ONLINE.md", "utf8");

/** Paths below the app's folder for which the guide tells clinics to forward requests to the platform. */
const proxiedPaths = Array.from(guide.matchAll(/location (\/kiv\/\S+) \{\s+proxy_pass/g), ([, path = ""]) => path);

const getServerUrl = () => `http://localhost:${(clinicServer.address() as AddressInfo).port}`;

/** Reads the headers that the guide recommends for the start page. */
async function readRecommendedHeaders(): Promise<[string, string][]> {
  const scripts = /"(.*)"/.exec(await readFile(join(builtAppFolder, "scripts.conf"), "utf8"))?.[1] ?? "";
  const startPageConfig = /location = \/kiv\/index\.php \{([\s\S]*?)\n {2}\}/.exec(guide)?.[1] ?? "";
  return [...startPageConfig.matchAll(/add_header (\S+) "(.*)";/g)].map(([, name = "", value = ""]) => [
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
  const headers = await readRecommendedHeaders();
  expect(headers.map(([name]) => name)).toContain("Content-Security-Policy");
  const startPageHtml = (await readFile(join(builtAppFolder, "index.html"), "utf8")).replace(
    "<!-- page-globals -->",
    '<script src="/kiv/clinic.js"></script>',
  );
  clinicServer = createServer(async (incomingRequest, outgoingResponse) => {
    const { pathname } = new URL(incomingRequest.url ?? "", "http://localhost");
    if (pathname === "/kiv/index.php") {
      for (const [name, value] of headers) outgoingResponse.setHeader(name, value);
      outgoingResponse.setHeader("content-type", "text/html").end(startPageHtml);
    } else if (pathname === "/kiv/clinic.js") {
      const clinicGlobals = { dbName: "demo", hostname: incomingRequest.headers.host };
      outgoingResponse
        .setHeader("content-type", "text/javascript")
        .end(`window.KIV_globals = ${JSON.stringify(clinicGlobals)}`);
    } else if (pathname.startsWith("/kiv/") && !proxiedPaths.some((path) => pathname.startsWith(path))) {
      const file = await readFile(join(builtAppFolder, pathname.slice("/kiv/".length))).catch(() => undefined);
      outgoingResponse.writeHead(file ? 200 : 404, {
        "content-type": contentTypes[extname(pathname)] ?? "application/octet-stream",
      });
      outgoingResponse.end(file);
    } else {
      const { url, method, headers: requestHeaders } = incomingRequest;
      const proxyRequest = request(
        { port: platform.port, path: url, method, headers: { ...requestHeaders, "accept-encoding": "identity" } },
        async (platformResponse) => {
          const content = Buffer.concat(await platformResponse.toArray());
          const [, path = "", policy = ""] = /\$document_policy \{\s+~(\S+) "(.*)";/.exec(guide) ?? [];
          if (new RegExp(path).test(pathname)) outgoingResponse.setHeader("content-security-policy", policy);
          outgoingResponse.writeHead(platformResponse.statusCode ?? 502, {
            "content-type": platformResponse.headers["content-type"] ?? "",
          });
          // Replaces the platform's host in texts by the host of this server. A real platform would already use the
          // host that patients see.
          const isText = /json|html/.test(String(platformResponse.headers["content-type"]));
          const platformHost = `localhost:${platform.port}`;
          outgoingResponse.end(
            isText ? content.toString().replaceAll(platformHost, String(requestHeaders.host)) : content,
          );
        },
      );
      incomingRequest.pipe(proxyRequest);
    }
  });
  await new Promise<void>((resolve) => clinicServer.listen(0, "localhost", resolve));
});

afterAll(async () => {
  clinicServer?.closeAllConnections();
  clinicServer?.close();
  await platform?.close();
});

test("the app works on a clinic's own web server with a strict Content Security Policy", async () => {
  const browser = await launchBrowser();
  const page = await browser.newPage();
  const policyViolations: string[] = [];
  page.on("console", (message) => {
    if (message.text().includes("Content Security Policy")) policyViolations.push(message.text());
  });
  page.on("pageerror", (error) => policyViolations.push(String(error)));
  await page.goto(`${getServerUrl()}/kiv/index.php#login`);
  await signIn(page);
  await page.goto(`${page.url().replace(/#.*/, "")}#reservations`);
  await page.getByText("Cardiology visit").first().waitFor();
  await page.goto(`${page.url().replace(/#.*/, "")}#availabilities/query/activityid%3D101`);
  await page
    .getByRole("button", { name: /^\d?\d:\d\d/ })
    .first()
    .waitFor();
  const questionnaireResponse = await page.request.get(`${getServerUrl()}/kiv/survey/index.html`);
  expect(await questionnaireResponse.text()).toContain("</form>");
  await page.goto(`${page.url().replace(/#.*/, "")}#dossier/user/1001/documents/9201`);
  await page.getByRole("button", { name: "Open", exact: true }).click();
  await page.getByText("Total cholesterol 182 mg/dl").waitFor({ state: "attached" });
  expect(policyViolations).toEqual([]);
  await browser.close();
});

test.each([
  [
    "an HTML page",
    "text/html",
    "<p>Blood count</p><script>document.title = 'Run'</script><iframe src='/kiv/index.php'></iframe>",
  ],
  [
    "an SVG picture",
    "image/svg+xml",
    "<svg xmlns='http://www.w3.org/2000/svg'><title>Blood count</title><script>document.title = 'Run'</script></svg>",
  ],
])("a document that is %s cannot run scripts or show the app in a frame", async (_, type, text) => {
  const { rest, signIn } = createTestClient(() => platform);
  const sessionid = await signIn("patient@demo.example");
  const file = { filename: "results", content: `data:${type};base64,${btoa(text)}` };
  await rest("POST", "reservations/7003/downloads", sessionid, file);
  const { downloadid } = appointments(platform.clinic).get("7003")?.documents.at(-1) ?? {};
  const tokenRequest = { entity: "Download", entity_id: downloadid, reason: 11 };
  const { token } = (await rest("POST", "token", sessionid, tokenRequest)).return as { token: string };

  const browser = await launchBrowser();
  const page = await browser.newPage();
  await page.goto(`${getServerUrl()}/token.php?service=download&fn=document&dbName=demo&mobile=0&token=${token}`);
  expect(await page.evaluate(() => document.documentElement.textContent)).toContain("Blood count");
  expect(await page.title()).not.toBe("Run");
  expect(page.frames().filter((frame) => frame.url().includes("/kiv/"))).toEqual([]);
  await browser.close();
});
