/*
 * Renders the staff's list of free slots, grouped by day and, within a day, by doctor.
 * `OperatorDayList` picks the mobile or desktop card once for the whole list, and each card turns
 * its day's `datas` into groups. Both layouts wrap their content in `DoctorGroup`, which supplies
 * the label for screen readers. The texts of a group mostly come from its first slot, so a group
 * must never be empty. The list also provides the `CalendarAnchor` that the date button in
 * `OperatorCalendarHeader` needs.
 */
import { memo, type ReactNode } from "react";
import { formatWeekdayDayMonth } from "../../../core/formats/human-dates.ts";
import { joinClasses } from "../../../kit/element-props.ts";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import { findCommonInsurance, findCommonPrice } from "../../../scheduling/grouping/list-header.ts";
import type { DoctorDaySlots, StaffListDay } from "../../../scheduling/grouping/row-types.ts";
import { isHiddenArea } from "../../../scheduling/slot.ts";
import { ActivityPriceLine, OperatorAreaDetails, RowAvatar } from "../details/index.ts";
import { OperatorResourceHeader } from "../details/operator-resource-header.tsx";
import { SlotListContainer } from "../list/list-container.tsx";
import { useIsMobileList } from "../list/mobile-list-context.ts";
import { OperatorHeader } from "../list/operator-header.tsx";
import { CalendarAnchor, OperatorCalendarHeader } from "./change-date.tsx";
import { SlotGrid } from "./slot-grid.tsx";
import { useShouldRenderWholeList } from "./use-should-render-whole-list.ts";
import { WeekNavigationButtons } from "./week-navigation.tsx";

/** Groups the slots of a doctor on one day. Screen readers read day, doctor and location together with each slot. */
function DoctorGroup({
  slots: [firstSlot],
  isWide,
  children,
}: {
  slots: DoctorDaySlots;
  isWide?: boolean;
  children: ReactNode;
}) {
  const KIV = useKiv();
  const day = formatWeekdayDayMonth(KIV, firstSlot.start_date);
  // Gives false if the name must not be shown; the label's `filter(Boolean)` then leaves it out.
  // `areaTitle` works the same way for hidden areas.
  const doctor = firstSlot.showResource && firstSlot.resourceName;
  const areaTitle = !isHiddenArea(KIV, firstSlot) && firstSlot.areaTitle;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is only for form fields
    <div
      className={joinClasses("qv-operator-group", isWide && "qv-operator-group--wide")}
      role="group"
      aria-label={[day, doctor, areaTitle].filter(Boolean).join(", ")}
    >
      {children}
    </div>
  );
}

/**
 * Stacks avatar, names and area above the slots, and hides the agenda link that the desktop group
 * shows. The grid keeps its default row settings.
 */
function MobileDoctorGroup({ slots }: { slots: DoctorDaySlots }) {
  const [firstSlot] = slots;
  return (
    <DoctorGroup slots={slots}>
      <div className="qv-mobile-row__details">
        <RowAvatar {...firstSlot} />
        <div className="qv-mobile-row__texts">
          <OperatorResourceHeader slot={firstSlot} hidesAgendaLink />
          <OperatorAreaDetails {...firstSlot} isMobile />
        </div>
      </div>
      <SlotGrid slots={slots} partKey={String(firstSlot.id)} />
    </DoctorGroup>
  );
}

/**
 * Price and insurance are looked up across all slots of the group, whereas the header and area
 * details rely on the first slot alone. The first slot's id also serves as the grid's `partKey`,
 * so the grid's state is tied to that slot.
 */
function DesktopDoctorGroup({ slots }: { slots: DoctorDaySlots }) {
  const [firstSlot] = slots;
  return (
    <DoctorGroup slots={slots} isWide>
      <div className="qv-operator-group__details">
        <OperatorResourceHeader slot={firstSlot} />
        <OperatorAreaDetails {...firstSlot} />
        <ActivityPriceLine activityPrice={findCommonPrice(slots)} {...findCommonInsurance(slots)} />
      </div>
      <SlotGrid slots={slots} partKey={String(firstSlot.id)} slotsPerRow={5} hideRowsIndex={2} />
    </DoctorGroup>
  );
}

const MobileOperatorDayCard = memo(function MobileOperatorDayCard({ day }: { day: StaffListDay }) {
  const KIV = useKiv();
  // A day without groups shows nothing at all, not even its date. The check follows `useKiv`
  // because hooks must run in each render.
  if (day.datas.length === 0) return null;
  return (
    <section className="qv-operator-day">
      <h2 className="qv-operator-day__date">{formatWeekdayDayMonth(KIV, day.start_date)}</h2>
      {day.datas.map((slots) => (
        <MobileDoctorGroup key={slots[0].id} slots={slots} />
      ))}
    </section>
  );
});

/**
 * Same structure as the mobile card, with an icon beside the date and the wide groups. `memo`
 * skips the card as long as `day` is the same object, so changed slots must arrive in a new `day`.
 */
const DesktopOperatorDayCard = memo(function DesktopOperatorDayCard({ day }: { day: StaffListDay }) {
  const KIV = useKiv();
  if (day.datas.length === 0) return null;
  return (
    <section className="qv-operator-day">
      <h2 className="qv-operator-day__date">
        <UiIcon name="CalendarLight" size="medium" />
        {formatWeekdayDayMonth(KIV, day.start_date)}
      </h2>
      {day.datas.map((slots) => (
        <DesktopDoctorGroup key={slots[0].id} slots={slots} />
      ))}
    </section>
  );
});

export function OperatorDayList({ data }: { data: readonly StaffListDay[] }) {
  // The two cards are different component types, so a switch between mobile and desktop mounts all
  // days again and loses state held inside them.
  const DayCard = useIsMobileList() ? MobileOperatorDayCard : DesktopOperatorDayCard;
  // Until the hook allows the whole list, only the first day is rendered: of seven days, six wait.
  // An empty list stays empty, and the header and week navigation appear in either case.
  const days = useShouldRenderWholeList() ? data : data.slice(0, 1);
  return (
    <>
      <OperatorHeader />
      <SlotListContainer e2eid="availabilities-container">
        <OperatorCalendarHeader />
        <CalendarAnchor />
        {days.map((day) => (
          <DayCard key={day.timestamp} day={day} />
        ))}
        <WeekNavigationButtons />
      </SlotListContainer>
    </>
  );
}
