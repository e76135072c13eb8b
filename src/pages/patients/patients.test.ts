/*
 * Checks the patients page from its routes down to the data it shows: which view a route opens,
 * who is let in, what the patient card contains, and which actions and payment notices an
 * appointment gets. The views are replaced by one shared spy, so the route tests look at arguments
 * and not at rendered pages. The other tests call the functions directly with a fake platform
 * object whose rights and settings are set for the case. Expected labels are mostly phrase keys.
 */
import { afterEach, beforeEach, expect, it, test, vi } from "vitest";
import { fakeKiv } from "../../core/testing.ts";
import { appRouter } from "../../framework/index.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import type { UserFields } from "../../records/user-fields.ts";
import { createAppointmentItem, splitPatientAppointments } from "./appointment-item.ts";
import { mergeQuery } from "./classic/merge-query.ts";
import { register } from "./index.ts";
import { buildPatientCard } from "./patient-card.ts";
import { patientsGuard } from "./patients-guard.ts";

/**
 * `vi.hoisted` creates the spy before the `vi.mock` factories run, as Vitest moves those above the
 * imports. All three views report to this one spy, so a test also notices if a second view opens.
 */
const showPage = vi.hoisted(() => vi.fn());
vi.mock("./console/show-console.tsx", () => ({
  showNewerConsole: (_: unknown, __: unknown, userid: unknown) => showPage("newer console", userid),
}));
vi.mock("./classic/show-classic-console.tsx", () => ({
  showClassicConsole: (_: unknown, __: unknown, query: unknown) => showPage("older console", query),
}));
vi.mock("./print/show-patient-appointment.ts", () => ({
  showPatientAppointment: (_: unknown, __: unknown, { querystring, id }: Record<string, unknown>) =>
    showPage("print page", querystring, id),
}));
vi.mock("../../staff/patient-strip.tsx", () => ({ initializePatientStrip: () => {} }));

const yes = () => true;
const no = () => false;

beforeEach(() => void vi.clearAllMocks());
// The router and the fake clock are global, so they would leak into the next test if left running.
afterEach(() => {
  appRouter.stop();
  vi.useRealTimers();
});

const encode = (text: string) => encodeURIComponent(text);

// With the older console, a `userid` from the start URL is appended to the query, so "&" and "7"
// give "&&userid=7", and the route is rewritten to the query form. With the newer console it takes
// precedence over the id in the route: 42 in the route and 7 in the URL open patient 7. The print
// page opens with either setting. A row without `expectedRoute` expects the route to stay as it
// was.
it.each<
  [
    route: string,
    isNewerConsoleEnabled: boolean,
    userid: string | undefined,
    expectedCall: unknown[],
    expectedRoute?: string,
  ]
>([
  ["patients/user/42", false, undefined, ["older console", "&userid=42"], `patients/query/${encode("&userid=42")}`],
  ["patients", false, undefined, ["older console", "&"], `patients/query/${encode("&")}`],
  ["patients/query/&", false, "7", ["older console", "&&userid=7"], `patients/query/${encode("&&userid=7")}`],
  ["patients/user/42", true, undefined, ["newer console", "42"]],
  ["patients/user/42", true, "7", ["newer console", "7"]],
  [`patients/query/${encode("&userid=42")}`, true, undefined, ["newer console", null], "patients"],
  ["patients/user/42/print/9", false, undefined, ["print page", "&userid=42", "9"]],
  [`patients/query/${encode("&userid=42")}/print/9`, true, undefined, ["print page", "&userid=42", "9"]],
])(
  "the route %s (newer console enabled: %s, userid in the start URL: %s) opens %j",
  (route, isNewerConsoleEnabled, userid, expectedCall, expectedRoute) => {
    const KIV = fakeKiv({
      log: vi.fn(),
      environment: "production",
      querystring: { userid },
      config: { getInstanceConfig: () => ({ patients: isNewerConsoleEnabled ? 1 : 0 }) },
      request: () => ({ reset: vi.fn() }),
      navigate: (to: string, options: object) => appRouter.navigate(to, options),
      // Runs actions at once, so the view has already been called when the assertions follow the
      // navigation.
      executeAction: (_: string, action: () => void) => action(),
    });
    register(KIV);
    KIV.start();
    appRouter.start("");
    appRouter.resetCurrentFragment();
    // Forgets calls made during start-up, because the assertion below expects exactly one call,
    // the one for the tested route.
    showPage.mockClear();
    appRouter.navigate(route, { trigger: true });
    expect(showPage.mock.calls).toEqual([expectedCall]);
    expect(appRouter.getCurrentFragment()).toBe(expectedRoute ?? route);
  },
);

// A row with `undefined` as its last value expects the guard to let the user in without any page
// change. The others expect a refusal together with exactly that redirect.
it.each([
  ["redirects a doctor to the agenda", { isBaseResourceLoggedIn: yes, isLoggedIn: yes }, ["agenda"]],
  [
    "redirects a visitor to the sign-in",
    {},
    ["login", null, { anchor: { page: "patients", route: "patients/user/42/print/9" } }],
  ],
  ["lets a visitor who has just booked open the page", { localStorage: { get: () => ({ resid: "9" }) } }, undefined],
  ["lets an operator open the page", { isLoggedIn: yes }, undefined],
])("%s", (_, members, expectedPageChange) => {
  const changePage = vi.fn();
  // The defaults describe a visitor who is not signed in and has booked nothing; each row
  // overrides what differs.
  const KIV = fakeKiv({
    changePage,
    isLoggedIn: no,
    isBaseResourceLoggedIn: no,
    localStorage: { get: () => undefined },
    getCurrentRoute: () => "patients/user/42/print/9",
    ...members,
  });
  expect(patientsGuard(KIV)).toBe(!expectedPageChange);
  expect(changePage.mock.calls).toEqual(expectedPageChange ? [expectedPageChange] : []);
});

/**
 * Builds a signed-in member of staff. `rights` answers questions about the user's own data fields,
 * `settings` those about the clinic's configuration. `members` is spread last and replaces whole
 * top-level members, so passing `config` would discard the settings.
 */
const createStaffKiv = (
  rights: Record<string, unknown> = {},
  settings: Record<string, unknown> = {},
  members: object = {},
) =>
  fakeKiv({
    isAdminLoggedIn: yes,
    isResourceLoggedIn: no,
    getLoggedUserId: () => "201",
    permanentLocalStorage: new Map(),
    getLoggedUserDataField: (name: string) => rights[name],
    config: {
      get: () => ({ en: "English" }),
      isPortalInstance: no,
      getInstanceConfig: (name: string) => settings[name],
      isSearchWidgetEnabled: (name: string) => name !== "insurances",
    },
    TM: { isMenuPageVisibileForUserRole: yes },
    ...members,
  });

/**
 * `privacy_promotions` is left out to get the "not given" text, in contrast to the 0 of
 * `privacy_review`, which means no. The `social_gender` "X" is no known code and must not appear
 * on the card.
 */
const patient: UserFields = {
  memberid: "42",
  fname: "Anna",
  phone: "1",
  hometel: "2",
  email: "a@b.example",
  gender: "F",
  social_gender: "X",
  language: "en",
  privacy: 1,
  privacy_review: 0,
  custom_1: "Dr. Who",
  custom_2: "1",
};
/**
 * The type decides the group: custom_2 is a consent and its "1" becomes "Yes", while custom_1 is
 * shown as entered. custom_0 is enabled, but the patient has no value for it, so it must be
 * missing from the result.
 */
const customFieldSettings = {
  customsLoginConfigurations: {
    custom_2: { enabled: 1, specific: "May call", properties: { type: 6 } },
    custom_1: { enabled: "1", specific: "Family doctor", properties: { type: 1 } },
    custom_0: { enabled: 1, specific: "Empty" },
  },
};

// For the doctor the phone numbers disappear and the email address stays. The empty settings of
// that row also mean that no custom fields are expected.
test.each<[string, object, Record<string, unknown>, string]>([
  [
    "the front desk",
    {},
    customFieldSettings,
    "Mobile=1 Home Telephone=2 Email=a@b.example Gender=Kiv Gender Female Language=English " +
      "Privacy: accepted=Yes Privacy Promotions=Privacy Not Given Privacy Review=No May call=Yes Family doctor=Dr. Who",
  ],
  [
    "a doctor who may not see telephone numbers",
    { isResourceLoggedIn: yes },
    {},
    "Email=a@b.example Gender=Kiv Gender Female Language=English " +
      "Privacy: accepted=Yes Privacy Promotions=Privacy Not Given Privacy Review=No",
  ],
])("the patient card shows %s only permitted data", (_, members, settings, expected) => {
  const { infos } = buildPatientCard(createStaffKiv({}, settings, members), patient);
  // Flattens the groups into one line, so the expected text checks the order of groups and entries
  // as well as their content.
  const entries = infos.flatMap(({ values }) => values.map(({ title, value }) => `${title}=${value}`));
  expect(entries.join(" ")).toBe(expected);
});

test("splits appointments by the clinic's local time, and offers only permitted actions", () => {
  // At this moment it is 23:30 in UTC, later than all the start times below. A split by UTC
  // instead of the clinic's time zone would put the whole list in the past.
  vi.useFakeTimers({ now: new Date("2026-06-15T23:30:00Z") });
  const settings = { dateFormat: "us", timeFormat: 24, timeZone: "America/Bogota" };
  const rights = { is_operator_allowed_to_cancel_reservations: 1, is_operator_allowed_to_reschedule_reservations: 1 };
  const createReservation = (
    resid: string,
    startTime: string,
    otherFields: ReservationFields = {},
  ): ReservationFields => ({
    resid,
    start_date: "06/15/2026",
    startTime,
    is_pending: 0,
    is_reschedulable: 1,
    ...otherFields,
  });
  // The clinic's local time is 18:30.
  const list = [
    createReservation("late", "20:00", { is_pending: 4 }),
    createReservation("offer", "19:30", { replaceable_resid: "late" }),
    createReservation("soon", "19:00"),
    createReservation("over", "18:00"),
    createReservation("first", "08:00"),
  ];
  // Writes each appointment as its id and the letters of its permitted actions: m for reschedule,
  // c for cancel, b for book again. The bar separates future from past.
  const describeActions = (KIV: ReturnType<typeof createStaffKiv>) => {
    const { future, past } = splitPatientAppointments(KIV, list);
    const describeItem = (isPast: boolean) => (reservation: ReservationFields) => {
      const { resid, isReschedulable, isCancellable, isBookable } = createAppointmentItem(KIV, reservation, isPast);
      return `${resid}:${isReschedulable ? "m" : ""}${isCancellable ? "c" : ""}${isBookable ? "b" : ""}`;
    };
    return [...future.map(describeItem(false)), "|", ...past.map(describeItem(true))].join(" ");
  };
  // Future appointments run from the earliest on and past ones from the latest back, whatever the
  // order of the list. "late" has `is_pending` 4 and can only be booked again, although it still
  // lies ahead.
  expect(describeActions(createStaffKiv(rights, settings))).toBe("soon:mc offer:c late:b | over:b first:b");
  // Without the two operator rights, rescheduling and cancelling vanish, but booking again
  // remains.
  expect(describeActions(createStaffKiv({}, settings))).toBe("soon: offer: late:b | over:b first:b");
  // Booking again depends on access to the search page, so it disappears for every appointment
  // here while the other actions stay.
  const kivWithoutSearch = createStaffKiv(rights, settings, { TM: { isMenuPageVisibileForUserRole: no } });
  expect(describeActions(kivWithoutSearch)).toBe("soon:mc offer:c late: | over: first:");
});

test("shows a payment as submitted before the platform has confirmed it", () => {
  // The record's `ownerid` equals the id of the signed-in user in `createStaffKiv`, and its key
  // names reservation 7.
  const paidRecord = { step: "paid", ownerid: "201", startedAt: Date.now() };
  const pendingPayments = new Map([["payments_under_way", { "reservation/7": [paidRecord] }]]);
  const KIV = createStaffKiv({}, { dateFormat: "eu" }, { permanentLocalStorage: pendingPayments });
  const reservation = {
    start_date: "15/06/2026",
    startTime: "09:00",
    is_pending: 1,
    payment_required: 2,
    payment_status: 0,
  };
  // Both appointments have the same unpaid fields. Only 7 has a stored payment record, so 8 shows
  // what the tag would be without one.
  const tags = ["7", "8"].map((resid) => createAppointmentItem(KIV, { ...reservation, resid }, false).tags[0]);
  expect(tags).toEqual(["APPOINTMENT_STATUS_TAG_PAYMENT_SUBMITTED", "APPOINTMENT_STATUS_TAG_PAYMENT_PENDING"]);
});

// Each row changes some fields of an appointment that costs 50 and has no advance payment. The
// last value is the phrase key of the notice, or `undefined` for no notice.
test.each<[string, ReservationFields, string | undefined]>([
  ["that was not paid online says so", { payment_status: null }, "Kiv Not Paid Online"],
  [
    "with a started online payment says that the payment is awaited",
    { payment_status: "0" },
    "Kiv Online Payment Awaited",
  ],
  // For appointments that staff have booked, no payment has been started.
  [
    "that staff have booked says that it was not paid online",
    { payment_status: "0", creator_profile: "2" },
    "Kiv Not Paid Online",
  ],
  ["with a submitted payment has no payment notice", { payment_status: 1 }, undefined],
  ["that was paid has no payment notice", { payment_status: 2 }, undefined],
  // The status tag already says that the payment is pending.
  [
    "that must be paid in advance has no payment notice",
    { payment_status: 0, is_pending: 1, payment_required: 2 },
    undefined,
  ],
  [
    "that must be paid before a deadline shows this deadline",
    { payment_status: 0, is_pending: 1, payment_required: 2, created: 1781510000 },
    "Kiv Pay Deadline",
  ],
  ["that requires no payment has no payment notice", { payment_required: 0 }, undefined],
])("an appointment %s", (_, fields, payment) => {
  // The fixed clock is one day before the appointment and, with `created` read as Unix seconds,
  // 400 seconds after the booking in the deadline row. The results therefore do not depend on the
  // day of the test run.
  vi.useFakeTimers({ now: new Date("2026-06-15T08:00:00Z") });
  const reservationPaymentPolicy = { patientCancellationIfNotPaidWithin: { enabled: 1, advance: 24 } };
  const KIV = createStaffKiv({}, { dateFormat: "eu", price: 1, reservationPaymentPolicy });
  const baseReservation = {
    start_date: "16/06/2026",
    startTime: "09:00",
    activityPrice: "50",
    payment_method: "adyen",
  };
  // `fields` comes last, so a row can override the defaults, such as `is_pending` 0.
  const reservation = { ...baseReservation, resid: "7", is_pending: 0, payment_required: 1, ...fields };
  expect(createAppointmentItem(KIV, reservation, false).payment).toBe(payment);
});

// Changed parameters keep their place, "search" survives untouched, and the "@" in the new id is
// encoded as "%40".
test("mergeQuery keeps the parameters that are not changed", () => {
  expect(mergeQuery("&userid=7&pastRes=1&search=x", { userid: "42@clinic", pastRes: 0 })).toBe(
    "&userid=42%40clinic&pastRes=0&search=x",
  );
  // Starting from a bare "&", new parameters are appended without doubling the separator.
  expect(mergeQuery("&", { userid: 42, pastRes: 1 })).toBe("&userid=42&pastRes=1");
});
