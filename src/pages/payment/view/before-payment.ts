import type { Id } from "../../../core/envelope.ts";
import { isPostalCode, postalCodeExample } from "../../../core/formats/postal-codes.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import { awaitOutcome } from "../../../core/page/outcome.ts";
import { answerOrNothing, checked } from "../../../core/requests/certain-answer.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { t } from "../../../phrases/translator.ts";
import { setReservationPaymentTimeout } from "../../../records/reservation-requests.ts";
import { isPaymentCompulsory } from "../../../records/reservation-status.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import type { PaymentEntity, PaymentKind } from "../model.ts";
import { addressFieldNames, isBillingFormShown } from "./billing.ts";

/** What has to be settled before any provider may take money. */

const danger = (KIV: Kiv, msg: string) => KIV.execute("KIV:alert", { type: "danger", msg });

/** The field as it stands on the page: a text, or the ticked one of several choices. */
function typed(name: string): string {
  const fields = document.getElementsByName(name) as NodeListOf<HTMLInputElement>;
  const field = [...fields].find(({ type, checked }) => type !== "radio" || checked);
  const isKept = field?.dataset.stored && field.value === field.defaultValue;
  return (isKept ? field.dataset.stored : field?.value.trim()) ?? "";
}

/** Stores the billing address that the page asks for. False when it told what is wrong, and nothing may be paid. */
export async function saveBillingInformation(KIV: Kiv, userid: Id | null | undefined): Promise<boolean> {
  if (!isBillingFormShown(KIV)) return true;
  const address = Object.fromEntries(addressFieldNames(KIV).map((name) => [name, typed(name)]));
  if (Object.values(address).includes("")) {
    danger(KIV, t("Kiv Billing Informations Fields Empty"));
    return false;
  }
  const prefix = KIV.config.getInstanceConfig("defaultPrefix");
  if (KIV.config.isSettingOn("kivValidateZipCode") && !isPostalCode(prefix, address.cp ?? "", address.country)) {
    danger(KIV, t("KIV Invalid Zip Code Format", [postalCodeExample(prefix)]));
    return false;
  }
  KIV.execute("KIV:clearAlert");
  const patient = userid ?? KIV.getLoggedUserId() ?? "";
  const outcome = awaitOutcome(KIV, { about: t("Kiv Billing Information Title") });
  const received = await answerOrNothing(KIV, {
    outcome,
    searchPath: `users/${pathSegment(patient)}`,
    ajax: { options: { method: "PUT" }, data: address },
  });
  const answer = received && checked(KIV, received);
  if (answer?.result !== "OK") {
    if (answer || !received) outcome.tell({ type: "danger", msg: answer?.msg || t("Kiv Billing Not Saved") });
    return false;
  }
  if (String(patient) === String(KIV.getLoggedUserId())) KIV.updateLoggedUserData(address);
  return true;
}

/**
 * Asks whether there is still time to pay an appointment that has to be paid; answers the alert when there is not, and
 * "unknown" when nobody can tell, which the patient then knows.
 */
export async function checkPaymentTimeout(
  KIV: Kiv,
  kind: PaymentKind | undefined,
  entity: PaymentEntity,
): Promise<AlertOptions | "unknown" | null> {
  if (kind !== KIV.constants.PAYMENT_RESERVATION || !isPaymentCompulsory(entity)) return null;
  const answer = await setReservationPaymentTimeout(KIV, entity.resid ?? "").catch(() => undefined);
  if (answer?.result === "OK") return null;
  if (answer && answer.exception !== NO_ANSWER && answer.msg) return { type: "warning", msg: answer.msg };
  if (answer) KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Payment Time Unknown") });
  return "unknown";
}
