/*
 * Composes the list area of the availabilities page for patients, operators and searches over
 * several appointments. The three views share one store, from which selectors derive week rows,
 * operator days or solutions. Dialogs and banners are siblings of a wrapper that decides, from the
 * number of slots, whether the view's main content is mounted. Some components are imported
 * separately, so the views must cope with a component that isn't there yet and render the rest
 * without it.
 */
import type { ReactNode } from "react";
import { useKiv } from "../../../kit/index.ts";
import { latePart } from "../../../kit/late-part.ts";
import { useLatePart } from "../../../kit/use-late-part.ts";
import { DEFAULT_VIEW, operatorDays, solutionRows, useAvailabilities, weekRows } from "../../../visit/store/index.ts";
import {
  AvailabilitiesTip,
  DeferredRequestBanner,
  NoAvailabilitiesCard,
  PriceTip,
  SlotConflictWarning,
} from "../banners/index.ts";
import { InsuranceComparisonSwitch } from "../comparison/switch.tsx";
import {
  BackToDefaultViewButton,
  MoveQuestion,
  NeighbourSlotsDialog,
  RetryDialog,
  SlotLockedDialog,
} from "../dialogs/index.ts";
import { AvailabilitiesFeedbackSurvey } from "../survey/feedback-survey.tsx";
import { WeekChooser, WeekNavigationButtons } from "../week/week-navigation.tsx";
import { DesktopWeekTable, MobileWeekTable } from "../week/week-tables.tsx";
import { ListContainer } from "./list-container.tsx";
import { useMobileForm } from "./mobile-form.ts";
import { MovedAppointment } from "./moved-appointment.tsx";
import { SearchAgainButton } from "./search-again-button.tsx";
import { SearchLimits } from "./search-limits.tsx";
import { WayBackToSearch } from "./search-titles.tsx";

const useHeader = () => useAvailabilities((state) => state.slots.header);
/**
 * Tests the stored slots and not the rows that a selector derives from them, so all three views
 * agree on when a list counts as empty.
 */
const useHasRows = () => useAvailabilities((state) => state.slots.data.length > 0);

/** The rows, or why there are none and the way to another search. */
function RowsOrNone({ children }: { children: ReactNode }) {
  // The other insurance's free times are offered in their place.
  const isReplaced = useAvailabilities(
    (state) => state.comparedAvailabilities.emptyAvailabilities && state.currentAvailabilitiesView === DEFAULT_VIEW,
  );
  // The hook sits in the condition but still runs on each render, because no return comes before
  // it. Moving the check of isReplaced above it would make the number of hooks vary between
  // renders, which React forbids.
  if (useHasRows()) return children;
  // Both parts of isReplaced must hold. With zero slots and emptyAvailabilities set, the default
  // view stays blank here, but any other view goes on to the card and the search button.
  if (isReplaced) return null;
  return (
    <>
      <NoAvailabilitiesCard />
      <SearchAgainButton isNextStep />
    </>
  );
}

/**
 * Returns false without slots, so React renders nothing. The patient and solution views place the
 * tips outside the wrapper, which is why they need this check of their own.
 */
const Tips = () =>
  useHasRows() && (
    <>
      <AvailabilitiesTip />
      <PriceTip />
    </>
  );

/**
 * The import sits inside a function, so loading this module doesn't by itself load the notice. The
 * type argument says that the component needs no particular props.
 */
const cardNotice = latePart<object>(async () => (await import("../banners/card-notice.tsx")).CardNotice);

/**
 * Mounted only for one-time users, so the hook below never runs for others. Until the hook returns
 * a component, the notice takes no place in the list.
 */
function LateCardNotice() {
  const CardNotice = useLatePart(cardNotice, true);
  return CardNotice && <CardNotice />;
}

/** For patients, also while they look for a new time for an appointment. */
export function PatientSlotList() {
  const KIV = useKiv();
  const data = useAvailabilities(weekRows);
  const header = useHeader();
  // The hook is called first and only its result picks the table, so the hook order is the same on
  // both layouts. Both tables must accept the same data and header props.
  const WeekTable = useMobileForm() ? MobileWeekTable : DesktopWeekTable;
  return (
    <>
      <RetryDialog />
      <NeighbourSlotsDialog />
      <MoveQuestion />
      <SlotLockedDialog />
      <AvailabilitiesFeedbackSurvey />
      <WayBackToSearch />
      <SlotConflictWarning />
      {KIV.isOneTimeUser() && <LateCardNotice />}
      <Tips />
      <InsuranceComparisonSwitch />
      <DeferredRequestBanner />
      <MovedAppointment />
      <RowsOrNone>
        <ListContainer className="qv-js-open-dialog-feedback-availabilities" e2eid="availabilities-container">
          <WeekTable data={data} header={header} />
        </ListContainer>
        <BackToDefaultViewButton />
      </RowsOrNone>
    </>
  );
}

/** Patients have no use for its code. */
export const operatorDayList = latePart(async () => (await import("../week/operator-days.tsx")).OperatorDayList);

/**
 * Selects the days even while the component is absent, which keeps the hook call unconditional.
 * Because this is a child of the wrapper, the selector doesn't run here when there are no slots.
 */
function OperatorDays() {
  const data = useAvailabilities(operatorDays);
  const { current: OperatorDayList } = operatorDayList;
  return OperatorDayList && <OperatorDayList data={data} />;
}

/**
 * Has no tips, survey, conflict warning or card notice, unlike the patient view. The button back
 * to the default view belongs to the wrapped content, so it goes away with the days when there are
 * no slots.
 */
export function OperatorSlotList() {
  return (
    <>
      <RetryDialog />
      <NeighbourSlotsDialog />
      <MoveQuestion />
      <SlotLockedDialog />
      <InsuranceComparisonSwitch />
      <DeferredRequestBanner />
      <MovedAppointment />
      <RowsOrNone>
        <OperatorDays />
        <BackToDefaultViewButton />
      </RowsOrNone>
    </>
  );
}

/** Few look for several appointments at once. */
export const solutionCard = latePart(async () => (await import("../week/solution-card.tsx")).MultipleSolutionCard);

/**
 * The solutions are selected outside the wrapper, so the selector also runs when there are no
 * slots and must accept that state. The component is checked before the solutions are mapped, so
 * its absence leaves the container empty but keeps the search, week and limit controls usable.
 */
export function MultipleSolutionList() {
  const solutions = useAvailabilities(solutionRows);
  const { current: MultipleSolutionCard } = solutionCard;
  return (
    <>
      <RetryDialog />
      <NeighbourSlotsDialog />
      <MoveQuestion />
      <SlotLockedDialog />
      <Tips />
      <RowsOrNone>
        <div className="qv-week-header qv-week-header--plain">
          <SearchAgainButton />
          <WeekChooser />
        </div>
        <SearchLimits />
        <ListContainer e2eid="availabilities-container">
          {MultipleSolutionCard &&
            solutions.map((solution) => <MultipleSolutionCard key={solution.solutionid} solution={solution} />)}
        </ListContainer>
        <WeekNavigationButtons />
        <BackToDefaultViewButton />
      </RowsOrNone>
    </>
  );
}
