/**
 * How long somebody on a slow phone waits for the free times that a link leads to, compared with a bare page that loads
 * 300 KB of script and asks the platform once.
 */
import { randomBytes } from "node:crypto";
import { cp, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { gzipSync } from "node:zlib";
import { builtApp, launchBrowser } from "../e2e/browser.ts";
import { startPlatform } from "../platform/server.ts";
import { visitOnPhone } from "./phone-page.ts";

const rounds = 7;
const limit = 1.05;

const dist = await mkdtemp(join(tmpdir(), "clinic-app-"));
await cp(builtApp, dist, { recursive: true });
const script = `const filling = "${randomBytes(300 * 1024).toString("base64")}";
fetch("/json.php?fn=check_recache&dbName=demo_clinic&version=1.1&lang=en&client=mobile").then(async (answer) => {
  await answer.text();
  document.body.innerHTML = "<button>" + filling.length + "</button>";
});`;
await writeFile(join(dist, "bare.js"), script);
await writeFile(join(dist, "bare.js.gz"), gzipSync(script));
await writeFile(join(dist, "bare.html"), `<!doctype html><title>Bare</title><body><script src="bare.js"></script>`);

const platform = await startPlatform({ port: 0, dist });
const browser = await launchBrowser();
try {
  const link = `${platform.url}/kiv/index.php#availabilities/query/activityid%3D201`;
  const times: Record<"bare" | "app", number[]> = { bare: [], app: [] };
  let bytes = 0;
  for (let round = 0; round < rounds; round++) {
    times.bare.push((await visitOnPhone(browser, `${platform.url}/kiv/bare.html`, "button")).time);
    const visit = await visitOnPhone(browser, link, "[data-e2eid=availabilities-slot-btn]");
    times.app.push(visit.time);
    bytes = visit.bytes;
  }
  // Whatever else runs on this machine can only make a page slower: the quickest of each is the fairest.
  const [bare, app] = [Math.min(...times.bare), Math.min(...times.app)];
  const ratio = app / bare;
  const seconds = (time: number) => `${(time / 1000).toFixed(1)} s`;
  console.log(`On a slow phone a link to free times takes ${seconds(app)} and ${(bytes / 1024).toFixed(0)} KB in all;`);
  console.log(`a bare page with 300 KB of script ${seconds(bare)}: ${ratio.toFixed(2)} times (at most ${limit}).`);
  if (ratio > limit) process.exitCode = 1;
} finally {
  await browser.close();
  await platform.close();
  await rm(dist, { recursive: true });
}
