import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { getCheckinCodeInfo } from "./checkin-code.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { isPayButtonVisible } from "./reservation-payment.ts";

const NOW = new Date(2026, 5, 15, 12, 0);
let settings: Record<string, unknown>;
let user: Record<string, unknown>;
let isPortal: boolean;
let isFromKEZ111: boolean;
const KIV = fakeKiv({
  getDbName: () => "clinic_one",
  isFromKEZ111: () => isFromKEZ111,
  getLoggedUser: () => ({ isUserCertified: () => user.certified === 1 }),
  getLoggedUserDataField: (name: string) => user[name],
  config: {
    getInstanceConfig: (name: string) => settings[name],
    isExternalUserAllowed: () => false,
    isPortalInstance: () => isPortal,
    isMobile: () => false,
    getAccessPointConfig: () => ({ checkincode_image: "https://clinic.example/code?x=1" }),
  },
});

beforeEach(() => {
  vi.useFakeTimers({ now: NOW });
  settings = { price: 1, dateFormat: "eu" };
  user = { certified: 1 };
  isPortal = false;
  isFromKEZ111 = false;
});
afterEach(() => void vi.useRealTimers());

const payable: ReservationFields = {
  start_date: "15/06/2026",
  startTime: "12:01",
  activityPrice: "50",
  payment_method: "adyen",
  payment_required: 1,
  is_pending: 0,
};

describe("the pay button", () => {
  const toApprove = { is_pending: "1", payment_required: "2" };
  const payableCases: [string, ReservationFields][] = [
    ["an approved appointment", {}],
    ["one confirmed by the patient with its payment open", { is_pending: 2, payment_status: "0" }],
    ["one to approve that has to be paid first", toApprove],
    ["one that the clinic's system has taken over", { ...toApprove, payment_with_sincro: 1, legacyid: "L1" }],
  ];
  const unpayableCases: [string, ReservationFields][] = [
    ["one to approve with an optional payment", { is_pending: 1 }],
    ["one that waits for the clinic's system", { ...toApprove, payment_with_sincro: 1 }],
    ["a paid one", { payment_status: 2 }],
    ["one without price", { activityPrice: "0" }],
    ["one that is free", { activityPrice: "0.00" }],
    ["one whose insurance hides prices", { insurance_isHiddenPrice: 1 }],
    ["one whose insurance pays", { insurance_payment_disabled: "1" }],
    ["a method in other letters", { payment_method: "Adyen" }],
    ["one that began a minute ago", { startTime: "11:59" }],
    ["an earlier time that is only offered", { replaceable_resid: "7" }],
    ["a cancelled one that was never paid", { ...toApprove, is_pending: 3, payment_with_sincro: 1, legacyid: "L1" }],
  ];
  it.each(payableCases)("is offered for %s", (_, fields) => {
    expect(isPayButtonVisible(KIV, { ...payable, ...fields })).toBe(true);
  });
  it.each(unpayableCases)("is hidden for %s", (_, fields) => {
    expect(isPayButtonVisible(KIV, { ...payable, ...fields })).toBe(false);
  });
  it("depends on who the patient is", () => {
    isFromKEZ111 = true;
    expect(isPayButtonVisible(KIV, payable)).toBe(false);
    settings.kez111Buttons = { print_reservation: { pay_button: "1" } };
    expect(isPayButtonVisible(KIV, payable)).toBe(true);
    user.certified = 0;
    expect(isPayButtonVisible(KIV, payable)).toBe(false);
  });
});

describe("the check-in code", () => {
  const appointmentWithCode = { ...payable, resid: "7@other", checkin_code: "1234567890" };
  const getCodeInfo = (fields: ReservationFields, showCheckinCode: number | string) =>
    getCheckinCodeInfo(
      KIV,
      { ...appointmentWithCode, ...fields },
      { showCheckinCode, checkinCodeType: "1", checkinMsgDesktop: "Scan" },
    );

  it.each([
    [0, {}, {}, false, false],
    ["1", {}, {}, true, false],
    [2, {}, {}, false, true],
    [2, { payment_status: 1 }, {}, true, false],
    [2, { payment_method: "cash" }, {}, false, false],
    [3, {}, {}, false, true],
    [3, {}, { user_payment: { user_paymentid: 1 } }, true, false],
    [4, { payment_status: 2 }, {}, false, false],
    [1, { checkin_disabled: "1" }, {}, false, false],
    [1, { insurance_checkin_disabled: 1 }, {}, false, false],
    [1, {}, { checkin_disabled: 1 }, false, false],
    [1, { checkin_code: "" }, {}, false, false],
  ] as const)(
    "mode %s with %o for the user %o: shown %s, pay first %s",
    (mode, fields, person, visibility, payBefore) => {
      Object.assign(user, person);
      expect(getCodeInfo(fields, mode)).toMatchObject({ visibility, payBefore, type: 1 });
    },
  );

  it("has an image, or is the clinic's number after the check-in", () => {
    const imageUrl = "https://clinic.example/code?x=1&dbName=clinic_one&checkin_code=1234567890&target_dbName=";
    expect(getCodeInfo({}, 1)).toMatchObject({ msg: "Scan", checkincode_image_url: `${imageUrl}clinic_one` });
    isPortal = true;
    expect(getCodeInfo({}, 1).checkincode_image_url).toBe(`${imageUrl}other`);
    expect(getCodeInfo({ resid: 7 }, 1).checkincode_image_url).toBe(imageUrl);
    expect(getCodeInfo({ checkin_info: { code: "A12", description: "Room 4" } }, 1)).toMatchObject({
      type: 2,
      checkin_code_displayed: "A12",
      msg: "Room 4",
      checkincode_image_url: null,
    });
  });

  it("has a smaller font the longer it is", () => {
    const sizes = [10, 11, 20, 21].map((length) => getCodeInfo({ checkin_code: "x".repeat(length) }, 1));
    expect(sizes.map((codeInfo) => codeInfo.checkin_code_displayed_size)).toEqual(["2.4em", "2em", "2em", "1.2em"]);
  });
});
