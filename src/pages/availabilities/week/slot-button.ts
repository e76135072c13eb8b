import type { MouseEvent } from "react";
import { shallowEqual } from "react-redux";
import type { Id } from "../../../core/envelope.ts";
import { formatClockTime } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { classes } from "../../../kit/elements.ts";
import { useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { escapeMarkup } from "../../../utilities/text.ts";
import { selectAvailability, useAvailabilities, useStoreAction } from "../../../visit/store/index.ts";

/** An entry of the week table, or a whole slot record. */
export interface ShownSlot {
  id: Id;
  startTime: string;
  startTimeFormat?: string;
  reserved?: number | string;
}

function timeMarkup(KIV: Kiv, { startTime, startTimeFormat = "" }: ShownSlot): string {
  const time = escapeMarkup(formatClockTime(KIV, startTime + startTimeFormat));
  return time.replace(/ ([ap]m)$/, ' <small class="qv-button__format">$1</small>');
}

export type SlotButton = (slot: ShownSlot, isHalfButton?: boolean) => string;

/**
 * Writes the button of a free time. A week can hold thousands of them, which the browser makes from one text several
 * times faster than from components. Their clicks are heard by the list around them; see `useSlotChoice`.
 */
export function useSlotButton(): SlotButton {
  const KIV = useKiv();
  /** Times at which the patient has something else. Each search brings a new list, which mostly is as empty as before. */
  const conflicts = useAvailabilities((state) => state.conflictingSlots, shallowEqual);
  return (slot, isHalfButton = false) => {
    const hasConflict = conflicts.length > 0 && conflicts.includes(slot.id);
    const isReserved = !empty(slot.reserved);
    const look = classes(
      "qv-slot",
      hasConflict && "qv-slot--conflict",
      isReserved && "qv-slot--reserved",
      isHalfButton && "qv-slot--half",
    );
    // What the colour says.
    const notes = [isReserved && t("Slot Reserved"), hasConflict && t("Kiv Slot In Conflict")]
      .map((note) => note && ` <span class="qv-visually-hidden">${escapeMarkup(note)}</span>`)
      .filter(Boolean)
      .join("");
    const attributes = `type="button" class="${look}" value="${escapeMarkup(String(slot.id))}"`;
    return `<button ${attributes} data-e2eid="availabilities-slot-btn">${timeMarkup(KIV, slot)}${notes}</button>`;
  };
}

/** Goes on with the slot or solution whose button, somewhere below the element with this handler, was pressed. */
export function useSlotChoice(): (event: MouseEvent) => void {
  const select = useStoreAction(selectAvailability);
  return ({ target }) => {
    const button = (target as Element).closest<HTMLButtonElement>("button[value]");
    if (button) void select(button.value);
  };
}
