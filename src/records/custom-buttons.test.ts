/*
 * Checks how a custom button's setting and a token become the URL to open, and which data the
 * token request sends. The fake KIV reads `settings` and `isFromKEZ111` at each call, so a test
 * can change them between two expectations. Nothing resets them afterwards.
 */
import { describe, expect, it, vi } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { buildCustomButtonUrl, getCustomButtonToken } from "./custom-buttons.ts";

const settings: Record<string, unknown> = {};
let isFromKEZ111 = false;
const ajaxRest = vi.fn();
const KIV = fakeKiv({
  ajaxRest,
  getDbName: () => "clinic_one",
  isFromKEZ111: () => isFromKEZ111,
  config: {
    getInstanceConfig: (name: string) => settings[name],
    isMobile: () => false,
    // Mirrors the two formats: a text holds label and URL together, an object holds them as
    // fields.
    isOldCustomButton: () => typeof settings.reservationCustomButton !== "object",
  },
});

describe("a clinic's custom button", () => {
  it("adds a token to the URL from either format of its setting", () => {
    settings.reservationCustomButton = "Invoice#####https://clinic.example/invoice?a=1";
    settings.reservationCustomButton2 = { enabled: 1, url: "https://clinic.example/paper?b=2" };
    // The token "a&b" must arrive as "a%26b", otherwise its second half would start a new
    // parameter.
    const query = "&dbName=clinic_one&mobile=0&token=a%26b";
    const buildUrl = (button: "reservationCustomButton" | "reservationCustomButton2") =>
      buildCustomButtonUrl(KIV, button, { token: "a&b" });
    expect(buildUrl("reservationCustomButton")).toBe(`https://clinic.example/invoice?a=1${query}`);
    expect(buildUrl("reservationCustomButton2")).toBe(`https://clinic.example/paper?b=2${query}`);
    isFromKEZ111 = true;
    expect(buildUrl("reservationCustomButton2")).toBe(`https://clinic.example/paper?b=2${query}&auth_mode=from_kez111`);
    // Without the separator, splitting yields only a label, so there is no URL.
    settings.reservationCustomButton = "Invoice";
    expect(buildUrl("reservationCustomButton")).toBe("");
  });

  it("requests a token with the reason code of this button", async () => {
    ajaxRest.mockResolvedValue({ result: "OK", return: { token: "x", expiration: 1 } });
    await getCustomButtonToken(KIV, "reservationCustomButton", 7);
    await getCustomButtonToken(KIV, "reservationCustomButton2", 7);
    const sentData = ajaxRest.mock.calls.map(([{ ajax }]) => ajax.data);
    // Both arrays must have the same length, so this also proves that each call sent exactly one
    // request.
    expect(sentData).toMatchObject([{ entity: "Reservation", entity_id: 7, reason: 12 }, { reason: 24 }]);
  });
});
