/*
 * Tests the card dialog through its real entry point, start, with a fake KIV whose requests are
 * answered from the storedCards variable. Most cases open the dialog, click buttons by their
 * visible names and check what appears. The camera is replaced by stubbing navigator, which has to
 * happen before the click that opens the camera view. Two pure functions, getCardUsability and
 * getFramedArea, are tested directly without the dialog.
 */
import { act, cleanup, fireEvent, screen, waitFor } from "@testing-library/react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { RequestOptions } from "../../../core/requests/request-types.ts";
import { createTestWindowStore, fakeKiv } from "../../../core/testing.ts";
import type { PolicySubscription } from "../../../records/insurance-card.ts";
import { start } from "../policy-select/index.ts";
import { getFramedArea } from "./get-framed-area.ts";
import { getCardUsability } from "./list.tsx";

/**
 * The default number has 8 characters, matching card_auth_digit_number, so a test makes the card
 * incomplete just by overriding the number with "1".
 */
const createCard = (fields: Partial<PolicySubscription> = {}): PolicySubscription => ({
  policy_subscriptionid: "1",
  insuranceid: "50",
  insurance_title: "Salus",
  holder: "Ana",
  number: "12345678",
  card_auth_digit_number: 8,
  card_auth_image_upload: 2,
  ...fields,
});

/**
 * Read at the time of each request, so a test can replace the list between two openings.
 */
let storedCards: PolicySubscription[];
let unmount: (() => void) | undefined;

beforeEach(() => {
  storedCards = [createCard()];
  document.body.innerHTML = '<div id="qv-policy-number-select"></div>';
});
afterEach(() => {
  // Unmounts inside act, so React finishes its cleanup before the next test replaces the body. The
  // call is optional because some tests never open the dialog.
  act(() => unmount?.());
  cleanup();
  vi.unstubAllGlobals();
});

/** Opens the dialog with the insurance cards, as the page of the profile does. */
async function openDialog() {
  const KIV = fakeKiv({
    getLoggedUserId: () => 7,
    localStorage: createTestWindowStore({}, "7"),
    isKioskKiv: () => false,
    querystring: {},
    constants: {},
    config: {
      get: () => undefined,
      isMobile: () => false,
      isInIFrame: () => false,
      isOldLauncher: () => false,
      isNewLauncher: () => false,
      getInstanceConfig: () => undefined,
    },
    toggleCloseButtonLauncherEmbedded: () => {},
    destroyInsuranceCardNumberSelect: () => unmount?.(),
    // The search for insurers finds nothing, and any other request gets the stored cards, whatever
    // its path.
    ajaxRest: async ({ searchPath }: RequestOptions) => ({
      result: "OK",
      return: { results: searchPath === "insurances" ? [] : storedCards },
    }),
  });
  await act(async () => {
    // Replaces the previous unmount function without calling it. A second opening therefore relies
    // on start to remove the first dialog, which the first test checks.
    unmount = start(KIV, "5");
  });
}
const findButton = (name: string | RegExp) => screen.findByRole("button", { name });
const clickButton = async (name: string | RegExp) => fireEvent.click(await findButton(name));

it("the dialog loads the cards each time it opens, never opens twice, and closes when the page changes", async () => {
  await openDialog();
  await findButton(/^Salus - Ana/);
  // Another holder shows that the second opening loads the cards again instead of reusing the
  // earlier ones.
  storedCards = [createCard({ holder: "Leo" })];
  await openDialog();
  await findButton(/^Salus - Leo/);
  expect(screen.getAllByRole("dialog")).toHaveLength(1);
  act(() => void window.dispatchEvent(new HashChangeEvent("hashchange")));
  expect(screen.queryByRole("dialog")).toBeNull();

  storedCards = [];
  await openDialog();
  await clickButton("Cancel");
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
});

it("lets the user delete an expired card, but not change it", async () => {
  storedCards = [createCard({ is_expired: 1 })];
  await openDialog();
  await clickButton(/^Salus - Ana/);
  // Waiting for this button first proves that the card's view is there, so the absence checks
  // below cannot pass merely because nothing has rendered yet.
  await findButton("KIV Button Delete Policy");
  expect(screen.queryByRole("button", { name: "KIV Take Card Photos" })).toBeNull();
  expect(screen.queryByRole("button", { name: "KIV Button Update Policy" })).toBeNull();
});

const IPHONE_USER_AGENT = "Mozilla/5.0 (iPhone; CPU iPhone OS 17_0 like Mac OS X) AppleWebKit/605.1.15";
it.each([
  ["is not allowed", Object.assign(new Error(), { name: "NotAllowedError" }), "", /Stream User Denied/],
  ["is missing", Object.assign(new Error(), { name: "NotFoundError" }), "", /^Kiv No Camera/],
  [
    "is not supported by the browser",
    undefined,
    `${IPHONE_USER_AGENT} Version/17.0 Safari/604.1`,
    /^KIV Browser Not Supported/,
  ],
  [
    "is not supported by this browser on an iPhone",
    undefined,
    `${IPHONE_USER_AGENT} CriOS/120.0 Safari/604.1`,
    /iOS Browser/,
  ],
])("explains that the camera %s, and returns to the card", async (_, cameraError, userAgent, expectedText) => {
  // Rows without a camera error leave mediaDevices undefined, which imitates a browser without
  // camera support. The others have a getUserMedia that rejects with the given error.
  const mediaDevices = cameraError && { getUserMedia: () => Promise.reject(cameraError) };
  vi.stubGlobal("navigator", { ...navigator, userAgent, mediaDevices });
  await openDialog();
  await clickButton(/^Salus - Ana/);
  await clickButton("KIV Take Card Photos");
  expect((await screen.findByRole("alert")).textContent).toMatch(expectedText);
  await clickButton("Kiv Policy Back To Card");
  // The number is still in the form, so the detour through the camera view has not emptied it.
  expect(screen.getByLabelText<HTMLInputElement>(/Kiv Policy Number/).value).toBe("12345678");
});

it("stops a camera that starts after the user has left its view", async () => {
  const stopTrack = vi.fn();
  // Filled in once the dialog asks for the camera. The test thereby decides when access is
  // granted.
  let grantAccess = (_: unknown) => {};
  const getUserMedia = () =>
    new Promise((resolve) => {
      grantAccess = resolve;
    });
  vi.stubGlobal("navigator", { ...navigator, userAgent: "", mediaDevices: { getUserMedia } });
  await openDialog();
  await clickButton(/^Salus - Ana/);
  await clickButton("KIV Take Card Photos");
  await clickButton("Close");
  // Access arrives only after the view was closed, so the code under test has to stop the stream's
  // tracks itself.
  await act(async () => grantAccess({ getTracks: () => [{ stop: stopTrack }] }));
  expect(stopTrack).toHaveBeenCalled();
});

it.each([
  ["with photos of both sides can be used", "fit", { front_img_filename: "f", rear_img_filename: "r" }],
  ["without photos must be completed", "incomplete", {}],
  ["that has expired cannot be used", "unfit", { is_expired: 1 }],
  ["of another insurance cannot be used", "unfit", { insuranceid: "51" }],
  ["with an incomplete number cannot be used", "unfit", { number: "1" }],
] as const)("for a booking, a card %s", (_, expectedUsability, fields) => {
  // The booking asks for insurance "50", the default of createCard, so each row differs from a
  // matching card only in the fields it names.
  expect(getCardUsability(createCard(fields), { insuranceid: "50" })).toBe(expectedUsability);
});

// In the second case the scale is 800 / 400 = 2, so 360 * 2 = 720 of the 1000 picture pixels are
// visible and 140 are cut off on each side. That gives left 140 + 20 * 2 = 180, top (200 - 100) *
// 2 = 200, width 640 and height 400.
it("photographs only the area inside the frame", () => {
  const videoBox = { left: 0, top: 100, width: 360, height: 400 };
  const frameBox = { left: 20, top: 200, width: 320, height: 200 };
  expect(getFramedArea(frameBox, videoBox, { width: 360, height: 400 })).toEqual({ ...frameBox, top: 100 });
  // The picture is twice as large as the video element, and cut off on the left and right.
  expect(getFramedArea(frameBox, videoBox, { width: 1000, height: 800 })).toEqual({
    left: 180,
    top: 200,
    width: 640,
    height: 400,
  });
});
