/*
 * Gathers what a printed receipt says into one plain object, so that the layout needs neither the
 * reservation nor the settings. `receiptContent` first decides whether the check-in code may be
 * shown, then loads the logo and the code's picture, and last puts the texts in their order on
 * paper. Missing parts become empty lists, empty strings or undefined, which the layout takes as a
 * sign to leave them out. The type of the result is derived from the function and serves the
 * layout components as props.
 */
import { formatClockTime, formatFullDay } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { noteMarkup } from "../../../kit/clinic/note-markup.ts";
import { statusTagLook } from "../../../kit/clinic/reservation-status-tag.tsx";
import { t } from "../../../phrases/translator.ts";
import { fetchCodePicture } from "../../../records/checkin-code.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { getPatientCompleteName } from "../../../records/reservation-patient.ts";
import {
  getReservationStatusTag,
  isOnSiteReservation,
  isRemoteMeetingReservation,
} from "../../../records/reservation-status.ts";
import { accentColor } from "../../../utilities/accent-color.ts";
import { activityTitle, insuranceTitle, resourceName } from "../appointment-texts.ts";
import { getCheckinDisplay } from "../check-in/display.ts";
import { areaAddress, areaPhone, informationTexts, serviceTitle, siteName } from "../detail/texts.ts";
import { dueText, wayToPayInstead } from "../price/pay-instead.ts";
import { isPriceVisible, paymentRows, priceRows } from "../price/price.ts";
import type { ReservationsState } from "../store.ts";
import { pictureFor } from "./pictures.ts";
import { paragraphsOf } from "./rich-text.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Address of the clinic's logo on paper. */
    headerLogo: string;
  }
}

function appointmentLines(KIV: Kiv, reservation: ReservationFields): string[] {
  const doctor = resourceName(KIV, reservation);
  const insurance = insuranceTitle(KIV, reservation);
  const site = siteName(reservation);
  // With no doctor, no insurance and no site there are no lines at all, not even the service.
  if (!doctor && !insurance && !site) return [];
  const service = serviceTitle(KIV, reservation);
  // Site "North" with the address "Main Street 1" gives "North, Main Street 1". Without a site the
  // address is not asked for, and the empty string that results is removed by the filter below.
  const place = [site, site && areaAddress(KIV, reservation)].filter(Boolean).join(", ");
  return [doctor ? `${service} ${t("With")} ${doctor}` : service, place, areaPhone(KIV, reservation), insurance].filter(
    (line) => line !== "",
  );
}

/** Nobody is to look for a place on the paper, nor for what makes up for it. */
function howItIsHeld(reservation: ReservationFields): string {
  // On-site is tested first, so the two texts below are for reservations held elsewhere. The empty
  // string is filtered out when the lines are put together.
  if (isOnSiteReservation(reservation)) return "";
  return isRemoteMeetingReservation(reservation) ? t("Kiv Print By Video") : t("Kiv Print At Distance");
}

/** All that the receipt says, with its pictures. A picture that cannot be had is left out. */
export async function receiptContent(
  KIV: Kiv,
  reservation: ReservationFields,
  checkinConfigs: ReservationsState["checkinConfigs"],
) {
  const { config } = KIV;
  const { showsCode: isDue, payBefore, code } = getCheckinDisplay(KIV, reservation, checkinConfigs);
  // A payment that has to come first holds back the whole check-in part, its text as well as its
  // picture.
  const showsCode = isDue && !payBefore;
  const hasPicture = showsCode && (code.type === 0 || code.type === 1);
  // Both pictures load at the same time. `pictureFor` answers undefined for a missing address or a
  // failed load instead of throwing, so a broken logo does not stop the receipt.
  const [logo, codeImage] = await Promise.all([
    pictureFor(config.getInstanceConfig("headerLogo")),
    hasPicture ? fetchCodePicture(code.checkincode_image_url).then(pictureFor) : undefined,
  ]);
  // Without a summary this is an empty list, so no heading stands above nothing. It is spread last
  // below, which puts the notes after the information texts.
  const notes = reservation.summary ? [{ title: t("Notes"), text: noteMarkup(reservation.summary) }] : [];
  const { new_status } = getReservationStatusTag(KIV, reservation);
  return {
    title: activityTitle(reservation),
    language: document.documentElement.lang || "en",
    clinic: String(config.getInstanceConfig("title") ?? ""),
    accent: accentColor(config.getInstanceConfig("kiv_buttonBckgnd")),
    logo,
    patient: getPatientCompleteName(reservation).trim(),
    date: `${formatFullDay(KIV, reservation.start_date ?? "")}, ${formatClockTime(KIV, reservation.startTime)}`,
    // Paper is for anybody: "by you" would be whoever reads it.
    status: statusTagLook(new_status.replace("_BY_PATIENT", "")),
    lines: [
      ...appointmentLines(KIV, reservation),
      howItIsHeld(reservation),
      dueText(KIV, reservation),
      wayToPayInstead(KIV, reservation),
    ].filter(Boolean),
    prices: isPriceVisible(KIV, reservation) ? [...priceRows(KIV, reservation), ...paymentRows(KIV, reservation)] : [],
    checkin: showsCode
      ? { type: code.type, text: code.msg ?? "", code: code.checkin_code_displayed ?? "", image: codeImage }
      : undefined,
    sections: [...informationTexts(KIV, reservation), ...notes].map(({ title, text }) => ({
      title,
      paragraphs: paragraphsOf(text),
    })),
    // The clinic's own brand leaves no room for ours.
    footer: config.isSettingOn("whiteKiv", true) ? "" : t("Powered by Velquin"),
  };
}

/**
 * Follows the returned object by itself: a field added there is at once known to the components
 * that take this type.
 */
export type ReceiptContent = Awaited<ReturnType<typeof receiptContent>>;
