/*
 * Checks that the app starts, and starts again, under difficult conditions: failed or slow first
 * requests, odd URLs, broken storage, and a phone that is offline or closes a hidden page. The
 * tests change the platform's behaviour with app.platform.control, then load the page anew with
 * goto or reload and look at what survives. Browser state such as cookies, localStorage and
 * sessionStorage is what connects one load with the next, so several tests write or clear it
 * directly between two loads.
 */
import { expect, test } from "vitest";
import { expectAccessibleWithoutOverflow, getByTestId, phone, setUpBrowserTests, viewports } from "./setup.ts";

const app = setUpBrowserTests();

test.each(viewports)("a patient signs in on %s, and the session survives a reload", async (_, viewport) => {
  const page = await app.open("#login", viewport);
  await page.getByRole("main").getByRole("button", { name: "Sign in" }).waitFor();
  await expectAccessibleWithoutOverflow(page);

  await page.getByLabel(/^Email or mobile/).fill("patient@demo.example");
  await page.locator("input[type=password]").fill("wrong");
  await page.keyboard.press("Enter");
  await page.getByText("These sign-in details are not right").waitFor();
  await app.signIn(page);

  await page.goto(`${app.platform.url}/kiv/index.php`);
  await page.getByRole("main").getByRole("heading").first().waitFor();
  const hasSessionCookie = () => page.evaluate(() => document.cookie.includes("sessionid="));
  expect(await hasSessionCookie()).toBe(true);
  // Empties localStorage so that it cannot be what restores the session after the reload. The
  // cookie checked above is still there.
  await page.evaluate(() => localStorage.clear());
  await page.reload();
  await page.getByRole("main").getByRole("heading").first().waitFor();
  // count() does not wait, so it is read only after the heading shows that the app has started.
  expect(await page.locator("input[type=password]").count()).toBe(0);
});

test.each([
  ["a lost connection", { drop: true }, "cannot be reached"],
  ["a response that is not JSON", { answer: "<html>", status: 502 }, "cannot be reached"],
  ["a refusal", { answer: { result: "EXCEPTION", exception: "VELQUIN_SERVICE_UNAVAILABLE", msg: "Closed" } }, "Closed"],
] as const)(
  "if the app's first request ends with %s, a message is shown and the user can try again",
  async (_, failureOptions, text) => {
    // The three cases fail at different levels: no response, a response that cannot be parsed, and
    // a valid refusal whose own text "Closed" has to be shown.
    app.platform.control({ fail: [{ match: "fn=start_new_kiv", times: 0, ...failureOptions }] });
    const page = await app.open("#login");
    await page.getByText(text).waitFor();
    // Ends the failure before the click, so the repeated request can succeed.
    app.platform.control({ reset: true });
    await page.getByText("Try again now").click();
    await page.locator("input[type=password]").waitFor();
  },
);

test("the app waits for a slow platform at the start, and says so", async () => {
  const page = await app.open("#maintenance");
  // Set after the first page is open, so only the second start is slow.
  app.platform.control({ delay: 6000 });
  // Begins to wait for the request before the navigation, or it could be missed. The parameter
  // again=1 makes this a full load, since a URL that differs only in its hash would not start the
  // app again.
  await Promise.all([
    page.waitForRequest(/start_new_kiv/),
    page.goto(`${app.platform.url}/kiv/index.php?again=1#login`),
  ]);
  await app.advanceTime(10);
  const message = page.getByText("We are still trying");
  await message.waitFor();
  await page.locator("input[type=password]").waitFor();
  await message.waitFor({ state: "detached" });
});

test("parameters in the URL can neither break the start nor change the platform's host", async () => {
  // "100%" and "%E0%A4" are not valid encodings, so decodeURIComponent throws on them. The
  // parameters after them try to replace values the app uses, such as its host.
  const page = await app.open("?a=100%&x=%E0%A4&hostname=evil.example&ajax=x&restapi=x&unknown=%3Cb%3E#login");
  const hosts = new Set<string>();
  page.on("request", (request) => hosts.add(new URL(request.url()).host));
  // The listener was added after the first start, so the reload repeats the start with the same
  // URL and records its requests.
  await page.reload();
  await app.signIn(page);
  expect([...hosts]).toEqual([new URL(app.platform.url).host]);
});

test.each(["#nowhere/at/all", "#login/nowhere", "#reservations/%E0%A4"])(
  "the unknown route %s opens a page that is not empty",
  async (route) => {
    const page = await app.open(route);
    // Any button in the main area will do, because the test asks only that the user is not left
    // with an empty page.
    await page.getByRole("main").getByRole("button").first().waitFor();
  },
);

test("the app starts in spite of a broken entry in browser storage, and keeps the other entries", async () => {
  const page = await app.open("#login");
  await page.evaluate(() => {
    // "{broken" is not valid JSON, so parsing it throws. The app must not solve this by clearing
    // the whole storage, because the third entry is not its own.
    localStorage.setItem("KIV.permanent.demo", "{broken");
    localStorage.setItem("selectedInstance", "{broken");
    localStorage.setItem("of another page", "kept");
  });
  await page.reload();
  await app.signIn(page);
  expect(await page.evaluate(() => localStorage.getItem("of another page"))).toBe("kept");
});

test("the code of the phone app also runs in a browser", async () => {
  const page = await app.open("?forceMobileApp=1#login", phone);
  await app.signIn(page);
  const startRequests = app.platform.log().filter(({ call }) => call.includes("start_new_kiv"));
  // The log can hold several starts, and the last one belongs to this page.
  expect(startRequests.at(-1)?.query).toContain("client=app");
});

test("a URL can contain the user name but not the password, and its page opens after the sign-in", async () => {
  const page = await app.open("?doLogin=true&username=patient@demo.example&password=demo-clinic#reservations");
  await page.locator("input[type=password]").waitFor();
  expect(
    await page
      .getByRole("main")
      .getByLabel(/^Email or mobile/)
      .inputValue(),
  ).toBe("patient@demo.example");
  // Although doLogin is set and a password is given, no sign-in request may be sent. Only the user
  // name is taken over.
  expect(app.platform.log().filter(({ call }) => call.includes("fn=login"))).toEqual([]);
  await app.signIn(page);
  await page.waitForURL(/#reservations/);
});

test("a session from another site is accepted, but the sign-in code is still required", async () => {
  const page = await app.open("#login");
  await app.signIn(page);
  const sessionid = /sessionid=(\w+)/.exec(await page.evaluate(() => document.cookie))?.[1];
  // Requires the code only after the first sign-in, so that session exists without one. Opening it
  // elsewhere must still lead to the code page.
  app.platform.control({ settings: { externalUserOTPValidation: { enabled: 1 } } });
  const otherWindow = await app.open(`?oauthSession=${sessionid}`, phone);
  await otherWindow.waitForURL(/#login\/otp/);
  await otherWindow.getByRole("main").getByRole("heading").first().waitFor();
});

test("if the platform sets a session cookie that scripts cannot change, users stay signed in until they sign out", async () => {
  app.platform.control({ setsSessionCookie: true });
  const page = await app.open("#login");
  // Two users take turns in the same browser, so the second would see the first one's name if
  // anything were left over.
  for (const [userName, name] of [
    ["patient", "Anna"],
    ["petra.lenz", "Petra"],
  ]) {
    await app.signIn(page, userName);
    for (const url of ["#profile/edit", "?lang=it#profile/edit", "?lang=en#profile/edit"]) {
      // Leaves the app first, because a URL that differs only in its hash would not load the page
      // again.
      await page.goto("about:blank");
      await page.goto(`${app.platform.url}/kiv/index.php${url}`);
      await page.getByRole("main").getByText(`${name} `).first().waitFor();
    }
    await getByTestId(page, "logged-user-menu").click();
    await getByTestId(page, "logout-button").click();
    await page.locator("input[type=password]").waitFor();
    // Scripts cannot remove the cookie, so the reload checks that it does not bring back the
    // session after signing out.
    await page.reload();
    await page.locator("input[type=password]").waitFor();
  }
});

test("the patient's language is kept in a new window", async () => {
  const page = await app.open("#login");
  await app.signIn(page, "karin.moser");
  await page.locator("html[lang=it]").waitFor();
  const secondPage = await app.openAnotherWindow(page, "#reservations");
  await secondPage.getByRole("heading", { name: "Appuntamenti", exact: true }).waitFor();
  // A language in the URL takes precedence over the patient's own.
  await secondPage.goto(`${app.platform.url}/kiv/index.php?lang=en#reservations`);
  await secondPage.getByRole("heading", { name: "Appointments", exact: true }).waitFor();
});

test("a message that was saved before a reload is shown after it, but only once", async () => {
  const page = await app.open("#login");
  await page.locator("input[type=password]").waitFor();
  await page.evaluate(() => {
    const alert = { type: "warning", msg: "Your language has changed" };
    const storedData = JSON.stringify({ current: { owner: "", values: { alert } } });
    // Writes after the app, which stores its values when the page is hidden.
    document.addEventListener("visibilitychange", () => sessionStorage.setItem("KIV.demo", storedData));
  });
  await page.goto(`${app.platform.url}/kiv/index.php`);
  const message = page.getByText("Your language has changed");
  await message.waitFor();
  // The listener that wrote the message went away with the first document, so a message shown now
  // could come only from the app storing it again.
  await page.reload();
  await page.getByRole("main").getByRole("heading").first().waitFor();
  expect(await message.count()).toBe(0);
});

test("texts that the patient has not sent are stored only while the page is hidden, and a phone may close it then", async () => {
  const page = await app.open("#login", phone);
  await app.signIn(page);
  // Copies the entries of sessionStorage into an object and searches its JSON, so the text is
  // found under whatever key it is stored.
  const hasStoredText = () => page.evaluate(() => JSON.stringify({ ...sessionStorage }).includes("My tablets"));
  await page.evaluate(() => location.assign("#talk_doctor"));
  await page.getByRole("button", { name: /Dr. Elena Marchetti/ }).click();
  const message = page.getByLabel("Your message");
  await message.fill("My tablets");
  await app.closeHiddenPageAndReturn(page);
  await expect.poll(() => message.inputValue()).toBe("My tablets");
  // The text may be stored while the page is hidden, but it has to be gone again after the return.
  await app.hideAndReturn(page, 10);
  expect(await hasStoredText()).toBe(false);
  // Empties the first field, so that the text found from here on can come only from the note.
  await message.fill("");

  await page.evaluate(() => location.assign("#availabilities/query/activityid%3D102"));
  await getByTestId(page, "availabilities-slot-btn").first().click();
  const noteButton = page.getByRole("button", { name: /^Your note to the clinic/ });
  await noteButton.click();
  await page.getByRole("dialog").getByRole("textbox").fill("My tablets");
  await page.getByRole("dialog").getByRole("button", { name: "Save" }).click();
  await app.closeHiddenPageAndReturn(page);
  await noteButton.getByText("My tablets").waitFor();
  await app.hideAndReturn(page, 10);
  expect(await hasStoredText()).toBe(false);
});

test.each(["automatically", 'after a tap on "Try again now"'])(
  "an app that was started offline continues %s when the phone is online",
  async (trigger) => {
    const page = await app.open("#login", phone);
    // Runs before the app's own scripts at each load, so the app is offline from the start. The
    // getter reports online as soon as isBack exists on window.
    await page.addInitScript(() => {
      Object.defineProperty(navigator, "onLine", { get: () => "isBack" in window });
    });
    await page.goto(`${app.platform.url}/kiv/index.php?forceMobileApp=1#login`);
    const retryButton = page.getByRole("button", { name: "Try again now" });
    // A tap while the phone is still offline must keep the message and the button, and not leave
    // an empty page.
    await retryButton.click();
    await page.getByText("You are offline").waitFor();
    expect(await page.getByRole("button").count()).toBe(1);
    await page.evaluate(() => Object.assign(window, { isBack: true }));
    // Changing the getter fires no "online" event, so in the automatic case the app has to notice
    // the connection by itself as time passes.
    if (trigger === "automatically") await app.advanceTime(10);
    else await retryButton.click();
    await page.locator("input[type=password]").waitFor();
    await retryButton.waitFor({ state: "detached" });
  },
);
