import { type Flag, isOn } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { empty } from "../utilities/emptiness.ts";
import { wholeNumber } from "../utilities/numbers.ts";
import type { ReservationFields } from "./reservation-fields.ts";

/** What the clinic tells about an appointment. Texts that do not apply are empty; those that do may hold markup. */

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    userPaymentPolicy: { master_member_instance?: string; kiv_visibility?: Flag };
    alwaysShowAreaDetails: Flag;
  }
}

const firstText = (...texts: (string | null | undefined)[]): string => texts.find((text) => !empty(text)) ?? "";

export function activityNotice(KIV: Kiv, { description, member_description }: ReservationFields): string {
  if (!KIV.config.isPortalInstance()) return firstText(description);
  const mode = wholeNumber(KIV.config.getInstanceConfig("portalActivityDescriptionEnabled"));
  return mode === 1 ? "" : firstText(mode === 0 ? member_description : description);
}

/** The clinic's staff read what was written for them. */
export function serviceDescription(KIV: Kiv, reservation: ReservationFields): string {
  const forOperator = KIV.isAdminLoggedIn() ? reservation.operator_notices?.activity?.[0]?.description : "";
  return firstText(forOperator) || activityNotice(KIV, reservation);
}

export function resourceNotice(KIV: Kiv, { operator_notices, notice }: ReservationFields): string {
  const forOperator = KIV.isAdminLoggedIn() ? operator_notices?.resource?.[0]?.description : "";
  return firstText(forOperator, notice);
}

export function preparationNotice(KIV: Kiv, reservation: ReservationFields): string {
  const notices = KIV.config.isPortalInstance() ? reservation.member_notices : reservation.notices;
  const notice = notices?.reservation?.[0]?.description;
  return firstText(notice, reservation.member_preparation, reservation.preparation);
}

/** Remote visits have no place to go to, and the back office knows its own. */
export function isAddressVisible(KIV: Kiv, { isHiddenArea }: ReservationFields): boolean {
  const isRemoteForPatient = !KIV.isAdminLoggedIn() && !empty(isHiddenArea);
  return KIV.config.isSettingOn("alwaysShowAreaDetails") || !(isRemoteForPatient || KIV.config.isInternalKiv());
}

/** Whether the clinic of this appointment wants its patients to store a payment method. */
export function isPaymentPolicyVisible(KIV: Kiv, { resid }: ReservationFields): boolean {
  const { master_member_instance, kiv_visibility } = KIV.config.getInstanceConfig("userPaymentPolicy") ?? {};
  const [, instance, ...others] = String(resid ?? "").split("@");
  const isOfMaster = others.length === 0 && instance === master_member_instance;
  return (KIV.config.isPortalInstance() && !empty(master_member_instance) && isOfMaster) || isOn(kiv_visibility);
}
