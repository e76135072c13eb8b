/*
 * Builds one alert with the preparation advice for several slots. Slots are grouped by their
 * notice, so each distinct text becomes one list item that names its services. A disallowed block
 * or a lack of notices gives an empty object.
 */
import { groupBy } from "underscore";
import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { t } from "../../phrases/translator.ts";
import { isBlockAllowed } from "../../records/embedded-blocks.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { preparationNotice } from "../../records/reservation-notices.ts";
import { serviceName } from "../../utilities/service-name.ts";
import { escapeMarkup } from "../../utilities/text.ts";
import type { Availability } from "../../visit/slot.ts";

/** How to prepare for several appointments: each one's own page, which says it too, lies behind a tap. */
export function preparationsFor(KIV: Kiv, slots: readonly Availability[]): Partial<AlertOptions> {
  if (!isBlockAllowed(KIV, "reservation_preparation_button")) return {};
  // Slots whose notice is empty land under the key `""`, which is dropped here. Two slots with the
  // notice "A" and one with "" leave a single entry, "A" with two slots.
  const { "": _, ...prepared } = groupBy(slots, (slot) => preparationNotice(KIV, slot as ReservationFields));
  const advice = Object.entries(prepared).map(([preparation, services]) => {
    const names = services.map((slot) => escapeMarkup(serviceName(slot))).join(", ");
    return `<li><strong>${names}</strong> ${preparation}</li>`;
  });
  if (advice.length === 0) return {};
  const title = t("Kiv Appointment Service Requirements");
  return { msg: `<p>${title}:</p><ul>${advice.join("")}</ul>`, ignoreTimeout: true };
}
