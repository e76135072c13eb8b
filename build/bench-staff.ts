/** Measures how long the page is blocked while staff open a doctor's full day or a patient with a long history. */
import type { Page } from "playwright-core";
import { builtAppFolder, launchBrowser, signIn } from "../e2e/browser.ts";
import { appointmentStatus, createAppointment } from "../platform/resources/appointment.ts";
import { appointments } from "../platform/resources/appointments-store.ts";
import { startPlatform } from "../platform/start-platform.ts";
import { measureButtonBaseline, measureCpuThrottlingRate } from "./baseline.ts";

const rounds = 5;
/**
 * Maximum time for which a page may be blocked, as a multiple of the baseline. Users notice if a page does not react
 * for longer.
 */
const maxTimeRatio = 3;
const MINUTE_SECONDS = 60;
const DAY_SECONDS = 86_400;

const platform = await startPlatform({ port: 0, dist: builtAppFolder });
const { clinic } = platform;
const today = Math.floor(clinic.wallSeconds() / DAY_SECONDS) * DAY_SECONDS;
const addAppointment = (userid: string, start: number, isPast: boolean) => {
  const fields = { userid, activityid: "102", resourceid: "301", areaid: "1", start, end: start + 5 * MINUTE_SECONDS };
  const appointment = createAppointment(clinic, {
    ...fields,
    is_pending: isPast ? appointmentStatus.completed : appointmentStatus.approved,
  });
  appointments(clinic).set(appointment.resid, appointment);
};
for (let position = 0; position < 200; position++)
  addAppointment(position % 2 ? "1009" : "1012", today + position * 7 * MINUTE_SECONDS, false);
for (let position = 0; position < 500; position++)
  addAppointment("1032", today + (position - 450) * DAY_SECONDS, position < 450);

/** Opens a route, and returns the longest time for which the page was blocked until the list was shown. */
async function measureLongestBlock(page: Page, route: string, list: string): Promise<number> {
  await page.evaluate(() => {
    Object.assign(window, { longest: 0 });
    new PerformanceObserver((entries) => {
      const measuredWindow = window as unknown as { longest: number };
      for (const { duration } of entries.getEntries())
        measuredWindow.longest = Math.max(measuredWindow.longest, duration);
    }).observe({ type: "longtask" });
  });
  await page.evaluate((targetRoute) => window.location.assign(`#${targetRoute}`), route);
  await page.locator(list).first().waitFor();
  // Waits because the browser reports long tasks only after they have ended.
  await page.waitForTimeout(500);
  const longest = await page.evaluate(() => (window as unknown as { longest: number }).longest);
  await page.evaluate(() => window.location.assign("#contactus/custom"));
  await page.locator(list).first().waitFor({ state: "detached" });
  return longest;
}

const browser = await launchBrowser();
try {
  const cases = [
    ["a day of 200 appointments", "doctor", "agenda/query", "[data-e2eid=agenda-appointment]"],
    [
      "a patient with 500",
      "operator",
      "patients/query/%26userid%3D1032%26pastRes%3D1",
      "[data-e2eid=patient-appointments] li",
    ],
  ] as const;
  const results: Record<string, Record<"longestBlock" | "baseline", number>> = {};
  const rate = await measureCpuThrottlingRate(browser, "frontDeskComputer");
  for (const [name, userName, route, list] of cases) {
    const page = await browser.newPage({ viewport: { width: 1280, height: 860 } });
    await page.addInitScript("globalThis.__name = (named) => named");
    await page.goto(`${platform.url}/kiv/index.php#login`);
    await signIn(page, userName);
    await page.locator("#main-region h1").waitFor();
    const device = await page.context().newCDPSession(page);
    await device.send("Emulation.setCPUThrottlingRate", { rate });
    const times: number[] = [];
    for (let round = 0; round < rounds; round++) times.push(await measureLongestBlock(page, route, list));
    // Takes the fastest round, because other programs on this machine can only make a round slower.
    results[name] = { longestBlock: Math.min(...times), baseline: Math.round(await measureButtonBaseline(page)) };
    await page.close();
  }
  console.table(results);
  if (Object.values(results).some((result) => result.longestBlock > maxTimeRatio * result.baseline)) {
    console.error(`Too slow: the page may be blocked for ${maxTimeRatio} times the baseline.`);
    process.exitCode = 1;
  }
} finally {
  await browser.close();
  await platform.close();
}
