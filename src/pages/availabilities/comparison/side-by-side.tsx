import { useEffect, useLayoutEffect, useRef, useState } from "react";
import {
  UiComparisonSlotCard,
  UiNotice,
  UiRoundIconButton,
  UiSpinner,
  UiTitledSection,
  useKiv,
} from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { SvgSpinner, WayBack } from "../../../shell/components/index.ts";
import { serviceName } from "../../../utilities/service-name.ts";
import type { ComparedGroup } from "../../../visit/comparison.ts";
import {
  fetchNextComparedSlots,
  handleBackButton,
  initComparedSlot,
  selectSlot,
  useAvailabilities,
  useStoreAction,
} from "../../../visit/store/index.ts";
import { useMobileForm } from "../list/mobile-form.ts";
import { useBackText } from "../list/search-titles.tsx";
import { AvailabilitiesFeedbackSurvey } from "../survey/feedback-survey.tsx";
import { NextAvailability } from "./availability-text.tsx";
import "./comparison.css";

const BANNERS = "banner-region";

/** The banners above the page would leave the columns no room. */
function useHiddenBanners(): void {
  const KIV = useKiv();
  useLayoutEffect(() => {
    const banners = document.getElementById(BANNERS);
    if (!banners) return;
    KIV.TM.hide(banners);
    return () => KIV.TM.show(banners);
  }, [KIV]);
}

/** On phones each column scrolls by itself, as high as the window leaves room for it. */
function useColumnHeight(isEmpty: boolean) {
  const columns = useRef<HTMLDivElement>(null);
  const [height, setHeight] = useState<number>();
  const isMobile = useMobileForm();
  useLayoutEffect(() => {
    const room = document.getElementById("main-wrapper-content-region")?.offsetHeight ?? window.innerHeight;
    if (isMobile && !isEmpty && columns.current) setHeight(Math.max(room - columns.current.offsetTop, MIN_HEIGHT));
  }, [isMobile, isEmpty]);
  return { columns, height: isMobile ? height : undefined };
}

const MIN_HEIGHT = 320;

function Column({ groups, isCompared }: { groups: readonly ComparedGroup[]; isCompared: boolean }) {
  const isFetching = useAvailabilities((state) => state.comparedSlots.isFetching);
  const select = useStoreAction(selectSlot);
  const fetchMore = useStoreAction(fetchNextComparedSlots);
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

/** Both insurances' next free times, side by side. */
export function InsuranceComparisonSideBySide() {
  const { currentData, comparedData, header, isFetching } = useAvailabilities((state) => state.comparedSlots);
  const isEmpty = currentData.length + comparedData.length === 0;
  const isLoading = useAvailabilities((state) => state.isSearching) || (isFetching && isEmpty);
  const service = useAvailabilities((state) => state.slots.header);
  const init = useStoreAction(initComparedSlot);
  const goBack = useStoreAction(handleBackButton);
  const backText = useBackText();
  useHiddenBanners();
  useEffect(() => void init(), [init]);
  const { columns, height } = useColumnHeight(isEmpty);
  const isFromToday = header.isInitDayToday ?? true;
  const sides = [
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
  return (
    <div data-e2eid="availabilities-insurance-comparison-sidebyside">
      <WayBack onClick={() => goBack()}>{backText ?? t("Search Again")}</WayBack>
      {isLoading && <SvgSpinner size="large" />}
      {!isEmpty && (
        <>
          <AvailabilitiesFeedbackSurvey />
          <section className="qv-columns qv-js-open-dialog-feedback-availabilities">
            <h1 className="qv-columns__title">{serviceName(service)}</h1>
            <div className="qv-columns__heads">
              {sides.map(({ isCompared, name, days = 0, date }) => (
                <div key={String(isCompared)} className={isCompared ? "qv-columns__compared" : undefined}>
                  <UiTitledSection title={name}>
                    {date && <NextAvailability days={days} date={date} isFromToday={isFromToday} />}
                  </UiTitledSection>
                </div>
              ))}
            </div>
            <div ref={columns} className="qv-columns__lists">
              {sides.map(({ isCompared, groups, name }) => (
                <section
                  key={String(isCompared)}
                  aria-label={name}
                  tabIndex={height ? 0 : undefined}
                  style={height ? { height, overflowY: "auto" } : undefined}
                >
                  <Column groups={groups} isCompared={isCompared} />
                </section>
              ))}
            </div>
          </section>
        </>
      )}
    </div>
  );
}
