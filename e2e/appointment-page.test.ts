/*
 * These tests cover what a patient can do on the page of one appointment: get the receipt and the
 * calendar file, pay, check in, open the clinic's own button and recover from errors. Most open
 * the page through openAppointment, which signs in and waits until the appointment is shown.
 * Downloads are read back from disk, and the receipt's text is taken out of the PDF itself. Events
 * such as downloads and new tabs are awaited from before the click that causes them, and changes
 * to the clinic's data are made before the page loads them.
 */
import { readFile } from "node:fs/promises";
import { getDocument } from "pdfjs-dist/legacy/build/pdf.mjs";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { people } from "../platform/demo/people.ts";
import { expectAccessibleWithoutOverflow, getByTestId, phone, setUpBrowserTests } from "./setup.ts";

const app = setUpBrowserTests();

/** Ids of demo appointments: one that starts today, an unpaid one and a paid one. */
const [upcomingResid, unpaidResid, paidResid] = ["7001", "7007", "7008"];

/**
 * The query goes before the hash, as in "?a=1#reservations/print/7008", since anything after the
 * hash belongs to the route.
 */
const openAppointment = async (resid: string | undefined, query = "", viewport?: typeof phone) => {
  const page = await app.open(`${query}#reservations/print/${resid}`, viewport);
  await app.signIn(page);
  await getByTestId(page, "reservation-print-page").waitFor();
  return page;
};

/** Downloads the receipt, and returns the text on its first page. */
async function downloadReceiptText(page: Page): Promise<string> {
  // Needed before the click: with a PDF viewer the browser would show the receipt, and the
  // download awaited below would not come.
  await page.evaluate(() => Object.defineProperty(navigator, "pdfViewerEnabled", { value: false }));
  const download = page.waitForEvent("download");
  await getByTestId(page, "reservation-receipt").click();
  // The buffer is copied into a plain Uint8Array because pdf.js does not accept a Node Buffer.
  const data = new Uint8Array(await readFile(await (await download).path()));
  const firstPdfPage = await (await getDocument({ data }).promise).getPage(1);
  const { items } = await firstPdfPage.getTextContent();
  // Some items only mark structure and carry no text, so they count as empty. The rest are joined
  // with nothing between them, and any spaces must come from the PDF itself.
  return items.map((item) => ("str" in item ? item.str : "")).join("");
}

test("the receipt is a PDF file with selectable text, and its code is loaded only on demand", async () => {
  const page = await openAppointment(paidResid);
  const isReceiptCode = (url: string) => url.endsWith(".ttf") || url.includes("/print-");
  const loadedUrls: string[] = [];
  // The listener sees only requests made after the page has loaded. What was loaded before is
  // checked below through the browser's own list of resources.
  page.on("request", (request) => loadedUrls.push(request.url()));
  // Without a PDF viewer, the browser downloads the receipt instead of showing it.
  await page.evaluate(() => Object.defineProperty(navigator, "pdfViewerEnabled", { value: false }));
  expect(
    await page.evaluate(() => performance.getEntriesByType("resource").map(({ name }) => name)),
  ).not.toContainEqual(expect.stringContaining(".ttf"));
  const download = page.waitForEvent("download");
  await getByTestId(page, "reservation-receipt").click();
  // latin1 turns each byte into one character, so the binary file can be searched as text without
  // loss.
  const file = await readFile(await (await download).path(), "latin1");
  expect(file.startsWith("%PDF")).toBe(true);
  // This table maps the font's glyphs back to characters, which is what makes the text selectable
  // and searchable.
  expect(file).toContain("/ToUnicode");
  // At least two matching requests are expected, as the receipt needs both its code and a font.
  expect(loadedUrls.filter(isReceiptCode).length).toBeGreaterThan(1);
  // This patient's name needs no extra font. The next test covers a name that does.
  expect(loadedUrls).not.toContainEqual(expect.stringContaining(".woff"));
  expect(loadedUrls.every((url) => url.startsWith(app.platform.url) || /^(blob|data):/.test(url))).toBe(true);
});

test("a receipt shows the whole name, even if its font lacks some characters", async () => {
  const patient = people(app.platform.clinic).get("1001");
  // The name mixes a Chinese character with a Polish letter. It is changed before the page opens,
  // so that the receipt is made with it.
  if (patient) Object.assign(patient, { fname: "李", lname: "Łukaszewicz" });
  const page = await openAppointment(paidResid);
  // The wait for the extra font starts before the receipt is requested, and proves that the
  // character was not simply dropped or replaced.
  const fontResponse = page.waitForResponse(/noto-sans-sc.*\.woff$/);
  const text = await downloadReceiptText(page);
  await fontResponse;
  expect(text).toContain("李 Łukaszewicz");
});

test.each([
  ["a video appointment", "7010", "Video visit. You do not need to come to the clinic."],
  ["a remote appointment", "7012", "Remote appointment, for example by phone. You do not need to come to the clinic."],
])("the receipt of %s says that the patient does not need to come to the clinic", async (_, resid, expectedText) => {
  expect(await downloadReceiptText(await openAppointment(resid))).toContain(expectedText);
});

test("the clinic's calendar file is downloaded, and an error causes a message", async () => {
  const page = await openAppointment(paidResid);
  const download = page.waitForEvent("download");
  const calendarButton = getByTestId(page, "reservation-calendar");
  await calendarButton.click();
  const file = await readFile(await (await download).path(), "utf8");
  // The s flag lets the dot cross line breaks, so the start time may stand on any later line of
  // the file.
  expect(file).toMatch(/^BEGIN:VCALENDAR\r\n.*DTSTART:\d{8}T\d{6}Z/s);
  const serviceName = await getByTestId(page, "print-activity-title").innerText();
  expect(file).toContain(`SUMMARY:${serviceName}`);

  // The file takes two steps, first a token and then the file itself, and each is made to fail in
  // turn. The reload removes the first message, so that the second round cannot pass on it.
  for (const match of ["POST token", "token.php/reservation/ics"]) {
    app.platform.control({ fail: [{ match, status: 200, answer: { result: "ERROR", msg: "No" } }] });
    await calendarButton.click();
    const alert = page.getByText("Something went wrong");
    await alert.waitFor();
    await page.reload();
    await alert.waitFor({ state: "detached" });
  }
});

test("the clinic's calendar file is also downloaded from another server, which does not allow requests by scripts", async () => {
  const page = await openAppointment(paidResid);
  await page.route(/start_new_kiv/, async (route) => {
    const response = await route.fetch();
    const text = await response.text();
    await route.fulfill({
      response,
      body: text.replace(/localhost(:\d+\/token\.php\?service=reservation)/, "127.0.0.1$1"),
    });
  });
  // Scripts are turned away as a server without cross-origin permission would do, while a download
  // by navigation goes through.
  await page.route(/127\.0\.0\.1/, (route) =>
    route.request().resourceType() === "fetch" ? route.abort() : route.continue(),
  );
  // The page already holds the old address, and the reload makes it fetch the rewritten answer.
  await page.reload();
  const downloadEvent = page.waitForEvent("download");
  await getByTestId(page, "reservation-calendar").click();
  const download = await downloadEvent;
  expect(download.url()).toContain("//127.0.0.1:");
  expect(await readFile(await download.path(), "utf8")).toContain("BEGIN:VCALENDAR");
  // A download by navigation must not replace the appointment's page.
  expect(await getByTestId(page, "reservation-print-page").isVisible()).toBe(true);
});

test.each(["reservations", `reservations/print/${paidResid}`])(
  "the page #%s can be loaded again after an error",
  async (route) => {
    const page = await app.open(`#${route}`);
    const response = { result: "EXCEPTION", exception: "PROVIDER_EXCEPTION", msg: "Timeout" };
    // Set after the page has opened but before the sign-in, so that the first request for
    // appointments meets the error.
    app.platform.control({ fail: [{ match: "GET reservations", status: 200, answer: response }] });
    await app.signIn(page);
    await page.getByRole("button", { name: "Try again" }).click();
    await page.getByText("Cardiology visit").first().waitFor();
    await page.getByRole("alert").waitFor({ state: "detached" });
  },
);

test("an unpaid appointment has a button that opens its payment", async () => {
  const page = await openAppointment(unpaidResid);
  await expectAccessibleWithoutOverflow(page);
  await getByTestId(page, "reservation-pay").click();
  await page.waitForURL(/#payment\/pay\/7007\/userid\/1001/);
});

test("in the phone app, a patient at the clinic can check in on the appointment's page", async () => {
  const page = await app.open(`?forceMobileApp=1#reservations/print/${upcomingResid}`, phone);
  // The permission and the position are given before the sign-in, so that the page can find the
  // patient at the clinic without a prompt.
  await page.context().grantPermissions(["geolocation"]);
  await page.context().setGeolocation({ latitude: 45.4421, longitude: 10.9971 });
  await app.signIn(page);
  // The clinic checks the patient in, but the response is lost.
  await page.route(/checkin\?/, async (route) => {
    // The check-in reaches the clinic before the abort hides the answer, so the page has to learn
    // the outcome some other way.
    await route.fetch();
    await route.abort();
  });
  await getByTestId(page, "checkin-button").waitFor();
  const buttonNames = await page.getByRole("main").getByRole("button").allInnerTexts();
  const expectedNames = ["Check in", "I am coming", "Cancel appointment"];
  // Other buttons are filtered out and the order is kept, so this checks both that the three are
  // there and that checking in comes first.
  expect(buttonNames.map((name) => name.trim()).filter((name) => expectedNames.includes(name))).toEqual(expectedNames);
  await getByTestId(page, "checkin-button").click();
  await page.getByText("We call this number when the doctor is ready.").waitFor();
  expect(await getByTestId(page, "checkin-button").count()).toBe(0);
  await expectAccessibleWithoutOverflow(page);
});

test("the clinic's own button on the appointment's page opens a URL with a temporary token", async () => {
  // The address already has a query, so the page must add its parameters with "&" and not with a
  // second question mark.
  const url = `${app.platform.url}/demo/outside-record?from=app`;
  app.platform.control({ settings: { reservationCustomButton: { enabled: 1, url, label: "My invoice" } } });
  const page = await openAppointment(paidResid);
  const clinicPage = page.context().waitForEvent("page");
  await page.getByRole("button", { name: "My invoice" }).click();
  await (await clinicPage).waitForURL(/from=app&dbName=.*&token=\w+/);
});
