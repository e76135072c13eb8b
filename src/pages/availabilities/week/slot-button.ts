import type { MouseEvent } from "react";
import { shallowEqual } from "react-redux";
import { formatClockTime } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { Id } from "../../../core/platform-data.ts";
import { joinClasses } from "../../../kit/element-props.ts";
import { useKiv } from "../../../kit/index.ts";
import { selectAvailability, useAvailabilities, useStoreAction } from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { escapeHtml } from "../../../utilities/text.ts";

export interface SlotButtonData {
  id: Id;
  startTime: string;
  startTimeFormat?: string;
  reserved?: number | string;
}

function renderTime(KIV: Kiv, { startTime, startTimeFormat = "" }: SlotButtonData): string {
  const time = escapeHtml(formatClockTime(KIV, startTime + startTimeFormat));
  return time.replace(/ ([ap]m)$/, ' <small class="qv-button__format">$1</small>');
}

export type SlotButton = (slot: SlotButtonData, isHalfButton?: boolean) => string;

/**
 * Returns a function that renders the button of a slot as HTML. A week can have thousands of slots, and browsers parse
 * HTML several times faster than they render components. `useSlotClickHandler` handles the clicks.
 */
export function useRenderSlotButton(): SlotButton {
  const KIV = useKiv();
  /**
   * Slots that conflict with the patient's calendar. `shallowEqual` avoids rendering again, because each search creates
   * a new list, which is usually empty.
   */
  const conflicts = useAvailabilities((state) => state.conflictingSlots, shallowEqual);
  return (slot, isHalfButton = false) => {
    const hasConflict = conflicts.length > 0 && conflicts.includes(slot.id);
    const isReserved = !empty(slot.reserved);
    const className = joinClasses(
      "qv-slot",
      hasConflict && "qv-slot--conflict",
      isReserved && "qv-slot--reserved",
      isHalfButton && "qv-slot--half",
    );
    // Describes the slot's colour for screen readers.
    const screenReaderTexts = [isReserved && t("Slot Reserved"), hasConflict && t("Kiv Slot In Conflict")]
      .map((note) => note && ` <span class="qv-visually-hidden">${escapeHtml(note)}</span>`)
      .filter(Boolean)
      .join("");
    const attributes = `type="button" class="${className}" value="${escapeHtml(String(slot.id))}"`;
    return `<button ${attributes} data-e2eid="availabilities-slot-btn">${renderTime(KIV, slot)}${screenReaderTexts}</button>`;
  };
}

/**
 * Returns a click handler for the element around the slots. It selects the slot or solution whose button was clicked.
 */
export function useSlotClickHandler(): (event: MouseEvent) => void {
  const select = useStoreAction(selectAvailability);
  return ({ target }) => {
    const button = (target as Element).closest<HTMLButtonElement>("button[value]");
    if (button) void select(button.value);
  };
}
