/*
 * Checks in a real browser that the pages stay usable under conditions that the clinic or the
 * browser imposes: a pale colour, the clinic's own text and markup, another language, and a
 * translation that replaces text nodes. Settings go to the demo platform through
 * app.platform.control before the page opens, so that the first load already uses them. The tests
 * of browser translation call translatePage once the page is complete, then trigger an update and
 * check that the new text arrives.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { catalogue } from "../platform/demo/catalogue.ts";
import { demoPassword } from "../platform/demo/people.ts";
import { getContrast } from "../src/kit/theme/contrast.ts";
import { expectAccessibleWithoutOverflow, getByTestId, isVisibleOnScreen, phone, setUpBrowserTests } from "./setup.ts";

const app = setUpBrowserTests();

test("a patient books in Italian, and all controls are visible although the clinic's colour is pale", async () => {
  app.platform.control({ settings: { kiv_buttonBckgnd: "fff3a0" } });
  const page = await app.open("?lang=it#availabilities/query/activityid%3D102", phone);
  const slot = getByTestId(page, "availabilities-slot-btn").first();
  await slot.waitFor();
  await page.getByText("mercoledì 4 febbraio", { exact: true }).waitFor();
  await page.getByRole("button", { name: "Altri orari" }).first().waitFor();
  // The computed colour is text such as rgb(0, 128, 255), from which the pattern takes the three
  // numbers as strings.
  const rgbValues = await slot.evaluate((button) => getComputedStyle(button).borderTopColor.match(/\d+/g) ?? []);
  // Turns 0, 128 and 255 into #0080ff. Without the padding, 0 would become a single digit and the
  // colour would be too short.
  const borderColor = `#${rgbValues.map((value) => Number(value).toString(16).padStart(2, "0")).join("")}`;
  // WCAG asks for a contrast of at least 3 to 1 between the boundary of a control and its
  // surroundings. The pale colour of the clinic would not reach this on white if it were used
  // unchanged.
  expect(getContrast(borderColor, "#ffffff")).toBeGreaterThanOrEqual(3);
  await expectAccessibleWithoutOverflow(page);

  await slot.click();
  const form = page.getByRole("main");
  await form.getByRole("textbox").first().fill("patient@demo.example");
  await form.locator("input[type=password]").fill(demoPassword);
  await form.locator("input[type=password]").press("Enter");
  await getByTestId(page, "summary-book-btn").click();
  await page.getByText("Il suo appuntamento è prenotato.").waitFor();
  await page.getByRole("heading", { name: "mer 4 febbraio, 14:00" }).waitFor();
  // A patient who has just booked is not asked to confirm, and can cancel without scrolling.
  expect(await page.getByRole("button", { name: "Conferma la presenza" }).count()).toBe(0);
  // The box is measured from the top of the visible area, so y + height is the lower edge of the
  // button. With y = 600 and height = 48, the edge is at 648, which must not exceed the height of
  // the phone.
  const { y = 0, height = 0 } = (await getByTestId(page, "reservation-cancel").boundingBox()) ?? {};
  expect(y + height).toBeLessThanOrEqual(phone.height);
  await expectAccessibleWithoutOverflow(page);
});

test("on a phone the clinic's own text is visible below the app, and its fixed chat does not scroll with the page", async () => {
  const kivCustomBody = `<p>In an emergency call <a href="tel:118">118</a></p><div class="chat">Chat</div><div class="chat"></div>`;
  const kivCustomHeader = "<style>.chat { position: fixed }</style>";
  app.platform.control({ settings: { kivCustomBody, kivCustomHeader } });
  const page = await app.open("#search", phone);
  const phoneLink = page.getByRole("link", { name: "118" });
  await phoneLink.scrollIntoViewIfNeeded();
  expect(await isVisibleOnScreen(phoneLink)).toBe(true);
  // Both chat elements, even the empty one, must be direct children of the body. An ancestor with
  // a transform, for example, would make a fixed element scroll along with it.
  expect(await page.locator("body > .chat").count()).toBe(2);
});

test("the clinic's own text for a button also replaces the app's more specific texts, such as the one with the price", async () => {
  app.platform.control({ wording: { Search: "To the calendar", "Pay Now": "To the till" } });
  const page = await app.open("#search/activity/query/activityid%3D102");
  await page.getByRole("button", { name: "To the calendar", exact: true }).waitFor();
  // Only the part after # is replaced, so any query string in front of it remains.
  await page.goto(page.url().replace(/#.*/, "#login"));
  await app.signIn(page, "petra.lenz");
  await page.goto(page.url().replace(/#.*/, "#payment/pay/7201"));
  await page.getByRole("button", { name: "To the till", exact: true }).waitFor();
});

/**
 * Replaces all texts of the page by elements with the same text, as a browser does when it translates a page. React
 * still has the previous text nodes, which are no longer in the page.
 */
const translatePage = (page: Page) =>
  page.evaluate(() => {
    const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    const textNodes: Text[] = [];
    // Collects all text nodes before the first one is replaced. The walker continues from its
    // current node, so it would lose its way if that node had already left the page.
    while (walker.nextNode()) textNodes.push(walker.currentNode as Text);
    // Text that consists only of white space stays as it is.
    for (const textNode of textNodes.filter(({ data }) => data.trim())) {
      const outerElement = document.createElement("font");
      // appendChild returns the inner element, so the text goes into the inner of two nested font
      // elements.
      outerElement.appendChild(document.createElement("font")).textContent = textNode.data;
      textNode.replaceWith(outerElement);
    }
  });

test("after the browser has translated the booking page, the prices still follow the coupon and the payment mode", async () => {
  const page = await app.open("#availabilities/query/activityid%3D202");
  await getByTestId(page, "availabilities-slot-btn").first().click();
  await app.signIn(page);
  await page.getByPlaceholder("Coupon code").fill("WELCOME10");
  // Reads both texts again at each call, so that the same function serves for single checks and
  // for polling.
  const getPriceAndButton = () =>
    Promise.all(["summary-price", "summary-book-btn"].map((name) => getByTestId(page, name).innerText()));
  // The pattern uses \s because the space after the euro sign may be a non-breaking one.
  expect(await getPriceAndButton()).toEqual([expect.stringMatching(/€\s18/), expect.stringMatching(/pay €\s18$/)]);
  await translatePage(page);
  await getByTestId(page, "coupon-redeem").click();
  await page.getByRole("button", { name: "€ 16.20 - Pay online now" }).waitFor();
  expect(await getPriceAndButton()).toEqual([expect.stringMatching(/€\s16\.20/), expect.stringMatching(/€\s16\.20$/)]);
  // The coupon has made React write new texts, so the page is translated again before the next
  // change.
  await translatePage(page);
  await page.getByRole("button", { name: /Pay at the clinic/ }).click();
  // The coupon took 10 percent off 18 euros, which gives 16.20. Payment at the clinic shows 18
  // again, and the button no longer contains a price. Polling is needed because nothing else waits
  // for this update.
  await expect.poll(getPriceAndButton).toEqual([expect.stringMatching(/€\s18/), "Book"]);
});

test("after the browser has translated the page, a countdown and the month of a calendar still change", async () => {
  app.platform.control({ newSearch: true, settings: { kivSecondConfigurationTemplate: "" } });
  const page = await app.open("#login/forgot/username/patient@demo.example", phone);
  const countdown = page.getByRole("timer");
  await countdown.waitFor();
  await translatePage(page);
  // Read after the translation, so that a difference later on can only come from the countdown
  // itself.
  const translatedText = await countdown.innerText();
  await app.advanceTime(3);
  await expect.poll(() => countdown.innerText()).not.toBe(translatedText);

  await page.goto(page.url().replace(/#.*/, "#search/query/activityid%3D102"));
  await getByTestId(page, "criterion-dates").click();
  const month = page.locator(".date-criterion__month");
  // The filter is part of the locator, so this waits until the calendar shows the expected month,
  // not just until there is a calendar.
  await month.filter({ hasText: "February 2026" }).waitFor();
  await translatePage(page);
  await page.getByRole("button", { name: "Next month" }).click();
  await month.filter({ hasText: "March 2026" }).waitFor();
});

test("after the browser has translated the page, a visitor can still type a service with several synonyms, and sees the label of the chosen document", async () => {
  app.platform.control({ newSearch: true, settings: { kivSecondConfigurationTemplate: "" } });
  const bloodTest = catalogue(app.platform.clinic).activities.find(({ activityid }) => activityid === "801");
  // Changes the catalogue of the running platform before the page loads it. The new synonym shares
  // the beginning "blood s" with an existing one, so that both match the first input.
  bloodTest?.synonyms.push("Blood sugar");
  const page = await app.open("#search", phone);
  await getByTestId(page, "criterion-activities").click();
  const searchField = page.getByRole("combobox");
  await searchField.fill("blood s");
  await page.getByText("Blood sample, Blood sugar").waitFor();
  await translatePage(page);
  await searchField.fill("blood su");
  // The longer input "blood su" no longer matches "Blood sample". This text has to leave the page
  // even though translatePage has replaced the node that React knew.
  await page.getByText("Blood sample").waitFor({ state: "detached" });
  await page.getByText("Blood sugar").first().waitFor();

  await page.goto(page.url().replace(/#.*/, "#profile/register"));
  await page.getByRole("textbox", { name: /^Tax code/ }).waitFor();
  await translatePage(page);
  await page.getByRole("combobox", { name: /^Document/ }).selectOption("Passport");
  // The label of the text field follows the chosen document, so a label that React could not
  // update would fail here.
  await page.getByRole("textbox", { name: /^Passport/ }).waitFor();
});
