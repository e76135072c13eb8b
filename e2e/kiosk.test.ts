import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { encodeQuery } from "../src/utilities/query.ts";
import { desktop, expectNoBarriers, hook, journeys, phone, sizes } from "./journey.ts";

const run = journeys({ clock: "2026-03-02T09:00:10Z" });

const query = encodeQuery("activityid=102&activityTitle=Follow-up visit&insuranceid=1");
const signedIn = /"sessionid\\*":\\*"[^"\\]/;

/** Whatever the browser still knows: its stores, the page with its fields, and the address. */
const leftovers = (page: Page) =>
  page.evaluate(() =>
    [
      JSON.stringify({ ...localStorage }),
      JSON.stringify({ ...sessionStorage }),
      location.href,
      document.body.textContent,
      ...Array.from(document.querySelectorAll("input, textarea"), (field) => (field as HTMLInputElement).value),
    ].join("\n"),
  );

async function bookAsAnna(viewport = desktop): Promise<Page> {
  const page = await run.open(`?kiosk=7#availabilities/query/${query}`, viewport);
  await hook(page, "availabilities-slot-btn").first().click();
  await run.signIn(page);
  await page.getByRole("button", { name: "Write a note (optional)" }).click();
  await page.getByRole("dialog").getByRole("textbox").fill("My secret allergy");
  await page.getByRole("dialog").getByRole("button", { name: "Save" }).click();
  await hook(page, "summary-book-btn").click();
  await page.getByText("Your appointment is booked.").waitFor();
  return page;
}

test.each(sizes)(
  "on a kiosk with %s a booking ends with thanks, and nothing is left for the next person",
  async (_, viewport) => {
    const page = await bookAsAnna(viewport);
    await page.getByText("You are signed in as Anna Rinaldi.").waitFor();
    await page
      .getByRole("listitem")
      .filter({ hasText: /March, \d+:\d+.*Follow-up visit.*Tre Tigli \w+, Via/s })
      .waitFor();
    await expectNoBarriers(page);
    await run.pass(11);
    await page.waitForURL(/#search/);
    await expect.poll(() => leftovers(page)).not.toMatch(signedIn);
    for (const trace of ["Anna", "Rinaldi", "1001", "allergy", "patient@"]) {
      expect(await leftovers(page)).not.toContain(trace);
    }
    // The first entry is the browser's own empty page.
    const entries = await page.evaluate(() => window.history.length - 2);
    expect(entries).toBeGreaterThan(1);
    for (let steps = 0; steps < entries; steps += 1) {
      await page.evaluate(
        () =>
          new Promise((resolve) => {
            window.addEventListener("popstate", () => setTimeout(resolve), { once: true });
            window.history.back();
          }),
      );
      expect(page.url()).toMatch(/#search/);
      expect(page.url()).not.toContain("102");
    }
    expect(await leftovers(page)).not.toMatch(/Anna|allergy/);
  },
);

test.each([
  ["activityid=204&insuranceid=1", "availabilities-slot-btn"],
  [
    "areaid=3&insuranceid=1&all_typologyids[]=10&all_typologyids[]=20&all_activityids[]=102&all_activityids[]=204",
    "availabilities-multiple-btn",
  ],
])("on a kiosk nobody takes for booked what the clinic has yet to confirm: %s", async (criteria, choose) => {
  const page = await run.open(`?kiosk=7#availabilities/query/${encodeQuery(criteria)}`);
  await hook(page, choose).first().click();
  await run.signIn(page, "petra.lenz");
  await hook(page, "summary-book-btn").click();
  await page.getByText("The clinic will confirm it shortly.").waitFor();
  expect(await page.getByText("Your appointment is booked.").count()).toBe(0);
});

test.each([
  ["signs out", (page: Page) => page.getByRole("button", { name: "Esci" }).click(), "Sign in for yourself"],
  ["walks away", () => run.pass(9 * 3600), "you were signed out"],
])("whoever comes to a kiosk after somebody who %s reads the kiosk's own language", async (_, leave, told) => {
  const page = await run.open("?kiosk=7#login");
  await run.signIn(page);
  await page.getByText("Doctors", { exact: true }).first().click();
  await page.waitForURL(/#find_doctor/);
  await hook(page, "language-menu").click();
  await hook(page, "language-menu-it").click();
  await page.locator("html[lang=it]").waitFor();
  await page.getByRole("button", { name: "Esci" }).waitFor();
  await leave(page);
  await page.locator("html[lang=en]").waitFor();
  await page.getByText(told).first().waitFor();
  await page.getByRole("main").getByRole("button", { name: "Sign in" }).waitFor();
  expect(await leftovers(page)).not.toMatch(signedIn);
  await page.goBack();
  await page.waitForURL(/#(search|login)/);
  expect(await leftovers(page)).not.toMatch(/Anna|Rinaldi/);
});

test("a kiosk offers no file and no window that would stay on it, and sends whoever cannot be told of a booking to the front desk", async () => {
  run.platform.control({ settings: { kivShowReservationPrintButton: 1 } });
  const openAppointment = async (address: string) => {
    const page = await run.open(`${address}#reservations/print/7001`);
    await run.signIn(page);
    await page.getByRole("button", { name: "Cancel appointment" }).waitFor();
    return page;
  };
  const files = (page: Page) => page.getByRole("button", { name: /^(Add to my calendar|Print or save)$/ }).count();
  expect(await files(await openAppointment(""))).toBe(2);
  const page = await openAppointment("?kiosk=7");
  expect(await files(page)).toBe(0);
  // Nor does it open a page of others, which would cover the app for good.
  expect(await page.getByRole("button", { name: /reviews/ }).isDisabled()).toBe(true);

  await page.evaluate((address) => location.assign(address), `#availabilities/query/${query}`);
  await hook(page, "availabilities-slot-btn").first().click();
  await page.route(/reservations/, (route) => route.abort());
  await hook(page, "summary-book-btn").click();
  await page.getByText("Please do not book it again: ask at the front desk.").waitFor();
});

test.each([
  ["without signing in", ""],
  ["signed in", "petra.lenz"],
])("what somebody has typed at a kiosk %s is gone when they have walked away", async (_, who) => {
  const page = await run.open(who ? "?kiosk=7#login" : "?kiosk=7#contactus");
  if (who) {
    await run.signIn(page, who);
    await page.evaluate(() => location.assign("#contactus"));
  }
  const message = page.getByLabel("Your message");
  await message.fill("I found a lump");
  const question = page.getByRole("dialog").filter({ hasText: "Are you still there?" });
  await run.pass(181);
  await question.waitFor();
  expect(await question.getByText("You are signed in as Petra Lenz.").count()).toBe(who ? 1 : 0);
  await expectNoBarriers(page);
  // The page does not shine through.
  const cover = await question.evaluate((element) => getComputedStyle(element, "::backdrop").backgroundColor);
  expect(cover).toMatch(/^rgb\(/);
  await question.getByRole("button", { name: "I am still here" }).click();
  await question.waitFor({ state: "detached" });
  expect(await message.inputValue()).toBe("I found a lump");

  await run.pass(181);
  await question.waitFor();
  await run.pass(31);
  await page.waitForURL(/#search/);
  await expect.poll(() => leftovers(page)).not.toMatch(signedIn);
  expect(await leftovers(page)).not.toMatch(/lump|Petra|Lenz|1017/);
  // Nobody is there to be asked.
  await run.pass(600);
  expect(await question.count()).toBe(0);
});

test("at a kiosk nobody is asked who has signed out, or only touched it", async () => {
  const page = await run.open("?kiosk=7#login");
  // Italian is hers: the app starts anew in the kiosk's own language.
  await run.signIn(page, "karin.moser");
  await page.getByRole("button", { name: "Esci" }).click();
  await page.getByText("Sign in for yourself").waitFor();
  const question = page.getByRole("dialog");
  const waitLong = async () => {
    await run.pass(181);
    await run.pass(1);
  };
  await waitLong();
  await page.getByText("What do you need?").click();
  await waitLong();
  await page.getByText("What do you need?").waitFor();
  expect(await question.count()).toBe(0);
  await page.getByRole("navigation").getByRole("link", { name: "Places" }).click();
  await page.getByText("Tre Tigli Borgo").first().click();
  // No other app would open them.
  for (const way of ["+39 045 555 0100", "welcome@tretigli.example"]) {
    const contact = page.getByRole("main").getByText(way);
    await contact.waitFor();
    expect(await contact.evaluate((link) => getComputedStyle(link).pointerEvents)).toBe("none");
  }
  await waitLong();
  await question.getByText("Are you still there?").waitFor();
});

test.each([
  ["contactus", /^(Your message|Il suo messaggio)/],
  ["profile/register", /^(First name|Nome)/],
  ["login", /^Email (or mobile|o numero)/],
])(
  "at a kiosk another language leaves a half-filled form as it is, which ends with its page: %s",
  async (route, label) => {
    const page = await run.open(`?kiosk=7#${route}`);
    const field = page.getByLabel(label).first();
    await field.fill("Leonora");
    for (const language of ["it", "en"]) {
      await hook(page, "language-menu").click();
      await hook(page, `language-menu-${language}`).click();
      await page.locator(`html[lang=${language}]`).waitFor();
      await expect.poll(() => field.inputValue()).toBe("Leonora");
    }
    await page.getByRole("navigation").getByRole("link", { name: "Doctors" }).click();
    await page.waitForURL(/#find_doctor/);
    expect(await leftovers(page)).not.toContain("Leonora");
    await page.evaluate((to) => location.assign(to), `#${route}`);
    await field.waitFor();
    expect(await field.inputValue()).toBe("");
  },
);

test("at a kiosk nobody is asked beside the open frame of a payment provider, whose keys nobody hears", async () => {
  const page = await run.open("?kiosk=7#payment/pay/7202/userid/1017");
  await run.signIn(page, "petra.lenz");
  const question = page.getByRole("dialog").filter({ hasText: "Are you still there?" });
  await page.getByRole("button", { name: /4417/ }).click();
  const number = page.frameLocator("#card-number iframe").locator("input");
  await number.fill("4000 0000");
  await run.pass(181);
  await run.pass(31);
  await number.pressSequentially(" 0000 1000");
  expect(await question.count()).toBe(0);
  // Whoever turns from it to the page after so long may be the next person, who does nothing there before they are asked.
  const back = page.getByRole("button", { name: /^Back/ }).first();
  await back.click();
  await question.getByRole("button", { name: "I am still here" }).click();
  await question.waitFor({ state: "detached" });
  expect(await number.inputValue()).toBe("4000 0000 0000 1000");
  await run.pass(181);
  await back.press("Enter");
  await question.getByRole("button", { name: "I am still here" }).click();
  await question.waitFor({ state: "detached" });
  await number.waitFor();
  // Nor does anybody need ten minutes for a card, which would stand there for the next person.
  await run.pass(610);
  await question.getByRole("button", { name: "I am still here" }).click();
  await question.waitFor({ state: "detached" });
  // Without it she is a person like any other.
  await page.getByRole("button", { name: /^Back/ }).first().click();
  await run.pass(181);
  await question.waitFor();
});

test("at a kiosk whoever came for one visit is asked one thing at a time", async () => {
  const page = await run.open("?kiosk=7#login");
  await run.signIn(page, "eva.novak");
  await page.evaluate(() => location.assign("#contactus"));
  const message = page.getByLabel("Your message");
  await message.fill("I have moved");
  const question = page.getByRole("dialog").filter({ hasText: "Are you still there?" });
  for (let minutes = 0; minutes < 16; minutes += 2) {
    await run.pass(120);
    await message.press("End");
  }
  // Three minutes without a touch are over shortly before the last minute of the visit.
  await run.pass(172);
  await run.pass(10);
  await page.getByRole("button", { name: "Keep me signed in" }).click();
  await question.waitFor({ state: "detached" });
  await run.pass(62);
  expect([await question.count(), await message.inputValue()]).toEqual([0, "I have moved"]);
});

test("a kiosk names nobody whose sign-in code is still due", async () => {
  run.platform.control({ settings: { externalUserOTPValidation: { enabled: 1 } } });
  const page = await run.open("?kiosk=7#login");
  await run.signIn(page, "petra.lenz");
  await page.getByText("Enter your sign-in code").waitFor();
  await run.pass(181);
  await page.getByRole("dialog").getByText("Are you still there?").waitFor();
  expect(await page.innerText("body")).not.toMatch(/Petra|Lenz/);
});

test("the next person at a kiosk reads who is still signed in, and does not go on in that name", async () => {
  run.platform.control({ sessionLimits: { idle: 600 } });
  const page = await run.open("?kiosk=7#login");
  await run.signIn(page, "petra.lenz");
  await run.pass(575);
  await page.getByRole("dialog").getByText("You are signed in as Petra Lenz.").waitFor();
  await page.getByRole("button", { name: "I am somebody else" }).click();
  await page.waitForURL(/#login/);
  await expect.poll(() => leftovers(page)).not.toMatch(signedIn);
  expect(await leftovers(page)).not.toMatch(/Petra|Lenz/);
});

test("at a kiosk nobody is signed out while their booking is on its way, and whoever has walked away is afterwards", async () => {
  const page = await run.open(`?kiosk=7#availabilities/query/${query}`);
  await hook(page, "availabilities-slot-btn").first().click();
  await run.signIn(page);
  let answer = () => {};
  const isHeld = new Promise<void>((resolve) => {
    answer = resolve;
  });
  await page.route(/reservations/, async (route) => {
    if (route.request().method() === "POST") await isHeld;
    await route.continue();
  });
  const isSent = page.waitForRequest((request) => request.method() === "POST" && /reservations/.test(request.url()));
  await hook(page, "summary-book-btn").click();
  await isSent;
  await run.pass(181);
  await run.pass(31);
  expect(await page.getByRole("dialog").filter({ hasText: "Are you still there?" }).count()).toBe(0);
  answer();
  await page.getByText("Your appointment is booked.").waitFor();
  await run.pass(11);
  await page.waitForURL(/#search/);
  await expect.poll(() => leftovers(page)).not.toMatch(signedIn);
});

test("whoever goes on from a kiosk's thanks keeps what they begin, as the next person", async () => {
  const page = await bookAsAnna();
  await page.getByRole("navigation").getByRole("link", { name: "Doctors" }).click();
  await page.waitForURL(/#find_doctor/);
  const name = page.getByRole("main").getByRole("textbox").first();
  await name.fill("Marchetti");
  await expect.poll(() => leftovers(page)).not.toMatch(signedIn);
  await run.pass(11);
  await run.pass(6);
  expect([new URL(page.url()).hash, await name.inputValue()]).toEqual(["#find_doctor", "Marchetti"]);
  expect(await leftovers(page)).not.toMatch(/Anna|Rinaldi|allergy/);
  expect(run.platform.log().some(({ call }) => call.includes("fn=logout"))).toBe(true);
});

test("whoever goes back at a kiosk to the sign-in page of the person before can sign in there", async () => {
  const page = await run.open("?kiosk=7&loginFirst=1#login");
  await page.getByText("Forgot your password?").click();
  await page.waitForURL(/#login\/forgot/);
  await page.getByRole("main").getByRole("textbox").fill("petra.lenz@demo.example");
  await run.pass(181);
  await page.getByRole("button", { name: "I am somebody else" }).click();
  await page.waitForURL(/#login$/);
  await page.getByText("Sign in for yourself").waitFor();
  await page.goBack();
  await run.signIn(page);
  await page.getByText("What do you need?").waitFor();
});

test("in large letters, whoever leaves a kiosk early finds the way out", async () => {
  const page = await run.open(`?kiosk=7#availabilities/query/${query}`, phone);
  await page.addStyleTag({ content: "html { font-size: 24px }" });
  await hook(page, "availabilities-slot-btn").first().click();
  await run.signIn(page);
  await hook(page, "summary-book-btn").waitFor();
  await expectNoBarriers(page);
  await page.getByRole("button", { name: "Sign out" }).click();
  await expect.poll(() => leftovers(page)).not.toMatch(signedIn);
});

test("on a kiosk a payment at the provider's page ends with thanks too", async () => {
  const page = await run.open(
    `?kiosk=7#availabilities/query/${encodeQuery("activityid=906&activityTitle=Posture analysis&insuranceid=1")}`,
  );
  await hook(page, "availabilities-slot-btn").first().click();
  await run.signIn(page, "petra.lenz");
  await hook(page, "summary-book-btn").click();
  await page.waitForURL(/#payment/);
  await page.getByRole("button", { name: /^Pay €/ }).click();
  await page.getByRole("button", { name: "Cancel and go back" }).waitFor();
  await page.getByRole("button", { name: /^Pay €/ }).click();
  await page.getByText("Your appointment is booked.").waitFor();
  await page.getByRole("listitem").filter({ hasText: "Posture analysis" }).getByText("Paid").waitFor();
  await run.pass(11);
  await page.waitForURL(/#search/);
  await expect.poll(() => leftovers(page)).not.toMatch(signedIn);
  expect(await leftovers(page)).not.toMatch(/Petra|Lenz|1017/);
});

test("on a kiosk a payment that was called off is told to its own person, and not to whoever signs in next", async () => {
  run.platform.control({ settings: { loginFirst: 1 }, sessionLimits: { idle: 1200, absolute: 3000 } });
  const callOff = async (away: number) => {
    const page = await run.open("?kiosk=7#payment/pay/7206/userid/1017");
    await run.signIn(page, "petra.lenz");
    await page.getByRole("button", { name: /^Pay €/ }).click();
    await page.getByRole("button", { name: "Cancel and go back" }).waitFor();
    run.platform.control({ advance: away });
    await page.getByRole("button", { name: "Cancel and go back" }).click();
    return page;
  };
  const own = await callOff(0);
  await own.getByText("not paid yet").waitFor();
  await expectNoBarriers(own);
  // As long as it is their turn they can try again, which is not over then.
  await own.getByRole("button", { name: "Pay now" }).click();
  await own.getByRole("button", { name: /^Pay €/ }).waitFor();
  await run.pass(11);
  await own.getByRole("button", { name: /^Pay €/ }).click();
  await own.getByRole("button", { name: "Cancel and go back" }).click();
  await own.getByRole("button", { name: "Pay now" }).waitFor();
  await run.pass(11);
  await own.waitForURL(/#search/);
  expect(await leftovers(own)).not.toMatch(/Petra|Lenz|1017|7206/);

  const next = await callOff(7200);
  await run.signIn(next);
  await next.waitForURL(/#search/);
  await run.pass(11);
  expect(await leftovers(next)).toMatch(signedIn);
});

/** Petra at the page of a payment provider, away from the app. */
async function leaveToProvider(viewport = desktop): Promise<Page> {
  run.platform.control({ sessionLimits: { idle: 3600 } });
  const page = await run.open("?kiosk=7#payment/pay/7206/userid/1017", viewport);
  await run.signIn(page, "petra.lenz");
  await page.getByText("You are signed in as Petra Lenz.").waitFor();
  await page.getByRole("button", { name: /^Pay €/ }).click();
  await page.getByRole("button", { name: "Cancel and go back" }).waitFor();
  return page;
}

test.each<[string, (page: Page) => Promise<unknown>]>([
  ["calls the payment off", (page) => page.getByRole("button", { name: "Cancel and go back" }).click()],
  ["goes back", (page) => page.goBack()],
  ["has paid", (page) => page.getByRole("button", { name: /^Pay €/ }).click()],
])(
  "whoever %s at a provider after some minutes, perhaps as the next person, is asked before anything is shown",
  async (_, comeBack) => {
    const page = await leaveToProvider();
    await run.pass(240);
    await comeBack(page);
    const question = page.getByRole("dialog").filter({ hasText: "You are signed in as Petra Lenz." });
    await question.waitFor();
    await expectNoBarriers(page);
    expect(await page.getByRole("main").innerText()).toBe("");
    await question.getByRole("button", { name: "I am somebody else" }).click();
    await page.getByText("What do you need?").waitFor();
    await expect.poll(() => leftovers(page)).not.toMatch(signedIn);
    expect(await leftovers(page)).not.toMatch(/Petra|Lenz|1017|7206/);
  },
);

test("at a kiosk whoever has taken some minutes to pay goes on, and nobody does so long after", async () => {
  const page = await leaveToProvider(phone);
  await run.pass(240);
  await page.getByRole("button", { name: "Cancel and go back" }).click();
  await page.getByRole("button", { name: "I am still here" }).click();
  await page.getByText("not paid yet").waitFor();
  // The next person does not find the way round that last page.
  await page.goBack();
  await page.getByRole("button", { name: "Cancel and go back" }).waitFor();
  await page.goBack();
  await page.getByText("What do you need?").waitFor();
  expect(await leftovers(page)).not.toMatch(signedIn);
  expect(await leftovers(page)).not.toMatch(/Petra|Lenz|1017|7206/);

  const left = await leaveToProvider(phone);
  await run.pass(900);
  await left.goBack();
  await left.getByText("What do you need?").waitFor();
  await expect.poll(() => leftovers(left)).not.toMatch(signedIn);
  expect(await leftovers(left)).not.toMatch(/Petra|Lenz|1017|7206/);
});

test("at a kiosk whoever gives up a public sign-on finds the chosen time, and whoever signs on there long after a fresh search", async () => {
  const spid = { enabled: 2, spidIdpAvailable: ["demo-identity"], spidIdpLogos: {} };
  run.platform.control({ settings: { singleSignOn: { serviceProvider: { spid } } } });
  const page = await run.open(`?kiosk=7#availabilities/query/${query}`);
  await hook(page, "availabilities-slot-btn").first().click();
  const signOn = async () => {
    await page.getByRole("button", { name: "Sign in with SPID" }).click();
    await page.getByRole("button", { name: "demo-identity" }).click();
    await page.getByRole("button", { name: "Go on as Anna Rinaldi" }).waitFor();
  };
  await signOn();
  await run.pass(240);
  await page.goBack();
  await page.getByRole("button", { name: "I am still here" }).click();
  await run.signIn(page, "petra.lenz");
  await hook(page, "summary-book-btn").waitFor();

  await page.getByRole("button", { name: "Sign out" }).click();
  await signOn();
  await run.pass(900);
  await page.getByRole("button", { name: "Go on as Anna Rinaldi" }).click();
  await page.getByText("What do you need?").waitFor();
  expect(await leftovers(page)).not.toMatch(signedIn);
});

test.each([
  ["refused", { status: 200, answer: { result: "ERROR", msg: "Not now" } }],
  ["unanswered", { status: 502, answer: "Bad gateway" }],
])("a sign-out that is %s ends the patient's session all the same", async (_, failure) => {
  const page = await bookAsAnna(phone);
  run.platform.control({ fail: [{ match: "fn=logout", ...failure }] });
  expect(await page.getByRole("button", { name: "Menu" }).count()).toBe(0);
  await run.pass(11);
  await run.pass(6);
  await page.waitForURL(/#search/);
  await expect.poll(() => leftovers(page)).not.toMatch(signedIn);
});

test("whoever has signed out by hand does not take the next person's turn away", async () => {
  const page = await bookAsAnna();
  await page.getByRole("button", { name: "Sign out" }).click();
  await expect.poll(() => leftovers(page)).not.toMatch(signedIn);
  const name = page.getByRole("main").getByLabel(/^Email or mobile/);
  await name.fill("petra.lenz@demo.example");
  await run.pass(11);
  await run.pass(6);
  expect(await name.inputValue()).toBe("petra.lenz@demo.example");
  await run.signIn(page, "petra.lenz");
  await run.pass(11);
  expect(await leftovers(page)).toMatch(signedIn);
});

/** Books what has to be paid in advance, up to its payment. */
async function bookPrepaid(criteria = "activityid=104", choose = "availabilities-slot-btn"): Promise<Page> {
  const page = await run.open(`?kiosk=7#availabilities/query/${encodeQuery(`${criteria}&insuranceid=1`)}`);
  await hook(page, choose).first().click();
  await run.signIn(page);
  await hook(page, "summary-book-btn").click();
  await hook(page, "summary-book-dialog-proceed").waitFor();
  // A click that follows at once counts as part of a double click.
  await page.waitForTimeout(600);
  await hook(page, "summary-book-dialog-proceed").click();
  return page;
}

test("on a kiosk a payment in advance that reaches the clinic late is being confirmed, and then thanked for", async () => {
  const page = await bookPrepaid();
  await page.getByRole("button", { name: /^Pay €/ }).click();
  await page.getByLabel("Card number").fill("4000 0000 0000 0008");
  // Nor is whoever has paid told to do so while the clinic is being asked.
  run.platform.control({ delay: 1000 });
  await page.getByRole("button", { name: /^Pay €/ }).click();
  await page.getByText("We have received your booking").waitFor();
  expect(await page.getByText(/not paid|will be cancelled/).count()).toBe(0);
  run.platform.control({ delay: 0, advance: 60 });
  await page.getByText("Your appointment is booked.").waitFor();
});

test.each(sizes)("on a kiosk with %s a test result stands on the page, and goes with it", async (_, viewport) => {
  const page = await run.open("?kiosk=7&result_code=TT-4821&user_idnumber=RNLNNA84D52L781X#downloads", viewport);
  const press = (name: string) => page.getByRole("button", { name, exact: true }).click();
  await press("Search");
  await page.getByLabel("Password", { exact: true }).fill("quercia-27");
  await press("Show my results");
  await press("Open the result");
  await page.getByText("Page 1 of 1").waitFor();
  await expectNoBarriers(page);
  await page.getByRole("button", { name: /^(Back|Test results)$/ }).click();
  await press("Open the result");
  await page.getByText("Page 1 of 1").waitFor();
  expect(page.context().pages()).toHaveLength(1);
});

test("on a kiosk the last page says that a payment in advance is still due", async () => {
  const page = await bookPrepaid();
  // Whoever comes back from the provider without paying has begun to, as far as the browser knows.
  await page.getByRole("button", { name: /^Pay €/ }).click();
  await page.getByLabel("Card number").waitFor();
  await page.goBack();
  await page.getByRole("button", { name: "Pay later", exact: true }).click();
  await page.getByText("not paid yet").waitFor();
  await page.getByText(/Appointments not paid by \w+ \d+ \w+, \d+:\d+ will be cancelled\./).waitFor();
  await expectNoBarriers(page);
  await run.pass(11);
  await page.waitForURL(/#search/);
});

test("on a kiosk whoever has paid one of two visits reads that the other is still due", async () => {
  const services = "all_typologyids[]=10&all_typologyids[]=30&all_activityids[]=104&all_activityids[]=304";
  const page = await bookPrepaid(services, "availabilities-multiple-btn");
  const due = page.getByRole("button", { name: "Pay now", exact: true });
  await expect.poll(() => due.count()).toBe(2);
  const pay = async () => {
    await due.first().click();
    await page.getByRole("button", { name: /^Pay €/ }).click();
    await page.getByLabel("Card number").fill("4000 0000 0000 1000");
    await page.getByRole("button", { name: /^Pay €/ }).click();
  };
  await pay();
  await page.getByText("Paid", { exact: true }).waitFor();
  await page.getByText("not paid yet").waitFor();
  expect(await due.count()).toBe(1);
  await pay();
  await page.getByText("Your appointment is booked.").waitFor();
  expect(await page.getByText("Paid", { exact: true }).count()).toBe(2);
});
