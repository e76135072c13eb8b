import { type ComponentType, useEffect } from "react";
import { useKiv } from "../../../kit/index.ts";
import { latePart } from "../../../kit/late-part.ts";
import { useReading } from "../../../kit/use-app-event.ts";
import { useLatePart } from "../../../kit/use-late-part.ts";
import { useHeaderBack, useHiddenBottomBar } from "../../../shell/components/index.ts";
import { useKeptPlace } from "../../../shell/list-place.ts";
import {
  backToDefaultView,
  COMPARED_SIDE_BY_SIDE_VIEW,
  currentSearch,
  followStep,
  handleBackButton,
  useAvailabilities,
  useAvailabilitiesDispatch,
  useStoreAction,
} from "../../../visit/store/index.ts";
import { MobileFormProvider, useTimesForm } from "./mobile-form.ts";
import { useBackText } from "./search-titles.tsx";
import { useNotedWeek } from "./shown-week.ts";
import { SlotListPlaceholder } from "./slot-list-placeholder.tsx";
import { MultipleSolutionList, OperatorSlotList, operatorDayList, PatientSlotList, solutionCard } from "./variants.tsx";
import "./list.css";

/** Few clinics show both insurances beside each other, and not before they are asked to. */
const columns = latePart(async () => (await import("../comparison/side-by-side.tsx")).InsuranceComparisonSideBySide);

function BothInsurances() {
  const Columns = useLatePart(columns, true, useStoreAction(backToDefaultView));
  return Columns ? <Columns /> : <SlotListPlaceholder />;
}

function useVariant(): ComponentType {
  const KIV = useKiv();
  const isMultiple = useAvailabilities((state) => state.isMultiple);
  const isCompared = useAvailabilities((state) => state.currentAvailabilitiesView === COMPARED_SIDE_BY_SIDE_VIEW);
  if (isCompared) return BothInsurances;
  if (isMultiple) return MultipleSolutionList;
  return KIV.isAdminLoggedIn() ? OperatorSlotList : PatientSlotList;
}

const atHand = { current: true, load: async () => {} };

/** It comes beside the search: the list is drawn once, and whoever comes back finds it where it stood. */
function useHasCode(): boolean {
  const isStaff = useKiv().isAdminLoggedIn();
  const isMultiple = useAvailabilities((state) => state.isMultiple);
  const ofDays = isStaff ? operatorDayList : atHand;
  return Boolean(useLatePart(isMultiple ? solutionCard : ofDays, true));
}

/** The browser's Back and Forward lead from one insurance's times to the other's. */
function useStepsOfHistory(): void {
  const KIV = useKiv();
  const dispatch = useAvailabilitiesDispatch();
  useEffect(() => {
    const list = window.location.hash;
    const follow = () => {
      // Raised for each new page too.
      if (window.location.hash === list) dispatch(followStep(KIV));
    };
    window.addEventListener("popstate", follow);
    return () => window.removeEventListener("popstate", follow);
  }, [KIV, dispatch]);
}

/** Milliseconds after which a time may be over, or somebody else's. */
const FRESH = 60_000;

/** Also for whoever comes back to the list after a while on the booking summary. */
function useFreshTimes(): void {
  const KIV = useKiv();
  const dispatch = useAvailabilitiesDispatch();
  const searchedAt = useAvailabilities((state) => currentSearch(state).searchedAt);
  const look = async () => {
    if (searchedAt === 0 || Date.now() - searchedAt < FRESH) return true;
    // It comes when it is needed: the first list must not wait for it.
    const { refreshTimes } = await import("../../../visit/store/refreshing.ts");
    return dispatch(refreshTimes(KIV));
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once each time the list opens
  useEffect(() => void look().catch(KIV.log), []);
  useReading(look);
}

export function AvailabilitiesPage() {
  const KIV = useKiv();
  const Variant = useVariant();
  const isSearching = useAvailabilities((state) => state.isSearching);
  const isLoading = !useHasCode() || isSearching;
  const goBack = useStoreAction(handleBackButton);
  useHeaderBack(() => goBack(), useBackText());
  useHiddenBottomBar();
  useStepsOfHistory();
  useFreshTimes();
  useKeptPlace(KIV, !isLoading);
  useNotedWeek();
  const isMobile = useTimesForm();
  return <MobileFormProvider value={isMobile}>{isLoading ? <SlotListPlaceholder /> : <Variant />}</MobileFormProvider>;
}
