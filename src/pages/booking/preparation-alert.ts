import { groupBy } from "underscore";
import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { isPageBlockVisible } from "../../records/appointment-page-blocks.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { getPreparationNotice } from "../../records/reservation-notices.ts";
import type { Availability } from "../../scheduling/slot.ts";
import { t } from "../../translations/translator.ts";
import { getServiceName } from "../../utilities/service-name.ts";
import { escapeHtml } from "../../utilities/text.ts";

/**
 * Creates an alert that explains how to prepare for several appointments. Each appointment's page explains this too,
 * but these pages do not open after the booking. Returns an empty object if there is nothing to explain.
 */
export function createPreparationAlert(KIV: Kiv, slots: readonly Availability[]): Partial<AlertOptions> {
  if (!isPageBlockVisible(KIV, "reservation_preparation_button")) return {};
  const { "": _, ...slotsByPreparation } = groupBy(slots, (slot) =>
    getPreparationNotice(KIV, slot as ReservationFields),
  );
  const listItems = Object.entries(slotsByPreparation).map(([preparation, services]) => {
    const serviceNames = services.map((slot) => escapeHtml(getServiceName(slot))).join(", ");
    return `<li><strong>${serviceNames}</strong> ${preparation}</li>`;
  });
  if (listItems.length === 0) return {};
  const title = t("Kiv Appointment Service Requirements");
  return { msg: `<p>${title}:</p><ul>${listItems.join("")}</ul>`, ignoreTimeout: true };
}
