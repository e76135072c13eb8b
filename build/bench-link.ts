/**
 * Measures how long a link to free slots takes on a slow phone, compared with a minimal page that loads 300 KB of
 * script and sends one request to the platform.
 */
import { randomBytes } from "node:crypto";
import { cp, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { gzipSync } from "node:zlib";
import { builtAppFolder, launchBrowser } from "../e2e/browser.ts";
import { startPlatform } from "../platform/start-platform.ts";
import { getMedian, measureCpuThrottlingRate } from "./baseline.ts";
import { measureLoadOnSlowPhone } from "./slow-phone.ts";

const rounds = 7;
const maxTimeRatio = 1.05;

const appCopyFolder = await mkdtemp(join(tmpdir(), "clinic-app-"));
await cp(builtAppFolder, appCopyFolder, { recursive: true });
const barePageScript = `const filling = "${randomBytes(300 * 1024).toString("base64")}";
fetch("/json.php?fn=check_recache&dbName=demo_clinic&version=1.1&lang=en&client=mobile").then(async (response) => {
  await response.text();
  document.body.innerHTML = "<button>" + filling.length + "</button>";
});`;
await writeFile(join(appCopyFolder, "bare.js"), barePageScript);
await writeFile(join(appCopyFolder, "bare.js.gz"), gzipSync(barePageScript));
await writeFile(
  join(appCopyFolder, "bare.html"),
  `<!doctype html><title>Bare</title><body><script src="bare.js"></script>`,
);

const platform = await startPlatform({ port: 0, dist: appCopyFolder });
const browser = await launchBrowser();
try {
  // Names an insurance, because the platform's response would otherwise contain each slot once for each insurance.
  const link = `${platform.url}/kiv/index.php#availabilities/query/activityid%3D201%26insuranceid%3D1`;
  const slowdown = await measureCpuThrottlingRate(browser, "phone");
  const measureLoad = (url: string, selector: string) => measureLoadOnSlowPhone(browser, url, selector, slowdown);
  const loads: { bareTime: number; appTime: number }[] = [];
  let appLoadBytes = 0;
  for (let round = 0; round < rounds; round++) {
    const bareLoad = await measureLoad(`${platform.url}/kiv/bare.html`, "button");
    const appLoad = await measureLoad(link, "[data-e2eid=availabilities-slot-btn]");
    loads.push({ bareTime: bareLoad.time, appTime: appLoad.time });
    appLoadBytes = appLoad.bytes;
  }
  // Compares loads that follow each other, because the machine's speed changes during the benchmark.
  const appToBarePageRatio = getMedian(loads.map(({ bareTime, appTime }) => appTime / bareTime));
  const barePageLoadTime = getMedian(loads.map(({ bareTime }) => bareTime));
  const appLoadTime = getMedian(loads.map(({ appTime }) => appTime));
  const seconds = (time: number) => `${(time / 1000).toFixed(1)} s`;
  console.log(
    `On a slow phone a link to free slots takes ${seconds(appLoadTime)} and ${(appLoadBytes / 1024).toFixed(0)} KB in all;`,
  );
  console.log(
    `a bare page with 300 KB of script ${seconds(barePageLoadTime)}: ${appToBarePageRatio.toFixed(2)} times (at most ${maxTimeRatio}).`,
  );
  if (appToBarePageRatio > maxTimeRatio) process.exitCode = 1;
} finally {
  await browser.close();
  await platform.close();
  await rm(appCopyFolder, { recursive: true });
}
