import { type CSSProperties, type MouseEvent, useRef } from "react";
import { flushSync } from "react-dom";
import { afterSecondTap } from "../../../core/page/second-tap.ts";
import { t } from "../../../phrases/translator.ts";
import { escapeMarkup } from "../../../utilities/text.ts";
import { useOpened } from "./opened.ts";
import { type ShownSlot, useSlotButton } from "./slot-button.ts";

interface SlotRowsProps {
  slots: readonly ShownSlot[];
  slotsPerRow: number;
  /** Rows that show before "More" is pressed. */
  hideRowsIndex: number;
  isExpanded: boolean;
  onExpand: () => void;
}

export function SlotRows({ slots, slotsPerRow, hideRowsIndex, isExpanded, onExpand }: SlotRowsProps) {
  const slotButton = useSlotButton();
  const grid = useRef<HTMLDivElement>(null);
  if (slots.length === 0) return null;
  const room = slotsPerRow * hideRowsIndex;
  const isCut = !isExpanded && slots.length >= room;
  const shown = (isCut ? slots.slice(0, room - 1) : slots).map((slot) => slotButton(slot));
  if (isCut) shown.push(`<button type="button" class="qv-slot qv-slot--more">${escapeMarkup(t("More"))}</button>`);

  const expand = (event: MouseEvent) => {
    const pressed = (event.target as Element).closest("button");
    // Only a key still reaches the time that is held back.
    if (pressed?.style.pointerEvents === "none") return event.stopPropagation();
    if (!pressed?.classList.contains("qv-slot--more")) return;
    flushSync(onExpand);
    // The time that took the place of "More": a hurried second tap would choose it.
    const successor = grid.current?.children[room - 1] as HTMLButtonElement | undefined;
    if (!successor) return;
    successor.focus({ preventScroll: true });
    successor.style.pointerEvents = "none";
    afterSecondTap(() => successor.style.removeProperty("pointer-events"));
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the buttons inside take the keys
    <div
      ref={grid}
      className="qv-slot-grid"
      style={{ "--slots": slotsPerRow } as CSSProperties}
      onClick={expand}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: written by this page, with escaped values
      dangerouslySetInnerHTML={{ __html: shown.join("") }}
    />
  );
}

interface SlotGridProps {
  /** Names this part of the list. */
  part: string;
  slots?: readonly ShownSlot[];
  slotsPerRow?: number;
  hideRowsIndex?: number;
}

export function SlotGrid({ part, slots = [], slotsPerRow = 4, hideRowsIndex = 1 }: SlotGridProps) {
  const [{ isExpanded }, setOpened] = useOpened(part);
  const onExpand = () => setOpened({ isExpanded: true });
  return <SlotRows {...{ slots, slotsPerRow, hideRowsIndex, isExpanded, onExpand }} />;
}
