import { memo, type ReactNode } from "react";
import { formatWeekdayDayMonth } from "../../../core/formats/human-dates.ts";
import { classes } from "../../../kit/elements.ts";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import type { DayGroup, OperatorDay } from "../../../visit/grouping/rows.ts";
import { isHiddenArea } from "../../../visit/slot.ts";
import { ActivityPriceLine, OperatorAreaDetails, RowAvatar } from "../details/index.ts";
import { OperatorResourceHeader } from "../details/operator-resource-header.tsx";
import { OperatorHeader } from "../list/header-cards.tsx";
import { ListContainer } from "../list/list-container.tsx";
import { useMobileForm } from "../list/mobile-form.ts";
import { CalendarAnchor, OperatorCalendarHeader } from "./date-choice.tsx";
import { useSecondFrame } from "./second-frame.ts";
import { SlotGrid } from "./slot-grid.tsx";
import { WeekNavigationButtons } from "./week-navigation.tsx";

/** Whoever goes from time to time by keyboard hears their day, doctor and place. */
function Group({ slots: [first], isWide, children }: { slots: DayGroup; isWide?: boolean; children: ReactNode }) {
  const KIV = useKiv();
  const day = formatWeekdayDayMonth(KIV, first.start_date);
  const doctor = first.showResource && first.resourceName;
  const place = !isHiddenArea(KIV, first) && first.areaTitle;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for what is filled in
    <div
      className={classes("qv-operator-group", isWide && "qv-operator-group--wide")}
      role="group"
      aria-label={[day, doctor, place].filter(Boolean).join(", ")}
    >
      {children}
    </div>
  );
}

function MobileGroup({ slots }: { slots: DayGroup }) {
  const [first] = slots;
  return (
    <Group slots={slots}>
      <div className="qv-mobile-row__details">
        <RowAvatar {...first} />
        <div className="qv-mobile-row__texts">
          <OperatorResourceHeader slot={first} isShort />
          <OperatorAreaDetails {...first} isMobile />
        </div>
      </div>
      <SlotGrid slots={slots} part={String(first.id)} />
    </Group>
  );
}

function DesktopGroup({ slots }: { slots: DayGroup }) {
  const [first] = slots;
  return (
    <Group slots={slots} isWide>
      <div className="qv-operator-group__details">
        <OperatorResourceHeader slot={first} />
        <OperatorAreaDetails {...first} />
        <ActivityPriceLine activityPrice={first.activityPrice} />
      </div>
      <SlotGrid slots={slots} part={String(first.id)} slotsPerRow={5} hideRowsIndex={2} />
    </Group>
  );
}

const MobileOperatorDayCard = memo(function MobileOperatorDayCard({ day }: { day: OperatorDay }) {
  const KIV = useKiv();
  if (day.datas.length === 0) return null;
  return (
    <section className="qv-operator-day">
      <h2 className="qv-operator-day__date">{formatWeekdayDayMonth(KIV, day.start_date)}</h2>
      {day.datas.map((slots) => (
        <MobileGroup key={slots[0].id} slots={slots} />
      ))}
    </section>
  );
});

const DesktopOperatorDayCard = memo(function DesktopOperatorDayCard({ day }: { day: OperatorDay }) {
  const KIV = useKiv();
  if (day.datas.length === 0) return null;
  return (
    <section className="qv-operator-day">
      <h2 className="qv-operator-day__date">
        <UiIcon name="CalendarLight" size="medium" />
        {formatWeekdayDayMonth(KIV, day.start_date)}
      </h2>
      {day.datas.map((slots) => (
        <DesktopGroup key={slots[0].id} slots={slots} />
      ))}
    </section>
  );
});

export function OperatorDayList({ data }: { data: readonly OperatorDay[] }) {
  const DayCard = useMobileForm() ? MobileOperatorDayCard : DesktopOperatorDayCard;
  const days = useSecondFrame() ? data : data.slice(0, 1);
  return (
    <>
      <OperatorHeader />
      <ListContainer e2eid="availabilities-container">
        <OperatorCalendarHeader />
        <CalendarAnchor />
        {days.map((day) => (
          <DayCard key={day.timestamp} day={day} />
        ))}
        <WeekNavigationButtons />
      </ListContainer>
    </>
  );
}
