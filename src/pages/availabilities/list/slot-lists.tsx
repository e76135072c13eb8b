/*
 * Builds the slot area of the availabilities page in three layouts: for patients, for operators
 * and for searches over several appointments. Each layout reads its rows from the shared
 * availabilities store with its own selector and places its dialogs outside a gate component, so
 * they stay mounted when the list is empty. The gate checks the slot array in the store and shows
 * the layout's rows, a card with a new search, or nothing. The payment warning, the operators'
 * list and the solution card come from dynamic imports, and their places stay empty until the
 * component is there.
 */
import type { ReactNode } from "react";
import { useKiv } from "../../../kit/index.ts";
import { createLazyComponentLoader } from "../../../kit/lazy-component.ts";
import { useLazyComponent } from "../../../kit/use-lazy-component.ts";
import {
  DEFAULT_VIEW,
  getSolutionRows,
  getStaffListDays,
  getWeekRows,
  useAvailabilities,
} from "../../../scheduling/store/index.ts";
import {
  AvailabilitiesTip,
  DeferredRequestBanner,
  NoAvailabilitiesCard,
  PriceTip,
  SlotConflictWarning,
} from "../banners/index.ts";
import { InsuranceComparisonSwitch } from "../comparison/insurance-comparison-switch.tsx";
import {
  BackToDefaultViewButton,
  LazyRescheduleDialog,
  NeighbourSlotsDialog,
  RetryDialog,
  SlotLockedDialog,
} from "../dialogs/index.ts";
import { AvailabilitiesFeedbackSurvey } from "../survey/feedback-survey.tsx";
import { WeekChooser, WeekNavigationButtons } from "../week/week-navigation.tsx";
import { DesktopWeekTable, MobileWeekTable } from "../week/week-tables.tsx";
import { SlotListContainer } from "./list-container.tsx";
import { useIsMobileList } from "./mobile-list-context.ts";
import { RescheduledAppointment } from "./rescheduled-appointment.tsx";
import { SearchAgainButton } from "./search-again-button.tsx";
import { SearchLimits } from "./search-limits.tsx";
import { PatientListBackButton } from "./search-titles.tsx";

const useListHeaderData = () => useAvailabilities((state) => state.slots.header);
/**
 * Compares inside the selector, so callers get a plain boolean: a change from 5 rows to 3 gives
 * true both times, and only a change to or from zero flips it.
 */
const useHasSlotRows = () => useAvailabilities((state) => state.slots.data.length > 0);

/** Shows the rows, or a card that explains why there are none and offers another search. */
function RowsOrEmptyCard({ children }: { children: ReactNode }) {
  // Shows no card if the page already offers the slots of the other insurance.
  const hasOtherInsuranceSlots = useAvailabilities(
    (state) => state.comparedAvailabilities.emptyAvailabilities && state.currentAvailabilitiesView === DEFAULT_VIEW,
  );
  // Both store hooks have run by now on every render, so the early returns below can't change the
  // hook order. Rows take precedence: a single row is enough to show the children, whatever the
  // comparison state says.
  if (useHasSlotRows()) return children;
  // Reached only with zero rows. If emptyAvailabilities is set in the default view, nothing is
  // shown; in another view the same state leads to the card. The children, including the button
  // back to the default view, are not mounted in either case.
  if (hasOtherInsuranceSlots) return null;
  return (
    <>
      <NoAvailabilitiesCard />
      <SearchAgainButton isOnlyAction />
    </>
  );
}

/**
 * Uses the same condition as the gate, so the tips don't appear beside the card for an empty list.
 * Without rows the result is false, which React renders as nothing.
 */
const SlotTips = () =>
  useHasSlotRows() && (
    <>
      <AvailabilitiesTip />
      <PriceTip />
    </>
  );

const lazyPaymentCardWarning = createLazyComponentLoader<object>(
  async () => (await import("../banners/payment-card-warning.tsx")).PaymentCardWarning,
);

/**
 * A component of its own, so that the loading hook runs only where the warning is mounted. Calling
 * the hook conditionally in the list itself would break React's hook order.
 */
function LazyPaymentCardWarning() {
  const PaymentCardWarning = useLazyComponent(lazyPaymentCardWarning, true);
  return PaymentCardWarning && <PaymentCardWarning />;
}

export function PatientSlotList() {
  const KIV = useKiv();
  const data = useAvailabilities(getWeekRows);
  const header = useListHeaderData();
  // Both tables take the same data and header. They are different component types, so a switch
  // between them unmounts one table and mounts the other, and any local state in the old one is
  // lost.
  const WeekTable = useIsMobileList() ? MobileWeekTable : DesktopWeekTable;
  return (
    <>
      <RetryDialog />
      <NeighbourSlotsDialog />
      <LazyRescheduleDialog />
      <SlotLockedDialog />
      <AvailabilitiesFeedbackSurvey />
      <PatientListBackButton />
      <SlotConflictWarning />
      {KIV.isOneTimeUser() && <LazyPaymentCardWarning />}
      <SlotTips />
      <InsuranceComparisonSwitch />
      <DeferredRequestBanner />
      <RescheduledAppointment />
      <RowsOrEmptyCard>
        <SlotListContainer className="qv-js-open-dialog-feedback-availabilities" e2eid="availabilities-container">
          <WeekTable data={data} header={header} />
        </SlotListContainer>
        <BackToDefaultViewButton />
      </RowsOrEmptyCard>
    </>
  );
}

/** Loads the operators' list on demand, because patients don't need it. */
export const lazyOperatorDayList = createLazyComponentLoader(
  async () => (await import("../week/operator-days.tsx")).OperatorDayList,
);

/**
 * Reads the rows before it checks for the component, so the hook runs on every render. While the
 * loader holds no component, the list's place stays empty, but the dialogs and banners around it
 * still render.
 */
function LoadedOperatorDayList() {
  const data = useAvailabilities(getStaffListDays);
  const { current: OperatorDayList } = lazyOperatorDayList;
  return OperatorDayList && <OperatorDayList data={data} />;
}

export function OperatorSlotList() {
  return (
    <>
      <RetryDialog />
      <NeighbourSlotsDialog />
      <LazyRescheduleDialog />
      <SlotLockedDialog />
      <InsuranceComparisonSwitch />
      <DeferredRequestBanner />
      <RescheduledAppointment />
      <RowsOrEmptyCard>
        <LoadedOperatorDayList />
        <BackToDefaultViewButton />
      </RowsOrEmptyCard>
    </>
  );
}

/** Loads this card on demand, because few users search several appointments. */
export const lazySolutionCard = createLazyComponentLoader(
  async () => (await import("../week/solution-card.tsx")).MultipleSolutionCard,
);

/**
 * The gate tests the slot array in the store, not the solutions computed here. With no slots, the
 * week chooser and navigation disappear together with the cards, and the gate's own search button
 * takes over. While the card component is absent, the header, limits and navigation are still
 * shown around an empty container. The cards are keyed by solutionid, so it must be unique within
 * the list.
 */
export function MultipleSolutionList() {
  const solutions = useAvailabilities(getSolutionRows);
  const { current: MultipleSolutionCard } = lazySolutionCard;
  return (
    <>
      <RetryDialog />
      <NeighbourSlotsDialog />
      <LazyRescheduleDialog />
      <SlotLockedDialog />
      <SlotTips />
      <RowsOrEmptyCard>
        <div className="qv-week-header qv-week-header--plain">
          <SearchAgainButton />
          <WeekChooser />
        </div>
        <SearchLimits />
        <SlotListContainer e2eid="availabilities-container">
          {MultipleSolutionCard &&
            solutions.map((solution) => <MultipleSolutionCard key={solution.solutionid} solution={solution} />)}
        </SlotListContainer>
        <WeekNavigationButtons />
        <BackToDefaultViewButton />
      </RowsOrEmptyCard>
    </>
  );
}
