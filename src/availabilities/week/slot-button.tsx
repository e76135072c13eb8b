import type { MouseEvent } from "react";
import type { Id } from "../../core/envelope.ts";
import { t } from "../../core/translator.ts";
import { classes } from "../../kit/elements.ts";
import { useKiv } from "../../kit/index.ts";
import { wholeNumber } from "../../records/reservation-fields.ts";
import { selectAvailability, useAvailabilities, useStoreAction } from "../store/index.ts";

/** An entry of the week table, or a whole slot record. */
export interface ShownSlot {
  id: Id;
  startTime: string;
  startTimeFormat?: string;
  reserved?: number | string;
}

export interface SlotLook {
  /** Slots at which the patient has something else. */
  conflicts: readonly Id[];
  twelveHours: boolean;
}

/** What all buttons of a row have in common. */
export function useSlotLook(): SlotLook {
  const KIV = useKiv();
  const conflicts = useAvailabilities((state) => state.conflictingSlots);
  return { conflicts, twelveHours: wholeNumber(KIV.config.getInstanceConfig("timeFormat")) === 12 };
}

function timeParts({ startTime, startTimeFormat }: ShownSlot): [clock: string, half: string] {
  if (startTimeFormat) return [startTime, startTimeFormat];
  return /[ap]m$/.test(startTime) ? [startTime.slice(0, -2).trim(), startTime.slice(-2)] : [startTime, ""];
}

function time(slot: ShownSlot, { twelveHours }: SlotLook) {
  if (!twelveHours) return slot.startTime;
  const [clock, half] = timeParts(slot);
  return half
    ? [
        clock,
        " ",
        <small key="half" className="qv-button__format">
          {half}
        </small>,
      ]
    : clock;
}

/**
 * A free time. To be called, not mounted: a week holds thousands of them, and a component each would cost as much again
 * as the buttons do. For the same reason the list around them hears their clicks; see `useSlotChoice`.
 */
export function SlotButton(slot: ShownSlot, look: SlotLook, isHalfButton = false) {
  const hasConflict = look.conflicts.length > 0 && look.conflicts.includes(slot.id);
  const name = classes(
    "qv-slot",
    hasConflict && "qv-slot--conflict",
    slot.reserved === 1 && "qv-slot--reserved",
    isHalfButton && "qv-slot--half",
  );
  return (
    <button key={slot.id} type="button" className={name} value={slot.id} data-e2eid="availabilities-slot-btn">
      {time(slot, look)}
      {hasConflict && <span className="qv-visually-hidden">{t("Kiv Slot In Conflict")}</span>}
    </button>
  );
}

/** Goes on with the slot or solution whose button, somewhere below the element with this handler, was pressed. */
export function useSlotChoice(): (event: MouseEvent) => void {
  const select = useStoreAction(selectAvailability);
  return ({ target }) => {
    const button = (target as Element).closest<HTMLButtonElement>("button[value]");
    if (button) void select(button.value);
  };
}
