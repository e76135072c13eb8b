import { act, cleanup, fireEvent, screen, waitFor } from "@testing-library/react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { RequestOptions } from "../../../core/requests/request-types.ts";
import { fakeKiv, windowStore } from "../../../core/testing.ts";
import type { PolicySubscription } from "../../../records/policy.ts";
import { start } from "../policy-select/index.ts";
import { pictureInFrame } from "./capture.ts";
import { fitness } from "./list.tsx";

const card = (fields: Partial<PolicySubscription> = {}): PolicySubscription => ({
  policy_subscriptionid: "1",
  insuranceid: "50",
  insurance_title: "Salus",
  holder: "Ana",
  number: "12345678",
  card_auth_digit_number: 8,
  card_auth_image_upload: 2,
  ...fields,
});

let cards: PolicySubscription[];
let unmount: (() => void) | undefined;

beforeEach(() => {
  cards = [card()];
  document.body.innerHTML = '<div id="qv-policy-number-select"></div>';
});
afterEach(() => {
  act(() => unmount?.());
  cleanup();
  vi.unstubAllGlobals();
});

/** The dialog as the profile opens it. */
async function open() {
  const KIV = fakeKiv({
    getLoggedUserId: () => 7,
    localStorage: windowStore({}, "7"),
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
    ajaxRest: async ({ searchPath }: RequestOptions) => ({
      result: "OK",
      return: { results: searchPath === "insurances" ? [] : cards },
    }),
  });
  await act(async () => {
    unmount = start(KIV, "5");
  });
}
const button = (name: string | RegExp) => screen.findByRole("button", { name });
const press = async (name: string | RegExp) => fireEvent.click(await button(name));

it("opens with fresh cards each time, never twice, and goes with its page", async () => {
  await open();
  await button(/^Salus - Ana/);
  cards = [card({ holder: "Leo" })];
  await open();
  await button(/^Salus - Leo/);
  expect(screen.getAllByRole("dialog")).toHaveLength(1);
  act(() => void window.dispatchEvent(new HashChangeEvent("hashchange")));
  expect(screen.queryByRole("dialog")).toBeNull();

  cards = [];
  await open();
  await press("Cancel");
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
});

it("offers an expired card nothing but its deletion", async () => {
  cards = [card({ is_expired: 1 })];
  await open();
  await press(/^Salus - Ana/);
  await button("KIV Button Delete Policy");
  expect(screen.queryByRole("button", { name: "KIV Take Card Photos" })).toBeNull();
  expect(screen.queryByRole("button", { name: "KIV Button Update Policy" })).toBeNull();
});

const IPHONE = "Mozilla/5.0 (iPhone; CPU iPhone OS 17_0 like Mac OS X) AppleWebKit/605.1.15";
it.each([
  ["is refused", Object.assign(new Error(), { name: "NotAllowedError" }), "", /Stream User Denied/],
  ["is missing", Object.assign(new Error(), { name: "NotFoundError" }), "", /^Kiv No Camera/],
  ["cannot be reached", undefined, `${IPHONE} Version/17.0 Safari/604.1`, /^KIV Browser Not Supported/],
  ["cannot be reached by this phone's browser", undefined, `${IPHONE} CriOS/120.0 Safari/604.1`, /iOS Browser/],
])("tells that the camera %s, and goes back to the card", async (_, failure, userAgent, text) => {
  const mediaDevices = failure && { getUserMedia: () => Promise.reject(failure) };
  vi.stubGlobal("navigator", { ...navigator, userAgent, mediaDevices });
  await open();
  await press(/^Salus - Ana/);
  await press("KIV Take Card Photos");
  expect((await screen.findByRole("alert")).textContent).toMatch(text);
  await press("Kiv Policy Back To Card");
  expect(screen.getByLabelText<HTMLInputElement>(/Kiv Policy Number/).value).toBe("12345678");
});

it("lets go of a camera that is granted after its view was left", async () => {
  const stop = vi.fn();
  let grant = (_: unknown) => {};
  const getUserMedia = () =>
    new Promise((resolve) => {
      grant = resolve;
    });
  vi.stubGlobal("navigator", { ...navigator, userAgent: "", mediaDevices: { getUserMedia } });
  await open();
  await press(/^Salus - Ana/);
  await press("KIV Take Card Photos");
  await press("Close");
  await act(async () => grant({ getTracks: () => [{ stop }] }));
  expect(stop).toHaveBeenCalled();
});

it.each([
  ["fit", { front_img_filename: "f", rear_img_filename: "r" }],
  ["incomplete", {}],
  ["unfit", { is_expired: 1 }],
  ["unfit", { insuranceid: "51" }],
  ["unfit", { number: "1" }],
] as const)("finds a card %s for the booking when it is %o", (expected, fields) => {
  expect(fitness(card(fields), { insuranceid: "50" })).toBe(expected);
});

it("photographs what is seen in the frame, however the picture fills the screen", () => {
  const place = { left: 0, top: 100, width: 360, height: 400 };
  const frame = { left: 20, top: 200, width: 320, height: 200 };
  expect(pictureInFrame(frame, place, { width: 360, height: 400 })).toEqual({ ...frame, top: 100 });
  // Twice as large as its place, and cut off left and right.
  expect(pictureInFrame(frame, place, { width: 1000, height: 800 })).toEqual({
    left: 180,
    top: 200,
    width: 640,
    height: 400,
  });
});
