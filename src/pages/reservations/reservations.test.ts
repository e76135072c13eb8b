/*
 * Tests the reservations pages from the outside: routing and access, the order of the lists,
 * payment texts and prices, repeated bookings, addresses, notes and document rights. Most tests
 * build a fake KIV with only the settings and members that a case needs, pass it to the real
 * function with a small reservation, and compare the result. The routing test goes further and
 * runs the real router with both page views replaced by one recording mock. That mock, the router,
 * the clock and a window global are shared state, so they are reset around the tests that use
 * them.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createTestWindowStore, fakeKiv } from "../../core/testing.ts";
import { appRouter } from "../../framework/index.ts";
import { createNoteHtml } from "../../kit/clinic/create-note-html.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { getServiceDescription } from "../../records/reservation-notices.ts";
import { applyRouteCriteria, updateBookingDraftCriteria } from "../../scheduling/booking-draft.ts";
import { buildPaymentKey, savePendingPayment } from "../../services/pending-payments.ts";
import { parseQueryString } from "../../utilities/query.ts";
import { getSimilarSearchRoute, openSimilarSearch } from "./actions/book-again.ts";
import { calendarAction } from "./actions/calendar.ts";
import { payAction } from "./actions/pay.ts";
import { areaAddress, getVisibleServiceName } from "./detail/appointment-detail-texts.ts";
import { getDocumentRights } from "./detail/documents-block.tsx";
import { register } from "./index.ts";
import { getListedReservations } from "./list/listed-reservations.ts";
import { getPriceText } from "./list/reservation-card.tsx";
import { getPaymentInstructions, getVisibleDeadlineText } from "./price/payment-instructions.ts";
import { reservationsGuard } from "./reservations-guard.ts";

/**
 * Vitest moves vi.mock calls above the imports, so the mock that their factories use has to be
 * created with vi.hoisted.
 */
const showPage = vi.hoisted(() => vi.fn());
// Records which list was requested, for which user, and whether the app still had its store at
// that moment. The routing cases compare these three values.
vi.mock("./list/view.tsx", () => ({
  showReservationsList: (_: unknown, app: { store?: unknown }, userid: string, isCancel = false) =>
    showPage(isCancel ? "cancel" : "list", userid, Boolean(app.store)),
}));
// Records the appointment's ID first, then the user and the store. A missing fromPage becomes an
// empty string, so the expected arrays can have a fixed length.
vi.mock("./detail/view.tsx", () => ({
  showAppointment: (
    _: unknown,
    app: { store?: unknown },
    options: { userid: string; resid: string; fromPage?: string },
  ) => showPage(options.resid, options.userid, Boolean(app.store), options.fromPage ?? ""),
}));

const yes = () => true;
const no = () => false;

beforeEach(() => void vi.clearAllMocks());
// The router is shared by the whole module, so it must not keep running after the test that
// started it.
afterEach(() => appRouter.stop());

it("opens the right page for every URL, including old ones from emails", () => {
  const changePage = vi.fn();
  // The fake menu check reads this variable on each call, so assigning a new array later changes
  // the visible menus without registering the app again.
  let visibleMenus = ["myReservations"];
  const KIV = fakeKiv({
    changePage,
    log: vi.fn(),
    isLoggedIn: yes,
    isAdminLoggedIn: no,
    getLoggedUserId: () => "1",
    isOneTimeUser: no,
    getCurrentRoute: () => appRouter.getCurrentFragment(),
    TM: { isMenuPageVisibileForUserRole: (name: string) => visibleMenus.includes(name) },
    navigate: (route: string, options: object) => appRouter.navigate(route, options),
    // Runs the action immediately, so the page call is already recorded when openRoute reads the
    // mocks.
    executeAction: (_: string, action: (...given: unknown[]) => void, args: unknown[]) => action(...args),
  });
  register(KIV);
  KIV.start();
  appRouter.start("");
  const reservationsApp = KIV.getSubApp("ReservationsApp") as { store?: object };
  const openRoute = (route: string) => {
    // Every route starts with a store. A false in the expected call therefore means that this
    // route removed it before showing the page, as "force/true" does and "force/false" does not.
    reservationsApp.store = {};
    showPage.mockClear();
    changePage.mockClear();
    appRouter.resetCurrentFragment();
    appRouter.navigate(route, { trigger: true });
    // Returns the first page shown or, if none was shown, the first redirect, followed by the URL
    // that is left in the router.
    return [showPage.mock.calls[0] ?? changePage.mock.calls[0], appRouter.getCurrentFragment()];
  };
  // Each case holds the route, the expected call and, only if the URL changes, the final URL. For
  // example, "reservations/cancel/query/abc/print/7" loses its query, and its cancel part becomes
  // "fromPage/cancel". In the agenda redirect, "%7BPERCENT%7D" is the encoded token {PERCENT},
  // which becomes "%" again.
  const routeCases: [string, unknown[], string?][] = [
    ["reservations", ["list", "1", true]],
    ["reservations/userid/42/force/true", ["list", "42", false]],
    ["reservations/force/false", ["list", "1", true]],
    ["reservations/cancel/userid/42", ["cancel", "42", true]],
    ["reservations/userid/42/print/7/force/true/fromPage/home", ["7", "42", false, "home"]],
    ["reservations/print/7@clinic_two", ["7@clinic_two", "1", true, ""]],
    ["reservations/query/abc", ["list", "1", true], "reservations"],
    ["reservations/query/abc/print/7", ["7", "1", true, ""], "reservations/print/7"],
    ["reservations/cancel/query/abc/print/7", ["7", "1", true, "cancel"], "reservations/print/7/fromPage/cancel"],
    ["reservations/agenda/query/a%7BPERCENT%7D", ["agenda", "agenda/query/a%"]],
    ["reservations/agenda/query", ["agenda", undefined]],
    ["reservations/agenda/9/summary", ["agenda", "agenda/9/summary"]],
  ];
  // The route is included on both sides, so a failed comparison shows which URL it belongs to.
  expect(routeCases.map(([route]) => [route, ...openRoute(route)])).toEqual(
    routeCases.map(([route, call, url = route]) => [route, call, url]),
  );

  // If the clinic hides the list, the back button leads to another page, and the URL contains that page.
  for (const [menu, previousPage] of [
    ["home", "home"],
    ["search", "first"],
  ] as const) {
    // Neither menu is "myReservations", so the same appointment URL now gets a previous page:
    // "home" if that menu is visible, and "first" if only "search" is.
    visibleMenus = [menu];
    expect(openRoute("reservations/print/7")).toEqual([
      ["7", "1", true, previousPage],
      `reservations/print/7/fromPage/${previousPage}`,
    ]);
  }
});

it.each([
  [
    "redirects a visitor to the sign-in",
    {},
    ["login", null, { anchor: { page: "reservations", route: "reservations/print/7" } }],
  ],
  ["lets a visitor who has just booked open the appointment", { bookedReservation: { resid: "7" } }, undefined],
  [
    "redirects an operator to the patients' page",
    {
      isLoggedIn: yes,
      isAdminLoggedIn: yes,
      visibleMenu: "patients",
      route: "reservations/userid/5/print/7/fromPage/home",
    },
    ["patients", "patients/user/5/print/7"],
  ],
  [
    "redirects a doctor to the appointment in the agenda",
    { isLoggedIn: yes, isAdminLoggedIn: yes, isResourceLoggedIn: yes },
    ["agenda", "agenda/7/summary"],
  ],
  ["lets a patient open the appointment", { isLoggedIn: yes }, undefined],
  [
    "redirects a patient without this menu to the health record",
    { isLoggedIn: yes, visibleMenu: "search", route: "reservations" },
    ["dossier"],
  ],
  ["lets a patient without this menu open a single appointment", { isLoggedIn: yes, visibleMenu: "search" }, undefined],
])("%s", (_, options: GuardOptions, expectedTarget) => {
  // Options that are not taken out here go into members and replace the fake's defaults. Without
  // other options, a case is a visitor who opens appointment 7.
  const { bookedReservation, visibleMenu = "cancelReservations", route = "reservations/print/7", ...members } = options;
  const changePage = vi.fn();
  const KIV = fakeKiv({
    changePage,
    getDbName: () => "demo",
    isLoggedIn: no,
    isAdminLoggedIn: no,
    getCurrentRoute: () => route,
    localStorage: { get: () => bookedReservation },
    TM: { isMenuPageVisibileForUserRole: (name: string) => name === visibleMenu },
    ...members,
  });
  // A case without a target expects the guard to return true. A case with one expects false,
  // because the page must not open after a redirect.
  expect(reservationsGuard(KIV)).toBe(!expectedTarget);
  // Compares the complete list of calls, so a second redirect or an unwanted one also fails.
  expect(changePage.mock.calls).toEqual(expectedTarget ? [expectedTarget] : []);
});

/**
 * What a guard case can change. The booked reservation is returned for any local storage key, and
 * only the one visibleMenu counts as visible.
 */
interface GuardOptions {
  bookedReservation?: object;
  visibleMenu?: string;
  route?: string;
  isLoggedIn?: () => boolean;
  isAdminLoggedIn?: () => boolean;
  isResourceLoggedIn?: () => boolean;
}

/**
 * Builds a signed-in patient's KIV for a clinic with the given settings. Members are spread last
 * and replace whole properties, so passing a config here would drop all the config functions
 * below.
 */
const createClinicKiv = (settings: Record<string, unknown> = {}, members: object = {}) =>
  fakeKiv({
    isAdminLoggedIn: no,
    isLoggedIn: yes,
    isFromKEZ111: no,
    config: {
      // A setting that a test does not pass is undefined, so each test also relies on how the code
      // treats missing settings.
      getInstanceConfig: (name: string) => settings[name],
      getCurrencySymbol: () => "€",
      // Only the number 1 makes the clinic a portal.
      isPortalInstance: () => settings.isPortal === 1,
      isInternalKiv: no,
      isSearchWidgetEnabled: yes,
    },
    getLoggedUser: () => ({ isUserCertified: yes }),
    ...members,
  });

it("lists current and upcoming appointments, and past or cancelled ones with the latest first", () => {
  // Months count from zero, so this is 15 June 2026 at 12:00, exactly when the appointment "now"
  // starts.
  vi.useFakeTimers({ now: new Date(2026, 5, 15, 12, 0) });
  // The day also serves as the timestamp, which is enough because only the order matters: 9 is
  // later than 1.
  const createReservation = (resid: string, day: number, is_pending: number): ReservationFields => ({
    resid,
    is_pending,
    start_date: `${day}/06/2026`,
    startTime: "12:00",
    start_datetime_timestamp: day,
  });
  // "old" stands before "past" here but after it in the expected list, so the result cannot come
  // from the input order alone.
  const reservations = [
    createReservation("old", 1, 5),
    createReservation("now", 15, 0),
    createReservation("past", 9, 0),
    createReservation("next", 20, 2),
    createReservation("dropped", 22, 3),
    createReservation("lost", 8, 4),
  ];
  // Object.values returns the lists in the order of their keys, so the expected arrays depend on
  // that order too.
  const getListedIds = (isCancel: boolean) =>
    Object.values(getListedReservations(createClinicKiv(), reservations, isCancel)).map((list: ReservationFields[]) =>
      list.map(({ resid }) => resid),
    );
  // An appointment that starts at this very minute still counts as current. The ones with
  // is_pending 3 and 4 appear in neither list.
  expect(getListedIds(false)).toEqual([
    ["now", "next"],
    ["past", "old"],
  ]);
  // The cancellation page leaves out "now", which is already starting, and "past" and "old". Its
  // second list holds the two that are missing above, whether their day is still to come (22) or
  // over (8).
  expect(getListedIds(true)).toEqual([["next"], ["dropped", "lost"]]);
  vi.useRealTimers();
});

it.each([
  ["an appointment that must be paid in advance", {}, false, "Kiv Pay Deadline"],
  ["an appointment that can be paid at the clinic", { payment_required: 1 }, false, ""],
  ["an appointment with a pending payment", {}, true, "Kiv Payment Under Way Kiv Pay Deadline"],
])("for %s, the note above the pay button is $3", (_, fields, hasPendingPayment, note) => {
  const reservationPaymentPolicy = { patientCancellationIfNotPaidWithin: { enabled: 1, advance: "24 hours" } };
  // The pending payment is saved in permanentLocalStorage, so an empty Map is enough to store it
  // for user 1.
  const KIV = createClinicKiv(
    { price: 1, reservationPaymentPolicy },
    { permanentLocalStorage: new Map(), getLoggedUserId: () => "1" },
  );
  // Has to happen before the note is requested, and with the reservation's own ID, 7, in the key.
  // The expected note then has the payment text in front of the deadline.
  if (hasPendingPayment) savePendingPayment(KIV, buildPaymentKey("reservation", "7"), "provider");
  // Converts milliseconds to seconds. The booking is thus brand new, and its start in 2099 is far
  // beyond the 24 hours of the policy.
  const created = Date.now() / 1000;
  const priceFields = { activityPrice: 50, payment_method: "adyen" };
  // The case's fields come last, so payment_required 1 replaces the 2 that stands for every other
  // case.
  const reservation = {
    resid: "7",
    is_pending: 1,
    payment_required: 2,
    created,
    start_date: "28/03/2099",
    ...priceFields,
    ...fields,
  };
  expect(payAction.note?.(KIV, reservation, {} as never)).toBe(note);
});

it.each<[string, ReservationFields, boolean, string, string]>([
  ["shows only the deadline to a patient who can pay here", {}, true, "Kiv Pay Deadline", ""],
  [
    "explains how to pay in advance to a patient who is not verified and cannot pay online",
    {},
    false,
    "Kiv Unpaid Deadline",
    "Kiv Pay Once Identified",
  ],
  ["shows no deadline to a patient who may pay at the clinic", { payment_required: 1 }, false, "", ""],
  ["shows no deadline to a patient who has paid", { payment_status: 1 }, false, "", ""],
  ["shows no deadline to a patient who has cancelled", { is_pending: 3 }, false, "", ""],
  [
    "explains how to pay in advance to a patient who has to wait for the clinic's system",
    { payment_with_sincro: 1 },
    true,
    "Kiv Unpaid Deadline",
    "Kiv Booking Payment Later",
  ],
  [
    "explains how to pay in advance to a patient who may not pay online",
    { insurance_payment_disabled: 1 },
    true,
    "Kiv Unpaid Deadline",
    "Kiv Pay By Phone",
  ],
])("%s", (_, fields, isVerified, expectedDeadline, expectedInstructions) => {
  const reservationPaymentPolicy = { patientCancellationIfNotPaidWithin: { enabled: 1, advance: "24 hours" } };
  // Replaces the whole getLoggedUser function, because whether the patient is verified differs by
  // case.
  const KIV = createClinicKiv(
    { price: 1, reservationPaymentPolicy },
    { getLoggedUser: () => ({ isUserCertified: () => isVerified }) },
  );
  // Added to the finished object, because a config passed as a member would replace the other
  // config functions.
  Object.assign(KIV.config, { isExternalUserAllowed: no });
  const priceFields = {
    activityPrice: 50,
    payment_method: "adyen",
    created: Date.now() / 1000,
    start_date: "28/03/2099",
  };
  const reservation = { ...priceFields, is_pending: 1, payment_required: 2, ...fields };
  // Both texts are checked together because they depend on each other: in these cases instructions
  // appear only with the "Unpaid" deadline, and a patient who can pay here sees the plain deadline
  // alone.
  expect([getVisibleDeadlineText(KIV, reservation), getPaymentInstructions(KIV, reservation)]).toEqual([
    expectedDeadline,
    expectedInstructions,
  ]);
});

const surcharges = [{ label: "Fee", type: 0, amount: 10 }];
/**
 * The final price of 45 plus the discount of 10 gives 55, which is the amount expected where the
 * coupon does not count. The amounts differ enough to show which price a card has used.
 */
const withCoupon = {
  activityPrice: 50,
  online_activityPrice: 45,
  price_end: 45,
  discount: 10,
  couponid: 3,
  surcharges,
};

it.each<[string, ReservationFields, string]>([
  [
    "the amount to be paid at the clinic",
    { online_activityPrice: "45", activityPrice: 50, payment_status: 0 },
    "€\u00a050",
  ],
  ["the amount to be paid online", { online_activityPrice: "45", activityPrice: 50, payment_required: 2 }, "€\u00a045"],
  ["the amount that was paid", { payment_status: "2", price_end: "40", activityPrice: 50 }, "€\u00a040"],
  [
    "the online price until the payment is confirmed",
    { payment_status: "1", price_end: "40", online_activityPrice: "45", activityPrice: 50 },
    "€\u00a045",
  ],
  ["the list price", { activityPrice: 50 }, "€\u00a050"],
  ["the price without the coupon if it can be paid at the clinic", { ...withCoupon, payment_status: 0 }, "€\u00a055"],
  ["the price that was paid at the front desk", { ...withCoupon, payment_status: 2, payment_mode: 5 }, "€\u00a045"],
  ["the price with the coupon if it must be paid in advance", { ...withCoupon, payment_required: 2 }, "€\u00a045"],
  ["no price if the insurance hides prices", { activityPrice: 50, insurance_isHiddenPrice: 1 }, ""],
])("in the list, an appointment's card shows %s", (_, reservation, text) => {
  expect(getPriceText(createClinicKiv({ price: 1 }), reservation)).toBe(text);
});

it("creates a search for the same service", () => {
  const reservation = {
    typologyid: "1",
    activityid: "2",
    resourceid: "3",
    areaid: "4",
    insuranceid: "5",
    province: "L'Aquila",
  };
  // Ends with an empty insurance ID, so that each case below can append the one it expects.
  const route = "search/query/typologyid=1&activityid=2&resourceid=3&areaid=4&insuranceid=";
  expect(getSimilarSearchRoute(createClinicKiv(), reservation)).toBe(`${route}5`);
  // The province is added only with this setting. Its apostrophe is written as the token
  // {SINGLE_QUOTE}, and the braces are then percent-encoded.
  expect(getSimilarSearchRoute(createClinicKiv({ activateProvincesResearch: 1 }), reservation)).toBe(
    `${route}5&province=L%7BSINGLE_QUOTE%7DAquila`,
  );
  // In a portal, the search uses the portal's own insurance ID, 50, instead of the clinic's 5.
  expect(getSimilarSearchRoute(createClinicKiv({ isPortal: 1 }), { ...reservation, portal_insuranceid: "50" })).toBe(
    `${route}50`,
  );
  // Without an activity there is nothing to search for in a portal, so no route is returned.
  expect(getSimilarSearchRoute(createClinicKiv({ isPortal: 1 }), { ...reservation, activityid: "" })).toBeUndefined();
  // A hidden resource must not appear in the URL, even though the reservation contains its ID.
  expect(getSimilarSearchRoute(createClinicKiv(), { ...reservation, isHiddenResource: 1 })).not.toContain("resourceid");
});

it("searches for the family member when their appointment is booked again", async () => {
  const changePage = vi.fn();
  const KIV = Object.assign(createClinicKiv(), {
    changePage,
    isFromKEZ111: no,
    isLoggedIn: yes,
    getLoggedUserId: () => "1",
    localStorage: createTestWindowStore({}, "1"),
  });
  const searchedUserIds = [];
  // User 1 is the signed-in patient, and 6 is a family member. The repeated 6 checks that booking
  // for the same person again still works after the choice was cleared.
  for (const memberid of ["1", "6", "6"]) {
    await openSimilarSearch(KIV, { activityid: "2", memberid });
    // The second argument of changePage is the route. Only the part after "query/" is parsed, in
    // the same way as when the search page opens.
    const [, query = ""] = String(changePage.mock.lastCall?.[1]).split("query/");
    searchedUserIds.push(applyRouteCriteria(KIV, parseQueryString(query)).userid);
    // Chooses the person and then clears the choice, so the next round starts with a draft that
    // was used before.
    for (const userid of [memberid, ""])
      updateBookingDraftCriteria(KIV, { type: "choose", group: "patient", fields: { userid } });
  }
  // The patient's own appointment gives no user ID, because the search is for the signed-in user
  // anyway.
  expect(searchedUserIds).toEqual([undefined, "6", "6"]);
});

it("shows the address only for appointments at the clinic", () => {
  // The empty region must leave no extra comma, as the expected "Via Roma 1, Verona, Elsewhere"
  // shows.
  const locationFields = { address: "Via Roma 1", city: "Verona", region: "", country: "Elsewhere" };
  expect(areaAddress(createClinicKiv(), { ...locationFields, isHiddenArea: 0 })).toBe("Via Roma 1, Verona, Elsewhere");
  expect(areaAddress(createClinicKiv(), { ...locationFields, isHiddenArea: 2 })).toBe("");
  expect(areaAddress(createClinicKiv({ alwaysShowAreaDetails: 1 }), { ...locationFields, isHiddenArea: 2 })).toContain(
    "Verona",
  );
});

it.each([
  ["adds the address to the phone's calendar for an appointment at the clinic", 0, "Via Roma 1, Verona"],
  ["adds no address to the phone's calendar for a video appointment", 2, ""],
])("%s", async (_, isHiddenArea, expectedLocation) => {
  // Makes the action use the phone's calendar bridge, so it must be set before the action runs.
  window.KIV_globals = { fromMobileApp: true };
  const createInteractively = vi.fn().mockResolvedValue(undefined);
  const phone = { bridge: { calendar: { createInteractively } }, getLoggedUserData: () => ({}) };
  // The setting that shows addresses even for isHiddenArea 2 is on, yet the second case still
  // expects an empty location. The calendar entry therefore does not follow this setting for video
  // appointments.
  const KIV = createClinicKiv({ alwaysShowAreaDetails: 1 }, phone);
  const reservation = { start_date: "09/02/2026", startTime: "09:00", address: "Via Roma 1", city: "Verona" };
  await calendarAction.run?.({ KIV, reservation: { ...reservation, isHiddenArea } } as never);
  // Removes the global again, because later tests share the same window and would otherwise run as
  // the mobile app.
  window.KIV_globals = undefined;
  expect(createInteractively.mock.lastCall?.[0].location).toBe(expectedLocation);
});

it("shows the service description that is meant for the user", () => {
  const texts = {
    description: "general",
    member_description: "of the clinic",
    operator_notices: { activity: [{ description: "for the desk" }] },
  };
  const createPortalKiv = (portalActivityDescriptionEnabled: unknown) =>
    createClinicKiv({ isPortal: 1, portalActivityDescriptionEnabled });
  // The order matches the expected texts below: a clinic's patient, the clinic's staff, a portal
  // with its own descriptions enabled, and a portal without them. The enabled portal shows an
  // empty text, because the reservation has no description of that kind.
  const kivs = [
    createClinicKiv(),
    createClinicKiv({}, { isAdminLoggedIn: yes }),
    createPortalKiv("1"),
    createPortalKiv(0),
  ];
  expect(kivs.map((KIV) => getServiceDescription(KIV, texts))).toEqual([
    "general",
    "for the desk",
    "",
    "of the clinic",
  ]);
});

it.each([
  ["plain lines", "One\r\nTwo\nThree", "One<br>Two<br>Three"],
  ["formatting and links", '<b>Call</b> <a href="tel:+39045">us</a>', '<b>Call</b> <a href="tel:+39045">us</a>'],
  ["scripts only as text", '<script>a()</script><b onclick="a()">Hi</b>', "&lt;script&gt;a()&lt;/script&gt;<b>Hi</b>"],
  ["no links with unsafe URLs", '<a href="javascript:a()">1</a><a href="data:text/html,x">2</a>', "<a>1</a><a>2</a>"],
  ["frames only as text", "<iframe src=x></iframe><b></b>", "&lt;iframe src=x&gt;&lt;/iframe&gt;<b></b>"],
  [
    "text after a less-than sign",
    "BP usually <normal, allergic to penicillin",
    "BP usually &lt;normal, allergic to penicillin",
  ],
  [
    "text between less-than and greater-than signs",
    "pulse <60, BP >140 <b>today</b>",
    "pulse &lt;60, BP &gt;140 <b>today</b>",
  ],
])("displays a booking's note safely: %s", (_, note, markup) => {
  // Compares the exact markup, so both outcomes are visible: a forbidden tag stays as escaped
  // text, while an allowed tag stays but loses attributes such as onclick or a "javascript:" link.
  expect(createNoteHtml(note)).toBe(markup);
});

it.each([
  ["uploading and viewing", 1, 1, true, true],
  ["neither uploading nor viewing", 0, 1, false, false],
  ["only uploading", 0, 2, true, false],
  ["only viewing", 1, 0, false, true],
  ["only viewing, by default", undefined, undefined, false, true],
])("applies the clinic's settings for documents: %s", (_, display, enabled, showUploadButton, showDocuments) => {
  // The two settings work together. With enabled 1, uploading also needs display 1, but with
  // enabled 2 it is possible even if display is 0. Viewing depends on display alone and is on if
  // nothing is set.
  const settings = { dossierPatientShowDownloadOnReservation: display, dossierPatientDownloadUploads: { enabled } };
  expect(getDocumentRights(createClinicKiv(settings))).toEqual({ showUploadButton, showDocuments });
  // The same settings give a visitor neither right, so signing in is required whatever the clinic
  // has chosen.
  const visitor = createClinicKiv(settings, { isLoggedIn: no });
  expect(getDocumentRights(visitor)).toEqual({ showUploadButton: false, showDocuments: false });
});

it("shows no specialty on the clinic's own page", () => {
  const reservation = { typologyTitle: "Cardiology", activityTitle: "First visit" };
  // Runs the same reservation through both answers of isFromKEZ111, so only that flag can explain
  // the missing "Cardiology: ".
  const serviceTitles = [no, () => true].map((isFromKEZ111) =>
    getVisibleServiceName(createClinicKiv({}, { isFromKEZ111 }), reservation),
  );
  expect(serviceTitles).toEqual(["Cardiology: First visit", "First visit"]);
});
