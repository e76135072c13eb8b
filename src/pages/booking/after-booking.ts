import { AnalyticsSender, analyticsEvents } from "../../core/device/analytics.ts";
import type { Id } from "../../core/envelope.ts";
import { isFree } from "../../core/formats/money.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { announceChange, type Outcome } from "../../core/page/outcome.ts";
import { secondaryConstants } from "../../core/secondary-constants.ts";
import { pageGlobals } from "../../core/start/globals.ts";
import { documentUploadBody } from "../../kit/clinic/upload-document.ts";
import { t } from "../../phrases/translator.ts";
import { aboutVisit } from "../../records/about-visit.ts";
import { noteOpenVisit } from "../../records/open-visits.ts";
import { deadlineOf, deadlineToBook } from "../../records/payment-deadline.ts";
import { notePrescribed } from "../../records/prescribed.ts";
import { insuranceOf, namingPatient, patientOf } from "../../records/reservation-patient.ts";
import { onlinePrice } from "../../records/reservation-price.ts";
import { isPaymentCompulsory, isReservationToApprove } from "../../records/reservation-status.ts";
import { toldApart } from "../../records/user-fields.ts";
import { visitMatter } from "../../records/visit-matter.ts";
import { isMobileApp } from "../../utilities/browser.ts";
import { empty } from "../../utilities/emptiness.ts";
import { lateRequestsArrive } from "../../utilities/pending.ts";
import { escapeMarkup } from "../../utilities/text.ts";
import { type Availability, asListed } from "../../visit/slot.ts";
import { type AvailabilitiesState, type StoreAction, setLoader } from "../../visit/store/index.ts";
import { isForAccountOwner } from "../../visit/visit.ts";
import { addReservationCallback } from "./booking-callback.ts";
import { takeFromList } from "./find-slots.ts";
import { rememberBooked } from "./kept-booking.ts";
import {
  choosePage,
  finishBooking,
  finishMultipleBooking,
  goToReservationPayment,
  paymentAlert,
  severalUnpaid,
  startSincroPayment,
  unpaidAlert,
} from "./next-page.ts";
import { preparationsFor } from "./preparations.ts";
import {
  type BookedReservation,
  countDocuments,
  type InsertAnswer,
  type ReservationRequest,
  uploadDocument,
} from "./requests.ts";
import { isEmailForProfile, isPrepaymentDue, isPrescriptionUsed } from "./rules.ts";
import { documentsOf } from "./validation.ts";

type Booking = AvailabilitiesState;
type UploadBody = ReturnType<typeof documentUploadBody>;

/** The appointment exists: whatever fails from here on must not look as if it did not, or the patient books again. */
function runEach(KIV: Kiv, effects: (() => unknown)[]): void {
  for (const effect of effects) {
    try {
      const outcome = effect();
      if (outcome instanceof Promise) outcome.catch(KIV.log);
    } catch (error) {
      KIV.log(error);
    }
  }
}

function trackBookingEvent(KIV: Kiv, { bookingMode }: Booking): void {
  if (!isMobileApp(true) || !pageGlobals().customerConfig?.googleAnalytics) return;
  KIV.bridge.analytics?.trackEvent("Reservation", bookingMode === "PAY" ? "Buy" : "Book");
}

const titles = {
  typology: "typologyTitle",
  activity: "activityTitle",
  insurance: "insurance_title",
  area: "areaTitle",
  resource: "resourceName",
} as const;

function trackBookingTitles(slots: readonly Partial<Availability>[], isMultiple: boolean): void {
  const details = slots.flatMap((slot, at) =>
    Object.entries(titles)
      .filter(([, field]) => !empty(slot[field]))
      .map(([name, field]) => [isMultiple ? `${name}_${at}` : name, slot[field]]),
  );
  const event = isMultiple ? analyticsEvents.SEVERAL_RESERVATIONS_BOOKED : analyticsEvents.RESERVATION_BOOKED;
  AnalyticsSender.send(event, Object.fromEntries(details));
}

export function saveCommunicationEmailToProfile(KIV: Kiv, { bookingData }: Booking): Promise<unknown> | undefined {
  const email = bookingData.communication_email?.data;
  if (typeof email !== "string" || empty(email) || !isEmailForProfile(KIV, bookingData.userid)) return;
  return KIV.getLoggedUser().updateUserData({ email }, { background: true });
}

/** The next search starts with the same insurance and place, where the clinic wants that. */
function rememberLastBookedChoices(KIV: Kiv, request: ReservationRequest): void {
  if (!isForAccountOwner(KIV, request.userid)) return;
  const { config } = KIV;
  if (config.isSettingOn("preSelectLastBookedInsurance")) {
    KIV.updateLoggedUserData({ preSelectLastBookedInsurance: (insuranceOf(KIV, request) ?? "") as Id });
  }
  if (config.isSettingOn("kivPrefilterFavoriteLocation")) {
    const { areaid, region, province } = request as Partial<Availability>;
    KIV.updateLoggedUserData({
      preSelectLastBookedArea: {
        areaid: areaid ?? "",
        ...(config.isSettingOn("activateRegionsResearch") && { region }),
        ...(config.isSettingOn("activateProvincesResearch") && { province }),
      },
    });
  }
}

interface ClinicPage {
  BOOKING_CAMPAIGNS_REPORT?: { kivAddReservationCallback?: () => void };
}

function tellWorkingList(KIV: Kiv): void {
  if (!KIV.config.isKIVLauncherFromWorkingList(KIV)) return;
  (window.parent as unknown as ClinicPage).BOOKING_CAMPAIGNS_REPORT?.kivAddReservationCallback?.();
}

/** A page that embeds the app listens for this text, which tells no more than that something was booked. */
const tellEmbeddingPage = () => window.top?.postMessage("qv-kiv:insert-reservation", "*");

/** The files that the patient has chosen for one slot. */
function filesOf(booking: Booking, slotId: string | undefined): UploadBody[] {
  return Object.entries(booking.bookingData.customFields?.[slotId ?? ""] ?? {})
    .filter(([, { type }]) => type === secondaryConstants.CUSTOM_FIELD_UPLOAD)
    .flatMap(([key, field]) => documentsOf(booking, field).map((file) => documentUploadBody({ ...file, id: key })));
}

/**
 * What to say of files whose answers were lost; nothing when they have arrived. Whoever is told that one is missing sends
 * it again. A new appointment has no files but these.
 */
async function lostFiles(KIV: Kiv, resid: Id, sent: number): Promise<string> {
  await lateRequestsArrive();
  const stored = await countDocuments(KIV, resid).catch(() => undefined);
  if (stored === undefined) return t("Kiv Booking Files Unknown");
  return stored < sent ? t("KIV Summary Upload Document Error") : "";
}

/** Sends every file to its appointment, one after another; answers what the patient has to know of those that are missing. */
async function uploadBookingDocuments(KIV: Kiv, files: Record<string, UploadBody[]>): Promise<string> {
  const problems = new Set<string>();
  for (const [resid, bodies] of Object.entries(files)) {
    let isAnyLost = false;
    for (const body of bodies) {
      const answer = await uploadDocument(KIV, body, resid).catch(() => undefined);
      if (!answer) isAnyLost = true;
      // Sending the same file again would not help where the clinic has said why it does not take it.
      else if (answer.result !== "OK") {
        problems.add(`${escapeMarkup(body.filename)}: ${answer.msg || t("KIV Summary Upload Document Error")}`);
      }
    }
    if (isAnyLost) problems.add(await lostFiles(KIV, resid, bodies.length));
  }
  return [...problems].filter(Boolean).join(" ");
}

/** The booking stands, whatever has become of its files. */
const withProblem = (alert: AlertOptions, problem: string): AlertOptions =>
  problem ? { ...alert, type: "warning", msg: [alert.msg, problem].filter(Boolean).join(" ") } : alert;

/** For whoever has waited. Nobody still looks at the screen when a booking is found after a while, so this word stays. */
const alertHere = (
  KIV: Kiv,
  { bookingStep }: Booking,
  booked: Parameters<typeof namingPatient>[1],
  told: AlertOptions,
): AlertOptions => ({
  ...told,
  msg: namingPatient(KIV, booked, told.msg),
  ...(bookingStep === "unknown" && { ignoreTimeout: true }),
});

/** The platform speaks to the patient, also where staff have booked. */
const wordOfSuccess = (KIV: Kiv, msg: string | undefined, count = 1) =>
  KIV.isAdminLoggedIn() ? t(count > 1 ? "Kiv Bookings Found" : "Kiv Booking Found") : msg;

/** What the patient reads on the next page; the payment page shows it in place of its own only when `isKept`. */
function singleAlert(
  KIV: Kiv,
  reservation: BookedReservation,
  warnings: string | undefined,
): { alert: AlertOptions; isKept: boolean } {
  const { msg, payment_expiration_from_start_time: expiration } = reservation;
  if (!empty(warnings)) return { alert: { type: "warning", msg: warnings }, isKept: false };
  if (isReservationToApprove(reservation)) {
    const deadline = deadlineOf(KIV, reservation);
    if (KIV.isAdminLoggedIn()) {
      // Staff are led to no payment: the caller hears of it from them, or never.
      const isDue = isPaymentCompulsory(reservation) && !isFree(onlinePrice(reservation));
      return { alert: isDue ? unpaidAlert(KIV, deadline) : { type: "warning", msg }, isKept: false };
    }
    if (empty(expiration) || !deadline) return { alert: { type: "warning", msg }, isKept: false };
    return { alert: unpaidAlert(KIV, deadline), isKept: true };
  }
  return { alert: { type: "success", msg: wordOfSuccess(KIV, msg) }, isKept: false };
}

async function afterSingle(KIV: Kiv, booking: Booking, answer: InsertAnswer, outcome: Outcome): Promise<void> {
  const resid = answer.resid ?? (answer.return as Id);
  const reservation: BookedReservation = { ...answer.additional_return?.reservations?.[resid], id: resid };
  const [slot] = booking.selectedAvailabilities;
  const [request = {}] = Object.values(booking.requests ?? {});
  const isStaff = KIV.isAdminLoggedIn();

  runEach(KIV, [
    () => trackBookingEvent(KIV, booking),
    () => noteOpenVisit(KIV, { ...reservation, resid }),
    () => addReservationCallback(KIV, { resid, ...reservation }),
    () => saveCommunicationEmailToProfile(KIV, booking),
    () => {
      const { owner_name } = reservation;
      const recent = {
        label: toldApart(KIV, owner_name ?? "", reservation.birthday),
        value: patientOf(KIV, reservation) ?? "",
      };
      if (isStaff && !empty(owner_name)) KIV.localStorage.set("recentResUser", recent);
    },
    () => rememberLastBookedChoices(KIV, { ...request, province: slot?.province, region: slot?.region }),
  ]);
  const files = filesOf(booking, slot?.client_availabilityid);
  const problem = await uploadBookingDocuments(KIV, { [resid]: files });
  const { alert: own, isKept } = singleAlert(KIV, reservation, answer.warnings);
  const told = withProblem(own, problem);
  // Once the appointment is moved or cancelled, it is no longer true.
  const matter = visitMatter(resid);
  const alert = outcome.isHere() ? { ...alertHere(KIV, booking, reservation, told), matter } : told;
  runEach(KIV, [tellEmbeddingPage, () => trackBookingTitles([request], false), () => tellWorkingList(KIV)]);

  const page = isStaff ? "show" : choosePage(booking.bookingMode, reservation, answer.sincro_on);
  const paying = isKept || problem !== "" ? alert : paymentAlert(KIV, reservation);
  // Nobody looks out for it any more: the front desk talks to the next caller.
  if (!outcome.isHere()) outcome.tell({ ...(page === "pay" ? paying : alert), ignoreTimeout: true });
  else if (page === "pay") goToReservationPayment(KIV, booking, reservation, paying);
  else if (page === "wait") await startSincroPayment(KIV, booking, reservation, answer, alert, outcome);
  else finishBooking(KIV, booking, reservation, answer, alert);
}

async function afterSeveral(KIV: Kiv, booking: Booking, answer: InsertAnswer, outcome: Outcome): Promise<void> {
  const { client_return = {}, additional_return, msg } = answer;
  const { selectedAvailabilities: slots } = booking;
  runEach(KIV, [
    () => trackBookingEvent(KIV, booking),
    () => {
      // The answer names the appointments only.
      const [due] = slots.filter(isPrepaymentDue);
      const { start_date, startTime, client_availabilityid = "" } = due ?? {};
      const booked = { resid: client_return[client_availabilityid], start_date, startTime, created: Date.now() / 1000 };
      if (due) noteOpenVisit(KIV, { ...booked, is_pending: 1, payment_required: 2, payment_status: 0 });
    },
    () => saveCommunicationEmailToProfile(KIV, booking),
    () => rememberLastBookedChoices(KIV, booking.querystring),
  ]);
  const files = Object.entries(client_return).map(([slotId, resid]) => [resid, filesOf(booking, slotId)]);
  const problem = await uploadBookingDocuments(KIV, Object.fromEntries(files));
  runEach(KIV, [
    tellEmbeddingPage,
    () => trackBookingTitles(slots.map(asListed), true),
    () => tellWorkingList(KIV),
    () => KIV.trigger("search:multiple:reservationsInserted"),
  ]);
  const due = slots.filter(isPrepaymentDue);
  const told = withProblem(
    due.length > 0
      ? severalUnpaid(deadlineToBook(KIV, due), due.length)
      : { type: "success", msg: wordOfSuccess(KIV, msg, slots.length) },
    problem,
  );
  const [booked = booking.searchPatient.selectedUser?.raw] = Object.values(additional_return?.reservations ?? {});
  const times = slots.map((slot) => {
    const { typologyTitle, activityTitle, start_date, startTime } = slot;
    const visit = { memberid: KIV.getLoggedUserId(), typologyTitle, activityTitle, start_date, startTime };
    return escapeMarkup(aboutVisit(KIV, visit));
  });
  const named = { ...told, msg: `${told.msg ?? ""} ${times.join("; ")}.`.trim() };
  const advice = preparationsFor(KIV, slots);
  const spoken = outcome.isHere() ? alertHere(KIV, booking, booked ?? {}, named) : told;
  const alert: AlertOptions = { ...spoken, ...advice, msg: `${spoken.msg ?? ""}${advice.msg ?? ""}` };
  // A single payment can be made at once; several are chosen from the list.
  const [bill] = due.length === 1 && !KIV.isAdminLoggedIn() ? due : [];
  const id = bill && empty(bill.payment_with_sincro) && client_return[bill.client_availabilityid ?? ""];
  if (!outcome.isHere()) outcome.tell({ ...alert, ignoreTimeout: true });
  else if (id) goToReservationPayment(KIV, booking, { id }, alert, due);
  else finishMultipleBooking(KIV, booking, alert);
}

/** Whoever has signed out since leaves nothing on this device, and has no session to send files with. */
function tellSignedOut(KIV: Kiv, booking: Booking, { msg }: InsertAnswer, outcome: Outcome): void {
  runEach(KIV, [tellEmbeddingPage]);
  const hasFiles = booking.selectedAvailabilities.some(
    (slot) => filesOf(booking, slot.client_availabilityid).length > 0,
  );
  outcome.tell(withProblem({ type: "success", msg }, hasFiles ? t("KIV Summary Upload Document Error") : ""));
}

/** Carries out what follows an accepted booking. Whoever waits for it is led on; others are told where they are. */
export const afterBooking =
  (KIV: Kiv, booking: Booking, answer: InsertAnswer, outcome: Outcome): StoreAction<Promise<void>> =>
  async (dispatch) => {
    runEach(KIV, [() => announceChange(KIV, "appointments")]);
    if (!KIV.isLoggedIn()) return tellSignedOut(KIV, booking, answer, outcome);
    const { client_return = {}, resid, return: single } = answer;
    const several = Object.values(client_return).flatMap((one) => one ?? []);
    rememberBooked(KIV, booking, booking.isMultiple ? several : [resid ?? (single as Id)], outcome.isHere());
    dispatch(takeFromList(KIV, booking.selectedAvailabilities));
    const prescribed = booking.selectedAvailabilities.filter((slot) => isPrescriptionUsed(KIV, slot));
    const { userid } = booking.bookingData;
    const [first] = Object.values(answer.additional_return?.reservations ?? {});
    const activityids = prescribed.map(({ activityid }) => activityid);
    notePrescribed(KIV, activityids, { userid, idnumber: first?.idnumber }, 1);
    try {
      await (booking.isMultiple ? afterSeveral : afterSingle)(KIV, booking, answer, outcome);
    } catch (error) {
      KIV.log(error);
      const msg = wordOfSuccess(KIV, answer.msg, booking.selectedAvailabilities.length);
      const alert: AlertOptions = { type: "success", msg };
      if (outcome.isHere()) KIV.goToMyReservations(undefined, alert);
      else outcome.tell(alert);
    }
    // On a kiosk the last page shares this store with the next search.
    dispatch(setLoader(false));
  };
