/*
 * Runs the appointment print page against a fake KIV, from opening it down to the single values
 * that it draws. createClinic builds the KIV from a few options, and createPrintPage adds a
 * patients app, a scripted server answer and recorders for alerts and console openings. The
 * opening tests call showPatientAppointment and inspect the views passed to mainRegion.show, while
 * the value tests skip the view and compare the output of getPatientAppointmentValues. All of them
 * share a clock set before each test, on which the expected dates and times depend.
 */
import { beforeEach, expect, it, vi } from "vitest";
import type { Kiv } from "../../../core/kiv.ts";
import type { ResponseEnvelope } from "../../../core/platform-data.ts";
import { registerReservationRecords } from "../../../records/reservation.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { fakeKivWithPageHelpers } from "../../../shell/testing.ts";
import { createPatientsApp, type PatientsApp } from "../patients-app.ts";
import { canCheckInToday, getClinicDayTimestamp } from "./check-in.ts";
import { getPatientAppointmentValues } from "./patient-appointment-values.ts";
import { PatientAppointmentView } from "./patient-appointment-view.ts";
import { showPatientAppointment } from "./show-patient-appointment.ts";

/**
 * The date is 4 February in the "eu" format, which is the clinic's current day under the mocked
 * clock. The ampersand in checkin_code is deliberate: it shows whether the code is encoded when it
 * goes into a picture URL.
 */
const baseReservation: ReservationFields = {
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

interface ClinicOptions {
  settings?: Record<string, unknown>;
  /**
   * Only switches isAdminLoggedIn. Someone is logged in either way, so false means staff, not a
   * visitor.
   */
  isPatient?: boolean;
  /**
   * Seeds the fake local storage, for example with from_summary_reservation, which
   * showPatientAppointment reads and then unsets.
   */
  storedValues?: Record<string, unknown>;
  isPortal?: boolean;
}

/**
 * The case's settings are spread after the defaults, so a case can replace the time zone or the
 * price setting as well as add new ones. The returned showView stands in for the main region: it
 * records views but neither renders nor attaches them.
 */
function createClinic({ settings = {}, isPatient = false, storedValues = {}, isPortal = false }: ClinicOptions = {}) {
  const showView = vi.fn<(view: PatientAppointmentView) => void>();
  const { KIV } = fakeKivWithPageHelpers({
    settings: { timeZone: "America/Lima", dateFormat: "eu", price: 1, ...settings },
    stored: storedValues,
    config: {
      isMobile: () => true,
      isPortalInstance: () => isPortal,
      isSearchWidgetEnabled: () => true,
      isInternalKiv: () => false,
      // A string is the older form of the custom button setting and an object the newer one, so
      // the type of the case's value decides which form the code under test sees.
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
      mainRegion: { show: showView },
    },
  });
  // Has to run before KIV is handed out, because the helpers below request reservation:entity:new
  // from it.
  registerReservationRecords(KIV);
  return { KIV, showView };
}

/**
 * The case's fields win over baseReservation, so a table row needs to name only what differs.
 */
const createValues = (KIV: Kiv, fields: ReservationFields) =>
  getPatientAppointmentValues(KIV, KIV.request("reservation:entity:new").set({ ...baseReservation, ...fields }));

// 03:30 UTC on 5 February is 22:30 on 4 February in Lima, five hours behind. The UTC day and the
// clinic's day therefore differ, which exposes code that takes the date from UTC. Without fake
// timers, setSystemTime mocks only the date, so promises and timeouts run normally. The returned
// function is the teardown after each test.
beforeEach(() => {
  vi.setSystemTime("2026-02-05T03:30:00Z");
  return () => vi.useRealTimers();
});

const createReservation = (KIV: Kiv, resid: string) =>
  KIV.request("reservation:entity:new").set({ ...baseReservation, resid });

/**
 * The default query string names patient 1001, so going back leads there unless a case passes a
 * query string without userid. The appointment id is always "7", the resid of baseReservation.
 */
function createPrintPage({
  querystring = "&userid=1001",
  ...clinicOptions
}: ClinicOptions & { querystring?: string } = {}) {
  const { KIV, showView } = createClinic(clinicOptions);
  const ajaxRest = vi.fn(
    async (): Promise<ResponseEnvelope> => ({ result: "OK", return: [{ ...baseReservation, resid: "7" }] }),
  );
  // isViewerLoggedIn is false so that openConsole may fall back to the appointment's own patient;
  // for a viewer it would pass on the missing userid.
  Object.assign(KIV, { ajaxRest, isViewerLoggedIn: () => false });
  const app = createPatientsApp(KIV);
  const openConsole = vi.fn();
  KIV.on("patients:show", openConsole);
  const alerts: (string | undefined)[] = [];
  // Keeps only the type of each alert, so the tests don't depend on translated messages.
  KIV.commands.setHandlers({ "KIV:alert": (alert) => void alerts.push(alert?.type) });
  const openAppointment = () => showPatientAppointment(KIV, app, { querystring, id: "7" });
  return { KIV, app, showView, openConsole, alerts, ajaxRest, openAppointment };
}

// The last column tells whether the page must appear before any request is answered. A reservation
// in lastReservationAdded counts only together with from_summary_reservation, whereas
// lastReservationModified counts whenever its resid matches the route.
it.each<[string, (KIV: Kiv, app: PatientsApp) => void, object, boolean]>([
  ["at once if it is in the list", (_, app) => void app.reservations.add({ ...baseReservation }), {}, true],
  [
    "at once if it was just rescheduled",
    (KIV, app) => Object.assign(app, { lastReservationModified: createReservation(KIV, "7") }),
    {},
    true,
  ],
  [
    "at once if it was just booked",
    (KIV, app) => Object.assign(app, { lastReservationAdded: createReservation(KIV, "7") }),
    { from_summary_reservation: 1 },
    true,
  ],
  [
    "only after fetching it if it was booked earlier",
    (KIV, app) => Object.assign(app, { lastReservationAdded: createReservation(KIV, "7") }),
    {},
    false,
  ],
  [
    "only after fetching it if another page has stored a different appointment",
    (KIV, app) => Object.assign(app, { lastReservationModified: createReservation(KIV, "8") }),
    {},
    false,
  ],
])("shows the appointment %s", async (_, prepare, storedValues, isLoaded) => {
  // The stored values are copied because opening the page unsets from_summary_reservation, which
  // must not reach the object in the table.
  const { KIV, app, showView, openAppointment } = createPrintPage({ storedValues: { ...storedValues } });
  prepare(KIV, app);
  // Not awaited yet: an async function runs synchronously up to its first await, so a loaded
  // appointment has already been shown when this call returns. Awaiting here would hide the
  // difference between the two paths.
  const isOpened = openAppointment();
  // Counts print views only, so another view shown during the wait does not matter.
  const getPrintViews = () =>
    showView.mock.calls.map(([view]) => view).filter((view) => view instanceof PatientAppointmentView);
  expect(getPrintViews()).toHaveLength(isLoaded ? 1 : 0);
  await isOpened;
  // Both paths must end with exactly one print view, for appointment 7. In the last case that also
  // proves that the stored appointment 8 was ignored.
  expect(getPrintViews().map((view) => view.data().resid)).toEqual(["7"]);
});

// The view is rendered by hand because the fake region does not do it. toBe compares the h1
// element itself, not its text, so replacing it with an identical one would fail the test.
it("renders the page again only if the data have changed", () => {
  const { KIV, app, showView, openAppointment } = createPrintPage();
  const reservation = createReservation(KIV, "7");
  app.lastReservationModified = reservation;
  void openAppointment();
  const view = showView.mock.calls[0]?.[0].render();
  const heading = view?.find("h1");
  reservation.set({ is_reschedulable: 1 });
  expect(view?.find("h1")).toBe(heading);
  reservation.set({ lname: "Neri" });
  expect(view?.find("h1")?.textContent).toContain("Neri");
});

// The answer carries both a memberid and a portal_memberid, so the expected patient shows which of
// them is used: 1001 at a clinic, 55 at a portal.
it.each([
  ["a clinic", false, "1001"],
  ["a portal", true, "55"],
])("goes back to the appointment's patient if the link names no patient, at %s", async (_, isPortal, patient) => {
  const { showView, openConsole, ajaxRest, openAppointment } = createPrintPage({ isPortal, querystring: "&" });
  ajaxRest.mockResolvedValue({ result: "OK", return: [{ resid: "7", memberid: "1001", portal_memberid: "55" }] });
  await openAppointment();
  // Takes the handler straight from the view's event map, as nothing is attached to the document.
  // If the entry is not a function, no click happens and the expectation below fails.
  const clickBack = showView.mock.lastCall?.[0].events()["click #reservations_BackBtn"];
  if (typeof clickBack === "function") clickBack(new Event("click"), document.body);
  expect(openConsole).toHaveBeenCalledWith(patient);
});

// The third column is the resid of the appointment booked last. With "8" it is a different one, so
// the missing appointment 7 deserves a warning; with "7" it is the missing one itself, and the
// warning is held back.
it.each([
  ["warns only once that the clinic has removed the appointment", "", "8", ["warning"]],
  ["does not warn about a missing appointment if the session has expired", "VELQUIN_NOT_LOGGED_IN", "8", []],
  ["does not warn about a missing appointment that was booked a moment ago", "", "7", []],
])("%s", async (_, exceptionCode, bookedId, expected) => {
  const { KIV, app, showView, alerts, ajaxRest, openAppointment } = createPrintPage();
  // Being in the list, the appointment is shown at once and then refreshed, so the error answer
  // arrives while the page is already open.
  app.reservations.add({ ...baseReservation });
  app.lastReservationAdded = createReservation(KIV, bookedId);
  // The fake region attaches nothing, so the view is marked as shown by hand.
  showView.mockImplementation((view) => {
    view.isShown = true;
  });
  ajaxRest.mockResolvedValue({ result: "ERROR", exception: exceptionCode });
  await openAppointment();
  // This is the second refresh, since opening the page already awaited one. A single "warning" in
  // the result proves that the repeated failure adds no further alert.
  await showView.mock.lastCall?.[0].refresh();
  expect(alerts).toEqual(expected);
});

// An empty list counts as not found although the result is "OK". The console opens with 1001 from
// the query string, as there is no appointment to take a patient from.
it("opens the console with an error if the appointment cannot be found", async () => {
  const { openConsole, alerts, ajaxRest, openAppointment } = createPrintPage();
  ajaxRest.mockResolvedValue({ result: "OK", return: [] });
  await openAppointment();
  expect([openConsole.mock.calls, alerts]).toEqual([[["1001"]], ["danger"]]);
});

// Timestamps are in seconds and stand for midnight UTC of a calendar date. Months count from 0 in
// Date.UTC, so (2026, 1, 4) is 4 February, or 1770163200. At the mocked time the UTC date is
// already 5 February, yet that day must still count as tomorrow.
it.each<[string, ReservationFields, boolean]>([
  ["today, also in the evening in America", { start_date_timestamp: Date.UTC(2026, 1, 4) / 1000 }, true],
  ["not for tomorrow", { start_date_timestamp: Date.UTC(2026, 1, 5) / 1000 }, false],
  ["not after the check-in", { start_date_timestamp: Date.UTC(2026, 1, 4) / 1000, checked_in: 1 }, false],
])("offers the check-in on the clinic's calendar day: %s", (_, fields, isOffered) => {
  const { KIV } = createClinic();
  expect(getClinicDayTimestamp(KIV)).toBe(Date.UTC(2026, 1, 4) / 1000);
  expect(canCheckInToday(KIV, { ...baseReservation, ...fields })).toBe(isOffered);
});

// With setting 1 the code does not depend on payment, with 2 it appears once the appointment is
// paid, and 3 hides it here even after payment.
it.each<[string, ClinicOptions["settings"], ReservationFields, boolean]>([
  ["is shown if the setting is on", { showCheckinCode: 1 }, {}, true],
  ["is hidden if the setting is off", { showCheckinCode: 0 }, {}, false],
  [
    "is hidden with a setting that the staff page does not support",
    { showCheckinCode: 3 },
    { payment_status: 2 },
    false,
  ],
  ["is shown after the payment if the clinic requires it", { showCheckinCode: 2 }, { payment_status: 5 }, true],
  ["is hidden for a video appointment", { showCheckinCode: 1 }, { isHiddenArea: 2 }, false],
  ["is hidden for a cancelled appointment", { showCheckinCode: 1 }, { is_pending: 4 }, false],
  ["is shown for an appointment that has begun", { showCheckinCode: 1 }, { startTime: "22:15" }, true],
  [
    "is hidden for an appointment whose time is over",
    { showCheckinCode: 1 },
    { startTime: "21:45", endTime: "22:15" },
    false,
  ],
  ["is hidden for an appointment that was completed early", { showCheckinCode: 1 }, { is_pending: "5" }, false],
])("the check-in code %s", (_, settings, fields, isShown) => {
  // The clinic's local time is 22:30.
  const todayFields = { startTime: "22:40", endTime: "23:00" };
  // By default the appointment runs from 22:40 to 23:00, still ahead at 22:30. The row starting at
  // 22:15 keeps the end at 23:00 and so is under way, while the one from 21:45 to 22:15 is over.
  // payment_required comes last, so no row can change it.
  const values = createValues(createClinic({ settings }).KIV, { ...todayFields, ...fields, payment_required: 0 });
  expect(values.showCheckinReservationBanner).toBe(isShown);
  // The ampersand in "A&7" must become %26, or the code would end at "A" and the rest would be
  // read as another parameter.
  if (isShown) expect(values.checkinPicture).toContain("checkin_code=A%267&");
});

// isHiddenArea 1 hides the address from patients but not from staff, and the map has to follow it
// in each row.
it.each([
  ["hidden from a patient", true, 1, false],
  ["visible to a patient", true, 0, true],
  ["hidden from patients, but visible to staff", false, 1, true],
])("shows the map only together with the address: %s", (_, isPatient, isHiddenArea, isShown) => {
  const values = createValues(createClinic({ isPatient }).KIV, { isHiddenArea });
  expect([values.isAddressVisible, values.showMap]).toEqual([isShown, isShown]);
});

// The same link goes into both fields, so the different results come from how each field is
// treated. The note keeps the link and its href but loses id, class and data attribute; the
// clinic's notice keeps its id.
it("removes ids and frames from a patient's note, but not from the clinic's texts", () => {
  const markup = '<a id="goToLogin" class="x" data-a="1" href="https://clinic.example">Link</a>';
  const values = createValues(createClinic().KIV, { summary: `${markup}<iframe src="x"></iframe>`, notice: markup });
  expect(values.summary).toContain('<a href="https://clinic.example">Link</a>');
  expect(values.summary).not.toContain("<iframe");
  expect(values.toPrintResourceNotice).toContain('id="goToLogin"');
});

it("shows staff notices on the screen, and prints patient notices", () => {
  const texts: ReservationFields = {
    description: "For all",
    operator_notices: { activity: [{ description: "For staff" }] },
  };
  // Returns the screen text first and the printed text second. Staff read their own notice on the
  // screen, but the paper carries the text for everyone. At a portal with
  // portalActivityDescriptionEnabled on, the printed text is empty.
  const getNotices = ({ KIV }: { KIV: Kiv }) => {
    const { toShowReservationNotice, toPrintReservationNotice } = createValues(KIV, texts);
    return [toShowReservationNotice, toPrintReservationNotice];
  };
  expect(getNotices(createClinic())).toEqual(["For staff", "For all"]);
  expect(getNotices(createClinic({ isPatient: true }))).toEqual(["For all", "For all"]);
  const portalOptions = { isPortal: true, settings: { portalActivityDescriptionEnabled: 1 } };
  expect(getNotices(createClinic(portalOptions))).toEqual(["For staff", ""]);
});

// The older setting is one string with the label before ##### and the URL after it. Without the
// separator there is no URL and so no button. The newer object form takes its visibility from the
// appointment's isCustomButtonVisible.
it.each<[string, unknown, ReservationFields, string[]]>([
  [
    "is shown after the payment if the clinic uses the older setting",
    "Invoice#####https://x.example?a",
    { payment_status: 2 },
    ["Invoice"],
  ],
  ["is hidden before the payment", "Invoice#####https://x.example?a", { payment_status: 0 }, []],
  ["is hidden without a URL", "Invoice", { payment_status: 2 }, []],
  [
    "is shown if the appointment's own flag is on",
    { enabled: 1, label: "Bill", url: "/b?" },
    { isCustomButtonVisible: 1 },
    ["Bill"],
  ],
])("the clinic's custom button %s", (_, reservationCustomButton, fields, labels) => {
  const { KIV } = createClinic({ settings: { reservationCustomButton } });
  expect(createValues(KIV, fields).customButtons.map(({ label }) => label)).toEqual(labels);
});

// The clinic is opened by staff, so the patient has to match. "ANN A1" matches "ANNA1" despite the
// space. Patient 5 used the prescription before, which helps only without an id number: with
// "LEO6" the mismatch decides. The flags need one booked and one open service, and the string "1"
// counts as booked.
it.each([
  ["offered for its own patient", { memberid: "1", idnumber: "ANN A1" }, [1, 0], true],
  ["not offered for another patient", { memberid: "5", idnumber: "LEO6" }, [1, 0], false],
  ["offered for the patient who has used it before, even without an id number", { memberid: "5" }, [1, 0], true],
  ["not offered for another patient without an id number", { memberid: "6" }, [1, 0], false],
  ["not offered before one of them is booked", { memberid: "1", idnumber: "ANN A1" }, [0, 0], false],
  ["not offered after all of them are booked", { memberid: "1", idnumber: "ANN A1" }, [1, "1"], false],
])("the remaining services of a prescription are %s", (_, patient, bookedFlags, isOffered) => {
  const activities = bookedFlags.map((flag, position) => ({ activityid: String(position), booked: flag }));
  const prescription = { prescription_code: "050A1", user_idnumber: "ANNA1", activities };
  const prescriptionPatient = { code: "050A1", userid: "5" };
  // The prescription may lie under either storage key, so each row runs once for each. The key is
  // passed as the message to tell which one failed.
  for (const storageKey of ["searchByPrescription", "foundPrescription"]) {
    const { KIV } = createClinic({ storedValues: { [storageKey]: prescription, prescriptionPatient } });
    expect(createValues(KIV, patient).searchByPrescription, storageKey).toBe(isOffered);
  }
});
