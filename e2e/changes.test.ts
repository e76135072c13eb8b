import type { Page } from "playwright-core";
import { describe, expect, test } from "vitest";
import { people } from "../platform/demo/people.ts";
import { hook, journeys, phone } from "./journey.ts";

const app = journeys();

const PLATFORM = /\/(json\.php|api\/v3\/|token\.php)/;
const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name });

/** The platform carries the next such call out, and from then on nobody reaches it. Answers how to bring it back. */
async function goesAwayAfter(page: Page, method: string, path: RegExp): Promise<() => Promise<void>> {
  let isAway = false;
  await page.route(PLATFORM, async (route) => {
    const request = route.request();
    if (isAway) return route.abort("connectionreset");
    if (request.method() !== method || !path.test(request.url())) return route.fallback();
    isAway = true;
    await route.fetch();
    await route.abort("connectionreset");
  });
  return () => page.unroute(PLATFORM);
}

/** The first such call waits on its way. Answers how to let it go. */
async function held(page: Page, method: string, path: RegExp): Promise<() => void> {
  let letGo = () => {};
  const isFree = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  await page.route(path, async (route) => {
    if (route.request().method() === method) await isFree;
    await route.fallback();
  });
  return letGo;
}

async function cancelOpenVisit(page: Page): Promise<void> {
  await button(page, "Cancel appointment").click();
  const dialog = page.getByRole("dialog");
  await dialog.getByRole("button", { name: /Why do you want to cancel/ }).click();
  await page.getByRole("option").first().click();
  await dialog.getByRole("button", { name: "Cancel appointment" }).click();
}

test.each<[string, string, (page: Page) => Page | Promise<Page>]>([
  ["the patient stays", "", (page) => page],
  ["the patient loads the page anew", "", (page) => page.reload().then(() => page)],
  [
    "the phone ends the app",
    "?forceMobileApp=1&dbName=demo",
    async (page) => {
      const next = await app.openBeside(page, "?forceMobileApp=1&dbName=demo#reservations");
      await page.close();
      return next;
    },
  ],
])("a paid visit that is cancelled while the platform goes away is never called paid; %s", async (_, address, goOn) => {
  const page = await app.open(`${address}#reservations`, phone);
  await app.signIn(page);
  const card = page.getByRole("article").filter({ hasText: "Paid" }).filter({ hasText: "Cardiology visit" }).first();
  const id = await card.getAttribute("data-e2eid");
  await card.click();
  const comesBack = await goesAwayAfter(page, "DELETE", /reservations/);
  await cancelOpenVisit(page);
  await page.getByText("We are still checking, and will tell you here").waitFor();
  await page.getByText("Cancellation not confirmed yet").waitFor();
  expect(await button(page, /^(Cancel appointment|Change date)$/).count()).toBe(0);
  await button(page, /^Back to (my )?appointments$/).click();
  await hook(page, id ?? "")
    .getByText("Cancellation not confirmed yet")
    .waitFor();
  await comesBack();
  // The device itself was online all the time.
  const next = await goOn(page);
  await next.getByText(/^Cardiology visit, .*: Your appointment is cancelled\.$/).waitFor();
  // It stands among the cancelled ones now.
  await hook(next, id ?? "").waitFor({ state: "detached" });
});

test.each(["the device was offline", "the clinic had ended the session"])(
  "a cancellation that was not made because %s says so until it has been read",
  async (why) => {
    const page = await app.open("#reservations/print/7003", phone);
    await app.signIn(page);
    await button(page, "Cancel appointment").waitFor();
    const told = page.getByText("Your change was not made");
    if (why === "the device was offline") {
      await page.context().setOffline(true);
      await button(page, "Cancel appointment").click();
      await page.getByText("You are offline").waitFor();
      await page.context().setOffline(false);
    } else {
      const answer = { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN", msg: "Over" };
      app.platform.control({ fail: [{ match: "DELETE reservations", answer }] });
      await cancelOpenVisit(page);
      await told.waitFor();
      await page.context().clearCookies();
      await app.signIn(page);
      await button(page, "Cancel appointment").waitFor();
    }
    await told.waitFor();
    await app.pass(60);
    expect(await told.count()).toBe(1);
  },
);

test("a question to a doctor is asked once, and known to be there, though the platform went away", async () => {
  const page = await app.open("#login");
  await app.signIn(page);
  await page.evaluate(() => window.location.assign("#talk_doctor"));
  await button(page, /Dr. Elena Marchetti/).click();
  await page.getByLabel("What is it about?").fill("My tablets");
  await page.getByLabel("Your message").fill("Before dinner?");
  const comesBack = await goesAwayAfter(page, "POST", /talkToDoctor/);
  const send = page.getByRole("button", { name: "Send", exact: true });
  await send.click();
  await page.getByText("We are still checking, and will tell you here").waitFor();
  expect(await page.evaluate(() => JSON.stringify([{ ...sessionStorage }, { ...localStorage }]))).not.toMatch(/dinner/);
  await send.click();
  await page.getByText("We are still checking, and will tell you here").waitFor();
  await comesBack();
  await page.getByText("Dr. Elena Marchetti: Sent").waitFor();
  await page.getByText("The connection was lost").waitFor({ state: "detached" });
  await button(page, "Back to conversations").click();
  await page.getByText("Conversation open").waitFor();
  expect(app.platform.log().filter(({ call }) => call.startsWith("POST talkToDoctor"))).toHaveLength(1);
});

test.each([
  ["", false],
  [" and the page was loaded anew", true],
])(
  "what became of a new address is told after the next sign-in, where the session ended before anybody knew%s",
  async (_, reloads) => {
    const page = await app.open("#profile/details", phone);
    await app.signIn(page);
    await page.getByLabel("Street").fill("Via Cappello");
    const comesBack = await goesAwayAfter(page, "PUT", /users/);
    await page.getByRole("button", { name: "Save", exact: true }).click();
    await page.getByText("We are still checking, and will tell you here").waitFor();
    const over = { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN", msg: "Over" };
    app.platform.control({ fail: [{ match: "GET reservations", answer: over }] });
    // Nobody hears of the address as long as its record is out of reach.
    await page.route(/users\/1001/, (route) => route.abort());
    await comesBack();
    await page.evaluate(() => window.location.assign("#reservations"));
    await page.locator("#inputUserPassword").waitFor();
    // The session is over for the platform, too.
    await page.context().clearCookies();
    if (reloads) await page.reload();
    await page.unroute(/users\/1001/);
    await app.signIn(page);
    await page.getByText(/: The changes have been saved\.$/).waitFor();
    expect(app.platform.log().filter(({ call }) => call === "PUT users/1001")).toHaveLength(1);
  },
);

test("the front desk registers a new patient once, though the platform went away while she was saved", async () => {
  const page = await app.open("#login");
  await app.signIn(page, "operator");
  await button(page, "Register a new patient").click();
  await page.getByLabel(/^First name/).fill("Lucia");
  await page.getByLabel(/^Last name/).fill("Zorzi");
  await page.getByLabel("Mobile number").fill("+39 320 5559911");
  const save = page.getByRole("button", { name: "Save", exact: true });
  const comesBack = await goesAwayAfter(page, "POST", /register_user/);
  await save.click();
  await page.getByText("We are still checking, and will tell you here").waitFor();
  // Nobody is asked whether she is like herself.
  await save.click();
  await page.getByText("We are still checking, and will tell you here").waitFor();
  expect(await page.getByRole("dialog").count()).toBe(0);
  await comesBack();
  await page.getByText("Lucia Zorzi: The patient has been saved").waitFor();
  await save.click();
  await page.getByRole("main").getByText("Lucia Zorzi").first().waitFor();
  const named = [...people(app.platform.clinic).values()].filter(({ lname }) => lname === "Zorzi");
  expect(named).toHaveLength(1);
});

test("a booking that nobody has confirmed is told after a reload, and not made again in another window", async () => {
  const page = await app.open("#availabilities/query/activityid%3D102", phone);
  const chooseTime = (there: Page) => hook(there, "availabilities-slot-btn").first().click();
  await chooseTime(page);
  await app.signIn(page);
  await hook(page, "summary-book-btn").waitFor();
  const comesBack = await goesAwayAfter(page, "POST", /\/reservations\?/);
  await hook(page, "summary-book-btn").click();
  await hook(page, "summary-look-again").waitFor();
  await page.evaluate(() => window.location.assign("#profile/details"));
  const other = await app.openBeside(page, "#availabilities/query/activityid%3D102");
  await chooseTime(other);
  await other.waitForURL(/reservations\/userid\/1001\/print/);
  await comesBack();
  await page.reload();
  await page.getByText(/^General medicine: Follow-up visit, .*: Your appointment is booked\.$/).waitFor();
  expect(app.platform.log().filter(({ call }) => call === "POST reservations")).toHaveLength(1);
});

describe("the front desk books for the next caller", () => {
  const choose = async (page: Page, userid: string, name: string, position = 0) => {
    const times = `availabilities/query/activityid%3D102%26userid%3D${userid}`;
    await page.evaluate((route) => window.location.assign(`#${route}`), times);
    await page.waitForURL((url) => url.hash.includes(userid));
    await hook(page, "availabilities-slot-btn").filter({ visible: true }).nth(position).click();
    await hook(page, "summary-patient").getByText(name).waitFor();
  };
  const earlier = (page: Page) => page.getByText(/^Anna Rinaldi.*Follow-up visit.*: The appointment is booked\.$/);

  test("while nobody knows of the booking before", async () => {
    const page = await app.open("#login");
    await app.signIn(page, "operator");
    await choose(page, "1001", "Anna Rinaldi");
    await page.route(/api\/v3\/.*\/reservations\?/, async (route) => {
      if (route.request().method() === "POST") await route.fetch();
      await route.abort("connectionreset");
    });
    await hook(page, "summary-book-btn").click();
    await hook(page, "summary-look-again").waitFor();
    await choose(page, "1017", "Petra Lenz");
    await page.unrouteAll();
    await earlier(page).waitFor();
    await hook(page, "summary-patient").getByText("Petra Lenz").waitFor();
    await hook(page, "summary-book-btn").click();
    await page.getByText(/^Petra Lenz.*: The appointment is booked\.$/).waitFor();
  });

  test("while the booking before is still being sent", async () => {
    const page = await app.open("#login");
    await app.signIn(page, "operator");
    await choose(page, "1001", "Anna Rinaldi");
    const letGo = await held(page, "POST", /\/reservations\?/);
    await hook(page, "summary-book-btn").click();
    await choose(page, "1017", "Petra Lenz", 1);
    await button(page, "Write a note (optional)").click();
    await page.getByRole("dialog").getByRole("textbox").fill("In a wheelchair");
    await page.getByRole("dialog").getByRole("button", { name: "Save" }).click();
    letGo();
    await earlier(page).waitFor();
    await page.getByRole("button", { name: /In a wheelchair/ }).waitFor();
    await hook(page, "summary-book-btn").click();
    await page.getByText(/^Petra Lenz.*: The appointment is booked\.$/).waitFor();
  });
});

test("a refusal that is read on another page is still there in another language", async () => {
  const page = await app.open("#reservations/print/7003");
  await app.signIn(page);
  const letGo = await held(page, "DELETE", /reservations\/7003\?/);
  const answer = { result: "ERROR", exception: "", msg: "The clinic says no." };
  app.platform.control({ fail: [{ match: "DELETE reservations", status: 200, answer }] });
  await cancelOpenVisit(page);
  await hook(page, "goto-search").first().click();
  await page.waitForURL(/#search/);
  letGo();
  const refusal = page.getByText(/: The clinic says no\.$/);
  await refusal.waitFor();
  await hook(page, "language-menu").click();
  await hook(page, "language-menu-it").click();
  await page.locator("html[lang=it]").waitFor();
  await refusal.waitFor();
});
