import { type MouseEvent, memo } from "react";
import { joinClasses } from "../../../kit/element-props.ts";
import { UiIcon } from "../../../kit/index.ts";
import {
  type DayLabel,
  dayColumnKeys,
  type RowDay,
  type WeekRow,
  type WeekTableSlot,
} from "../../../scheduling/grouping/row-types.ts";
import { t } from "../../../translations/translator.ts";
import { RowAvatar, RowDetails, useRowName } from "../details/index.ts";
import { useRenderSlotButton } from "./slot-button.ts";
import { useListPartView } from "./use-list-part-view.ts";

/** A collapsed row shows only half of the slot at this index, so that users see that there are more. */
const HALF_HIDDEN_SLOT_INDEX = 5;

export const DayColumnHead = ({ name, date }: DayLabel) => (
  <div className="qv-week-day__head">
    <div className="qv-week-day__name">{name}</div>
    <div>{date}</div>
  </div>
);

interface DayColumnsProps {
  days: WeekRow["days"];
  showsAllSlots: boolean;
  rowName: string;
}

const DayColumns = memo(function DayColumns({ days, showsAllSlots, rowName }: DayColumnsProps) {
  const renderSlotButton = useRenderSlotButton();
  const renderButtons = (slots: readonly WeekTableSlot[]) =>
    (showsAllSlots ? slots : slots.slice(0, HALF_HIDDEN_SLOT_INDEX + 1))
      .map((slot, index) => renderSlotButton(slot, index === HALF_HIDDEN_SLOT_INDEX))
      .join("");
  return dayColumnKeys.map((key) => {
    const { dayUi, slots }: RowDay = days[key];
    return (
      // biome-ignore lint/a11y/useSemanticElements: a fieldset is only for form fields
      <div
        key={key}
        className="qv-week-day"
        role="group"
        aria-label={[`${dayUi.name} ${dayUi.date}`, rowName].filter(Boolean).join(", ")}
      >
        <DayColumnHead {...dayUi} />
        <div
          className="qv-week-day__slots"
          // biome-ignore lint/security/noDangerouslySetInnerHtml: the page creates this markup and escapes all values
          dangerouslySetInnerHTML={{ __html: renderButtons(slots) }}
        />
      </div>
    );
  });
});

interface DesktopResourceRowProps {
  row: WeekRow;
  /** If false, a collapsed row does not render its hidden slots. */
  showsAllSlots?: boolean;
}

/** Shows a doctor or location with the free slots of a week. A collapsed row shows only the first ones of each day. */
export const DesktopResourceRow = memo(function DesktopResourceRow({
  row,
  showsAllSlots = true,
}: DesktopResourceRowProps) {
  const [{ isExpanded }, setPartView] = useListPartView(row.groupKey);
  const rowName = useRowName(row);
  const hasMore = dayColumnKeys.some((key) => row.days[key].slots.length > HALF_HIDDEN_SLOT_INDEX);

  const expandOnHalfSlot = (event: MouseEvent) => {
    const halfSlot = (event.target as Element).closest(".qv-slot--half");
    // A click on the half-hidden slot expands the row. With the keyboard the slot is selected at once, because it is
    // fully visible when focused.
    if (isExpanded || !halfSlot || halfSlot.matches(":focus-visible")) return;
    event.stopPropagation();
    setPartView({ isExpanded: true });
  };

  return (
    <article
      className={joinClasses("qv-week-row", hasMore ? isExpanded && "qv-week-row--expanded" : "qv-week-row--short")}
      data-e2eid="availabilities-slots-container"
    >
      <div className="qv-week-row__details">
        <RowAvatar {...row} />
        <RowDetails row={row} />
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the buttons inside can be used with the keyboard */}
      <div className="qv-week-row__days" onClick={expandOnHalfSlot}>
        <DayColumns days={row.days} showsAllSlots={showsAllSlots || isExpanded} rowName={rowName} />
      </div>
      {hasMore && (
        <button
          type="button"
          className="qv-week-row__toggle"
          aria-expanded={isExpanded}
          onClick={() => setPartView({ isExpanded: !isExpanded })}
        >
          <span>{t(isExpanded ? "Close Times" : "Other Times")}</span>
          <UiIcon name="CaretDownSolid" size="medium" />
        </button>
      )}
    </article>
  );
});
