/** How long the page stands still while a doctor's full day, or a patient with a long history, is opened. */
import type { Page } from "playwright-core";
import { builtApp, launchBrowser, signIn } from "../e2e/browser.ts";
import { newAppointment, pending } from "../platform/resources/appointment.ts";
import { appointments } from "../platform/resources/appointments-store.ts";
import { startPlatform } from "../platform/server.ts";
import { bareLoop } from "./bare-loop.ts";

const rounds = 5;
/** The front desk's computers are about half as fast as this machine. */
const slowdown = 2;
/** Times a bare loop; a person sees the page stop when it takes longer. */
const limit = 3;
const MINUTE = 60;
const DAY = 86_400;

const platform = await startPlatform({ port: 0, dist: builtApp });
const { clinic } = platform;
const today = Math.floor(clinic.wall() / DAY) * DAY;
const add = (userid: string, start: number, past: boolean) => {
  const fields = { userid, activityid: "102", resourceid: "301", areaid: "1", start, end: start + 5 * MINUTE };
  const one = newAppointment(clinic, { ...fields, is_pending: past ? pending.completed : pending.approved });
  appointments(clinic).set(one.resid, one);
};
for (let at = 0; at < 200; at++) add(at % 2 ? "1009" : "1012", today + at * 7 * MINUTE, false);
for (let at = 0; at < 500; at++) add("1032", today + (at - 450) * DAY, at < 450);

/** The longest time without a reaction from the address on until the list stands. */
async function standstill(page: Page, route: string, list: string): Promise<number> {
  await page.evaluate(() => {
    Object.assign(window, { longest: 0 });
    new PerformanceObserver((entries) => {
      const known = window as unknown as { longest: number };
      for (const { duration } of entries.getEntries()) known.longest = Math.max(known.longest, duration);
    }).observe({ type: "longtask" });
  });
  await page.evaluate((to) => window.location.assign(`#${to}`), route);
  await page.locator(list).first().waitFor();
  // Long tasks are reported once they are over.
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
  const results: Record<string, Record<"standstill" | "bare loop", number>> = {};
  for (const [name, who, route, list] of cases) {
    const page = await browser.newPage({ viewport: { width: 1280, height: 860 } });
    await page.addInitScript("globalThis.__name = (named) => named");
    await page.goto(`${platform.url}/kiv/index.php#login`);
    await signIn(page, who);
    await page.locator("#main-region h1").waitFor();
    const device = await page.context().newCDPSession(page);
    await device.send("Emulation.setCPUThrottlingRate", { rate: slowdown });
    const times: number[] = [];
    for (let round = 0; round < rounds; round++) times.push(await standstill(page, route, list));
    // Whatever else runs on this machine can only make a round slower.
    results[name] = { standstill: Math.min(...times), "bare loop": Math.round(await bareLoop(page)) };
    await page.close();
  }
  console.table(results);
  if (Object.values(results).some((one) => one.standstill > limit * one["bare loop"])) {
    console.error(`Too slow: the page may stand still for ${limit} times the bare loop.`);
    process.exitCode = 1;
  }
} finally {
  await browser.close();
  await platform.close();
}
