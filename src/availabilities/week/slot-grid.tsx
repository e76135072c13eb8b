/*
 * Draws slot buttons in a grid that stays cut to a number of rows until "More" is pressed.
 * `SlotRows` leaves the expanded state to its caller, while `SlotGrid` keeps it itself and has no
 * way back to the cut form.
 */
import { type CSSProperties, useState } from "react";
import { t } from "../../core/translator.ts";
import { type ShownSlot, SlotButton, useSlotLook } from "./slot-button.tsx";

interface SlotRowsProps {
  slots: readonly ShownSlot[];
  slotsPerRow: number;
  /** Rows that show before "More" is pressed. */
  hideRowsIndex: number;
  isExpanded: boolean;
  onExpand: () => void;
}

export function SlotRows({ slots, slotsPerRow, hideRowsIndex, isExpanded, onExpand }: SlotRowsProps) {
  const look = useSlotLook();
  const room = slotsPerRow * hideRowsIndex;
  // With 4 slots per row and 1 row, `room` is 4: three slots show as they are, but six become
  // three slots and "More" in the fourth cell.
  const isCut = !isExpanded && slots.length >= room;
  const shown = isCut ? slots.slice(0, room - 1) : slots;
  // Stands after the hook, because React needs the same hooks in each render.
  if (slots.length === 0) return null;
  return (
    <div className="qv-slot-grid" style={{ "--slots": slotsPerRow } as CSSProperties}>
      {shown.map((slot) => SlotButton(slot, look))}
      {isCut && (
        // By its key it turns into the slot whose place it holds, and so keeps the keyboard's focus there.
        <button key={slots[room - 1]?.id} type="button" className="qv-slot qv-slot--more" onClick={onExpand}>
          {t("More")}
        </button>
      )}
    </div>
  );
}

interface SlotGridProps {
  slots?: readonly ShownSlot[];
  slotsPerRow?: number;
  hideRowsIndex?: number;
}

export function SlotGrid({ slots = [], slotsPerRow = 4, hideRowsIndex = 1 }: SlotGridProps) {
  const [isExpanded, setExpanded] = useState(false);
  const onExpand = () => setExpanded(true);
  return <SlotRows {...{ slots, slotsPerRow, hideRowsIndex, isExpanded, onExpand }} />;
}
