/*
 * Collects the texts and images of a printed receipt in one object that the PDF layout can use
 * without further lookups in the reservation or the settings. The check-in rules are evaluated
 * first, because they decide whether a code image has to be fetched at all. After the images have
 * loaded, the texts are read and arranged in the order in which the receipt shows them. Parts that
 * do not apply are returned as empty lists, empty texts or undefined, and the layout skips them.
 * The exported type is inferred from this object, so the two cannot drift apart.
 */
import { formatClockTime, formatWeekdayDayMonthYear } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { createNoteHtml } from "../../../kit/clinic/create-note-html.ts";
import { getStatusTag } from "../../../kit/clinic/reservation-status-tag.tsx";
import { fetchCheckinCodeImage } from "../../../records/checkin-code.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { getPatientCompleteName } from "../../../records/reservation-patient.ts";
import {
  getReservationStatusTag,
  isOnSiteReservation,
  isRemoteMeetingReservation,
} from "../../../records/reservation-status.ts";
import { t } from "../../../translations/translator.ts";
import { parseAccentColor } from "../../../utilities/accent-color.ts";
import { activityTitle, insuranceTitle, resourceName } from "../appointment-texts.ts";
import { getCheckinDisplay } from "../check-in/checkin-display.ts";
import {
  areaAddress,
  getBeforeAppointmentInformation,
  getLocationName,
  getLocationPhone,
  getVisibleServiceName,
} from "../detail/appointment-detail-texts.ts";
import { getPaymentInstructions, getVisibleDeadlineText } from "../price/payment-instructions.ts";
import { getPaymentDetailRows, getReservationPriceRows, isPriceVisible } from "../price/price-rows.ts";
import type { ReservationsState } from "../store.ts";
import { loadImageAsDataUrl } from "./receipt-images.ts";
import { parseRichText } from "./rich-text.ts";

/**
 * Adds `headerLogo` to the shared settings interface by declaration merging, so that
 * `getInstanceConfig` can be called with this key here. It has no effect at runtime.
 */
declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** URL of the clinic's logo for printed receipts. */
    headerLogo: string;
  }
}

function getAppointmentLines(KIV: Kiv, reservation: ReservationFields): string[] {
  const doctor = resourceName(KIV, reservation);
  const insurance = insuranceTitle(KIV, reservation);
  const locationName = getLocationName(reservation);
  // The service name alone does not produce any lines: at least a doctor, an insurance or a
  // location must be known.
  if (!doctor && !insurance && !locationName) return [];
  const service = getVisibleServiceName(KIV, reservation);
  // An empty location name also suppresses the address. "North" and "Main Street 1" become "North,
  // Main Street 1"; if the address is empty, "North" remains without a comma.
  const locationText = [locationName, locationName && areaAddress(KIV, reservation)].filter(Boolean).join(", ");
  // The order here is the order on paper. With a doctor, the service and the name share one line,
  // for example "Checkup with Dr. Example"; the filter removes the entries that turned out empty.
  return [
    doctor ? `${service} ${t("With")} ${doctor}` : service,
    locationText,
    getLocationPhone(KIV, reservation),
    insurance,
  ].filter((line) => line !== "");
}

/**
 * Explains that the appointment takes place by video or phone. Returns an empty text for appointments at the clinic.
 */
function getRemoteAppointmentText(reservation: ReservationFields): string {
  if (isOnSiteReservation(reservation)) return "";
  return isRemoteMeetingReservation(reservation) ? t("Kiv Print By Video") : t("Kiv Print At Distance");
}

/** Creates the texts and images of the receipt. Images that cannot be loaded are left out. */
export async function createReceiptContent(
  KIV: Kiv,
  reservation: ReservationFields,
  checkinConfigs: ReservationsState["checkinConfigs"],
) {
  const { config } = KIV;
  const { isCodeVisible, payBefore, code } = getCheckinDisplay(KIV, reservation, checkinConfigs);
  // If the patient has to pay first, the code is withheld, and `checkin` below stays undefined
  // even though the display data contains a code.
  const hasCode = isCodeVisible && !payBefore;
  // The layout draws an image for types 0 and 1, so nothing is fetched for other types.
  const hasCodeImage = hasCode && (code.type === 0 || code.type === 1);
  // Loads both images in parallel. `loadImageAsDataUrl` also receives the logo setting as it is.
  // The second entry is a plain undefined if no image is needed, which `Promise.all` passes
  // through.
  const [logo, codeImage] = await Promise.all([
    loadImageAsDataUrl(config.getInstanceConfig("headerLogo")),
    hasCodeImage ? fetchCheckinCodeImage(code.checkincode_image_url).then(loadImageAsDataUrl) : undefined,
  ]);
  // A list with one entry or none can be spread after the other sections without a separate check,
  // and a missing summary leaves no empty "Notes" heading.
  const notes = reservation.summary ? [{ title: t("Notes"), text: createNoteHtml(reservation.summary) }] : [];
  // Removing the suffix below turns a status such as "X_BY_PATIENT" into "X"; a status without the
  // suffix is passed on unchanged.
  const { new_status } = getReservationStatusTag(KIV, reservation);
  return {
    title: activityTitle(reservation),
    language: document.documentElement.lang || "en",
    clinic: String(config.getInstanceConfig("title") ?? ""),
    accent: parseAccentColor(config.getInstanceConfig("kiv_buttonBckgnd")),
    logo,
    patient: getPatientCompleteName(reservation).trim(),
    date: `${formatWeekdayDayMonthYear(KIV, reservation.start_date ?? "")}, ${formatClockTime(KIV, reservation.startTime)}`,
    // Uses a neutral status text, because "Confirmed by you" would be wrong for other readers of the printed receipt.
    status: getStatusTag(new_status.replace("_BY_PATIENT", "")),
    lines: [
      ...getAppointmentLines(KIV, reservation),
      getRemoteAppointmentText(reservation),
      getVisibleDeadlineText(KIV, reservation),
      getPaymentInstructions(KIV, reservation),
    ].filter(Boolean),
    prices: isPriceVisible(KIV, reservation)
      ? [...getReservationPriceRows(KIV, reservation), ...getPaymentDetailRows(KIV, reservation)]
      : [],
    checkin: hasCode
      ? { type: code.type, text: code.msg ?? "", code: code.checkin_code_displayed ?? "", image: codeImage }
      : undefined,
    sections: [...getBeforeAppointmentInformation(KIV, reservation), ...notes].map(({ title, text }) => ({
      title,
      paragraphs: parseRichText(text),
    })),
    // Shows "Powered by Velquin" only if the clinic has turned off `whiteKiv`, the setting for clinics that use only
    // their own brand.
    footer: config.isSettingOn("whiteKiv", true) ? "" : t("Powered by Velquin"),
  };
}

/**
 * Changing the returned object changes this type, and the compiler then points out the layout
 * components that no longer fit.
 */
export type ReceiptContent = Awaited<ReturnType<typeof createReceiptContent>>;
