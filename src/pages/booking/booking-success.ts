import { appConstants } from "../../core/app-constants.ts";
import { ANALYTICS_EVENTS, AnalyticsSender } from "../../core/device/analytics.ts";
import { isZeroOrMissingPrice } from "../../core/formats/money.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { invalidateData, type RequestContext } from "../../core/page/request-context.ts";
import type { Id } from "../../core/platform-data.ts";
import { getPageGlobals } from "../../core/start/globals.ts";
import { createUploadBody } from "../../kit/clinic/documents-slice.ts";
import { getAppointmentNameWithTime } from "../../records/appointment-name.ts";
import { getAppointmentSubjectKey } from "../../records/appointment-subject.ts";
import { updateOneTimeUserReminder } from "../../records/one-time-user-reminder.ts";
import { getPaymentDeadline, getPaymentDeadlineIfBookedNow } from "../../records/payment-deadline.ts";
import { savePrescribedServiceBookedStatus } from "../../records/prescription-criteria.ts";
import { addPatientToStaffMsg, getInsuranceId, getPatientId } from "../../records/reservation-patient.ts";
import { getOnlinePrice } from "../../records/reservation-price.ts";
import { isPaymentCompulsory, isReservationToApprove } from "../../records/reservation-status.ts";
import { addBirthdayToNameForStaff } from "../../records/user-fields.ts";
import { isForAccountHolder } from "../../scheduling/booking-draft.ts";
import { type Availability, restoreClinicIds } from "../../scheduling/slot.ts";
import { type AvailabilitiesState, type StoreThunk, setLoader } from "../../scheduling/store/index.ts";
import { t } from "../../translations/translator.ts";
import { isMobileApp } from "../../utilities/browser.ts";
import { empty } from "../../utilities/emptiness.ts";
import { waitAfterLostResponse } from "../../utilities/promises.ts";
import { escapeHtml } from "../../utilities/text.ts";
import { addReservationCallback } from "./booking-callback.ts";
import { removeBookedSlotsFromResults } from "./find-slots.ts";
import {
  createPaymentPageAlert,
  createSeveralUnpaidAlert,
  createUnpaidAlert,
  finishBooking,
  finishMultipleBooking,
  getNextPage,
  goToReservationPayment,
  startSincroPayment,
} from "./next-page.ts";
import { createPreparationAlert } from "./preparation-alert.ts";
import {
  type BookedReservation,
  fetchDocumentCount,
  type InsertResponse,
  type ReservationRequest,
  uploadDocument,
} from "./requests.ts";
import { canUsePrescription, isEmailSavedInProfile, isPrepaymentDue } from "./rules.ts";
import { completeBooking } from "./saved-booking.ts";
import { getDocumentsOfField } from "./validation.ts";

type BookingState = AvailabilitiesState;
type UploadBody = ReturnType<typeof createUploadBody>;

/**
 * Runs follow-up steps and only logs their errors. The appointment exists already, and an error message would make the
 * patient book again.
 */
function runAndLogErrors(KIV: Kiv, effects: (() => unknown)[]): void {
  for (const effect of effects) {
    try {
      const result = effect();
      if (result instanceof Promise) result.catch(KIV.log);
    } catch (error) {
      KIV.log(error);
    }
  }
}

function trackBookingEvent(KIV: Kiv, { bookingMode }: BookingState): void {
  if (!isMobileApp(true) || !getPageGlobals().customerConfig?.googleAnalytics) return;
  KIV.bridge.analytics?.trackEvent("Reservation", bookingMode === "PAY" ? "Buy" : "Book");
}

const ANALYTICS_TITLE_FIELDS = {
  typology: "typologyTitle",
  activity: "activityTitle",
  insurance: "insurance_title",
  area: "areaTitle",
  resource: "resourceName",
} as const;

function trackBookingTitles(slots: readonly Partial<Availability>[], isMultiple: boolean): void {
  const details = slots.flatMap((slot, index) =>
    Object.entries(ANALYTICS_TITLE_FIELDS)
      .filter(([, field]) => !empty(slot[field]))
      .map(([name, field]) => [isMultiple ? `${name}_${index}` : name, slot[field]]),
  );
  const event = isMultiple ? ANALYTICS_EVENTS.SEVERAL_RESERVATIONS_BOOKED : ANALYTICS_EVENTS.RESERVATION_BOOKED;
  AnalyticsSender.send(event, Object.fromEntries(details));
}

export function saveCommunicationEmailToProfile(KIV: Kiv, { bookingData }: BookingState): Promise<unknown> | undefined {
  const email = bookingData.communication_email?.data;
  if (typeof email !== "string" || empty(email) || !isEmailSavedInProfile(KIV, bookingData.userid)) return;
  return KIV.getLoggedUser().updateUserData({ email }, { background: true });
}

/**
 * Saves insurance and location as preselection for the next search, if the clinic's settings say so. Ignores bookings
 * for family members.
 */
function rememberLastBookedChoices(KIV: Kiv, request: ReservationRequest): void {
  if (!isForAccountHolder(KIV, request.userid)) return;
  const { config } = KIV;
  if (config.isSettingOn("preSelectLastBookedInsurance")) {
    KIV.updateLoggedUserData({ preSelectLastBookedInsurance: (getInsuranceId(KIV, request) ?? "") as Id });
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

interface WorkingListWindow {
  BOOKING_CAMPAIGNS_REPORT?: { kivAddReservationCallback?: () => void };
}

function notifyWorkingList(KIV: Kiv): void {
  if (!KIV.config.isKIVLauncherFromWorkingList(KIV)) return;
  (window.parent as unknown as WorkingListWindow).BOOKING_CAMPAIGNS_REPORT?.kivAddReservationCallback?.();
}

/** Tells a page that embeds the app that something was booked, without any details. */
const notifyParentPage = () => window.top?.postMessage("qv-kiv:insert-reservation", "*");

function getUploadBodies(booking: BookingState, slotId: string | undefined): UploadBody[] {
  return Object.entries(booking.bookingData.customFields?.[slotId ?? ""] ?? {})
    .filter(([, { type }]) => type === appConstants.CUSTOM_FIELD_UPLOAD)
    .flatMap(([key, field]) =>
      getDocumentsOfField(booking, field).map((file) => createUploadBody({ ...file, id: key })),
    );
}

/**
 * Checks how many files the platform has stored after an upload without response. Returns a warning if files are
 * missing or the check fails, otherwise "". Comparing the numbers is enough, because a new appointment has no other
 * files.
 */
async function fetchLostFilesWarning(KIV: Kiv, resid: Id, sentCount: number): Promise<string> {
  await waitAfterLostResponse();
  const storedCount = await fetchDocumentCount(KIV, resid).catch(() => undefined);
  if (storedCount === undefined) return t("Kiv Booking Files Unknown");
  return storedCount < sentCount ? t("KIV Summary Upload Document Error") : "";
}

/** Uploads all files to their appointments, one after another. Returns messages about missing files. */
async function uploadBookingDocuments(KIV: Kiv, files: Record<string, UploadBody[]>): Promise<string> {
  const problems = new Set<string>();
  for (const [resid, bodies] of Object.entries(files)) {
    let isResponseMissing = false;
    for (const body of bodies) {
      const response = await uploadDocument(KIV, body, resid).catch(() => undefined);
      if (!response) isResponseMissing = true;
      // The platform has refused the file, so sending the file again would not help.
      else if (response.result !== "OK") {
        problems.add(`${escapeHtml(body.filename)}: ${response.msg || t("KIV Summary Upload Document Error")}`);
      }
    }
    if (isResponseMissing) problems.add(await fetchLostFilesWarning(KIV, resid, bodies.length));
  }
  return [...problems].filter(Boolean).join(" ");
}

/** Adds a problem with files to the alert of a successful booking. */
const addFileProblem = (alert: AlertOptions, problem: string): AlertOptions =>
  problem ? { ...alert, type: "warning", msg: [alert.msg, problem].filter(Boolean).join(" ") } : alert;

/**
 * Adds the patient's name to an alert for staff. If the booking was only found by a later check, the alert also stays
 * until the user closes it, because the user may not be looking at the screen any more.
 */
const addPatientToAlert = (
  KIV: Kiv,
  { bookingStep }: BookingState,
  reservation: Parameters<typeof addPatientToStaffMsg>[1],
  baseAlert: AlertOptions,
): AlertOptions => ({
  ...baseAlert,
  msg: addPatientToStaffMsg(KIV, reservation, baseAlert.msg),
  ...(bookingStep === "unknown" && { ignoreTimeout: true }),
});

/**
 * Returns the platform's text for patients. Staff get one of the app's texts, because the platform's text addresses the
 * patient.
 */
const getSuccessText = (KIV: Kiv, msg: string | undefined, count = 1) =>
  KIV.isAdminLoggedIn() ? t(count > 1 ? "Kiv Bookings Found" : "Kiv Booking Found") : msg;

/**
 * Creates the alert for the page that opens after the booking. The payment page shows this alert only if
 * `isShownOnPaymentPage` is true or files are missing. Otherwise the payment page shows the alert of
 * `createPaymentPageAlert`.
 */
function createSingleBookingAlert(
  KIV: Kiv,
  reservation: BookedReservation,
  warnings: string | undefined,
): { alert: AlertOptions; isShownOnPaymentPage: boolean } {
  const { msg, payment_expiration_from_start_time: expiration } = reservation;
  if (!empty(warnings)) return { alert: { type: "warning", msg: warnings }, isShownOnPaymentPage: false };
  if (isReservationToApprove(reservation)) {
    const deadline = getPaymentDeadline(KIV, reservation);
    if (KIV.isAdminLoggedIn()) {
      // No payment page opens for staff, so the alert reminds them to tell the caller about the payment.
      const mustPayOnline = isPaymentCompulsory(reservation) && !isZeroOrMissingPrice(getOnlinePrice(reservation));
      return {
        alert: mustPayOnline ? createUnpaidAlert(KIV, deadline) : { type: "warning", msg },
        isShownOnPaymentPage: false,
      };
    }
    if (empty(expiration) || !deadline) return { alert: { type: "warning", msg }, isShownOnPaymentPage: false };
    return { alert: createUnpaidAlert(KIV, deadline), isShownOnPaymentPage: true };
  }
  return { alert: { type: "success", msg: getSuccessText(KIV, msg) }, isShownOnPaymentPage: false };
}

async function handleSingleSuccess(
  KIV: Kiv,
  booking: BookingState,
  response: InsertResponse,
  requestContext: RequestContext,
): Promise<void> {
  const resid = response.resid ?? (response.return as Id);
  const reservation: BookedReservation = { ...response.additional_return?.reservations?.[resid], id: resid };
  const [slot] = booking.selectedAvailabilities;
  const [request = {}] = Object.values(booking.requests ?? {});
  const isStaff = KIV.isAdminLoggedIn();

  runAndLogErrors(KIV, [
    () => trackBookingEvent(KIV, booking),
    () => updateOneTimeUserReminder(KIV, { ...reservation, resid }),
    () => addReservationCallback(KIV, { resid, ...reservation }),
    () => saveCommunicationEmailToProfile(KIV, booking),
    () => {
      const { owner_name } = reservation;
      const recentPatient = {
        label: addBirthdayToNameForStaff(KIV, owner_name ?? "", reservation.birthday),
        value: getPatientId(KIV, reservation) ?? "",
      };
      if (isStaff && !empty(owner_name)) KIV.localStorage.set("recentResUser", recentPatient);
    },
    () => rememberLastBookedChoices(KIV, { ...request, province: slot?.province, region: slot?.region }),
  ]);
  const files = getUploadBodies(booking, slot?.client_availabilityid);
  const problem = await uploadBookingDocuments(KIV, { [resid]: files });
  const { alert: baseAlert, isShownOnPaymentPage } = createSingleBookingAlert(KIV, reservation, response.warnings);
  const alertWithProblem = addFileProblem(baseAlert, problem);
  // Makes the appointment the subject of the alert, so that a later alert about this appointment replaces it.
  const subject = getAppointmentSubjectKey(resid);
  const alert = requestContext.isStillOnPage()
    ? { ...addPatientToAlert(KIV, booking, reservation, alertWithProblem), subject }
    : alertWithProblem;
  runAndLogErrors(KIV, [notifyParentPage, () => trackBookingTitles([request], false), () => notifyWorkingList(KIV)]);

  const page = isStaff ? "show" : getNextPage(booking.bookingMode, reservation, response.sincro_on);
  const paymentPageAlert = isShownOnPaymentPage || problem !== "" ? alert : createPaymentPageAlert(KIV, reservation);
  // The user has left the page, such as staff who serve the next caller, so the alert stays until the user closes it.
  if (!requestContext.isStillOnPage())
    requestContext.notify({ ...(page === "pay" ? paymentPageAlert : alert), ignoreTimeout: true });
  else if (page === "pay") goToReservationPayment(KIV, booking, reservation, paymentPageAlert);
  else if (page === "wait") await startSincroPayment(KIV, booking, reservation, response, alert, requestContext);
  else finishBooking(KIV, booking, reservation, response, alert);
}

async function handleMultipleSuccess(
  KIV: Kiv,
  booking: BookingState,
  response: InsertResponse,
  requestContext: RequestContext,
): Promise<void> {
  const { client_return = {}, additional_return, msg } = response;
  const { selectedAvailabilities: slots } = booking;
  runAndLogErrors(KIV, [
    () => trackBookingEvent(KIV, booking),
    () => {
      // `client_return` contains only the ids of the appointments, so the other fields come from the slots.
      const [dueSlot] = slots.filter(isPrepaymentDue);
      const { start_date, startTime, client_availabilityid = "" } = dueSlot ?? {};
      const unfinishedAppointment = {
        resid: client_return[client_availabilityid],
        start_date,
        startTime,
        created: Date.now() / 1000,
      };
      if (dueSlot)
        updateOneTimeUserReminder(KIV, {
          ...unfinishedAppointment,
          is_pending: 1,
          payment_required: 2,
          payment_status: 0,
        });
    },
    () => saveCommunicationEmailToProfile(KIV, booking),
    () => rememberLastBookedChoices(KIV, booking.querystring),
  ]);
  const files = Object.entries(client_return).map(([slotId, resid]) => [resid, getUploadBodies(booking, slotId)]);
  const problem = await uploadBookingDocuments(KIV, Object.fromEntries(files));
  runAndLogErrors(KIV, [
    notifyParentPage,
    () => trackBookingTitles(slots.map(restoreClinicIds), true),
    () => notifyWorkingList(KIV),
    () => KIV.trigger("search:multiple:reservationsInserted"),
  ]);
  const dueSlots = slots.filter(isPrepaymentDue);
  const baseAlert = addFileProblem(
    dueSlots.length > 0
      ? createSeveralUnpaidAlert(getPaymentDeadlineIfBookedNow(KIV, dueSlots), dueSlots.length)
      : { type: "success", msg: getSuccessText(KIV, msg, slots.length) },
    problem,
  );
  const [firstReservation = booking.searchPatient.selectedUser?.raw] = Object.values(
    additional_return?.reservations ?? {},
  );
  const appointmentNames = slots.map((slot) => {
    const { typologyTitle, activityTitle, start_date, startTime } = slot;
    const appointment = { memberid: KIV.getLoggedUserId(), typologyTitle, activityTitle, start_date, startTime };
    return escapeHtml(getAppointmentNameWithTime(KIV, appointment));
  });
  const alertWithNames = { ...baseAlert, msg: `${baseAlert.msg ?? ""} ${appointmentNames.join("; ")}.`.trim() };
  const preparationAlert = createPreparationAlert(KIV, slots);
  const mainAlert = requestContext.isStillOnPage()
    ? addPatientToAlert(KIV, booking, firstReservation ?? {}, alertWithNames)
    : baseAlert;
  const alert: AlertOptions = {
    ...mainAlert,
    ...preparationAlert,
    msg: `${mainAlert.msg ?? ""}${preparationAlert.msg ?? ""}`,
  };
  // Opens the payment page if a patient has to pay for exactly one appointment. Several payments start from the list of
  // appointments.
  const [slotToPay] = dueSlots.length === 1 && !KIV.isAdminLoggedIn() ? dueSlots : [];
  const id = slotToPay && empty(slotToPay.payment_with_sincro) && client_return[slotToPay.client_availabilityid ?? ""];
  if (!requestContext.isStillOnPage()) requestContext.notify({ ...alert, ignoreTimeout: true });
  else if (id) goToReservationPayment(KIV, booking, { id }, alert, dueSlots);
  else finishMultipleBooking(KIV, booking, alert);
}

/**
 * Only notifies the user and the parent page, because the user has signed out during the booking. Without a session no
 * files can be sent, and nothing may be saved on the device.
 */
function notifySignedOutUser(
  KIV: Kiv,
  booking: BookingState,
  { msg }: InsertResponse,
  requestContext: RequestContext,
): void {
  runAndLogErrors(KIV, [notifyParentPage]);
  const hasFiles = booking.selectedAvailabilities.some(
    (slot) => getUploadBodies(booking, slot.client_availabilityid).length > 0,
  );
  requestContext.notify(
    addFileProblem({ type: "success", msg }, hasFiles ? t("KIV Summary Upload Document Error") : ""),
  );
}

/**
 * Handles a successful booking: updates saved data, uploads files and opens the next page. If the user has left the
 * summary, shows an alert instead of the next page.
 */
export const handleBookingSuccess =
  (
    KIV: Kiv,
    booking: BookingState,
    response: InsertResponse,
    requestContext: RequestContext,
  ): StoreThunk<Promise<void>> =>
  async (dispatch) => {
    runAndLogErrors(KIV, [() => invalidateData(KIV, "appointments")]);
    if (!KIV.isLoggedIn()) return notifySignedOutUser(KIV, booking, response, requestContext);
    const { client_return = {}, resid, return: singleId } = response;
    const bookedIds = Object.values(client_return).flatMap((bookedId) => bookedId ?? []);
    completeBooking(KIV, booking, booking.isMultiple ? bookedIds : [resid ?? (singleId as Id)]);
    dispatch(removeBookedSlotsFromResults(KIV, booking.selectedAvailabilities));
    const prescribedSlots = booking.selectedAvailabilities.filter((slot) => canUsePrescription(KIV, slot));
    const { userid } = booking.bookingData;
    const [firstReservation] = Object.values(response.additional_return?.reservations ?? {});
    const activityids = prescribedSlots.map(({ activityid }) => activityid);
    savePrescribedServiceBookedStatus(KIV, activityids, { userid, idnumber: firstReservation?.idnumber }, 1);
    try {
      await (booking.isMultiple ? handleMultipleSuccess : handleSingleSuccess)(KIV, booking, response, requestContext);
    } catch (error) {
      KIV.log(error);
      const msg = getSuccessText(KIV, response.msg, booking.selectedAvailabilities.length);
      const alert: AlertOptions = { type: "success", msg };
      if (requestContext.isStillOnPage()) KIV.goToMyReservations(undefined, alert);
      else requestContext.notify(alert);
    }
    // Hides the loader, because on a kiosk the next search uses the same store.
    dispatch(setLoader(false));
  };
