import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { fakeKiv, windowStore } from "../../../core/testing.ts";
import { extendPhrases } from "../../../phrases/translator.ts";
import { cancellationReasons } from "../../../records/cancellation-reasons.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { createReservationsStore } from "../store.ts";
import { cancel } from "./cancel.tsx";
import { cancellationText, carryOutCancellation } from "./cancellation.ts";

const ajaxRest = vi.fn();
const alert = vi.fn();
let settings: Record<string, unknown>;
const KIV = fakeKiv({
  ajaxRest,
  log: vi.fn(),
  environment: "production",
  isAdminLoggedIn: () => false,
  isFromKEZ111: () => false,
  getLoggedUserId: () => "1",
  localStorage: windowStore({}, "1"),
  config: { getInstanceConfig: (name: string) => settings[name], getCurrencySymbol: () => "€" },
});
KIV.commands.setHandlers({ "KIV:alert": alert });

const phrases = {
  "Kiv Total Refund Within Dialog": "within %{0} %{1} %{2} %{3}",
  "Kiv Refund Time 0 Dialog": "always %{0} %{1}",
  "Kiv Refund Percent 0 Dialog": "nothing",
  "Delete Bundle Confirmation": "and %{0} others",
};

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 5, 15, 12, 0) });
  vi.clearAllMocks();
  settings = { dateFormat: "eu", timeFormat: 24 };
  extendPhrases(phrases);
});
afterEach(() => void vi.useRealTimers());

const refund_cancel_policy = [
  { cancellation_advance: "48", refund_percent: 100 },
  { cancellation_advance: "24", refund_percent: 50 },
  { cancellation_advance: "0", refund_percent: 0 },
];
const paid: ReservationFields = {
  start_date: "16/06/2026",
  startTime: "18:00",
  price_end: "80.90",
  payment_status: 5,
  onlineReservationPaymentRefund: 1,
  refund_cancel_policy,
};

it.each<[string, ReservationFields, string]>([
  ["with cents and the deadline", paid, "within 50 €\u00a040.45 15/06/2026 18:00"],
  ["without money back", { ...paid, startTime: "06:00" }, "nothing"],
  ["without a payment", { ...paid, payment_status: null }, '<div class="qv-text-bold">Delete?</div>'],
  ["paid at the clinic", { ...paid, payment_mode: 5 }, "KIV Patient Manual Refund Policy"],
  ["of a set", { bundle_set_info: [{}, {}, {}] }, "and 2 others"],
  ["by request", { deferred_cancel_enabled: 2 }, "Deferred Email Canc Alert"],
  [
    "on the clinic's page",
    { deferred_cancel_enabled: 2, deferred_cancel_url: "clinic.example" },
    "Deferred Url Canc Alert",
  ],
])("tells what a cancellation means: %s", (_, reservation, text) => {
  expect(cancellationText(KIV, reservation)).toBe(text);
});

it("of one that was booked with others says that all are cancelled, beside what becomes of the money of each", () => {
  extendPhrases({ "Kiv Cancelled Too Paid": "%{0} too", "Kiv Cancelled Too Refund": "with %{0}" });
  const set = { bundle_setid: "S1", bundle_set_info: [{}, {}] };
  const mine = { ...paid, ...set, resid: "1", activityTitle: "X-ray" };
  const unpaid = { ...mine, resid: "2", payment_status: null };
  const elsewhere = { ...mine, resid: "3", bundle_setid: "S2" };
  const known = [mine, unpaid, elsewhere];
  expect([mine, unpaid].map((one) => cancellationText(KIV, one, known).split("<br><br>"))).toEqual([
    ["within 50 €\u00a040.45 15/06/2026 18:00", "and 1 others"],
    ["X-ray too with €\u00a040.45", "and 1 others"],
  ]);
});

it("says that an earlier time which was offered in its place stays booked", () => {
  extendPhrases({ "Wait Swap Offer Stays": "%{0} stays" });
  const offered = { resid: "8", replaceable_resid: "7", is_pending: 0, start_date: "16/06/2026", startTime: "09:00" };
  const texts = [{ resid: "7" }, { resid: "9" }].map((one) => cancellationText(KIV, one, [offered]));
  expect(texts.map((text) => /16 June, 09:00 stays$/.test(text))).toEqual([true, false]);
});

it("names the deadline as the clinic's clock shows it", () => {
  settings = { ...settings, timeZone: "America/New_York" };
  expect(cancellationText(KIV, { ...paid, startTime: "17:00" })).toBe("within 50 €\u00a040.45 15/06/2026 17:00");
});

it.each([
  [24, "16/06/2026", "11:00", false],
  [24, "16/06/2026", "13:00", true],
  ["0", "15/06/2026", "12:01", true],
])(
  "with %s hours of notice, an appointment on %s at %s can be cancelled: %s",
  (advance, start_date, startTime, can) => {
    settings = { ...settings, resCancelMinAdvance: advance };
    const ask = vi.fn();
    cancel.run?.({ KIV, reservation: { start_date, startTime }, ask } as never);
    expect([ask.mock.calls.length, alert.mock.calls.length]).toEqual(can ? [1, 0] : [0, 1]);
  },
);

it.each([
  ["accepted", { result: "OK" }, "success"],
  ["accepted without a word", {}, "success"],
  ["refused", { result: "ERROR", msg: "No" }, "danger"],
  ["without an answer", { result: "ERROR", exception: "NO_ANSWER", msg: "Not reachable" }, "warning"],
])("a request to cancel that is %s is told as it is", async (_, answer, type) => {
  ajaxRest.mockResolvedValue(answer);
  const { dispatch } = createReservationsStore(KIV);
  const reservation = { resid: "5", activityid: "3", deferred_cancel_enabled: 2 };
  await dispatch(carryOutCancellation(KIV, reservation, ""));
  expect(ajaxRest.mock.calls[0]?.[0]).toMatchObject({
    searchPath: "activities/3/_apprequest",
    ajax: { options: { method: "POST" }, data: { request_type: "cancel_request", resid: "5" } },
  });
  expect(alert).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ type }));
});

it("offers the clinic's reasons, common ones in their place, and none after a refusal", async () => {
  const own = [{ value: "1", label: "Ill" }];
  const answers = [{ result: "OK", return: own }, { result: "OK", return: [] }, { result: "ERROR" }];
  for (const answer of answers) ajaxRest.mockResolvedValueOnce(answer);
  expect(await cancellationReasons(KIV)).toEqual(own);
  expect((await cancellationReasons(KIV)).map(({ value }) => value)).toEqual(
    [...Array(11).keys()].map((n) => `Cancel ${n}`),
  );
  expect(await cancellationReasons(KIV)).toEqual([]);
});
