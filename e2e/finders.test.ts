/*
 * Drives the pages for finding doctors, locations and prescriptions in a real browser, from the
 * first list up to a booking. The shared app object opens pages, signs users in, moves time on and
 * controls the platform behind the app, so a test can change settings or let chosen calls fail.
 * Most steps wait for a text or an address before the next action, because the lists load after
 * the page has opened. Order matters around these controls: a failure has to be set up before the
 * click or reload that should meet it.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { getResponseItems } from "../src/core/platform-data.ts";
import {
  expectAccessibleWithoutOverflow,
  getByTestId,
  measureTypingCpuTime,
  phone,
  setUpBrowserTests,
  viewports,
} from "./setup.ts";

const app = setUpBrowserTests();

const getMain = (page: Page) => page.getByRole("main");
/**
 * Searches only the main area, so links of the same name in a header or menu do not count. Taking
 * the first match avoids Playwright's error when an action finds several elements.
 */
const getLink = (page: Page, name: string) => getMain(page).getByRole("link", { name }).first();
const getBookButton = (page: Page) => page.getByRole("button", { name: "Book an appointment" });

test.each(viewports)(
  "on %s a patient finds a doctor by name and books an appointment with this doctor",
  async (_, viewport) => {
    const page = await app.open("#find_doctor", viewport);
    await getLink(page, "Dr. Elena Marchetti").waitFor();
    await expectAccessibleWithoutOverflow(page);
    const nameField = page.getByPlaceholder("Doctor's name");
    // The text differs from "Dr. Tomás Herrera" in case, accent and word order, and "HERR" is only
    // the start of a name. Exactly one doctor must still be found.
    await nameField.fill("HERR tomas");
    await page.getByRole("heading", { name: "Doctors found: 1" }).waitFor();
    await getLink(page, "Dr. Tomás Herrera").click();
    await page.waitForURL(/#find_doctor\/resource\/307$/);
    await page.getByRole("tab", { name: "Reviews" }).click();
    await page.getByRole("tabpanel").getByText("GIORGIO").first().waitFor();
    await expectAccessibleWithoutOverflow(page);

    await page.goBack();
    // The typed text has to survive the visit to the doctor's page, so that the patient returns to
    // the same filtered list.
    await expect.poll(() => nameField.inputValue()).toBe("HERR tomas");
    await getLink(page, "Dr. Tomás Herrera").click();
    await getBookButton(page).click();
    await page.waitForURL(/#search\/resource\/query\//);
    await page.getByRole("button", { name: /^Which service/ }).click();
    await page.getByRole("option", { name: /Visual field test$/ }).click();
    await page.getByRole("button", { name: "See available times" }).click();
    // The query inside the route is percent-encoded, so resourceid=307 appears as
    // resourceid%3D307. This shows that the chosen doctor was carried from the doctor's page
    // through the search to the slots.
    await page.waitForURL(/#availabilities\/query\/.*resourceid%3D307/);
    await getByTestId(page, "availabilities-slot-btn").first().click();
    await app.signIn(page);
    await getByTestId(page, "summary-book-btn").click();
    await page.waitForURL(/reservations\/userid\/1001\/print\/\d+/);
    await getMain(page).getByText("Dr. Tomás Herrera").first().waitFor();
  },
);

test("favourite doctors are listed in their own section, and the heart shows the saved state", async () => {
  const page = await app.open("#login", phone);
  await app.signIn(page);
  // Replaces everything from the first "#" and keeps the rest of the address. A change of only the
  // fragment does not reload the page, so the running app stays signed in.
  await page.goto(page.url().replace(/#.*/, "#find_doctor/resource/302"));
  const favouriteButton = page.getByRole("button", { name: "Favourite" });
  await favouriteButton.waitFor();
  // The first attempt to save fails. Once the button is no longer busy, it must show the unsaved
  // state again and not the state the patient hoped for.
  app.platform.control({ fail: [{ match: "POST users/1001/_favorite" }] });
  await favouriteButton.click();
  await expect.poll(() => favouriteButton.getAttribute("aria-busy")).toBeNull();
  expect(await favouriteButton.getAttribute("aria-pressed")).toBe("false");
  // A double click must count as one change. If both clicks toggled the heart, it would end at
  // "false" again.
  await favouriteButton.dblclick();
  await expect.poll(() => favouriteButton.getAttribute("aria-pressed")).toBe("true");
  await page.goto(page.url().replace(/#.*/, "#find_doctor"));
  const favourites = page.getByRole("region", { name: "Your favourites" }).getByRole("link");
  await expect.poll(() => favourites.count()).toBe(3);
  await getLink(page, "Doctors you have seen").click();
  await getLink(page, "Dr. Paolo Ferrante").waitFor();
  // The patient's first appointment with Dr. Moretti is later today, so she has not seen him yet.
  expect(await getLink(page, "Dr. Luca Moretti").count()).toBe(0);
});

test.each(viewports)(
  "on %s the nearest location is found on the map, with the keyboard, and in a list",
  async (_, viewport) => {
    const page = await app.open("#find_doctor", viewport);
    await getLink(page, "Doctors by place").waitFor();
    // Permission and position belong to the browser context, which exists once the page is open.
    // Both are set before the route changes to the locations, so the position is available when
    // the map opens.
    await page.context().grantPermissions(["geolocation"]);
    await page.context().setGeolocation({ latitude: 45.41, longitude: 11.87 });
    await page.goto(page.url().replace(/#.*/, "#find_location"));
    // press() focuses the marker and sends the key without a mouse click, which checks that the
    // map can be used with the keyboard.
    await page.getByRole("button", { name: "Tre Tigli Padova" }).press("Enter");
    await page.getByRole("dialog").getByText("Corso Stazione 21, Padova").waitFor();
    await expectAccessibleWithoutOverflow(page);

    await page.getByPlaceholder("Search near an address").fill("mazzini");
    // The arrow key moves to the first suggestion for the address and Enter accepts it. The button
    // with the full address then confirms the choice.
    await page.keyboard.press("ArrowDown");
    await page.keyboard.press("Enter");
    await page.getByRole("button", { name: "Via Mazzini, 37121 Verona, Italy" }).waitFor();

    await page.getByRole("button", { name: "List", exact: true }).click();
    await page.waitForURL(/#find_location\/list$/);
    const locationLinks = page.locator("#list_areas a");
    await expect
      .poll(() => locationLinks.first().innerText())
      .toContain("Tre Tigli Padova\nCorso Stazione 21, Padova\n1.1 km");
    await page.getByPlaceholder("Name, street or town").fill("VERONA");
    await expect.poll(() => locationLinks.count()).toBe(2);
    await expectAccessibleWithoutOverflow(page);
    await getLink(page, "Tre Tigli Borgo").click();
    await page.waitForURL(/#find_location\/area\/2$/);
    await page.getByText("Five minutes on foot").waitFor();
    await expectAccessibleWithoutOverflow(page);
    await page.goBack();
    // Two links instead of the full list show that the text "VERONA" still filters the list after
    // going back.
    await expect.poll(() => locationLinks.count()).toBe(2);
    await getLink(page, "Tre Tigli Borgo").click();
    await getBookButton(page).click();
    await page.waitForURL(/#search\/area\/query\/.*areaid/);
  },
);

test("going back does not return to an empty list of doctors, and failed reviews can be loaded again", async () => {
  // A link to a location or doctor that the clinic no longer has opens the list with a message.
  const page = await app.open("#find_location/area/99", phone);
  await page.getByText("The place you were looking for is not available here.").waitFor();
  await getLink(page, "Tre Tigli Borgo").waitFor();
  await page.goto(page.url().replace(/#.*/, "#find_doctor/resource/999"));
  await page.waitForURL(/#find_doctor$/);
  await page.getByText("The doctor you were looking for is not available here.").waitFor();
  await getLink(page, "Doctors by specialty").click();
  // The first rule answers with result "OK" and no doctors, so the app sees a successful but empty
  // search. The rule for reviews has no answer of its own and stands for a call that fails.
  app.platform.control({
    fail: [{ match: "GET resources", answer: { result: "OK", return: { results: [] } } }, { match: "review" }],
  });
  await getLink(page, "Cardiology").click();
  await page.getByText("Nothing found.").waitFor();
  await page.waitForURL(/#find_doctor$/);
  // The empty result has sent the app back to the start of the doctor search. One step back must
  // lead to the specialties; if the empty list had stayed in the history, the patient would land
  // there and be sent away again.
  await page.goBack();
  await page.waitForURL(/#find_doctor\/typologies$/);
  app.platform.control({ fail: [{ match: "GET resources" }] });
  await getLink(page, "Dermatology").click();
  await page.getByText("The booking service is not available").waitFor();
  await page.getByRole("button", { name: "Try again" }).click();
  await getLink(page, "Dr. Sofia Lindqvist").waitFor();
  await page.goto(page.url().replace(/#.*/, "#find_doctor"));
  await getLink(page, "Dr. Paolo Ferrante").click();
  await page.getByRole("tab", { name: "Reviews" }).click();
  await page.getByRole("button", { name: "Try again" }).click();
  await page.getByRole("tabpanel").getByText("GIORGIO").first().waitFor();
});

test("the app waits only once for a device that does not report its position", async () => {
  const page = await app.open("#find_doctor", phone);
  await getLink(page, "Doctors by place").waitFor();
  await page.evaluate(() => {
    // Keeps the app's callback on the window and calls neither it nor an error callback, so the
    // request for a position stays open. The test can answer it later through reportPosition.
    const getCurrentPosition = (onPosition: PositionCallback) =>
      void Object.assign(window, { reportPosition: onPosition });
    // navigator.geolocation is a read-only property, so a plain assignment would not replace it.
    // The replacement lasts only until the page is reloaded, which is why the route is changed
    // through the hash in the same step.
    Object.defineProperty(navigator, "geolocation", { value: { getCurrentPosition } });
    window.location.hash = "find_location/list";
  });
  await page.getByText("Loading").first().waitFor();
  // Moves time on so that the app stops waiting for the position and shows the list without it.
  await app.advanceTime(10);
  await getLink(page, "Tre Tigli Borgo").click();
  await getBookButton(page).waitFor();
  await page.goBack();
  // Time is not moved on for this second visit. The list has to appear within 8 seconds although
  // the device has still not answered.
  await getLink(page, "Tre Tigli Borgo").waitFor({ timeout: 8000 });

  // If the device reports its position later, the next list uses the position.
  await page.evaluate(() => {
    const coords = { latitude: 45.4408, longitude: 10.9945 };
    (window as unknown as { reportPosition(position: object): void }).reportPosition({ coords });
  });
  // The position arrived while the list was open, so the test leaves the list and comes back to
  // get a new one, which must now be sorted by distance.
  await getLink(page, "Tre Tigli Borgo").click();
  await getBookButton(page).waitFor();
  await page.goBack();
  await page.getByText("Nearest first").waitFor();
});

test("all locations are listed by name if the device reports no position or the map cannot be loaded", async () => {
  const page = await app.open("#find_location", phone);
  await getLink(page, "Tre Tigli Borgo").waitFor();
  const locationLinks = page.locator("#map_view a");
  expect(await locationLinks.count()).toBe(4);
  await locationLinks.last().click();
  await page.waitForURL(/#find_location\/area\//);
  await page.goBack();
  // The box is measured from the top of the visible area. A value below the screen height means
  // that the list has returned to the scroll position of the last link. While the link is missing,
  // the value is undefined and the poll tries again.
  await expect.poll(async () => (await locationLinks.last().boundingBox())?.y).toBeLessThan(phone.height);
  app.platform.control({ fail: [{ match: "google-maps.js", times: 0 }] });
  // The map script was loaded with the first page, so only a reload asks for it again and meets
  // the failure.
  await page.reload();
  await page.getByText("The map cannot be shown at the moment.").waitFor();
  await page.getByText("In alphabetical order").waitFor();
  expect(await page.locator("#list_areas a").allInnerTexts()).toHaveLength(4);
  await expectAccessibleWithoutOverflow(page);
  // A clinic without an API key for maps has no map, so there is no error message.
  app.platform.control({ settings: { mapsScript: {} } });
  await page.reload();
  await page.getByText("In alphabetical order").waitFor();
  expect(await page.getByText("The map cannot be shown").count()).toBe(0);
});

test.each(viewports)(
  "on %s a wrong prescription number is reported, and booked services cannot be booked again",
  async (_, viewport) => {
    app.platform.control({ settings: { kivSecondConfigurationTemplate: "prescription" } });
    const page = await app.open("#login", viewport);
    await app.signIn(page);
    await page.goto(page.url().replace(/#.*/, "#search"));
    await page.getByRole("link", { name: "By prescription" }).click();
    await page.waitForURL(/#prescriptions$/);
    const codeField = page.getByLabel("Prescription code");
    await codeField.fill("050A0000");
    await page.getByLabel("ID number").fill("RNLNNA84D52L781X");
    const searchButton = page.getByRole("button", { name: "Search", exact: true });
    await searchButton.click();
    await page.getByText("No prescription has this number.").waitFor();
    await expectAccessibleWithoutOverflow(page);
    // The rejected code stays in the field, so the patient can correct it instead of typing it
    // again.
    expect(await codeField.inputValue()).toBe("050A0000");

    // The only prescribed service is selected automatically, with the insurance for prescriptions.
    await codeField.fill("050A00987654321");
    await searchButton.click();
    await getMain(page).getByText("Dermatology visit").waitFor();
    await getMain(page).getByText("Regional health service").waitFor();
    // The patient can choose another service instead, which is paid with the usual insurance.
    await page.getByRole("button", { name: "Clear" }).last().click();
    await getMain(page).getByText("Salus Mutua").waitFor();
    await page.getByRole("button", { name: /^Which service/ }).click();
    // Cardiology is not on the prescription. Its appearance shows that the choice is no longer
    // limited to the prescribed service.
    await page.getByRole("option", { name: "Cardiology" }).waitFor();
    // A link to free slots uses the usual insurance as well.
    await page.goto(page.url().replace(/#.*/, "#availabilities/query/activityid%3D301"));
    await page.getByText("Salus Mutua", { exact: true }).waitFor();
    await page.goto(page.url().replace(/#.*/, "#prescriptions"));
    // The button shows that the app still remembers the first prescription, although the patient
    // has looked at slots without it in the meantime.
    await page.getByRole("button", { name: "Use another prescription" }).click();

    await page.getByLabel("ID number").fill("RNLNNA84D52L781X");
    await codeField.fill("050A00246813579");
    await searchButton.click();
    const getServiceButton = (name: string) => getMain(page).getByRole("button", { name });
    await getServiceButton("Eye examination").waitFor();
    expect(await getServiceButton("Eye examination").isDisabled()).toBe(true);
    // After a reload the prescription must still be there, and the booked service must still be
    // marked as booked.
    await page.reload();
    await expect
      .poll(() => getServiceButton("Eye examination").innerText())
      .toBe("Eye care: Eye examination\nBooked already");
    await expectAccessibleWithoutOverflow(page);
    await getServiceButton("Follow-up visit").click();
    await page.getByRole("button", { name: "See available times" }).click();
    await page.waitForURL(/#availabilities\/query\/.*activityid%3D102/);
    await getByTestId(page, "availabilities-slot-btn").first().click();
    await page.getByText("The prescription is for Anna Rinaldi.").waitFor();
    await getByTestId(page, "summary-book-btn").click();
    // A booking can end on the page for printing or on the payment page, and both mean that it was
    // accepted.
    await page.waitForURL(/print\/\d+|payment\/pay/);
    await page.goto(page.url().replace(/#.*/, "#prescriptions"));
    // The service booked a moment ago must be locked as well, not only the one that was booked
    // before the test.
    await expect.poll(() => getServiceButton("Follow-up visit").isDisabled()).toBe(true);
  },
);

test("a search for a relative keeps the relative as the patient, with or without a prescription", async () => {
  app.platform.control({ settings: { kivSecondConfigurationTemplate: "prescription" } });
  const page = await app.open("#login", phone);
  await app.signIn(page);
  await page.goto(page.url().replace(/#.*/, "#search/activity/query/userid%3D1002"));
  await page.getByRole("link", { name: "By prescription" }).click();
  await page.getByRole("button", { name: "Search without a prescription" }).click();
  // Going to the prescriptions and back without using one must not lose the relative: userid=1002
  // has to be in the new route too.
  await page.waitForURL(/#search\/activity\/query\/.*userid%3D1002/);
  await page.getByRole("link", { name: "By prescription" }).click();
  await page.getByLabel("Prescription code").fill("050A00987654321");
  await page.getByLabel("ID number").fill("RNLLEO16P03L781K");
  await page.getByRole("button", { name: "Search", exact: true }).click();
  // The lookahead checks for a service number without consuming text, so activityid may stand
  // before or after userid in the route. The digit after %3D makes sure that the service was
  // really filled in from the prescription.
  await page.waitForURL(/#search\/activity\/query\/(?=.*activityid%3D\d).*userid%3D1002/);
});

test("a user who signs in with somebody else's prescription has to choose the patient", async () => {
  app.platform.control({ settings: { kivSecondConfigurationTemplate: "prescription" } });
  const page = await app.open("#search", phone);
  await page.getByRole("link", { name: "By prescription" }).click();
  await page.getByLabel("Prescription code").fill("050A00987654321");
  await page.getByLabel("ID number").fill("RNLNNA84D52L781X");
  await page.getByRole("button", { name: "Search", exact: true }).click();
  await page.getByRole("button", { name: "See available times" }).click();
  await getByTestId(page, "availabilities-slot-btn").first().click();
  // The search was made without signing in, so the app learns only now that the user is not the
  // person on the prescription. It must not choose a patient by itself, and booking stays disabled
  // until someone is chosen.
  await app.signIn(page, "jacopo.villa");
  await page.getByText("Please choose the person named on the prescription.").waitFor();
  expect(await getByTestId(page, "summary-book-btn").isDisabled()).toBe(true);
  await page.getByText("Jacopo Villa").click();
  await page.getByText("The prescription belongs to another patient. You are booking without it.").waitFor();
  expect(await getByTestId(page, "summary-book-btn").isEnabled()).toBe(true);
});

test("a list of 2,000 doctors reacts to typing without delay, also on a slow phone", async () => {
  // Starts on a location's page so that the route handler below is in place before the list of
  // doctors is opened.
  const page = await app.open("#find_location/area/1", phone);
  await getBookButton(page).waitFor();
  await page.getByText("Back to places").click();
  await page.waitForURL(/#find_location\/(map|list)$/);
  await page.route("**/resources?*", async (route) => {
    // Fetches the real answer first, so the fields around the results keep the shape that the app
    // expects.
    const responseBody = await (await route.fetch()).json();
    const [doctor] = getResponseItems<{ resourceName: string }>(responseBody.return);
    // Each copy gets its own number from 1 to 2000 for both ids, since copies of one doctor would
    // otherwise share them. The spread makes separate objects, so the names can be changed one by
    // one.
    const manyDoctors = Array.from({ length: 2000 }, (_, id) => ({ ...doctor, machid: id + 1, resourceid: id + 1 }));
    for (const doctorRecord of manyDoctors) doctorRecord.resourceName = `Dr. José Number ${doctorRecord.machid}`;
    await route.fulfill({ json: { ...responseBody, return: { results: manyDoctors } } });
  });
  await page.goto(page.url().replace(/#.*/, "#find_doctor"));
  await page.getByRole("heading", { name: "All doctors" }).waitFor();
  const letters = ["j", "jo", "jos", "jose", "jose 1", "jose 19", "jose 199"];
  const cpuTimePerText = await measureTypingCpuTime(page, page.getByPlaceholder("Doctor's name"), letters);
  // "jose" also matches "José", and "199" may stand anywhere in the number: 199, 1199 and 1990 to
  // 1999 make 12 doctors. The wait also confirms that the list has caught up with the last text
  // typed.
  await page.getByRole("heading", { name: "Doctors found: 12" }).waitFor();
  // A slow phone has a quarter of this speed. The limit includes a reserve for a busy machine.
  expect(cpuTimePerText).toBeLessThan(50);
});
