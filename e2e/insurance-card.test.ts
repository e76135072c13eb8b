/*
 * Plays the choice of an insurance card on the booking summary: picking a stored card, adding one
 * for a relative, photographing a card that lacks photos, and an operator who must name the
 * patient first. Each test starts with `openSummary`, which leads from a free slot through the
 * sign-in to the summary, and then works on the card field and its dialog. The dialog disappearing
 * is the sign that a choice was accepted, after which the field shows the card's number.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { expectAccessibleWithoutOverflow, type phone, setUpBrowserTests, viewports } from "./setup.ts";

const app = setUpBrowserTests();

const CASSA_VENETA_ID = 5;
const AURORA_ID = 7;

const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name });
const cardField = (page: Page) => page.locator(".js-open-insurance-dialog button").first();
const getPersonOption = (page: Page, name: string) => page.getByRole("option", { name });
const dialog = (page: Page) => page.getByRole("dialog");

/** Opens the summary of an appointment with this insurance, in a clinic that stores insurance cards. */
async function openSummary(viewport: typeof phone, insuranceid: number, userName: "patient" | "operator" = "patient") {
  app.platform.control({ settings: { kivAllowPatientsManagePolicySubscriptions: 1 } });
  // The criteria are one encoded part of the route: `%3D` stands for `=` and `%26` for `&`, so an
  // `insuranceid` of 5 reads `activityid=102&insuranceid=5`.
  const page = await app.open(`#availabilities/query/activityid%3D102%26insuranceid%3D${insuranceid}`, viewport);
  await page.locator('[data-e2eid="availabilities-slot-btn"]').first().click();
  await app.signIn(page, userName);
  await cardField(page).waitFor();
  return page;
}

/** Simulates a camera that shows a white card. */
const simulateCamera = (page: Page) =>
  page.evaluate(() => {
    const canvas = Object.assign(document.createElement("canvas"), { width: 640, height: 480 });
    // Paints again every 50 ms because a canvas stream yields a new frame only when the canvas is
    // painted. That matches the 20 frames a second requested below.
    setInterval(() => {
      const context = canvas.getContext("2d");
      if (context) context.fillStyle = "white";
      context?.fillRect(0, 0, 640, 480);
    }, 50);
    navigator.mediaDevices.getUserMedia = async () => canvas.captureStream(20);
  });

test.each(viewports)(
  "on %s a patient chooses a stored card, and books for a relative with the relative's new card",
  async (_, viewport) => {
    const page = await openSummary(viewport, CASSA_VENETA_ID);
    await cardField(page).click();
    await button(page, /AU-2205/).waitFor();
    await expectAccessibleWithoutOverflow(page);
    // `force` skips the check that the button is enabled, so the click is really tried on a card
    // that does not suit this insurance. The dialog that stays open shows that nothing was chosen.
    await button(page, /AU-2205/).click({ force: true });
    expect(await dialog(page).count()).toBe(1);
    await button(page, /40028831/).click();
    await dialog(page).waitFor({ state: "detached" });
    expect(await cardField(page).innerText()).toContain("40028831");

    await getPersonOption(page, "Leo Rinaldi").click();
    await cardField(page).getByText("Choose a card").waitFor();
    await cardField(page).click();
    await page.getByLabel("Name on the card").fill("Leo Rinaldi");
    expect(await page.getByText("40028831").count()).toBe(0);
    await page.getByLabel("Card number").fill("5550001");
    // Reloads before anything is saved: the half-filled form has to survive it. The poll below
    // allows for fields that are filled in only after the dialog has appeared.
    await page.reload();
    await cardField(page).click();
    await expect.poll(() => page.getByLabel("Card number").inputValue()).toBe("5550001");
    expect(await page.getByLabel("Name on the card").inputValue()).toBe("Leo Rinaldi");
    await button(page, "Save card").click();
    // 5550001 has seven characters, one too few.
    await page.getByText("The number must have exactly 8 characters.").waitFor();
    await expectAccessibleWithoutOverflow(page);
    // Types the number with a space, as it is printed on the card.
    await page.getByLabel("Card number").selectText();
    await page.keyboard.insertText("5550 0011");
    await button(page, /Valid until/).click();
    // In the next month, the 15th lies in the future whatever today's date is.
    await button(page, "Next month").click();
    await button(page, /^15 /).click();
    await button(page, "Save card").click();
    await dialog(page).waitFor({ state: "detached" });
    expect(await cardField(page).innerText()).toContain("55500011");

    await page.locator('[data-e2eid="summary-book-btn"]').click();
    await page.waitForURL(/reservations\/.*print\/\d+/);
    const bookingRequest = app.platform.log().find(({ call }) => call === "POST reservations");
    expect(bookingRequest).toMatchObject({
      result: "OK",
      body: expect.stringMatching(/insurance_card_number\W+55500011/),
    });
    // The booking must carry the relative's id, although the other patient is the one signed in.
    expect(bookingRequest?.body).toMatch(/userid\W+1002/);
  },
);

test.each(viewports)(
  "on %s a patient adds the missing photos of a card, which is then selected for the booking",
  async (_, viewport) => {
    const page = await openSummary(viewport, AURORA_ID);
    await simulateCamera(page);
    await cardField(page).click();
    await button(page, /Add photos to use this card/).click();
    await button(page, "Take photos of the card").click();
    for (const side of ["1. Front of the card", "2. Back of the card"]) {
      await page.getByText(side).waitFor();
      await expectAccessibleWithoutOverflow(page);
      // The name matches as a part of a label, so this would also find "Take photos of the card"
      // if that button were still on the page.
      await button(page, "Take photo").click();
      await button(page, "Continue").click();
    }
    await page.getByRole("img", { name: "Back of the card" }).waitFor();
    await expectAccessibleWithoutOverflow(page);
    await button(page, "Save photos").click();
    await dialog(page).waitFor({ state: "detached" });
    expect(await cardField(page).innerText()).toContain("AU-2205");
  },
);

test.each(viewports)("on %s an operator has to choose the patient before the card", async (_, viewport) => {
  const page = await openSummary(viewport, CASSA_VENETA_ID, "operator");
  await cardField(page).click();
  await page.getByText("Please choose the patient first.").waitFor();
  await expectAccessibleWithoutOverflow(page);
  await page.getByPlaceholder(/^Find a patient/).fill("Rinaldi");
  await page.getByText("Anna Rinaldi").first().click();
  await page.getByText("Please choose the patient first.").waitFor({ state: "detached" });
  await cardField(page).click();
  await button(page, /40028831/).click();
  await dialog(page).waitFor({ state: "detached" });
  expect(await cardField(page).innerText()).toContain("40028831");
});
