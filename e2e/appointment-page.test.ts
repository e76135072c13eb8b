import { readFile } from "node:fs/promises";
import { getDocument } from "pdfjs-dist/legacy/build/pdf.mjs";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { people } from "../platform/demo/people.ts";
import { expectNoBarriers, hook, journeys, phone } from "./journey.ts";

const app = journeys();

/** Of the demo: today's check-up, an unpaid and a paid one. */
const [soon, unpaid, paid] = ["7001", "7007", "7008"];

const openAppointment = async (resid: string | undefined, query = "", viewport?: typeof phone) => {
  const page = await app.open(`${query}#reservations/print/${resid}`, viewport);
  await app.signIn(page);
  await hook(page, "reservation-print-page").waitFor();
  return page;
};

/** The text on its first sheet. */
async function receiptOf(page: Page): Promise<string> {
  await page.evaluate(() => Object.defineProperty(navigator, "pdfViewerEnabled", { value: false }));
  const saving = page.waitForEvent("download");
  await hook(page, "reservation-receipt").click();
  const data = new Uint8Array(await readFile(await (await saving).path()));
  const sheet = await (await getDocument({ data }).promise).getPage(1);
  const { items } = await sheet.getTextContent();
  return items.map((item) => ("str" in item ? item.str : "")).join("");
}

test("the receipt is a file with text that can be copied, and its writer comes only when it is asked for", async () => {
  const page = await openAppointment(paid);
  const isWriter = (address: string) => address.endsWith(".ttf") || address.includes("/print-");
  const loaded: string[] = [];
  page.on("request", (request) => loaded.push(request.url()));
  // This browser has no window in which to show the file, so it hands it over.
  await page.evaluate(() => Object.defineProperty(navigator, "pdfViewerEnabled", { value: false }));
  expect(
    await page.evaluate(() => performance.getEntriesByType("resource").map(({ name }) => name)),
  ).not.toContainEqual(expect.stringContaining(".ttf"));
  const saving = page.waitForEvent("download");
  await hook(page, "reservation-receipt").click();
  const file = await readFile(await (await saving).path(), "latin1");
  expect(file.startsWith("%PDF")).toBe(true);
  expect(file).toContain("/ToUnicode");
  expect(loaded.filter(isWriter).length).toBeGreaterThan(1);
  expect(loaded).not.toContainEqual(expect.stringContaining(".woff"));
  expect(loaded.every((address) => address.startsWith(app.platform.url) || /^(blob|data):/.test(address))).toBe(true);
});

test("a receipt has the whole name, also where its own typeface lacks a part of it", async () => {
  const patient = people(app.platform.clinic).get("1001");
  if (patient) Object.assign(patient, { fname: "李", lname: "Łukaszewicz" });
  const page = await openAppointment(paid);
  const font = page.waitForResponse(/noto-sans-sc.*\.woff$/);
  const text = await receiptOf(page);
  await font;
  expect(text).toContain("李 Łukaszewicz");
});

test.each([
  ["7010", "Video visit. You do not need to come to the clinic."],
  ["7012", "Remote appointment, for example by phone. You do not need to come to the clinic."],
])("the receipt of visit %s says where it takes place: %s", async (resid, place) => {
  expect(await receiptOf(await openAppointment(resid))).toContain(place);
});

test("the calendar file names the moment itself", async () => {
  const page = await openAppointment(paid);
  const saving = page.waitForEvent("download");
  await hook(page, "reservation-calendar").click();
  const file = await readFile(await (await saving).path(), "utf8");
  expect(file).toMatch(/DTSTART:\d{8}T\d{6}Z/);
  await hook(page, "reservation-print-page").waitFor();
});

test.each(["reservations", `reservations/print/${paid}`])(
  "where %s could not be fetched, it can be tried again",
  async (route) => {
    const page = await app.open(`#${route}`);
    const answer = { result: "EXCEPTION", exception: "PROVIDER_EXCEPTION", msg: "Timeout" };
    app.platform.control({ fail: [{ match: "GET reservations", status: 200, answer }] });
    await app.signIn(page);
    await page.getByRole("button", { name: "Try again" }).click();
    await page.getByText("Cardiology visit").first().waitFor();
    await page.getByRole("alert").waitFor({ state: "detached" });
  },
);

test("an unpaid appointment leads to its payment", async () => {
  const page = await openAppointment(unpaid);
  await expectNoBarriers(page);
  await hook(page, "reservation-pay").click();
  await page.waitForURL(/#payment\/pay\/7007\/userid\/1001/);
});

test("a patient at the clinic checks in on the appointment's page of the phone app", async () => {
  const page = await app.open(`?forceMobileApp=1#reservations/print/${soon}`, phone);
  await page.context().grantPermissions(["geolocation"]);
  await page.context().setGeolocation({ latitude: 45.4421, longitude: 10.9971 });
  await app.signIn(page);
  // The clinic lets the patient in, and the patient never hears of it.
  await page.route(/checkin\?/, async (route) => {
    await route.fetch();
    await route.abort();
  });
  await hook(page, "checkin-button").waitFor();
  const offered = await page.getByRole("main").getByRole("button").allInnerTexts();
  const steps = ["Check in", "I am coming", "Cancel appointment"];
  expect(offered.map((name) => name.trim()).filter((name) => steps.includes(name))).toEqual(steps);
  await hook(page, "checkin-button").click();
  await page.getByText("We call this number when the doctor is ready.").waitFor();
  expect(await hook(page, "checkin-button").count()).toBe(0);
  await expectNoBarriers(page);
});

test("the clinic's own page opens by a link that is good for a while", async () => {
  const url = `${app.platform.url}/demo/outside-record?from=app`;
  app.platform.control({ settings: { reservationCustomButton: { enabled: 1, url, label: "My invoice" } } });
  const page = await openAppointment(paid);
  const opening = page.context().waitForEvent("page");
  await page.getByRole("button", { name: "My invoice" }).click();
  await (await opening).waitForURL(/from=app&dbName=.*&token=\w+/);
});
