/*
 * Checks when an appointment offers the pay button and what its check-in code looks like. Both
 * groups share one fake `KIV`, which reads the mutable variables `settings`, `user`, `isPortal`
 * and `isFromKEZ111`. A test sets up its situation by changing these and by spreading fields over
 * an appointment that can be paid. `beforeEach` restores the variables, so no change reaches the
 * next test.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { getCheckinCodeInfo } from "./checkin-code.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { isPayButtonVisible } from "./reservation-payment.ts";

/**
 * Months count from 0, so 5 is June. The start "15/06/2026" at "12:01" is thus one minute ahead,
 * and "11:59" is one minute past.
 */
const NOW = new Date(2026, 5, 15, 12, 0);
let settings: Record<string, unknown>;
let user: Record<string, unknown>;
let isPortal: boolean;
let isFromKEZ111: boolean;
/**
 * The members are functions, so they read the variables at the time of the call. Plain values
 * would be fixed here, before `beforeEach` has assigned anything.
 */
const KIV = fakeKiv({
  getDbName: () => "clinic_one",
  isFromKEZ111: () => isFromKEZ111,
  getLoggedUser: () => ({ isUserCertified: () => user.certified === 1 }),
  getLoggedUserDataField: (name: string) => user[name],
  config: {
    getInstanceConfig: (name: string) => settings[name],
    // With false here, `isOnlinePaymentBarred` depends on `user.certified` alone.
    isExternalUserAllowed: () => false,
    isPortalInstance: () => isPortal,
    isMobile: () => false,
    getAccessPointConfig: () => ({ checkincode_image: "https://clinic.example/code?x=1" }),
  },
});

beforeEach(() => {
  vi.useFakeTimers({ now: NOW });
  // New objects are needed because tests add keys to `settings` and `user`.
  settings = { price: 1, dateFormat: "eu" };
  user = { certified: 1 };
  isPortal = false;
  isFromKEZ111 = false;
});
afterEach(() => void vi.useRealTimers());

const payableAppointment: ReservationFields = {
  start_date: "15/06/2026",
  startTime: "12:01",
  activityPrice: "50",
  payment_method: "adyen",
  payment_required: 1,
  is_pending: 0,
};

describe("the pay button", () => {
  // The value "2" is the compulsory payment, which alone lets an unapproved appointment be paid.
  // With `payment_with_sincro` the state no longer counts, and `legacyid` decides instead.
  const unapproved = { is_pending: "1", payment_required: "2" };
  const payableCases: [string, ReservationFields][] = [
    ["an approved appointment", {}],
    ["an unpaid appointment that the patient has confirmed", { is_pending: 2, payment_status: "0" }],
    ["an unapproved appointment that must be paid in advance", unapproved],
    [
      "an unapproved appointment that is in the clinic's own system",
      { ...unapproved, payment_with_sincro: 1, legacyid: "L1" },
    ],
  ];
  // Most cases change one field to fail one condition. The cancelled appointment also has a
  // `legacyid`, because otherwise it would be refused for waiting for the clinic's system and the
  // cancellation check would go untested.
  const unpayableCases: [string, ReservationFields][] = [
    ["an unapproved appointment with an optional payment", { is_pending: 1 }],
    ["an unapproved appointment that is not in the clinic's own system yet", { ...unapproved, payment_with_sincro: 1 }],
    ["a paid appointment", { payment_status: 2 }],
    ["an appointment without a price", { activityPrice: "0" }],
    ["an appointment that is free of charge", { activityPrice: "0.00" }],
    ["an appointment whose insurance hides prices", { insurance_isHiddenPrice: 1 }],
    ["an appointment for which the insurance pays", { insurance_payment_disabled: "1" }],
    ["a payment method with a capital letter", { payment_method: "Adyen" }],
    ["an appointment that began a minute ago", { startTime: "11:59" }],
    ["an offered earlier appointment", { replaceable_resid: "7" }],
    [
      "a cancelled appointment that was never paid",
      { ...unapproved, is_pending: 3, payment_with_sincro: 1, legacyid: "L1" },
    ],
  ];
  it.each(payableCases)("is offered for %s", (_, fields) => {
    expect(isPayButtonVisible(KIV, { ...payableAppointment, ...fields })).toBe(true);
  });
  it.each(unpayableCases)("is hidden for %s", (_, fields) => {
    expect(isPayButtonVisible(KIV, { ...payableAppointment, ...fields })).toBe(false);
  });
  it("is shown to users of the clinic's own booking page only if it is enabled there and their identity was checked", () => {
    isFromKEZ111 = true;
    // The same appointment is payable elsewhere, so the missing `kez111Buttons` setting hides the
    // button.
    expect(isPayButtonVisible(KIV, payableAppointment)).toBe(false);
    settings.kez111Buttons = { print_reservation: { pay_button: "1" } };
    expect(isPayButtonVisible(KIV, payableAppointment)).toBe(true);
    user.certified = 0;
    expect(isPayButtonVisible(KIV, payableAppointment)).toBe(false);
  });
});

describe("the check-in code", () => {
  // In a portal, the part of `resid` after the "@" becomes the `target_dbName` of the code's
  // image.
  const appointmentWithCode = { ...payableAppointment, resid: "7@other", checkin_code: "1234567890" };
  const getCodeInfo = (fields: ReservationFields, showCheckinCode: number | string) =>
    getCheckinCodeInfo(
      KIV,
      { ...appointmentWithCode, ...fields },
      { showCheckinCode, checkinCodeType: "1", checkinMsgDesktop: "Scan" },
    );

  // The columns after the title are the clinic's setting, fields of the appointment, fields of the
  // user, and the expected `visibility` and `payBefore`. Both are false if a payment is required
  // but cannot be made online, as with "cash".
  it.each([
    ["is hidden if the clinic never shows it", 0, {}, {}, false, false],
    ["is shown if the clinic always shows it", "1", {}, {}, true, false],
    ["requires a payment first if the clinic shows it after the payment", 2, {}, {}, false, true],
    ["is shown after a required payment", 2, { payment_status: 1 }, {}, true, false],
    ["is hidden if the required payment is not possible online", 2, { payment_method: "cash" }, {}, false, false],
    ["requires a payment first if the patient has stored no payment card", 3, {}, {}, false, true],
    [
      "is shown before the payment if the patient has stored a payment card",
      3,
      {},
      { user_payment: { user_paymentid: 1 } },
      true,
      false,
    ],
    ["is hidden if the clinic's setting is unknown", 4, { payment_status: 2 }, {}, false, false],
    ["is hidden if the appointment does not allow the check-in", 1, { checkin_disabled: "1" }, {}, false, false],
    ["is hidden if the insurance does not allow the check-in", 1, { insurance_checkin_disabled: 1 }, {}, false, false],
    ["is hidden if the user may not check in", 1, {}, { checkin_disabled: 1 }, false, false],
    ["is hidden if the appointment has no code", 1, { checkin_code: "" }, {}, false, false],
  ] as const)("%s", (_, showCheckinCode, fields, userFields, visibility, payBefore) => {
    // Merges into the user from `beforeEach`, so `certified: 1` stays.
    Object.assign(user, userFields);
    expect(getCodeInfo(fields, showCheckinCode)).toMatchObject({ visibility, payBefore, type: 1 });
  });

  it("has an image, and is replaced by the clinic's number after the check-in", () => {
    const imageUrl = "https://clinic.example/code?x=1&dbName=clinic_one&checkin_code=1234567890&target_dbName=";
    expect(getCodeInfo({}, 1)).toMatchObject({ msg: "Scan", checkincode_image_url: `${imageUrl}clinic_one` });
    isPortal = true;
    expect(getCodeInfo({}, 1).checkincode_image_url).toBe(`${imageUrl}other`);
    // Without an "@" there is no clinic to name, so the address ends with an empty
    // `target_dbName`.
    expect(getCodeInfo({ resid: 7 }, 1).checkincode_image_url).toBe(imageUrl);
    // The clinic's number takes precedence over the configured type 1 and the message "Scan".
    expect(getCodeInfo({ checkin_info: { code: "A12", description: "Room 4" } }, 1)).toMatchObject({
      type: 2,
      checkin_code_displayed: "A12",
      msg: "Room 4",
      checkincode_image_url: null,
    });
  });

  it("has a smaller font the longer it is", () => {
    // The lengths lie on both sides of the two limits: up to 10 characters, up to 20, and longer.
    const sizes = [10, 11, 20, 21].map((length) => getCodeInfo({ checkin_code: "x".repeat(length) }, 1));
    expect(sizes.map((codeInfo) => codeInfo.checkin_code_displayed_size)).toEqual(["2.4em", "2em", "2em", "1.2em"]);
  });
});
