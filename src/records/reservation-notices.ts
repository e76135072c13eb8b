import type { Kiv } from "../core/kiv.ts";
import { type Flag, isFlagOn } from "../core/platform-data.ts";
import { empty } from "../utilities/emptiness.ts";
import { toInteger } from "../utilities/numbers.ts";
import type { ReservationFields } from "./reservation-fields.ts";

/** The clinic's notices about an appointment. They can contain HTML, and are empty if they do not apply. */

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    userPaymentPolicy: { master_member_instance?: string; kiv_visibility?: Flag };
    alwaysShowAreaDetails: Flag;
  }
}

const findNonEmptyText = (...texts: (string | null | undefined)[]): string => texts.find((text) => !empty(text)) ?? "";

export function getPatientServiceDescription(KIV: Kiv, { description, member_description }: ReservationFields): string {
  if (!KIV.config.isPortalInstance()) return findNonEmptyText(description);
  const mode = toInteger(KIV.config.getInstanceConfig("portalActivityDescriptionEnabled"));
  return mode === 1 ? "" : findNonEmptyText(mode === 0 ? member_description : description);
}

/** Staff see the description for staff, if there is one. */
export function getServiceDescription(KIV: Kiv, reservation: ReservationFields): string {
  const staffText = KIV.isAdminLoggedIn() ? reservation.operator_notices?.activity?.[0]?.description : "";
  return findNonEmptyText(staffText) || getPatientServiceDescription(KIV, reservation);
}

export function resourceNotice(KIV: Kiv, { operator_notices, notice }: ReservationFields): string {
  const staffText = KIV.isAdminLoggedIn() ? operator_notices?.resource?.[0]?.description : "";
  return findNonEmptyText(staffText, notice);
}

export function getPreparationNotice(KIV: Kiv, reservation: ReservationFields): string {
  const notices = KIV.config.isPortalInstance() ? reservation.member_notices : reservation.notices;
  const notice = notices?.reservation?.[0]?.description;
  return findNonEmptyText(notice, reservation.member_preparation, reservation.preparation);
}

/**
 * Whether the address is visible. Patients do not see the address of remote appointments. The app shows no address
 * inside the back office, because staff know their clinic. With the setting `alwaysShowAreaDetails`, every address is
 * visible.
 */
export function isAddressVisible(KIV: Kiv, { isHiddenArea }: ReservationFields): boolean {
  const isRemoteForPatient = !KIV.isAdminLoggedIn() && !empty(isHiddenArea);
  return KIV.config.isSettingOn("alwaysShowAreaDetails") || !(isRemoteForPatient || KIV.config.isInternalKiv());
}

/** Whether the appointment's clinic wants patients to store a payment method. */
export function isPaymentMethodNoticeVisible(KIV: Kiv, { resid }: ReservationFields): boolean {
  const { master_member_instance, kiv_visibility } = KIV.config.getInstanceConfig("userPaymentPolicy") ?? {};
  const [, instance, ...others] = String(resid ?? "").split("@");
  const isMasterInstance = others.length === 0 && instance === master_member_instance;
  return (
    (KIV.config.isPortalInstance() && !empty(master_member_instance) && isMasterInstance) || isFlagOn(kiv_visibility)
  );
}
