import { type CSSProperties, type MouseEvent, useRef } from "react";
import { flushSync } from "react-dom";
import { runAfterDoubleTap } from "../../../core/page/double-tap-blocker.ts";
import { t } from "../../../translations/translator.ts";
import { escapeHtml } from "../../../utilities/text.ts";
import { type SlotButtonData, useRenderSlotButton } from "./slot-button.ts";
import { useListPartView } from "./use-list-part-view.ts";

interface ControlledSlotGridProps {
  slots: readonly SlotButtonData[];
  slotsPerRow: number;
  /** Number of rows that are shown before a click on "More". */
  hideRowsIndex: number;
  isExpanded: boolean;
  onExpand: () => void;
}

export function ControlledSlotGrid({
  slots,
  slotsPerRow,
  hideRowsIndex,
  isExpanded,
  onExpand,
}: ControlledSlotGridProps) {
  const renderSlotButton = useRenderSlotButton();
  const gridElement = useRef<HTMLDivElement>(null);
  if (slots.length === 0) return null;
  const maxVisibleSlots = slotsPerRow * hideRowsIndex;
  const isShortened = !isExpanded && slots.length >= maxVisibleSlots;
  const shown = (isShortened ? slots.slice(0, maxVisibleSlots - 1) : slots).map((slot) => renderSlotButton(slot));
  if (isShortened) shown.push(`<button type="button" class="qv-slot qv-slot--more">${escapeHtml(t("More"))}</button>`);

  const expand = (event: MouseEvent) => {
    const clickedButton = (event.target as Element).closest("button");
    // Ignores a slot that is still protected against a double tap. Only the keyboard can click it in that state.
    if (clickedButton?.style.pointerEvents === "none") return event.stopPropagation();
    if (!clickedButton?.classList.contains("qv-slot--more")) return;
    flushSync(onExpand);
    // Protects the slot that has replaced the button "More". Otherwise a double tap on "More" would select this slot.
    const nextButton = gridElement.current?.children[maxVisibleSlots - 1] as HTMLButtonElement | undefined;
    if (!nextButton) return;
    nextButton.focus({ preventScroll: true });
    nextButton.style.pointerEvents = "none";
    runAfterDoubleTap(() => nextButton.style.removeProperty("pointer-events"));
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the buttons inside can be used with the keyboard
    <div
      ref={gridElement}
      className="qv-slot-grid"
      style={{ "--slots": slotsPerRow } as CSSProperties}
      onClick={expand}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: the page creates this markup and escapes all values
      dangerouslySetInnerHTML={{ __html: shown.join("") }}
    />
  );
}

interface SlotGridProps {
  /** Key of this part of the list. The page saves under this key whether the part is expanded. */
  partKey: string;
  slots?: readonly SlotButtonData[];
  slotsPerRow?: number;
  hideRowsIndex?: number;
}

export function SlotGrid({ partKey, slots = [], slotsPerRow = 4, hideRowsIndex = 1 }: SlotGridProps) {
  const [{ isExpanded }, setPartView] = useListPartView(partKey);
  const onExpand = () => setPartView({ isExpanded: true });
  return <ControlledSlotGrid {...{ slots, slotsPerRow, hideRowsIndex, isExpanded, onExpand }} />;
}
