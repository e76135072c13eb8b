import { type MouseEvent, memo } from "react";
import { classes } from "../../../kit/elements.ts";
import { UiIcon } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { type DayUi, type RowDay, type SlotEntry, type WeekRow, weekDayKeys } from "../../../visit/grouping/rows.ts";
import { RowAvatar, RowTexts, useRowName } from "../details/index.ts";
import { useOpened } from "./opened.ts";
import { useSlotButton } from "./slot-button.ts";

/** Position of the time that a closed row cuts in half, to show that there are more. */
const HALF = 5;

export const DayColumnHead = ({ name, date }: DayUi) => (
  <div className="qv-week-day__head">
    <div className="qv-week-day__name">{name}</div>
    <div>{date}</div>
  </div>
);

interface DayColumnsProps {
  days: WeekRow["days"];
  isWhole: boolean;
  rowName: string;
}

const DayColumns = memo(function DayColumns({ days, isWhole, rowName }: DayColumnsProps) {
  const slotButton = useSlotButton();
  const buttons = (slots: readonly SlotEntry[]) =>
    (isWhole ? slots : slots.slice(0, HALF + 1)).map((slot, position) => slotButton(slot, position === HALF)).join("");
  return weekDayKeys.map((key) => {
    const { dayUi, slots }: RowDay = days[key];
    return (
      // biome-ignore lint/a11y/useSemanticElements: a fieldset is for what is filled in
      <div
        key={key}
        className="qv-week-day"
        role="group"
        aria-label={[`${dayUi.name} ${dayUi.date}`, rowName].filter(Boolean).join(", ")}
      >
        <DayColumnHead {...dayUi} />
        <div
          className="qv-week-day__slots"
          // biome-ignore lint/security/noDangerouslySetInnerHtml: written by this page, with escaped values
          dangerouslySetInnerHTML={{ __html: buttons(slots) }}
        />
      </div>
    );
  });
});

interface DesktopResourceRowProps {
  row: WeekRow;
  /** False leaves out what a closed row hides. */
  isWhole?: boolean;
}

/** A doctor or a place with the free times of a week, of which a closed row shows the first ones of each day. */
export const DesktopResourceRow = memo(function DesktopResourceRow({ row, isWhole = true }: DesktopResourceRowProps) {
  const [{ isExpanded }, setOpened] = useOpened(row.groupKey);
  const rowName = useRowName(row);
  const hasMore = weekDayKeys.some((key) => row.days[key].slots.length > HALF);

  const expandByHalf = (event: MouseEvent) => {
    const half = (event.target as Element).closest(".qv-slot--half");
    // Whoever comes by keyboard sees and hears the whole time, and chooses it.
    if (isExpanded || !half || half.matches(":focus-visible")) return;
    event.stopPropagation();
    setOpened({ isExpanded: true });
  };

  return (
    <article
      className={classes("qv-week-row", hasMore ? isExpanded && "qv-week-row--expanded" : "qv-week-row--short")}
      data-e2eid="availabilities-slots-container"
    >
      <div className="qv-week-row__details">
        <RowAvatar {...row} />
        <RowTexts row={row} />
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the buttons inside take the keys */}
      <div className="qv-week-row__days" onClick={expandByHalf}>
        <DayColumns days={row.days} isWhole={isWhole || isExpanded} rowName={rowName} />
      </div>
      {hasMore && (
        <button
          type="button"
          className="qv-week-row__toggle"
          aria-expanded={isExpanded}
          onClick={() => setOpened({ isExpanded: !isExpanded })}
        >
          {t(isExpanded ? "Close Times" : "Other Times")}
          <UiIcon name="CaretDownSolid" size="medium" />
        </button>
      )}
    </article>
  );
});
