import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { fakeKiv, windowStore } from "../../core/testing.ts";
import { noteMarkup } from "../../kit/clinic/note-markup.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { serviceDescription } from "../../records/reservation-notices.ts";
import { history } from "../../screen/index.ts";
import { paymentKey, rememberUnderWay } from "../../services/payments-under-way.ts";
import { parseQueryString } from "../../utilities/query.ts";
import { followAddress, noteAnswer } from "../../visit/visit.ts";
import { searchAgain, searchRoute } from "./actions/book-again.ts";
import { calendar } from "./actions/calendar.ts";
import { pay } from "./actions/pay.ts";
import { documentRights } from "./detail/documents-block.tsx";
import { areaAddress, serviceTitle } from "./detail/texts.ts";
import { reservationsGuard } from "./guard.ts";
import { register } from "./index.ts";
import { priceText } from "./list/reservation-card.tsx";
import { listedReservations } from "./list/selection.ts";
import { dueText, wayToPayInstead } from "./price/pay-instead.ts";

const shown = vi.hoisted(() => vi.fn());
vi.mock("./list/view.tsx", () => ({
  showList: (_: unknown, app: { store?: unknown }, userid: string, isCancel = false) =>
    shown(isCancel ? "cancel" : "list", userid, Boolean(app.store)),
}));
vi.mock("./detail/view.tsx", () => ({
  showAppointment: (
    _: unknown,
    app: { store?: unknown },
    options: { userid: string; resid: string; fromPage?: string },
  ) => shown(options.resid, options.userid, Boolean(app.store), options.fromPage ?? ""),
}));

const yes = () => true;
const no = () => false;

beforeEach(() => void vi.clearAllMocks());
afterEach(() => history.stop());

it("leads every address to its screen, also those of earlier e-mails", () => {
  const changePage = vi.fn();
  let seen = ["myReservations"];
  const KIV = fakeKiv({
    changePage,
    log: vi.fn(),
    isLoggedIn: yes,
    isAdminLoggedIn: no,
    getLoggedUserId: () => "1",
    isOneTimeUser: no,
    getCurrentRoute: () => history.fragment(),
    TM: { isMenuPageVisibileForUserRole: (name: string) => seen.includes(name) },
    navigate: (route: string, options: object) => history.navigate(route, options),
    executeAction: (_: string, action: (...given: unknown[]) => void, given: unknown[]) => action(...given),
  });
  register(KIV);
  KIV.start();
  history.start("");
  const app = KIV.getSubApp("ReservationsApp") as { store?: object };
  const visit = (route: string) => {
    app.store = {};
    shown.mockClear();
    changePage.mockClear();
    history.forget();
    history.navigate(route, { trigger: true });
    return [shown.mock.calls[0] ?? changePage.mock.calls[0], history.fragment()];
  };
  const cases: [string, unknown[], string?][] = [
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
  expect(cases.map(([route]) => [route, ...visit(route)])).toEqual(
    cases.map(([route, call, address = route]) => [route, call, address]),
  );

  // Without a list the way back leads, and says that it leads, elsewhere.
  for (const [menu, from] of [
    ["home", "home"],
    ["search", "first"],
  ] as const) {
    seen = [menu];
    expect(visit("reservations/print/7")).toEqual([["7", "1", true, from], `reservations/print/7/fromPage/${from}`]);
  }
});

it.each([
  ["a visitor", {}, ["login", null, { anchor: { page: "reservations", route: "reservations/print/7" } }]],
  ["a visitor who has just booked", { booked: { resid: "7" } }, undefined],
  [
    "an operator",
    { isLoggedIn: yes, isAdminLoggedIn: yes, route: "reservations/userid/5/print/7/fromPage/home" },
    ["patients", "patients/user/5/print/7"],
  ],
  ["a patient", { isLoggedIn: yes }, undefined],
  ["a patient without this menu", { isLoggedIn: yes, sees: "search", route: "reservations" }, ["dossier"]],
  ["a patient without this menu, to one appointment,", { isLoggedIn: yes, sees: "search" }, undefined],
])("lets in %s or leads elsewhere", (_, given: Visitor, target) => {
  const { booked, sees = "cancelReservations", route = "reservations/print/7", ...members } = given;
  const changePage = vi.fn();
  const KIV = fakeKiv({
    changePage,
    getDbName: () => "demo",
    isLoggedIn: no,
    isAdminLoggedIn: no,
    getCurrentRoute: () => route,
    localStorage: { get: () => booked },
    TM: { isMenuPageVisibileForUserRole: (name: string) => name === sees },
    ...members,
  });
  expect(reservationsGuard(KIV)).toBe(!target);
  expect(changePage.mock.calls).toEqual(target ? [target] : []);
});

interface Visitor {
  booked?: object;
  sees?: string;
  route?: string;
  isLoggedIn?: () => boolean;
  isAdminLoggedIn?: () => boolean;
}

const clinic = (settings: Record<string, unknown> = {}, members: object = {}) =>
  fakeKiv({
    isAdminLoggedIn: no,
    isLoggedIn: yes,
    isFromKEZ111: no,
    config: {
      getInstanceConfig: (name: string) => settings[name],
      getCurrencySymbol: () => "€",
      isPortalInstance: () => settings.isPortal === 1,
      isInternalKiv: no,
      isSearchWidgetEnabled: yes,
    },
    getLoggedUser: () => ({ isUserCertified: yes }),
    ...members,
  });

it("lists what is to come or under way, and latest first what is past or cancelled", () => {
  vi.useFakeTimers({ now: new Date(2026, 5, 15, 12, 0) });
  const on = (resid: string, day: number, is_pending: number): ReservationFields => ({
    resid,
    is_pending,
    start_date: `${day}/06/2026`,
    startTime: "12:00",
    start_datetime_timestamp: day,
  });
  const all = [
    on("old", 1, 5),
    on("now", 15, 0),
    on("past", 9, 0),
    on("next", 20, 2),
    on("dropped", 22, 3),
    on("lost", 8, 4),
  ];
  const ids = (isCancel: boolean) =>
    Object.values(listedReservations(clinic(), all, isCancel)).map((list: ReservationFields[]) =>
      list.map(({ resid }) => resid),
    );
  expect(ids(false)).toEqual([
    ["now", "next"],
    ["past", "old"],
  ]);
  expect(ids(true)).toEqual([["next"], ["dropped", "lost"]]);
  vi.useRealTimers();
});

it.each([
  ["what must be paid in advance", {}, false, "Kiv Pay Deadline"],
  ["what can be paid at the clinic", { payment_required: 1 }, false, ""],
  ["what somebody has begun to pay", {}, true, "Kiv Payment Under Way Kiv Pay Deadline"],
])("the clinic's deadline stands above the payment of %s", (_, fields, isBegun, note) => {
  const reservationPaymentPolicy = { patientCancellationIfNotPaidWithin: { enabled: 1, advance: "24 hours" } };
  const KIV = clinic(
    { price: 1, reservationPaymentPolicy },
    { permanentLocalStorage: new Map(), getLoggedUserId: () => "1" },
  );
  if (isBegun) rememberUnderWay(KIV, paymentKey("reservation", "7"), "provider");
  const created = Date.now() / 1000;
  const priced = { activityPrice: 50, payment_method: "adyen" };
  const visit = {
    resid: "7",
    is_pending: 1,
    payment_required: 2,
    created,
    start_date: "28/03/2099",
    ...priced,
    ...fields,
  };
  expect(pay.note?.(KIV, visit, {} as never)).toBe(note);
});

it.each<[string, ReservationFields, boolean, string, string]>([
  ["can pay it here", {}, true, "Kiv Pay Deadline", ""],
  ["is not known well enough to pay online", {}, false, "Kiv Unpaid Deadline", "Kiv Pay Once Identified"],
  ["may pay at the clinic", { payment_required: 1 }, false, "", ""],
  ["has paid", { payment_status: 1 }, false, "", ""],
  ["has cancelled", { is_pending: 3 }, false, "", ""],
  [
    "is before the clinic's system",
    { payment_with_sincro: 1 },
    true,
    "Kiv Unpaid Deadline",
    "Kiv Booking Payment Later",
  ],
  ["may not pay online", { insurance_payment_disabled: 1 }, true, "Kiv Unpaid Deadline", "Kiv Pay By Phone"],
])("of an appointment to be paid in advance, whoever %s reads what they can do", (_, fields, isKnown, due, instead) => {
  const reservationPaymentPolicy = { patientCancellationIfNotPaidWithin: { enabled: 1, advance: "24 hours" } };
  const KIV = clinic(
    { price: 1, reservationPaymentPolicy },
    { getLoggedUser: () => ({ isUserCertified: () => isKnown }) },
  );
  Object.assign(KIV.config, { isExternalUserAllowed: no });
  const priced = { activityPrice: 50, payment_method: "adyen", created: Date.now() / 1000, start_date: "28/03/2099" };
  const visit = { ...priced, is_pending: 1, payment_required: 2, ...fields };
  expect([dueText(KIV, visit), wayToPayInstead(KIV, visit)]).toEqual([due, instead]);
});

const surcharges = [{ label: "Fee", type: 0, amount: 10 }];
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
    "what is to be paid at the clinic",
    { online_activityPrice: "45", activityPrice: 50, payment_status: 0 },
    "€\u00a050",
  ],
  ["what is to be paid online", { online_activityPrice: "45", activityPrice: 50, payment_required: 2 }, "€\u00a045"],
  ["what was paid", { payment_status: "2", price_end: "40", activityPrice: 50 }, "€\u00a040"],
  [
    "the online price",
    { payment_status: "1", price_end: "40", online_activityPrice: "45", activityPrice: 50 },
    "€\u00a045",
  ],
  ["the list price", { activityPrice: 50 }, "€\u00a050"],
  ["no coupon at the clinic", { ...withCoupon, payment_status: 0 }, "€\u00a055"],
  ["what the desk has taken", { ...withCoupon, payment_status: 2, payment_mode: 5 }, "€\u00a045"],
  ["the coupon where it counts", { ...withCoupon, payment_required: 2 }, "€\u00a045"],
  ["nothing that the insurance hides", { activityPrice: 50, insurance_isHiddenPrice: 1 }, ""],
])("a card shows %s", (_, reservation, text) => {
  expect(priceText(clinic({ price: 1 }), reservation)).toBe(text);
});

it("searches again for the same service", () => {
  const reservation = {
    typologyid: "1",
    activityid: "2",
    resourceid: "3",
    areaid: "4",
    insuranceid: "5",
    province: "L'Aquila",
  };
  const route = "search/query/typologyid=1&activityid=2&resourceid=3&areaid=4&insuranceid=";
  expect(searchRoute(clinic(), reservation)).toBe(`${route}5`);
  expect(searchRoute(clinic({ activateProvincesResearch: 1 }), reservation)).toBe(
    `${route}5&province=L%7BSINGLE_QUOTE%7DAquila`,
  );
  expect(searchRoute(clinic({ isPortal: 1 }), { ...reservation, portal_insuranceid: "50" })).toBe(`${route}50`);
  expect(searchRoute(clinic({ isPortal: 1 }), { ...reservation, activityid: "" })).toBeUndefined();
  expect(searchRoute(clinic(), { ...reservation, isHiddenResource: 1 })).not.toContain("resourceid");
});

it("books a relative's appointment again for the relative, also right after a booking for the same child", async () => {
  const changePage = vi.fn();
  const KIV = Object.assign(clinic(), {
    changePage,
    isFromKEZ111: no,
    isLoggedIn: yes,
    getLoggedUserId: () => "1",
    localStorage: windowStore({}, "1"),
  });
  const searchedFor = [];
  for (const memberid of ["1", "6", "6"]) {
    await searchAgain(KIV, { activityid: "2", memberid });
    const [, query = ""] = String(changePage.mock.lastCall?.[1]).split("query/");
    searchedFor.push(followAddress(KIV, parseQueryString(query)).userid);
    for (const userid of [memberid, ""]) noteAnswer(KIV, { type: "give", question: "patient", fields: { userid } });
  }
  expect(searchedFor).toEqual([undefined, "6", "6"]);
});

it("names the place only to those who go there", () => {
  const place = { address: "Via Roma 1", city: "Verona", region: "", country: "Elsewhere" };
  expect(areaAddress(clinic(), { ...place, isHiddenArea: 0 })).toBe("Via Roma 1, Verona, Elsewhere");
  expect(areaAddress(clinic(), { ...place, isHiddenArea: 2 })).toBe("");
  expect(areaAddress(clinic({ alwaysShowAreaDetails: 1 }), { ...place, isHiddenArea: 2 })).toContain("Verona");
});

it.each([
  [0, "Via Roma 1, Verona"],
  [2, ""],
])("the phone's calendar names the place of a visit whose place is hidden by %s: '%s'", async (isHiddenArea, place) => {
  window.KIV_globals = { fromMobileApp: true };
  const createInteractively = vi.fn().mockResolvedValue(undefined);
  const phone = { bridge: { calendar: { createInteractively } }, getLoggedUserData: () => ({}) };
  const KIV = clinic({ alwaysShowAreaDetails: 1 }, phone);
  const reservation = { start_date: "09/02/2026", startTime: "09:00", address: "Via Roma 1", city: "Verona" };
  await calendar.run?.({ KIV, reservation: { ...reservation, isHiddenArea } } as never);
  window.KIV_globals = undefined;
  expect(createInteractively.mock.lastCall?.[0].location).toBe(place);
});

it("describes the service in the words that are meant for the reader", () => {
  const texts = {
    description: "general",
    member_description: "of the clinic",
    operator_notices: { activity: [{ description: "for the desk" }] },
  };
  const portal = (portalActivityDescriptionEnabled: unknown) =>
    clinic({ isPortal: 1, portalActivityDescriptionEnabled });
  const readers = [clinic(), clinic({}, { isAdminLoggedIn: yes }), portal("1"), portal(0)];
  expect(readers.map((KIV) => serviceDescription(KIV, texts))).toEqual([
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
  ["no other addresses", '<a href="javascript:a()">1</a><a href="data:text/html,x">2</a>', "<a>1</a><a>2</a>"],
  ["frames only as text", "<iframe src=x></iframe><b></b>", "&lt;iframe src=x&gt;&lt;/iframe&gt;<b></b>"],
  [
    "what follows a sign",
    "BP usually <normal, allergic to penicillin",
    "BP usually &lt;normal, allergic to penicillin",
  ],
  ["signs on both sides", "pulse <60, BP >140 <b>today</b>", "pulse &lt;60, BP &gt;140 <b>today</b>"],
])("a booking's note keeps %s", (_, note, markup) => {
  expect(noteMarkup(note)).toBe(markup);
});

it.each([
  ["both", 1, 1, true, true],
  ["neither", 0, 1, false, false],
  ["only sending", 0, 2, true, false],
  ["only seeing", 1, 0, false, true],
  ["only seeing where nothing is set", undefined, undefined, false, true],
])("the clinic lets patients do %s with files", (_, display, enabled, showUploadButton, showDocuments) => {
  const settings = { dossierPatientShowDownloadOnReservation: display, dossierPatientDownloadUploads: { enabled } };
  expect(documentRights(clinic(settings))).toEqual({ showUploadButton, showDocuments });
  const visitor = clinic(settings, { isLoggedIn: no });
  expect(documentRights(visitor)).toEqual({ showUploadButton: false, showDocuments: false });
});

it("names no specialty where the clinic's own page hides it", () => {
  const visit = { typologyTitle: "Cardiology", activityTitle: "First visit" };
  const titles = [no, () => true].map((isFromKEZ111) => serviceTitle(clinic({}, { isFromKEZ111 }), visit));
  expect(titles).toEqual(["Cardiology: First visit", "First visit"]);
});
