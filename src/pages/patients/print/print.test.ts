import { beforeEach, expect, it, vi } from "vitest";
import type { ResponseEnvelope } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { registerReservationRecords } from "../../../records/reservation.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { shellKiv } from "../../../shell/testing.ts";
import { createPatientsApp, type PatientsApp } from "../module.ts";
import { clinicDay, isCheckinDay } from "./check-in.ts";
import { showPrintPage } from "./controller.ts";
import { printValues } from "./values.ts";
import { PrintView } from "./view.ts";

const visit: ReservationFields = {
  resid: "7",
  fname: "Anna",
  lname: "Rinaldi",
  start_date: "04/02/2026",
  startTime: "10:00",
  isHiddenArea: 0,
  activityPrice: "80",
  checkin_code: "A&7",
  latitude: 45,
  longitude: 10,
};

interface Clinic {
  settings?: Record<string, unknown>;
  isPatient?: boolean;
  stored?: Record<string, unknown>;
  isPortal?: boolean;
}

function clinic({ settings = {}, isPatient = false, stored = {}, isPortal = false }: Clinic = {}) {
  const shown = vi.fn<(view: PrintView) => void>();
  const { KIV } = shellKiv({
    settings: { timeZone: "America/Lima", dateFormat: "eu", price: 1, ...settings },
    stored,
    config: {
      isMobile: () => true,
      isPortalInstance: () => isPortal,
      isSearchWidgetEnabled: () => true,
      isInternalKiv: () => false,
      isOldCustomButton: () => typeof settings.reservationCustomButton === "string",
      getCurrencySymbol: () => "€",
      getKivImageBaseUrl: () => "/img",
      getAccessPointConfig: () => ({ checkincode_image: "/code?" }),
      get: () => "en",
    },
    members: {
      querystring: { enableNewPatientShow: "1" },
      isLoggedIn: () => true,
      isFromKEZ111: () => false,
      isAdminLoggedIn: () => !isPatient,
      isSearchEntitiesVisible: () => true,
      getLoggedUserDataField: () => undefined,
      permanentLocalStorage: { get: () => undefined },
      getLoggedUserId: () => "201",
      getLoggedUser: () => ({ isUserCertified: () => true }),
      mainRegion: { show: shown },
    },
  });
  registerReservationRecords(KIV);
  return { KIV, shown };
}

const valuesOf = (KIV: Kiv, fields: ReservationFields) =>
  printValues(KIV, KIV.request("reservation:entity:new").set({ ...visit, ...fields }));

beforeEach(() => {
  vi.setSystemTime("2026-02-05T03:30:00Z");
  return () => vi.useRealTimers();
});

const record = (KIV: Kiv, resid: string) => KIV.request("reservation:entity:new").set({ ...visit, resid });

function printPage({ querystring = "&userid=1001", ...more }: Clinic & { querystring?: string } = {}) {
  const { KIV, shown } = clinic(more);
  const ajaxRest = vi.fn(async (): Promise<ResponseEnvelope> => ({ result: "OK", return: { ...visit, resid: "7" } }));
  Object.assign(KIV, { ajaxRest, isViewerLoggedIn: () => false });
  const app = createPatientsApp(KIV);
  const goneBack = vi.fn();
  KIV.on("patients:show", goneBack);
  const alerts: (string | undefined)[] = [];
  KIV.commands.setHandlers({ "KIV:alert": (alert) => void alerts.push(alert?.type) });
  const open = () => showPrintPage(KIV, app, { querystring, id: "7" });
  return { KIV, app, shown, goneBack, alerts, ajaxRest, open };
}

it.each<[string, (KIV: Kiv, app: PatientsApp) => void, object, boolean]>([
  ["of the list", (_, app) => void app.reservations.add({ ...visit }), {}, true],
  ["that was just moved", (KIV, app) => Object.assign(app, { lastReservationModified: record(KIV, "7") }), {}, true],
  [
    "that was just booked",
    (KIV, app) => Object.assign(app, { lastReservationAdded: record(KIV, "7") }),
    { from_summary_reservation: 1 },
    true,
  ],
  ["that was booked before", (KIV, app) => Object.assign(app, { lastReservationAdded: record(KIV, "7") }), {}, false],
  [
    "that no other page has handed over",
    (KIV, app) => Object.assign(app, { lastReservationModified: record(KIV, "8") }),
    {},
    false,
  ],
])("shows the appointment %s, and asks the clinic first for what is not at hand", async (_, hold, stored, isAtHand) => {
  const { KIV, app, shown, open } = printPage({ stored: { ...stored } });
  hold(KIV, app);
  const opening = open();
  const views = () => shown.mock.calls.map(([view]) => view).filter((view) => view instanceof PrintView);
  expect(views()).toHaveLength(isAtHand ? 1 : 0);
  await opening;
  expect(views().map((view) => view.data().resid)).toEqual(["7"]);
});

it("keeps the page, and who reads it, where they are unless the platform tells something new", () => {
  const { KIV, app, shown, open } = printPage();
  const moved = record(KIV, "7");
  app.lastReservationModified = moved;
  void open();
  const view = shown.mock.calls[0]?.[0].render();
  const heading = view?.find("h1");
  moved.set({ is_reschedulable: 1 });
  expect(view?.find("h1")).toBe(heading);
  moved.set({ lname: "Neri" });
  expect(view?.find("h1")?.textContent).toContain("Neri");
});

it.each([
  ["a clinic", false, "1001"],
  ["a portal", true, "55"],
])("leads from an appointment that a link names alone to its patient, at %s", async (_, isPortal, patient) => {
  const { shown, goneBack, ajaxRest, open } = printPage({ isPortal, querystring: "&" });
  ajaxRest.mockResolvedValue({ result: "OK", return: { resid: "7", memberid: "1001", portal_memberid: "55" } });
  await open();
  const back = shown.mock.lastCall?.[0].events()["click #reservations_BackBtn"];
  if (typeof back === "function") back(new Event("click"), document.body);
  expect(goneBack).toHaveBeenCalledWith(patient);
});

it.each([
  ["the clinic has removed it", "", "8", ["warning"]],
  ["nobody can tell", "VELQUIN_NOT_LOGGED_IN", "8", []],
  ["it was booked here a moment ago", "", "7", []],
])(
  "says once that the appointment is gone, and nothing else where it cannot be read: %s",
  async (_, exception, booked, expected) => {
    const { KIV, app, shown, alerts, ajaxRest, open } = printPage();
    app.reservations.add({ ...visit });
    app.lastReservationAdded = record(KIV, booked);
    shown.mockImplementation((view) => {
      view.isShown = true;
    });
    ajaxRest.mockResolvedValue({ result: "ERROR", exception });
    await open();
    await shown.mock.lastCall?.[0].refresh();
    expect(alerts).toEqual(expected);
  },
);

it("says in the console that the appointment is not there", async () => {
  const { goneBack, alerts, ajaxRest, open } = printPage();
  ajaxRest.mockResolvedValue({ result: "ERROR" });
  await open();
  expect([goneBack.mock.calls, alerts]).toEqual([[["1001"]], ["danger"]]);
});

it.each<[string, ReservationFields, boolean]>([
  ["an evening in America, for today", { start_date_timestamp: Date.UTC(2026, 1, 4) / 1000 }, true],
  ["not for tomorrow", { start_date_timestamp: Date.UTC(2026, 1, 5) / 1000 }, false],
  ["not again", { start_date_timestamp: Date.UTC(2026, 1, 4) / 1000, checked_in: 1 }, false],
])("the check-in is offered: %s", (_, fields, isOffered) => {
  const { KIV } = clinic();
  expect(clinicDay(KIV)).toBe(Date.UTC(2026, 1, 4) / 1000);
  expect(isCheckinDay(KIV, { ...visit, ...fields })).toBe(isOffered);
});

it.each<[string, Clinic["settings"], ReservationFields, boolean]>([
  ["always", { showCheckinCode: 1 }, {}, true],
  ["never", { showCheckinCode: 0 }, {}, false],
  ["by a rule that is not the front desk's", { showCheckinCode: 3 }, { payment_status: 2 }, false],
  ["once paid", { showCheckinCode: 2 }, { payment_status: 5 }, true],
  ["of a visit by video", { showCheckinCode: 1 }, { isHiddenArea: 2 }, false],
  ["of a cancelled visit", { showCheckinCode: 1 }, { is_pending: 4 }, false],
  ["of a visit that has begun", { showCheckinCode: 1 }, { startTime: "22:15" }, true],
  ["of a visit that is over", { showCheckinCode: 1 }, { startTime: "21:45", endTime: "22:15" }, false],
  ["of a visit that took place early", { showCheckinCode: 1 }, { is_pending: "5" }, false],
])("the check-in code stands there %s", (_, settings, fields, isShown) => {
  // It is 22:30.
  const today = { startTime: "22:40", endTime: "23:00" };
  const values = valuesOf(clinic({ settings }).KIV, { ...today, ...fields, payment_required: 0 });
  expect(values.showCheckinReservationBanner).toBe(isShown);
  if (isShown) expect(values.checkinPicture).toContain("checkin_code=A%267&");
});

it.each([
  ["hidden from a patient", true, 1, false],
  ["open to a patient", true, 0, true],
  ["hidden, but known to staff", false, 1, true],
])("the map goes with the address that is %s", (_, isPatient, isHiddenArea, isShown) => {
  const values = valuesOf(clinic({ isPatient }).KIV, { isHiddenArea });
  expect([values.isAddressVisible, values.showMap]).toEqual([isShown, isShown]);
});

it("a patient's note cannot act on the page, while the clinic's own texts keep their links", () => {
  const markup = '<a id="goToLogin" class="x" data-a="1" href="https://clinic.example">Link</a>';
  const values = valuesOf(clinic().KIV, { summary: `${markup}<iframe src="x"></iframe>`, notice: markup });
  expect(values.summary).toContain('<a href="https://clinic.example">Link</a>');
  expect(values.summary).not.toContain("<iframe");
  expect(values.toPrintResourceNotice).toContain('id="goToLogin"');
});

it("staff read on the screen what was written for them, and the patient's paper says what is for patients", () => {
  const texts: ReservationFields = {
    description: "For all",
    operator_notices: { activity: [{ description: "For staff" }] },
  };
  const shownTo = ({ KIV }: { KIV: Kiv }) => {
    const { toShowReservationNotice, toPrintReservationNotice } = valuesOf(KIV, texts);
    return [toShowReservationNotice, toPrintReservationNotice];
  };
  expect(shownTo(clinic())).toEqual(["For staff", "For all"]);
  expect(shownTo(clinic({ isPatient: true }))).toEqual(["For all", "For all"]);
  const portal = { isPortal: true, settings: { portalActivityDescriptionEnabled: 1 } };
  expect(shownTo(clinic(portal))).toEqual(["For staff", ""]);
});

it.each<[string, unknown, ReservationFields, string[]]>([
  ["an older setting, once paid", "Invoice#####https://x.example?a", { payment_status: 2 }, ["Invoice"]],
  ["none before payment", "Invoice#####https://x.example?a", { payment_status: 0 }, []],
  ["none without an address", "Invoice", { payment_status: 2 }, []],
  [
    "what the appointment says itself",
    { enabled: 1, label: "Bill", url: "/b?" },
    { isCustomButtonVisible: 1 },
    ["Bill"],
  ],
])("the clinic's own button: %s", (_, reservationCustomButton, fields, labels) => {
  const { KIV } = clinic({ settings: { reservationCustomButton } });
  expect(valuesOf(KIV, fields).customButtons.map(({ label }) => label)).toEqual(labels);
});

it.each([
  ["its own patient", { memberid: "1", idnumber: "ANN A1" }, [1, 0], true],
  ["another patient", { memberid: "5", idnumber: "LEO6" }, [1, 0], false],
  ["whom it was used for, and nobody knows the number", { memberid: "5" }, [1, 0], true],
  ["anybody else whose number nobody knows", { memberid: "6" }, [1, 0], false],
  ["its own patient who has used nothing of it yet", { memberid: "1", idnumber: "ANN A1" }, [0, 0], false],
  ["its own patient who has booked all of it", { memberid: "1", idnumber: "ANN A1" }, [1, "1"], false],
])("the rest of a prescription is offered to staff beside a visit of %s", (_, patient, booked, isOffered) => {
  const activities = booked.map((flag, position) => ({ activityid: String(position), booked: flag }));
  const prescription = { prescription_code: "050A1", user_idnumber: "ANNA1", activities };
  const prescriptionUsedFor = { code: "050A1", userid: "5" };
  for (const place of ["searchByPrescription", "foundPrescription"]) {
    const { KIV } = clinic({ stored: { [place]: prescription, prescriptionUsedFor } });
    expect(valuesOf(KIV, patient).searchByPrescription, place).toBe(isOffered);
  }
});
