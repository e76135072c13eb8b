import { useEffect } from "react";
import { ApiStatus } from "../../../core/requests/api-status.ts";
import { UiIcon } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { SvgSpinner } from "../../../shell/components/index.ts";
import { weekDayKeys } from "../../../visit/grouping/rows.ts";
import {
  DEFAULT_VIEW,
  previewOtherDoctors,
  type ResourcePreview,
  selectResourceNextAvailabilities,
  stopLookingForOthers,
  useAvailabilities,
  useStoreAction,
} from "../../../visit/store/index.ts";
import { ResourceAvatar, RowTexts } from "../details/index.ts";
import { useMobileForm } from "../list/mobile-form.ts";
import { DayColumnHead } from "../week/desktop-row.tsx";
import "./next.css";

/** Other doctors, whose free times begin after the shown week. */
export function ResourceNextAvailabilitiesList() {
  const previews = useAvailabilities((state) => state.resourceNextAvailabilities.previews);
  const isShown = useAvailabilities((state) => state.currentAvailabilitiesView === DEFAULT_VIEW);
  const look = useStoreAction(previewOtherDoctors);
  const stop = useStoreAction(stopLookingForOthers);
  useEffect(() => {
    look();
    return () => stop();
  }, [look, stop]);
  const isPending = previews.some(({ apiStatus }) => apiStatus === ApiStatus.pending);
  const found = previews.filter(({ apiStatus }) => apiStatus === ApiStatus.fulfilled);
  if (!isShown || (!isPending && found.length === 0)) return null;
  return (
    <section aria-label={t("Kiv Other Doctors")}>
      {found.length > 0 && <h2 className="qv-next__title">{t("Kiv Other Doctors")}</h2>}
      {found.map(({ resourceid, data }) => data && <ResourceNextAvailabilitiesPreview key={resourceid} data={data} />)}
      {isPending && (
        <div className="qv-next__wait">
          <SvgSpinner />
        </div>
      )}
    </section>
  );
}

function ResourceNextAvailabilitiesPreview({ data }: { data: NonNullable<ResourcePreview["data"]> }) {
  const isMobile = useMobileForm();
  const select = useStoreAction(selectResourceNextAvailabilities);
  const { resourceid = "", areaid, firstAvaPreview, days } = data;
  return (
    <article className="qv-next" data-e2eid={`next-availabilities-slots-${resourceid}`}>
      <div className="qv-next__details">
        <ResourceAvatar address={data.resource_face_img_link} />
        <div className="qv-next__texts">
          <RowTexts row={data} isMobile={isMobile} />
        </div>
      </div>
      <div className="qv-next__times">
        {!isMobile && (
          <div className="qv-next__days" aria-hidden>
            {weekDayKeys.map((key) => (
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
