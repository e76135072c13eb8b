import { readFileSync } from "node:fs";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { documents } from "../platform/providers/bills.ts";
import { pending } from "../platform/resources/appointment.ts";
import { appointments } from "../platform/resources/appointments-store.ts";
import { issueToken, tokenReason } from "../platform/resources/tokens-store.ts";
import { comeToRest, desktop, hook, journeys, phone } from "./journey.ts";

const app = journeys();

const PHONE_APP = "?forceMobileApp=1&dbName=demo";
const CLINICS_LINK = "?token=demo-kez111&auth_mode=from_kez111&forcePage=reservations&forceRoute=print/7003";

const signInButton = (page: Page) => page.getByRole("main").getByRole("button", { name: "Sign in", exact: true });

/** Petra's, to pay for an appointment. */
function paymentLink(): string {
  const payment = { entity: "reservation", entity_id: "7206", reason: tokenReason.payReservation, userid: "1017" };
  return `?token=${issueToken(app.platform.clinic, payment).token}&auth_mode=from_payment#payment/pay/7206/userid/1017`;
}

function documentLink(): string {
  const payment = { entity: "download", entity_id: "8202", reason: tokenReason.payDocument, userid: "1017" };
  const { token } = issueToken(app.platform.clinic, payment);
  return `?token=${token}&auth_mode=from_payment&pay_document=1#payment/document/8202/userid/1017`;
}

/** Nobody's stored card pays for whoever has the link. */
const enterCard = (page: Page) => page.getByLabel("Card number").fill("4000 0000 0000 1000");

async function sessionOfPatient(): Promise<string> {
  const page = await app.open("#login");
  await app.signIn(page);
  const { cookies } = await page.context().storageState();
  return cookies.find(({ name }) => name === "sessionid")?.value ?? "";
}

/** Starts the phone app by a link, which arrives so many milliseconds after the app can take one. */
async function startBy(page: Page, link: string, wait = 0): Promise<void> {
  await page.context().addInitScript(
    ([address, delay]) => {
      const view = window as unknown as { handleOpenURL?: (url: string) => void };
      const waiting = setInterval(() => {
        if (!view.handleOpenURL) return;
        clearInterval(waiting);
        setTimeout(() => view.handleOpenURL?.(String(address)), Number(delay));
      }, 5);
    },
    [link, wait] as const,
  );
  // Another address, since a new route alone starts nothing.
  await page.goto(`${app.platform.url}/kiv/index.php?dbName=demo&forceMobileApp=1`);
}

test.each([0, 60, 300, 900])("a link with a session opens its page %i ms into the start", async (wait) => {
  const sessionid = await sessionOfPatient();
  app.platform.control({ delay: 300 });
  const page = await app.open(PHONE_APP, phone);
  await startBy(page, `clinicdemo://?sessionid=${sessionid}&forcePage=reservations`, wait);
  await page
    .getByRole("heading", { name: /appointments/i })
    .first()
    .waitFor();
  expect(page.url()).toMatch(/#reservations/);
});

test("the way back from a payment starts the app with its message", async () => {
  const page = await app.open(`${PHONE_APP}#login`, phone);
  await app.signIn(page);
  await page.waitForURL(({ hash }) => !hash.startsWith("#login"));
  const outcome = "response=error&alertType=error&alertMsg=Card refused&resid=7007&userid=1001&type=reservation";
  await startBy(page, `clinicdemo://?auth_mode=from_payment&${outcome}`);
  await page.waitForURL(/#reservations/);
  await page
    .getByRole("heading", { name: /appointments/i })
    .first()
    .waitFor();
  await page.getByText("Card refused").waitFor();
});

test("a sign-on session leads to the page of its link; one that is used up says so", async () => {
  const sessionid = await sessionOfPatient();
  for (const delay of [0, 600]) {
    app.platform.control({ delay });
    const page = await app.open(`?oauthSession=${sessionid}#profile/edit`, phone);
    await page.getByRole("heading", { name: "My profile" }).waitFor();
  }
  const refused = await app.open("?oauthSession=used-up", phone);
  await refused.getByText("This link can no longer be used").waitFor();
});

test("whoever has just signed on is signed in, also where somebody else still was", async () => {
  const sessionid = await sessionOfPatient();
  const page = await app.open("#login", phone);
  await app.signIn(page, "petra.lenz");
  await page.waitForURL(({ hash }) => !hash.startsWith("#login"));
  const main = page.getByRole("main");

  // What can no longer be used takes nobody's place.
  await page.goto(`${app.platform.url}/kiv/index.php?oauthSession=used-up#profile/edit`);
  await page.getByText("This link can no longer be used").waitFor();
  await main.getByText("Petra Lenz").waitFor();

  await page.goto(`${app.platform.url}/kiv/index.php?oauthSession=${sessionid}#profile/edit`);
  await page.getByText("You are now signed in as Anna Rinaldi.").waitFor();
  await main.getByText("Anna Rinaldi").waitFor();
  expect(new URL(page.url()).hash).toBe("#profile/edit");

  const next = await app.open("#login", phone);
  await app.signIn(next, "petra.lenz");
  await next.waitForURL(({ hash }) => !hash.startsWith("#login"));
  await next.context().clearCookies();
  await next.goto(`${app.platform.url}/kiv/index.php?sessionid=${sessionid}#profile/edit`);
  await next.getByText("You are now signed in as Anna Rinaldi.").waitFor();
});

test.each([
  [
    "a link",
    async () => `/kiv/index.php?oauthSession=${await sessionOfPatient()}#profile/edit`,
    "Anna Rinaldi",
    "What do you need?",
    "Somebody else has signed in",
  ],
  // Until they have shown who they are, what was being done there waits.
  ["an invitation", () => "/demo/invitation", "Rita C.", "Forgot your password?", "Please sign in again."],
])(
  "whoever comes by %s stays, and the other window of the person before says so",
  async (_, link, name, next, word) => {
    const before = await app.open("#login");
    await app.signIn(before, "petra.lenz");
    await before.waitForURL(({ hash }) => !hash.startsWith("#login"));
    const page = await before.context().newPage();
    await page.goto(`${app.platform.url}${await link()}`);
    await page.getByRole("main").getByText(name).waitFor();
    await before.getByText(next).waitFor();
    await before.getByText(word).waitFor();
    await page.reload();
    await page.getByRole("main").getByText(name).waitFor();
  },
);

test("what was being typed waits for its person also when an invitation beside it was for somebody else", async () => {
  const before = await app.open("#login");
  await app.signIn(before, "petra.lenz");
  await before.evaluate(() => location.assign("#contactus/support"));
  await before.getByLabel("Your message").fill("Where can I park?");
  const page = await before.context().newPage();
  await page.goto(`${app.platform.url}/demo/invitation`);
  await page.getByRole("button", { name: "I am somebody else" }).click();
  await signInButton(page).waitFor();
  await app.signIn(before, "petra.lenz");
  await expect.poll(() => before.getByLabel("Your message").inputValue()).toBe("Where can I park?");
});

test("as long as nobody knows who has signed on, nobody's data are shown", async () => {
  const sessionid = await sessionOfPatient();
  const page = await app.open("#login", phone);
  await app.signIn(page, "petra.lenz");
  await page.waitForURL(({ hash }) => !hash.startsWith("#login"));

  const signIn = /fn=login/;
  await page.route(signIn, (route) => route.abort());
  await page.goto(`${app.platform.url}/kiv/index.php?oauthSession=${sessionid}#profile/edit`);
  const again = page.getByRole("button", { name: "Try again now" });
  await again.waitFor();
  expect(await page.textContent("body")).not.toMatch(/Petra|Lenz/);
  await page.unroute(signIn);
  await again.click();
  await page.getByRole("main").getByText("Anna Rinaldi").waitFor();
});

test("a link into the phone app signs in its own person in place of another", async () => {
  const sessionid = await sessionOfPatient();
  const page = await app.open(`${PHONE_APP}#login`, phone);
  await app.signIn(page, "petra.lenz");
  await page.waitForURL(({ hash }) => !hash.startsWith("#login"));
  await startBy(page, `clinicdemo://?sessionid=${sessionid}&forcePage=profile&forceRoute=profile/edit`);
  await page.waitForURL(/#profile\/edit/);
  await page.getByRole("main").getByText("Anna Rinaldi").waitFor();
});

test("a link's message may be one of its page's own texts", async () => {
  const page = await app.open("?forcePage=login&forceMsg=Alert%20Title");
  await page.getByText("That did not work. Please try again in a moment.").waitFor();
});

/** The phone's own page, and as much of its shell as the app needs. What the phone keeps outlasts a start. */
async function playShell(page: Page): Promise<void> {
  await page.route(/index\.php/, async (route) => {
    const response = await route.fetch();
    const body = (await response.text()).replace("KIV_globals = {", 'KIV_globals = {"fromMobileApp":true,');
    await route.fulfill({ response, body });
  });
  await page.context().addInitScript(() => {
    Object.assign(window, {
      KIV_shell: {
        isReady: true,
        secureHttp: { trustPinnedCertificates: async () => {} },
        credentials: {
          get: async (name: string) => localStorage[`phone.${name}`],
          set: async (name: string, secret: string) => Object.assign(localStorage, { [`phone.${name}`]: secret }),
          remove: async (name: string) => localStorage.removeItem(`phone.${name}`),
        },
        push: {
          register(_: unknown, heard: { notification(one: object): void }) {
            Object.assign(window, { notify: heard.notification });
            if (sessionStorage.tapped) heard.notification(JSON.parse(sessionStorage.tapped));
          },
        },
      },
    });
  });
}

test("a tapped notification that starts the app opens its page", async () => {
  const page = await app.open("#login", phone);
  await app.signIn(page);
  await page.waitForURL(({ hash }) => !hash.startsWith("#login"));
  await page.evaluate(() => {
    sessionStorage.tapped = JSON.stringify({ additionalData: { custom: { kiv: { forcePage: "reservations" } } } });
  });
  await playShell(page);
  // So that the first page is still on its way.
  await page.route(/assets\/.*search.*\.js/, async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 1000));
    await route.continue();
  });
  await page.goto(`${app.platform.url}/kiv/index.php?dbName=demo`);
  await page.waitForURL(/#reservations/);
  await page.getByRole("heading", { name: "Appointments", exact: true }).waitFor();
  await page.waitForLoadState("networkidle");
  expect(page.url()).toMatch(/#reservations/);
});

test("in the phone app whoever has signed in once stays signed in, and a message leads to what is true now", async () => {
  const page = await app.open("#maintenance", phone);
  await playShell(page);
  await page.goto(`${app.platform.url}/kiv/index.php?dbName=demo#login`);
  await app.signIn(page);
  await page.evaluate(() => location.assign("#availabilities/query/activityid%3D102%26insuranceid%3D1"));
  await hook(page, "availabilities-slot-btn").last().click();
  const book = hook(page, "summary-book-btn");
  await book.waitFor();
  const signIns = () => app.platform.log().filter(({ call }) => call.includes("fn=login")).length;

  // The phone has kept the app in its memory for a night, and tells it nothing. Then the line is slow.
  app.platform.control({ advance: 9 * 3600 });
  await page.route(/\/reservations\?/, async (route) => {
    const isSentAgain = route.request().method() === "POST" && signIns() === 2;
    for (let seconds = 0; isSentAgain && seconds < 20; seconds += 1) await app.pass(1);
    await route.continue();
  });
  await book.click();
  await page.getByText("Your appointment is booked.").waitFor();
  expect(await page.getByText("Please do not book it again").count()).toBe(0);
  expect(signIns()).toBe(2);
  // The platform's clock jumps a moment before that of the phone.
  await page.waitForLoadState("networkidle");

  await app.lookAway(page, 9 * 3600);
  await expect.poll(signIns).toBe(3);
  await page.getByText("Follow-up visit").first().waitFor();

  const resid = /print\/(\d+)/.exec(page.url())?.[1] ?? "";
  const visit = appointments(app.platform.clinic).get(resid);
  await page.evaluate(() => location.assign("#reservations"));
  await page.getByRole("heading", { name: "Appointments", exact: true }).waitFor();
  Object.assign(visit ?? {}, { is_pending: pending.cancelledByClinic });
  await app.lookAway(page, 9 * 3600);
  await page.evaluate((id) => {
    const kiv = { forcePage: "reservations", forceRoute: `print/${id}` };
    (window as unknown as { notify(one: object): void }).notify({ additionalData: { custom: { kiv } } });
  }, resid);
  await page.waitForURL(/print/);
  await page.getByRole("main").getByText("Cancelled").first().waitFor();
});

test("in the phone app a session that ends takes nothing away", async () => {
  const page = await app.open("#maintenance", phone);
  await playShell(page);
  await page.goto(`${app.platform.url}/kiv/index.php?dbName=demo#login`);
  await app.signIn(page);
  await page.evaluate(() => location.assign("#contactus"));
  const message = page.getByRole("main").getByRole("textbox").last();
  await message.fill("Where can I park?");
  await app.lookAway(page, 9 * 3600);
  await expect.poll(() => app.platform.log().filter(({ call }) => call.includes("fn=login")).length).toBe(2);
  expect(await message.inputValue()).toBe("Where can I park?");

  await page.evaluate(() => location.assign("#reservations/print/7003"));
  await page.getByRole("button", { name: "Cancel appointment" }).click();
  const dialog = page.getByRole("dialog");
  await dialog.getByRole("button", { name: /Why do you want to cancel/ }).click();
  await page.getByRole("option").first().click();
  await app.pass(9 * 3600);
  await dialog.getByRole("button", { name: "Cancel appointment" }).click();
  await page.getByRole("main").getByText("Cancelled").first().waitFor();
});

test.each(["", "&enableNewSearch=1"])(
  "a link to a service that is no longer offered is no dead end %s",
  async (front) => {
    const page = await app.open(`?activityid=999${front}`, phone);
    await page.getByRole("button", { name: "Search again" }).click();
    await page
      .getByRole("button", { name: /^(Which service|What are you looking for)/ })
      .first()
      .waitFor();
    expect(page.url()).not.toContain("activityid=999");
  },
);

test.each([
  ["the app", () => "#reservations"],
  ["its address once more", (page: Page) => page.url().replace(/^[^?]+/, "")],
  ["the way back from the provider once more", (_: Page, wayBack: string) => `${new URL(wayBack).search}#reservations`],
])("a link of the clinic's signs in for its own window only, and not whoever opens %s", async (_, address) => {
  const page = await app.open("?token=demo-kez111&auth_mode=from_kez111&forcePage=reservations", phone);
  const title = page.getByRole("heading", { name: "Appointments", exact: true });
  await title.waitFor();
  await page.reload();
  // The way back from the provider is an address of its own.
  await page.getByRole("button", { name: "Tue 10 February, 08:30" }).click();
  const pay = page.getByRole("button", { name: /^Pay €/ });
  await page.getByRole("button", { name: "Pay now" }).or(pay).click();
  await pay.click();
  await page.getByLabel("Card number").fill("4000 0000 0000 1000");
  const wayBack = page.waitForRequest(/payment_end/);
  await pay.click();
  await page.getByText("Your payment has arrived.").waitFor();

  const again = address(page, (await wayBack).url());
  const next = await app.openBeside(page, again);
  const signIn = next.getByRole("button", { name: "Sign in", exact: true });
  await signIn.waitFor();
  await next.reload();
  await signIn.waitFor();
  // Whoever is about to pay there is not signed out.
  await page.reload();
  await page.getByRole("button", { name: "Cancel appointment" }).waitFor();
  await page.close();
  await next.goto(`${app.platform.url}/kiv/index.php${again}`);
  await next.reload();
  await signIn.waitFor();
  await app.signIn(next, "petra.lenz");
  await next.getByText("Nutrition advice").first().waitFor();
  expect(await next.textContent("main")).not.toContain("Rinaldi");
});

test.each([
  ["their own", "patient"],
  ["that of somebody else", "petra.lenz"],
])("whoever opens the clinic's link, %s, goes on as before in every other window", async (_, who) => {
  const own = await app.open("#login");
  await app.signIn(own, who);
  await own.evaluate(() => location.assign("#contactus"));
  const message = own.getByLabel("Your message");
  await message.fill("Where can I park?");
  const linked = await app.openBeside(own, CLINICS_LINK);
  const appointment = linked.getByRole("button", { name: "Cancel appointment" });
  await appointment.waitFor();
  await linked.reload();
  await appointment.waitFor();
  expect(await message.inputValue()).toBe("Where can I park?");
  await own.reload();
  await hook(own, "logged-user-menu").click();
  await hook(own, "logout-button").click();
  await signInButton(own).waitFor();
  await linked.reload();
  await appointment.waitFor();
});

test("once the browser is closed nobody is signed in, whatever link was open in it", async () => {
  const own = await app.open("#login");
  await app.signIn(own);
  const linked = await app.openBeside(own, CLINICS_LINK);
  await linked.getByRole("button", { name: "Cancel appointment" }).waitFor();
  const { cookies, origins } = await own.context().storageState();
  expect(cookies.filter(({ expires }) => expires > 0)).toEqual([]);
  const next = await app.open("#maintenance");
  await next.evaluate((items) => {
    for (const { name, value } of items) localStorage.setItem(name, value);
  }, origins[0]?.localStorage ?? []);
  for (const address of ["#reservations", CLINICS_LINK.replace(/token=[^&]+&/, "")]) {
    await next.goto(`${app.platform.url}/kiv/index.php${address}`);
    await signInButton(next).waitFor();
    await next.reload();
    await signInButton(next).waitFor();
  }
});

test("whoever pays by a link comes back as themselves, whatever link was opened meanwhile", async () => {
  const page = await app.open(paymentLink(), phone);
  const pay = page.getByRole("button", { name: /^Pay €/ });
  await pay.click();
  await page.waitForURL(/providers/);
  const other = await app.openBeside(page, CLINICS_LINK);
  await other.getByRole("button", { name: "Cancel appointment" }).waitFor();
  let wayBack = "";
  await page.route(/providers/, async (route) => {
    const answer = await route.fetch({ maxRedirects: 0 });
    wayBack = answer.headers().location ?? "";
    await route.fulfill({ body: "Please go back to your bank's app." });
  });
  await enterCard(page);
  await pay.click();
  await expect.poll(() => wayBack).toContain("paid");
  // The bank's app may lead into another window.
  const bank = await app.openBeside(page, wayBack.replace(/^[^?]+/, ""));
  await bank.getByText("Your payment is being confirmed.").waitFor();
  await signInButton(bank).waitFor();
  await app.signIn(bank);
  await bank.goto("about:blank");
  await bank.goto(wayBack);
  await bank.getByText("Your payment is being confirmed.").waitFor();
  expect(await bank.getByText("We could not find").count()).toBe(0);
  await page.goto(wayBack);
  await page.getByText("Your payment has arrived.").waitFor();
  await other.reload();
  await other.getByRole("button", { name: "Cancel appointment" }).waitFor();
});

test("whoever signs in beside their link's window stays signed in when the link's session ends", async () => {
  const linked = await app.open(CLINICS_LINK);
  await linked.getByRole("button", { name: "Cancel appointment" }).waitFor();
  await app.pass(1800);
  const own = await app.openBeside(linked, "#login");
  await app.signIn(own);
  await app.pass(1900);
  await linked.getByText("You were signed out because").waitFor();
  await own.reload();
  await hook(own, "logged-user-menu").waitFor();
  await linked.getByRole("link", { name: "Create an account" }).click();
  await linked.getByLabel("Choose a password").waitFor();
});

test.each([
  ["a payment", "petra.lenz", () => paymentLink(), /^Pay €/, ["reservations", "reservations/print/7201"], "Pay now"],
  ["the clinic's own page", "patient", () => CLINICS_LINK, "Cancel appointment", [], "What do you need?"],
])("whoever has come by a link for %s sees only what it is for", async (_, who, link, does, others, home) => {
  const unproven = { pwd_expired: 1, validated: "" };
  app.platform.control({ people: { "1001": unproven, "1017": unproven } });
  const page = await app.open(link(), phone);
  const purpose = page.getByRole("button", { name: does });
  await purpose.waitFor();
  const type = (route: string) => page.evaluate((typed) => location.assign(typed), `#${route}`);
  const closed = ["password", "family/new", "payment_method", "advanced_options"].map((part) => `profile/${part}`);
  for (const route of [...closed, "dossier", ...others]) {
    await type(route);
    await page.getByText("The clinic’s link opens only part of the app.").waitFor();
    await signInButton(page).waitFor();
    await page.goBack();
    await purpose.waitFor();
  }
  await type("contactus/support");
  expect(await page.getByLabel("Email").inputValue()).toBe("");
  await page.goBack();
  await purpose.waitFor();
  await type("login/vcode");
  await page.getByText(home).waitFor();
  await page.goBack();
  await purpose.waitFor();
  await page.reload();
  await purpose.waitFor();
  await type("profile/expired");
  await app.signIn(page, who);
  await page.getByLabel("New password").waitFor();
  await page.reload();
  await page.getByLabel("New password").waitFor();
});

test("a link to pay opens no other page that somebody has written into its address", async () => {
  const page = await app.open(paymentLink().replace(/#.*/, "#profile/password"), phone);
  await page.getByText("The clinic’s link opens only part of the app.").waitFor();
});

test.each([
  ["a phone", phone, "petra.lenz", "Nutrition advice"],
  ["a desktop, for a relative", desktop, "patient", "Cardiology visit"],
])(
  "who pays by a link, on %s, sees that visit, can try again, and signs in for the own ones",
  async (_, size, who, own) => {
    const page = await app.open(paymentLink(), size);
    const pay = page.getByRole("button", { name: /^Pay €/ });
    await page.getByRole("button", { name: "Pay later" }).click();
    const again = page.getByRole("button", { name: "Pay now" });
    await page.getByRole("button", { name: "Change date" }).click();
    await signInButton(page).waitFor();
    await page.getByRole("button", { name: /^(Back|Go back)$/ }).click();
    await again.click();
    await pay.click();
    await page.getByRole("button", { name: "Cancel and go back" }).click();
    await page.getByText("You have not paid for the appointment yet.").waitFor();
    await again.click();
    await pay.click();
    await enterCard(page);
    await pay.click();
    await page.getByText("Your payment has arrived.").waitFor();
    await page.getByText(/^Back to (my )?appointments$/).click();
    await app.signIn(page, who);
    await page.getByRole("main").getByText(own).first().waitFor();
  },
);

test("a note for a booking outlasts another patient's payment link in the same tab", async () => {
  const page = await app.open("#login", phone);
  await app.signIn(page);
  await page.evaluate(() => location.assign("#availabilities/query/activityid%3D102"));
  await hook(page, "availabilities-slot-btn").first().click();
  await page.getByRole("button", { name: /Write a note/ }).click();
  await page.getByRole("dialog").getByRole("textbox").fill("Two weeks of headache");
  await page.getByRole("dialog").getByRole("button", { name: "Save" }).click();
  const note = page.getByRole("main").getByText("Two weeks of headache");
  await note.waitFor();
  await page.goto(`${app.platform.url}/kiv/index.php${paymentLink()}`);
  await page.getByRole("button", { name: /^Pay €/ }).waitFor();
  await page.reload();
  await page.getByRole("button", { name: /^Pay €/ }).waitFor();
  await page.goBack();
  await note.waitFor();
});

test("a payment link that was open for too long is opened again, also by who has no account", async () => {
  const page = await app.open(paymentLink(), phone);
  const pay = page.getByRole("button", { name: /^Pay €/ });
  const told = page.getByText("Please open the clinic’s link again.");
  await pay.waitFor();
  await app.pass(7200);
  await told.waitFor();
  await page.goto(`${app.platform.url}/kiv/index.php${paymentLink()}`);
  await pay.waitFor();
  // A phone that needs the room reloads the page once its person comes back.
  app.platform.control({ advance: 7200 });
  await page.reload();
  await told.waitFor();
});

test("who pays for a document by a link can try again, and signs in to read it", async () => {
  const bill = documents(app.platform.clinic).get("8202");
  if (bill) bill.method = "redsys";
  const page = await app.open(documentLink(), phone);
  const pay = page.getByRole("button", { name: /^Pay €/ });
  await pay.click();
  await page.getByRole("button", { name: "Cancel and go back" }).click();
  await page.getByRole("button", { name: "Pay later" }).waitFor();
  await pay.click();
  await enterCard(page);
  await pay.click();
  await page.getByText("Your payment has arrived.").waitFor();
  await page.getByText("Sign in to see your").waitFor();
});

test("the clinic's link is no way around the code that its person still owes", async () => {
  app.platform.control({ settings: { externalUserOTPValidation: { enabled: 1 } } });
  const page = await app.open("#login");
  await app.signIn(page);
  await page.getByLabel("Code").waitFor();
  const linked = await app.openBeside(page, CLINICS_LINK);
  await linked.getByRole("button", { name: "Cancel appointment" }).waitFor();
  await page.evaluate(() => location.assign("#reservations"));
  await page.getByLabel("Code").waitFor();
  await page.reload();
  await page.getByLabel("Code").waitFor();
});

test.each([
  ["a payment", "#payment/pay/7201/userid/1017", "Sign in to pay", /Pay €/],
  ["an appointment", "#reservations/userid/1017/print/7201", "Sign in to see your", "Nutrition advice"],
  ["a record", "#dossier/user/1017/documents/8202", "Sign in to see your", "Second opinion"],
  ["the newer record", "?enableNewDossier=1#dossier/user/1017/documents/8202", "Sign in to see your", "Second opinion"],
])(
  "a link to %s that somebody else has opened says so, and is followed once its own person signs in",
  async (_, link, ask, what) => {
    app.platform.control({
      people: { "1017": { dossier_privacy: 1, dossier_strong_auth: 1 } },
      settings: { dossierOTPVerification: 0 },
    });
    const page = await app.open(link);
    await page.getByText(ask).waitFor();
    await app.signIn(page);
    await page
      .getByText("This link may be for another account. If so, please sign out and open the link again.")
      .waitFor();
    const signOut = async () => {
      await hook(page, "logged-user-menu").click();
      await hook(page, "logout-button").click();
      await signInButton(page).waitFor();
    };
    await signOut();
    // Whoever comes next has perhaps opened no link, and reads nothing of it.
    expect(await page.getByText(ask).count()).toBe(0);
    await app.signIn(page, "ines.costa");
    await comeToRest(page);
    expect(await page.getByText("This link may be for another account").count()).toBe(0);
    await signOut();
    await page.goto("about:blank");
    await page.goto(`${app.platform.url}/kiv/index.php${link}`);
    await page.getByText(ask).waitFor();
    await app.signIn(page);
    await page.getByText("This link may be for another account").waitFor();
    await signOut();
    await app.signIn(page, "petra.lenz");
    await page.getByRole("main").getByText(what).first().waitFor();
  },
);

test("a link that is used up leads to its page by the sign-in", async () => {
  const offer = "forcePage=reservations&forceRoute=print/7048&reason=e_wait";
  const page = await app.open(`?token=used-up&auth_mode=from_kez111&${offer}`, phone);
  await page.getByText("This link no longer works.").waitFor();
  await app.signIn(page);
  await page.getByRole("button", { name: "Take the earlier time" }).waitFor();
});

test.each([
  ["#profile/advanced_options", "Privacy"],
  ["#dossier/user/1017/documents/8202", "This link may be for another account"],
  ["?enableNewDossier=1#dossier/user/1017/documents/8202", "This link may be for another account"],
  ["#dossier/user/1017/auth", "This link may be for another account"],
])("a link to %s is followed after the sign-in", async (address, text) => {
  const page = await app.open(address, phone);
  await app.signIn(page);
  await page.getByRole("main").or(page.getByRole("alert")).getByText(text).first().waitFor();
});

test("a phone that has ended the app says the next morning what became of a booking without an answer", async () => {
  const page = await app.open("#maintenance", phone);
  await playShell(page);
  await page.goto(`${app.platform.url}/kiv/index.php?dbName=demo#login`);
  await app.signIn(page);
  await page.evaluate(() => location.assign("#availabilities/query/activityid%3D102%26insuranceid%3D1"));
  await hook(page, "availabilities-slot-btn").last().click();
  await hook(page, "summary-book-btn").waitFor();
  await page.getByRole("option", { name: "Leo Rinaldi" }).click();
  await page.route(/\/reservations\?/, (route) => route.abort());
  await hook(page, "summary-book-btn").click();
  await page.getByText("Please do not book it again").waitFor();
  const context = page.context();
  await page.close();
  await app.pass(9 * 3600);
  const next = await context.newPage();
  await playShell(next);
  await next.goto(`${app.platform.url}/kiv/index.php?dbName=demo`);
  await next.getByText(/^Leo Rinaldi, General medicine: Follow-up visit, .* Nothing has been booked/).waitFor();
});

test("the links that the guide tells clinics to write lead where it says", async () => {
  const guide = readFileSync("ONLINE.md", "utf8");
  const links = [...guide.matchAll(/^\| (.+) \| `https:\/\/clinic\.example\/kiv\/index\.php(.+)` \|$/gm)];
  const texts: Record<string, string[]> = {
    "a doctor": ["Dr. Elena Marchetti", "Book an appointment"],
    "a place": ["Tre Tigli Centro", "Get directions"],
    "a service, to be booked": ["Cardiology visit", "See available times"],
    "its free times": ["Cardiology visit", "Dr. Paolo Ferrante", "Tre Tigli Padova", "10:30"],
    "those with one doctor": ["Cardiology visit", "Dr. Elena Marchetti", "10:30"],
    "those at one place": ["Cardiology visit", "Tre Tigli Centro", "10:30"],
    "those of an insurance, with its prices": ["Cardiology visit", "Times and prices for “Salus Mutua”"],
    "the sign-in": ["Forgot your password?"],
    "any of these in another language": ["Dr. Elena Marchetti", "Prenota"],
    "any of these from a newsletter's campaign": ["Dr. Elena Marchetti", "Book an appointment"],
  };
  expect(links.map(([, name = ""]) => name)).toEqual(Object.keys(texts));
  const page = await app.open("#maintenance");
  for (const [, name = "", address = ""] of links) {
    await page.goto("about:blank");
    await page.goto(`${app.platform.url}/kiv/index.php${address}`);
    const main = page.getByRole("main");
    for (const text of texts[name] ?? []) await main.getByText(text).first().waitFor();
    if (name === "those with one doctor") expect(await main.innerText()).not.toContain("Dr. Paolo Ferrante");
    if (name === "those at one place") expect(await main.innerText()).not.toContain("Tre Tigli Padova");
  }
});

test("a link to what the clinic no longer has says so, and one tap leads on", async () => {
  const page = await app.open("#maintenance", phone);
  const again = (name: string) => page.getByRole("button", { name }).first();
  const cases = [
    ["#find_doctor/resource/9999", "The doctor you were looking for", () => page.getByText("Dr. Giulia Conti")],
    ["#find_location/area/9999", "The place you were looking for", () => page.getByText("Tre Tigli Borgo")],
    ["#search/query/activityid=9999", "The service you were looking for", () => again("Select")],
    ["#search/query/resourceid=9999", "What you were looking for", () => again("Search again")],
    [
      "#availabilities/query/activityid=201&resourceid=9999",
      "The doctor you were looking for",
      () => again("Search again"),
    ],
    [
      "?enableNewSearch=1#search/query/activityid=9999",
      "The service you were looking for",
      () => again("Which service?"),
    ],
  ] as const;
  for (const [address, text, next] of cases) {
    await page.goto("about:blank");
    await page.goto(`${app.platform.url}/kiv/index.php${address}`);
    await page.getByText(text).waitFor();
    await next().click();
  }
});
