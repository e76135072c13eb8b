import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { desktop, expectNoBarriers, hook, journeys, phone, sizes } from "./journey.ts";

const app = journeys();

const FOLLOW_UP = 102;
const ELECTROCARDIOGRAM = 202;
const PHYSIOTHERAPY = 702;

const bookButton = (page: Page) => hook(page, "summary-book-btn");

/** Opens the free times of a service and chooses the first one. */
async function chooseTime(activityid: number, viewport = desktop, query = ""): Promise<Page> {
  const page = await app.open(`${query}#availabilities/query/activityid%3D${activityid}`, viewport);
  await hook(page, "availabilities-slot-btn").first().click();
  return page;
}

const bookings = () =>
  app.platform.log().filter(({ call }) => call === "POST reservations" || call === "POST reserved").length;

test.each(sizes)("a visitor on %s signs in on the way, books, and sees the appointment", async (_, viewport) => {
  const page = await chooseTime(FOLLOW_UP, viewport);
  await app.signIn(page);
  await bookButton(page).waitFor();
  await expectNoBarriers(page);
  await bookButton(page).click();
  await page.waitForURL(/reservations\/userid\/1001\/print\/\d+/);
  await page.getByText("Your appointment is booked.").waitFor();
  await page.getByRole("main").getByText("Follow-up visit").first().waitFor();
  expect(bookings()).toBe(1);
});

test("a booking for a relative survives a reload, and the next one is not for the same child", async () => {
  const page = await chooseTime(FOLLOW_UP);
  await app.signIn(page);
  const leo = page.getByRole("option", { name: "Leo Rinaldi" });
  const time = hook(page, "availabilities-slot-btn").first();
  await leo.click();
  await page.goBack();
  await time.waitFor();
  expect(page.url()).toContain("1002");
  await page.goForward();
  await leo.waitFor();
  await page.reload();
  await expect.poll(() => leo.getAttribute("aria-selected")).toBe("true");
  await bookButton(page).click();
  await page.waitForURL(/reservations\/userid\/1002\/print/);
  // Back at the summary, the slot is gone because it is booked.
  await page.goBack();
  await page.getByText("Your appointment is booked.").waitFor();
  await page.goBack();
  await time.click();
  await expect
    .poll(() => page.getByRole("option", { name: "Anna Rinaldi" }).getAttribute("aria-selected"))
    .toBe("true");
});

test("whoever has added a child on the way goes back to the free times", async () => {
  const page = await chooseTime(FOLLOW_UP, phone);
  await app.signIn(page);
  await writeNote(page, "Allergic to nuts");
  await page.getByRole("button", { name: "Add a family member" }).click();
  const answers = { "First name": "Nora", "Last name": "Rinaldi", "Date of birth": "04052020" };
  for (const [label, answer] of Object.entries(answers)) await page.getByLabel(label, { exact: false }).fill(answer);
  await page.getByLabel("Female", { exact: true }).check();
  await page.getByRole("button", { name: "Save", exact: true }).click();
  await expect.poll(() => page.getByRole("option", { name: /^Nora/ }).getAttribute("aria-selected")).toBe("true");
  await page.getByText("Your answers are now for Nora Rinaldi").waitFor();
  await page.goBack();
  await hook(page, "availabilities-slot-btn").first().waitFor();
});

test("who pays online is led to the payment, and may put it off", async () => {
  const page = await chooseTime(ELECTROCARDIOGRAM);
  await app.signIn(page);
  await page.getByRole("button", { name: "Pay at the clinic" }).click();
  await expect.poll(() => bookButton(page).innerText()).toBe("Book");
  await page.getByRole("button", { name: "Pay online now" }).click();
  await expect.poll(() => bookButton(page).innerText()).toMatch(/^Book and pay €\s18$/);
  await bookButton(page).click();
  await page.waitForURL(/payment\/pay\/\d+/);
  await page.getByRole("main").getByText("Electrocardiogram").waitFor();
  await page.getByRole("button", { name: "Pay later", exact: true }).click();
  await page.waitForURL(/#reservations/);
});

test("a booking whose answer is lost is found, and not made twice", async () => {
  const page = await chooseTime(FOLLOW_UP);
  await app.signIn(page);
  await bookButton(page).waitFor();
  await page.route("**/reservations?*", async (route) => {
    if (route.request().method() !== "POST") return route.fallback();
    await route.fetch();
    await route.abort();
  });
  await bookButton(page).click();
  await page.waitForURL(/print\/\d+/);
  expect(bookings()).toBe(1);
  await page.getByText("Show this number at the front desk").waitFor();
});

test.each(["waits there", "has gone on"])(
  "nobody books again before it is known what has become of the first try; who %s hears of it",
  async (who) => {
    const page = await chooseTime(FOLLOW_UP);
    await app.signIn(page);
    await bookButton(page).waitFor();
    await page.route("**/reservations?*", async (route) => {
      if (route.request().method() === "POST") await route.fetch();
      await page.context().setOffline(true);
      await route.abort();
    });
    await bookButton(page).click();
    await hook(page, "summary-look-again").waitFor();
    await page.getByText("Anna Rinaldi: The connection was lost").waitFor();
    expect(await bookButton(page).count()).toBe(0);
    if (who === "has gone on") await hook(page, "goto-myReservations").first().click();
    await page.unroute("**/reservations?*");
    await page.context().setOffline(false);
    if (who === "has gone on")
      await page.getByText(/^General medicine: Follow-up visit, .*: Your appointment is booked/).waitFor();
    else await page.waitForURL(/print\/\d+/);
    expect(bookings()).toBe(1);
  },
);

/** Holds bookings back; what it answers lets them go on, or loses them. */
async function holdBookings(page: Page): Promise<(isLost?: boolean) => void> {
  let goOn: (isLost?: boolean) => void = () => {};
  const slow = new Promise<boolean | undefined>((resolve) => {
    goOn = resolve;
  });
  await page.route("**/reservations?*", async (route) => {
    if (route.request().method() === "POST" && (await slow)) await route.abort();
    else await route.fallback();
  });
  return goOn;
}

test.each(["accepted", "refused", "lost"])(
  "on a slow line, whoever opens the appointments meanwhile reads there that the booking is %s",
  async (end) => {
    const page = await chooseTime(FOLLOW_UP);
    await app.signIn(page);
    await bookButton(page).waitFor();
    const goOn = await holdBookings(page);
    await bookButton(page).click();
    await page.getByText("We are booking your appointment.").waitFor();
    await hook(page, "goto-myReservations").first().click();
    await page.waitForURL(/#reservations/);
    const visits = page.getByRole("main").getByText("Follow-up visit");
    await visits.first().waitFor();
    const before = await visits.count();
    const answer = { result: "ERROR", exception: "VELQUIN_AGE_LIMIT_VIOLATION", msg: "Too young." };
    if (end === "refused") app.platform.control({ fail: [{ match: "POST reservations", status: 200, answer }] });
    goOn(end === "lost");
    const told = { accepted: "Your appointment is booked.", refused: "Too young.", lost: "Nothing has been booked" }[
      end
    ];
    const message = page.getByText(new RegExp(`^General medicine: Follow-up visit, .*: .*${told}`));
    await message.waitFor();
    await expect.poll(() => visits.count()).toBe(before + (end === "accepted" ? 1 : 0));
    expect(page.url()).toMatch(/#reservations\/?$/);
    if (end !== "accepted") {
      // Whoever believes in a visit that is none must have read it, also on the next page.
      await hook(page, "goto-search").first().click();
      await visits.first().waitFor({ state: "detached" });
      await hook(page, "alert-close-btn").click();
      await message.waitFor({ state: "detached" });
    }
    expect(bookings()).toBe(end === "lost" ? 0 : 1);
  },
);

test("whoever goes back on a slow line and chooses another time waits for the first, and finds it", async () => {
  const page = await chooseTime(FOLLOW_UP);
  await app.signIn(page);
  await bookButton(page).waitFor();
  const goOn = await holdBookings(page);
  await bookButton(page).click();
  await page.getByText("We are booking your appointment.").waitFor();
  await page.evaluate(() => {
    location.hash = "availabilities/query/activityid%3D101";
  });
  await hook(page, "availabilities-slot-btn").nth(1).click();
  await page.getByText("We are still booking the time that you chose before.").waitFor();
  expect(await bookButton(page).count()).toBe(0);
  goOn();
  await page.waitForURL(/print\/\d+/);
  await page.getByRole("main").getByText("Follow-up visit").first().waitFor();
  expect(bookings()).toBe(1);
});

test("whoever goes back while a time is booked finds the free times, and soon without that one", async () => {
  const page = await app.open("#login");
  await app.signIn(page);
  await page.evaluate((activityid) => {
    location.hash = `availabilities/query/activityid%3D${activityid}`;
  }, FOLLOW_UP);
  const first = hook(page, "availabilities-slot-btn").first();
  const chosen = await first.getAttribute("value");
  await first.click();
  await bookButton(page).waitFor();
  const goOn = await holdBookings(page);
  await bookButton(page).click();
  await page.getByText("We are booking your appointment.").waitFor();
  await page.goBack();
  // The time itself leads back to its booking.
  await first.click();
  await page.getByText("We are booking your appointment.").waitFor();
  await page.goBack();
  await first.waitFor();
  goOn();
  await page.getByText(/^General medicine: Follow-up visit, .*: Your appointment is booked/).waitFor();
  expect(await first.getAttribute("value")).not.toBe(chosen);
  expect(bookings()).toBe(1);
});

test.each(["a coupon", "a relative's profile", "the booking"])("an exception to %s leaves the form", async (what) => {
  app.platform.control({ settings: { forceUserDataUpdateIfNewCompulsoryFieldsOrPrivacyNotGiven: 1 } });
  const page = await chooseTime(ELECTROCARDIOGRAM);
  await app.signIn(page);
  await writeNote(page, "I use a wheelchair");
  const answer = { result: "EXCEPTION", exception: "PROVIDER_ERROR", msg: "Broken" };
  const match = { "a coupon": "POST coupons", "a relative's profile": "GET users/1002", "the booking": "POST res" }[
    what
  ];
  await page.getByRole("option", { name: "Leo Rinaldi" }).click();
  // Whose insurance it is has been looked up by then.
  await expect.poll(() => app.platform.log().some(({ call }) => call === "GET users/1002")).toBe(true);
  app.platform.control({ fail: [{ match: match ?? "", status: 200, answer }] });
  if (what === "a coupon") {
    await page.getByPlaceholder("Coupon code").fill("WELCOME10");
    await hook(page, "coupon-redeem").click();
  } else {
    await bookButton(page).click();
  }
  await page.getByRole("alert").waitFor();
  await page.getByText("I use a wheelchair").waitFor();
  await bookButton(page).waitFor();
  if (what !== "a coupon") return;
  // The field takes the focus, and what is said above it stays in sight.
  await page.locator('[data-e2eid="coupon-input"]:focus').waitFor();
  expect((await page.getByRole("alert").boundingBox())?.y).toBeGreaterThan(0);
  // Another try that succeeds leaves nothing said of the first.
  await hook(page, "coupon-redeem").click();
  await hook(page, "coupon-remove-icon").waitFor();
  await page.getByRole("alert").waitFor({ state: "detached" });
});

const writeNote = async (page: Page, text: string) => {
  await page.getByRole("button", { name: /^Your note to the clinic/ }).click();
  await page.getByRole("dialog").getByRole("textbox").fill(text);
  await page.getByRole("dialog").getByRole("button", { name: "Save" }).click();
};

test("whoever has to sign in again finds the form as it was", async () => {
  const page = await chooseTime(ELECTROCARDIOGRAM);
  await app.signIn(page);
  await writeNote(page, "I use a wheelchair");
  await page.getByRole("option", { name: "Leo Rinaldi" }).click();
  const warning = page.getByText("Your answers are now for Leo Rinaldi");
  await warning.waitFor();
  const answer = { result: "ERROR", exception: "VELQUIN_NOT_LOGGED_IN", msg: "" };
  app.platform.control({ fail: [{ match: "POST coupons", status: 200, answer }] });
  await page.getByPlaceholder("Coupon code").fill("WELCOME10");
  await hook(page, "coupon-redeem").click();
  await app.signIn(page);
  await page.getByText("I use a wheelchair").waitFor();
  expect(await page.getByRole("option", { selected: true }).innerText()).toBe("Leo Rinaldi");
  await warning.waitFor();

  // The answers go along to another time, and so does the doubt about them.
  await page.getByText("Choose another time").click();
  await hook(page, "availabilities-slot-btn").nth(2).click();
  await page.getByText("I use a wheelchair").waitFor();
  await warning.waitFor();
});

test("whose session has ended when the booking arrives reads after the sign-in that nothing was booked", async () => {
  const page = await chooseTime(FOLLOW_UP);
  await app.signIn(page);
  const answer = { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN", msg: "" };
  app.platform.control({ fail: [{ match: "POST reservations", status: 200, answer }] });
  await bookButton(page).click();
  await app.signIn(page);
  await page.getByText("Nothing has been booked").waitFor();
  expect(await page.getByText("The connection was lost").count()).toBe(0);
  await bookButton(page).click();
  await page.waitForURL(/print\/\d+/);
  await page.getByText("Nothing has been booked").waitFor({ state: "detached" });
});

test("going back from the summary leads to the free times, and forward to the form as it was", async () => {
  const page = await chooseTime(FOLLOW_UP);
  await app.signIn(page);
  await writeNote(page, "I use a wheelchair");
  await page.goBack();
  await hook(page, "availabilities-slot-btn").first().waitFor();
  await page.goForward();
  await page.getByText("I use a wheelchair").waitFor();
});

test("a time of a later week is found again by whoever signed in on the way and goes back and forward", async () => {
  const page = await app.open(`#availabilities/query/activityid%3D${FOLLOW_UP}`);
  const first = hook(page, "availabilities-slot-btn").first();
  await first.waitFor();
  await page.getByRole("button", { name: "Next week" }).first().click();
  await page
    .getByRole("button", { name: "Previous week" })
    .and(page.locator("[aria-disabled=false]"))
    .first()
    .waitFor();
  const steps = () => page.evaluate(() => history.length);
  const before = await steps();
  await first.click();
  await app.signIn(page);
  await bookButton(page).waitFor();
  // Each step back shows another page.
  expect(await steps()).toBe(before + 1);
  const { hash } = new URL(page.url());
  await page.goBack();
  await first.waitFor();
  await page.goForward();
  await bookButton(page).waitFor();
  expect(new URL(page.url()).hash).toBe(hash);
});

test("the same time, booked in two windows, is one appointment", async () => {
  const page = await chooseTime(FOLLOW_UP);
  await app.signIn(page);
  await bookButton(page).waitFor();
  const other = await page.context().newPage();
  await other.goto(page.url());
  await bookButton(other).waitFor();
  await bookButton(page).click();
  await page.waitForURL(/print\/\d+/);
  await bookButton(other).click();
  await other.waitForURL(/print\/\d+/);
  expect(other.url()).toBe(page.url());
});

/** The last free time of the first day with Chiara Pavan, which her own calendar has given away already. */
async function chooseLastTime(page: Page): Promise<string | undefined> {
  const times = hook(page, "availabilities-slot-btn");
  await times.first().waitFor();
  const more = page.locator(".qv-slot--more, .qv-week-row__toggle[aria-expanded=false]");
  while ((await more.count()) > 0) await more.first().click();
  const ids = await times.evaluateAll((buttons) => buttons.map((button) => (button as HTMLButtonElement).value));
  const startOf = (id: string) => Number(id.split("-").at(-1));
  const dayOf = (id: string) => Math.floor(startOf(id) / 86_400);
  const firstDay = Math.min(...ids.map(dayOf));
  const last = ids.filter((id) => dayOf(id) === firstDay).sort((one, other) => startOf(other) - startOf(one))[0];
  // A tap right after "More" chooses no time.
  const expanded = await page.evaluate(() => performance.now());
  await page.waitForFunction((since) => performance.now() - since > 600, expanded);
  await page.locator(`button[value="${last}"]`).click();
  return last;
}

test.each(sizes)("on %s a time that somebody else has taken leads back to the others", async (_, viewport) => {
  const page = await app.open(`#availabilities/query/activityid%3D${PHYSIOTHERAPY}`, viewport);
  const taken = await chooseLastTime(page);
  await app.signIn(page);
  await bookButton(page).click();
  await page.getByText("Somebody has just taken this time.").waitFor();
  await hook(page, "availabilities-slot-btn").first().waitFor();
  expect(page.url()).not.toContain("summary");
  expect(await page.locator(`button[value="${taken}"]`).count()).toBe(0);
  await hook(page, "availabilities-slot-btn").first().click();
  await bookButton(page).waitFor();
  await page.getByText("Somebody has just taken this time.").waitFor({ state: "detached" });
});

test("whoever comes back to a time the next evening reads that it has passed, and takes the note along", async () => {
  const page = await app.open("#login", phone);
  await app.signIn(page);
  const time = hook(page, "availabilities-slot-btn").first();
  await page.evaluate((id) => location.assign(`#availabilities/query/activityid%3D${id}`), FOLLOW_UP);
  await time.click();
  await writeNote(page, "Allergic to nuts");
  await app.lookAway(page, 33 * 3600);
  await app.signIn(page);
  await page.getByText("This time has passed. Please choose another one.").waitFor();
  await time.click();
  await page.getByRole("main").getByText("Allergic to nuts").waitFor();
});

test.each(sizes)("on %s an operator chooses the patient first", async (_, viewport) => {
  const page = await chooseTime(FOLLOW_UP, viewport);
  await app.signIn(page, "operator");
  await bookButton(page).waitFor();
  expect(await bookButton(page).isDisabled()).toBe(true);
  await page.getByPlaceholder(/^Find a patient/).fill("Rinaldi");
  await page.getByText("Anna Rinaldi").first().click();
  await hook(page, "summary-patient").getByText("Anna Rinaldi").waitFor();
  await expectNoBarriers(page);
  await bookButton(page).click();
  await expect.poll(bookings).toBe(1);
});
