/*
 * Shows previews of other doctors with a button to select each one. The list starts a delayed
 * fetch through the store when it mounts and cancels it when it unmounts; in between, the status
 * of each preview decides what appears. Loaded previews are shown at once, with a spinner below
 * them while others are pending. Each preview's button passes the doctor and area back to a store
 * action.
 */
import { useEffect } from "react";
import { ApiStatus } from "../../../core/requests/api-status.ts";
import { UiIcon } from "../../../kit/index.ts";
import { dayColumnKeys } from "../../../scheduling/grouping/row-types.ts";
import {
  cancelDoctorNextSlotsFetch,
  DEFAULT_VIEW,
  type DoctorNextSlot,
  fetchDoctorNextSlotsAfterDelay,
  selectResourceNextAvailabilities,
  useAvailabilities,
  useStoreAction,
} from "../../../scheduling/store/index.ts";
import { SvgSpinner } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { ResourceAvatar, RowDetails } from "../details/index.ts";
import { useIsMobileList } from "../list/mobile-list-context.ts";
import { DayColumnHead } from "../week/desktop-row.tsx";
import "./resource-next-availabilities.css";

/** Shows other doctors whose first free slot is after the shown week. */
export function ResourceNextAvailabilitiesList() {
  const previews = useAvailabilities((state) => state.resourceNextAvailabilities.previews);
  // Affects only the display. The effect below doesn't depend on it, so the fetch also starts in
  // another view, and leaving the default view doesn't cancel it while the component stays
  // mounted.
  const isShown = useAvailabilities((state) => state.currentAvailabilitiesView === DEFAULT_VIEW);
  const loadPreviews = useStoreAction(fetchDoctorNextSlotsAfterDelay);
  const stopPreviews = useStoreAction(cancelDoctorNextSlotsFetch);
  // Runs again only if one of the two actions changes identity, and then cancels before it loads
  // anew. The cleanup also covers an unmount during the delay or the requests.
  useEffect(() => {
    loadPreviews();
    return () => stopPreviews();
  }, [loadPreviews, stopPreviews]);
  const isPending = previews.some(({ apiStatus }) => apiStatus === ApiStatus.pending);
  // Previews that are neither pending nor fulfilled count for nothing. With one pending, one
  // fulfilled and one failed preview, the section shows the title, the fulfilled preview and the
  // spinner.
  const loadedPreviews = previews.filter(({ apiStatus }) => apiStatus === ApiStatus.fulfilled);
  // This return must stay below the hooks. It also covers an empty array, such as before any
  // preview has been requested, so no title stands above an empty section.
  if (!isShown || (!isPending && loadedPreviews.length === 0)) return null;
  return (
    <section aria-label={t("Kiv Other Doctors")}>
      {loadedPreviews.length > 0 && <h2 className="qv-next__title">{t("Kiv Other Doctors")}</h2>}
      {loadedPreviews.map(
        ({ resourceid, data }) => data && <ResourceNextAvailabilitiesPreview key={resourceid} data={data} />,
      )}
      {isPending && (
        <div className="qv-next__wait">
          <SvgSpinner />
        </div>
      )}
    </section>
  );
}

/**
 * Needs data that is present; the list checks this before it renders a preview. On mobile the row
 * of day heads is left out. Elsewhere it is hidden from screen readers, and days must have an
 * entry for each key in dayColumnKeys.
 */
function ResourceNextAvailabilitiesPreview({ data }: { data: NonNullable<DoctorNextSlot["data"]> }) {
  const isMobile = useIsMobileList();
  const select = useStoreAction(selectResourceNextAvailabilities);
  // The resourceid may be absent in the data, so the default gives the test id and the select
  // action a string in that case. The areaid has no default and is passed on as it is.
  const { resourceid = "", areaid, firstAvaPreview, days } = data;
  return (
    <article className="qv-next" data-e2eid={`next-availabilities-slots-${resourceid}`}>
      <div className="qv-next__details">
        <ResourceAvatar url={data.resource_face_img_link} />
        <div className="qv-next__texts">
          <RowDetails row={data} isMobile={isMobile} />
        </div>
      </div>
      <div className="qv-next__times">
        {!isMobile && (
          <div className="qv-next__days" aria-hidden>
            {dayColumnKeys.map((key) => (
              <DayColumnHead key={key} {...days[key].dayUi} />
            ))}
          </div>
        )}
        <p className="qv-next__first">
          <span>{firstAvaPreview}</span>
          <button
            type="button"
            className="qv-button qv-button--secondary"
            onClick={() => void select(resourceid, areaid)}
          >
            {t("KIV Show Available Slots")}
            <UiIcon name="ChevronRightSolid" size="medium" />
          </button>
        </p>
      </div>
    </article>
  );
}
