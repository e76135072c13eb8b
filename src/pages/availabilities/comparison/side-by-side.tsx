/*
 * Renders the slots of the searched insurance and of the compared one as two columns. Mounting the
 * page triggers `initComparedSlot`; the lists, their header and the fetching flag are then read
 * back from `comparedSlots` in the store, so the component keeps no slots of its own. A click on a
 * card or on the plus button goes to the store as an action, and the columns follow the changed
 * state. The layout hooks hide the banners and, on phones, measure the space left for the lists.
 */
import { useEffect, useLayoutEffect, useRef, useState } from "react";
import {
  UiComparisonSlotCard,
  UiNotice,
  UiRoundIconButton,
  UiSpinner,
  UiTitledSection,
  useKiv,
} from "../../../kit/index.ts";
import type { ComparedSlotGroup } from "../../../scheduling/insurance-comparison.ts";
import { fetchNextComparedSlots, initComparedSlot, selectSlot } from "../../../scheduling/store/compared-columns.ts";
import { handleBackButton, useAvailabilities, useStoreAction } from "../../../scheduling/store/index.ts";
import { PageBackButton, SvgSpinner } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { getServiceName } from "../../../utilities/service-name.ts";
import { useIsMobileList } from "../list/mobile-list-context.ts";
import { useBackText } from "../list/search-titles.tsx";
import { AvailabilitiesFeedbackSurvey } from "../survey/feedback-survey.tsx";
import { NextAvailability } from "./availability-text.tsx";
import "./comparison.css";

const PAGE_BANNER_REGION_ID = "banner-region";

/** Hides the banners at the top of the page, because they would leave too little space for the columns. */
function useHidePageBanners(): void {
  const KIV = useKiv();
  // A layout effect runs before the browser paints, so the banners do not flash up first. The
  // cleanup shows them again when the user leaves the page; without it they would stay hidden
  // elsewhere.
  useLayoutEffect(() => {
    const banners = document.getElementById(PAGE_BANNER_REGION_ID);
    if (!banners) return;
    KIV.TM.hide(banners);
    return () => KIV.TM.show(banners);
  }, [KIV]);
}

/**
 * Returns a ref for the columns and, on phones, their height. Each column scrolls separately there and fills the rest
 * of the window.
 */
function useColumnHeight(isEmpty: boolean) {
  const columnsRef = useRef<HTMLDivElement>(null);
  const [height, setHeight] = useState<number>();
  const isMobile = useIsMobileList();
  // The ref is null while both lists are empty, because the columns are not rendered then.
  // `isEmpty` is therefore a dependency: the height is measured in the very render in which the
  // columns appear.
  useLayoutEffect(() => {
    const availableHeight = document.getElementById("main-wrapper-content-region")?.offsetHeight ?? window.innerHeight;
    // With 700 px available and columns that start at 220 px, each list gets 480 px. If they start
    // at 500 px, only 200 px would be left, so the minimum of 320 px applies and the page itself
    // has to scroll.
    if (isMobile && !isEmpty && columnsRef.current)
      setHeight(Math.max(availableHeight - columnsRef.current.offsetTop, MIN_COLUMN_HEIGHT_PX));
  }, [isMobile, isEmpty]);
  // A height measured on a phone stays in the state when the layout becomes wide, so it is held
  // back here instead of being reset.
  return { columns: columnsRef, height: isMobile ? height : undefined };
}

/**
 * Can stand below the hook that uses it, because the hook reads it only when a component renders,
 * after the module has been evaluated.
 */
const MIN_COLUMN_HEIGHT_PX = 320;

/**
 * One column with its cards and the button for more. `isCompared` tells the sides apart: it
 * colours the card header and tells `selectSlot` which insurance the chosen slot belongs to.
 */
function ComparisonColumn({ groups, isCompared }: { groups: readonly ComparedSlotGroup[]; isCompared: boolean }) {
  // The flag is shared by both columns, so a click on the plus button in one of them turns both
  // buttons into spinners.
  const isFetching = useAvailabilities((state) => state.comparedSlots.isFetching);
  const select = useStoreAction(selectSlot);
  const fetchMore = useStoreAction(fetchNextComparedSlots);
  // Reached when the other column has slots, since the page renders no columns if both are empty.
  // The notice replaces the plus button too, so more can be fetched only from the filled column.
  if (groups.length === 0) return <UiNotice type="warning">{t("Kiv Compare Insurance No Results")}</UiNotice>;
  return (
    <>
      {groups.map((group) => (
        <UiComparisonSlotCard
          key={group.matchid}
          {...group}
          coloredHeader={isCompared}
          onClick={() => select({ isComparedSlot: isCompared, slotData: group })}
        />
      ))}
      <div className="qv-columns__more">
        {isFetching ? (
          <UiSpinner />
        ) : (
          <UiRoundIconButton
            label={t("Kiv Compare Insurance More")}
            icon="PlusSolid"
            onClick={() => void fetchMore()}
          />
        )}
      </div>
    </>
  );
}

/** Shows the next free slots of both insurances side by side. */
export function InsuranceComparisonSideBySide() {
  const { currentData, comparedData, header, isFetching } = useAvailabilities((state) => state.comparedSlots);
  const isEmpty = currentData.length + comparedData.length === 0;
  // Fetching counts as loading only while there is nothing to show. When more slots are fetched,
  // the columns stay and the small spinner below the cards is enough.
  const isLoading = useAvailabilities((state) => state.isSearching) || (isFetching && isEmpty);
  const service = useAvailabilities((state) => state.slots.header);
  const loadComparedSlots = useStoreAction(initComparedSlot);
  const goBack = useStoreAction(handleBackButton);
  const backText = useBackText();
  // Has to come before `useColumnHeight`: layout effects of a component run in the order of its
  // hooks, so the banners are told to hide before the position of the columns is measured.
  useHidePageBanners();
  // `void` makes the effect return undefined, because React would take any other result for a
  // cleanup function.
  useEffect(() => void loadComparedSlots(), [loadComparedSlots]);
  const { columns, height } = useColumnHeight(isEmpty);
  const isFromToday = header.isInitDayToday ?? true;
  // Used for the headings and again for the lists, so that both keep the same order and each name
  // stands above its own slots.
  const columnData = [
    {
      isCompared: false,
      groups: currentData,
      name: header.currentInsuranceName,
      days: header.currentAvailabilityInDays,
      date: header.currentFirstStartDate,
    },
    {
      isCompared: true,
      groups: comparedData,
      name: header.comparedInsuranceName,
      days: header.comparedAvailabilityInDays,
      date: header.comparedFirstStartDate,
    },
  ];
  // A heading without a first date shows just the insurance name, and missing days count as 0.
  // Lists with a fixed height get a tab stop so that they can be scrolled by keyboard; without a
  // height they grow with the page and need none.
  return (
    <div data-e2eid="availabilities-insurance-comparison-sidebyside">
      <PageBackButton onClick={() => goBack()}>{backText ?? t("Search Again")}</PageBackButton>
      {isLoading && <SvgSpinner size="large" />}
      {!isEmpty && (
        <>
          <AvailabilitiesFeedbackSurvey />
          <section className="qv-columns qv-js-open-dialog-feedback-availabilities">
            <h1 className="qv-columns__title">{getServiceName(service)}</h1>
            <div className="qv-columns__heads">
              {columnData.map(({ isCompared, name, days = 0, date }) => (
                <div key={String(isCompared)} className={isCompared ? "qv-columns__compared" : undefined}>
                  <UiTitledSection title={name}>
                    {date && <NextAvailability days={days} date={date} isFromToday={isFromToday} />}
                  </UiTitledSection>
                </div>
              ))}
            </div>
            <div ref={columns} className="qv-columns__lists">
              {columnData.map(({ isCompared, groups, name }) => (
                <section
                  key={String(isCompared)}
                  aria-label={name}
                  tabIndex={height ? 0 : undefined}
                  style={height ? { height, overflowY: "auto" } : undefined}
                >
                  <ComparisonColumn groups={groups} isCompared={isCompared} />
                </section>
              ))}
            </div>
          </section>
        </>
      )}
    </div>
  );
}
