import { type ComponentType, useEffect } from "react";
import { useKiv } from "../../../kit/index.ts";
import { createLazyComponentLoader } from "../../../kit/lazy-component.ts";
import { usePartRefresh } from "../../../kit/use-app-event.ts";
import { useLazyComponent } from "../../../kit/use-lazy-component.ts";
import {
  backToDefaultView,
  COMPARED_SIDE_BY_SIDE_VIEW,
  getShownSearch,
  handleBackButton,
  syncViewWithHistory,
  useAvailabilities,
  useAvailabilitiesDispatch,
  useStoreAction,
} from "../../../scheduling/store/index.ts";
import { useHeaderBackButton, useHideBottomBar } from "../../../shell/components/index.ts";
import { useRestoredListPosition } from "../../../shell/list-position.ts";
import { IsMobileListProvider, useDetectMobileList } from "./mobile-list-context.ts";
import { useBackText } from "./search-titles.tsx";
import { useSaveShownWeek } from "./shown-week.ts";
import { SlotListPlaceholder } from "./slot-list-placeholder.tsx";
import {
  lazyOperatorDayList,
  lazySolutionCard,
  MultipleSolutionList,
  OperatorSlotList,
  PatientSlotList,
} from "./slot-lists.tsx";
import "./list.css";

/** Loads the comparison in two columns on demand, because few clinics use it. */
const lazySideBySide = createLazyComponentLoader(
  async () => (await import("../comparison/side-by-side.tsx")).InsuranceComparisonSideBySide,
);

function LazySideBySideComparison() {
  const InsuranceComparison = useLazyComponent(lazySideBySide, true, useStoreAction(backToDefaultView));
  return InsuranceComparison ? <InsuranceComparison /> : <SlotListPlaceholder />;
}

function useListComponent(): ComponentType {
  const KIV = useKiv();
  const isMultiple = useAvailabilities((state) => state.isMultiple);
  const isSideBySide = useAvailabilities((state) => state.currentAvailabilitiesView === COMPARED_SIDE_BY_SIDE_VIEW);
  if (isSideBySide) return LazySideBySideComparison;
  if (isMultiple) return MultipleSolutionList;
  return KIV.isAdminLoggedIn() ? OperatorSlotList : PatientSlotList;
}

const EMPTY_LAZY_COMPONENT = { current: true, load: async () => {} };

/**
 * True if the code of the list has loaded. It loads during the search, so that the list is rendered only once and keeps
 * its scroll position.
 */
function useIsListCodeLoaded(): boolean {
  const isStaff = useKiv().isAdminLoggedIn();
  const isMultiple = useAvailabilities((state) => state.isMultiple);
  const dayList = isStaff ? lazyOperatorDayList : EMPTY_LAZY_COMPONENT;
  return Boolean(useLazyComponent(isMultiple ? lazySolutionCard : dayList, true));
}

/** Switches between the slots of the two insurances when the user goes back or forward in the browser. */
function useSyncViewWithHistory(): void {
  const KIV = useKiv();
  const dispatch = useAvailabilitiesDispatch();
  useEffect(() => {
    const listHash = window.location.hash;
    const handlePopState = () => {
      // Ignores the event if the route has changed, because browsers also trigger it when another page opens.
      if (window.location.hash === listHash) dispatch(syncViewWithHistory(KIV));
    };
    window.addEventListener("popstate", handlePopState);
    return () => window.removeEventListener("popstate", handlePopState);
  }, [KIV, dispatch]);
}

/** After this time, a slot may be in the past or taken. */
const MAX_SLOT_AGE_MS = 60_000;

/** Refreshes old slots, also when the patient returns from the booking summary. */
function useSlotRefresh(): void {
  const KIV = useKiv();
  const dispatch = useAvailabilitiesDispatch();
  const searchedAt = useAvailabilities((state) => getShownSearch(state).searchedAt);
  const refreshIfOld = async () => {
    if (searchedAt === 0 || Date.now() - searchedAt < MAX_SLOT_AGE_MS) return true;
    // Loads this code only when it is needed, so that it does not delay the first list.
    const { refreshSlots } = await import("../../../scheduling/store/refresh-slots.ts");
    return dispatch(refreshSlots(KIV));
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs only once, when the list opens
  useEffect(() => void refreshIfOld().catch(KIV.log), []);
  usePartRefresh(refreshIfOld);
}

export function AvailabilitiesPage() {
  const KIV = useKiv();
  const ListComponent = useListComponent();
  const isSearching = useAvailabilities((state) => state.isSearching);
  const isLoading = !useIsListCodeLoaded() || isSearching;
  const goBack = useStoreAction(handleBackButton);
  useHeaderBackButton(() => goBack(), useBackText());
  useHideBottomBar();
  useSyncViewWithHistory();
  useSlotRefresh();
  useRestoredListPosition(KIV, !isLoading);
  useSaveShownWeek();
  const isMobile = useDetectMobileList();
  return (
    <IsMobileListProvider value={isMobile}>
      {isLoading ? <SlotListPlaceholder /> : <ListComponent />}
    </IsMobileListProvider>
  );
}
