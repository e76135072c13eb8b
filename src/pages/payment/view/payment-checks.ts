import { getPostalCodeExample, isValidPostalCode } from "../../../core/formats/postal-codes.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import { createRequestContext } from "../../../core/page/request-context.ts";
import type { Id } from "../../../core/platform-data.ts";
import { NO_RESPONSE_EXCEPTION } from "../../../core/requests/requests.ts";
import { checkResponseOrUndefined, fetchUncheckedResponse } from "../../../core/requests/unchecked-response.ts";
import { setReservationPaymentTimeout } from "../../../records/reservation-requests.ts";
import { isPaymentCompulsory } from "../../../records/reservation-status.ts";
import { t } from "../../../translations/translator.ts";
import { encodePathSegment } from "../../../utilities/path-segment.ts";
import type { PayableRecord, PaymentKind } from "../payment-types.ts";
import { getBillingFieldNames, isBillingFormShown } from "./billing-address.ts";

/** Checks that must pass before a provider may charge the patient. */

const showDangerAlert = (KIV: Kiv, msg: string) => KIV.execute("KIV:alert", { type: "danger", msg });

/**
 * Returns the field's value, or the selected radio button. An unchanged field returns the stored value, which may
 * differ from the shown text.
 */
function getBillingFieldValue(name: string): string {
  const fields = document.getElementsByName(name) as NodeListOf<HTMLInputElement>;
  const field = [...fields].find(({ type, checked }) => type !== "radio" || checked);
  const isUnchanged = field?.dataset.stored && field.value === field.defaultValue;
  return (isUnchanged ? field.dataset.stored : field?.value.trim()) ?? "";
}

/**
 * Saves the billing address if the page asks for it. Returns false after an error. The patient has then seen an alert
 * and cannot pay.
 */
export async function saveBillingInformation(KIV: Kiv, userid: Id | null | undefined): Promise<boolean> {
  if (!isBillingFormShown(KIV)) return true;
  const address = Object.fromEntries(getBillingFieldNames(KIV).map((name) => [name, getBillingFieldValue(name)]));
  if (Object.values(address).includes("")) {
    showDangerAlert(KIV, t("Kiv Billing Informations Fields Empty"));
    return false;
  }
  const prefix = KIV.config.getInstanceConfig("defaultPrefix");
  if (KIV.config.isSettingOn("kivValidateZipCode") && !isValidPostalCode(prefix, address.cp ?? "", address.country)) {
    showDangerAlert(KIV, t("KIV Invalid Zip Code Format", [getPostalCodeExample(prefix)]));
    return false;
  }
  KIV.execute("KIV:clearAlert");
  const patient = userid ?? KIV.getLoggedUserId() ?? "";
  const requestContext = createRequestContext(KIV, { subjectName: t("Kiv Billing Information Title") });
  const rawResponse = await fetchUncheckedResponse(KIV, {
    requestContext,
    searchPath: `users/${encodePathSegment(patient)}`,
    ajax: { options: { method: "PUT" }, data: address },
  });
  const response = rawResponse && checkResponseOrUndefined(KIV, rawResponse);
  if (response?.result !== "OK") {
    if (response || !rawResponse)
      requestContext.notify({ type: "danger", msg: response?.msg || t("Kiv Billing Not Saved") });
    return false;
  }
  if (String(patient) === String(KIV.getLoggedUserId())) KIV.updateLoggedUserData(address);
  return true;
}

/**
 * Returns null if the appointment can still be paid or needs no payment in advance, otherwise the alert to show.
 * Returns "unknown" if the request failed. The patient has then already seen an alert.
 */
export async function checkPaymentTimeout(
  KIV: Kiv,
  kind: PaymentKind | undefined,
  entity: PayableRecord,
): Promise<AlertOptions | "unknown" | null> {
  if (kind !== KIV.constants.PAYMENT_RESERVATION || !isPaymentCompulsory(entity)) return null;
  const response = await setReservationPaymentTimeout(KIV, entity.resid ?? "").catch(() => undefined);
  if (response?.result === "OK") return null;
  if (response && response.exception !== NO_RESPONSE_EXCEPTION && response.msg)
    return { type: "warning", msg: response.msg };
  if (response) KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Payment Time Unknown") });
  return "unknown";
}
