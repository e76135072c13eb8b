import { useId } from "react";
import { formatDurationSeconds } from "../../../core/formats/date-helpers.ts";
import { formatClockTime, humanDateLongFormat, humanDateToDateObj } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { serviceName } from "../../../utilities/service-name.ts";
import { type Availability, isHiddenResource, type Solution } from "../../../visit/slot.ts";
import { isAreaDetailsVisible, ResourceNameLink, RowAvatar } from "../details/index.ts";

function longDate(KIV: Kiv, { start_date, start_date_day_abbr_week = "", start_date_month = "" }: Availability) {
  const day = humanDateToDateObj(KIV, start_date);
  return humanDateLongFormat(KIV, start_date_day_abbr_week, day.getDate(), start_date_month, day.getFullYear());
}

/** Several appointments that fit together, told by their first one. */
export function MultipleSolutionCard({ solution }: { solution: Solution }) {
  const KIV = useKiv();
  const { solutionid, availabilities, duration } = solution;
  const [first] = availabilities;
  const cardId = useId();
  if (!first) return null;
  return (
    <article id={cardId} className="qv-solution" data-e2eid="multiple-availabilities-slots-container">
      <h2 className="qv-solution__date">
        <UiIcon name="CalendarLight" size="medium" />
        {longDate(KIV, first)}
      </h2>
      {isAreaDetailsVisible(KIV, first) && (
        <div className="qv-slot-detail">
          <UiIcon name="BuildingLight" size="medium" />
          <div>
            <div className="qv-slot-detail__title">{first.areaTitle}</div>
            {first.address}
          </div>
        </div>
      )}
      {availabilities.map((slot) => (
        <div key={slot.id} className="qv-solution__slot">
          <RowAvatar {...slot} showResource={!isHiddenResource(KIV, slot)} />
          <div className="qv-solution__texts">
            <ResourceNameLink name={slot.resourceName} show={!isHiddenResource(KIV, slot)} />
            <div>{serviceName(slot)}</div>
          </div>
          <strong>{formatClockTime(KIV, slot.startTime)}</strong>
        </div>
      ))}
      <div className="qv-solution__footer">
        <div>
          {t("Kiv Multiple Duration")} <strong>{formatDurationSeconds(KIV, duration)}</strong>
        </div>
        <button
          type="button"
          className="qv-button qv-button--primary"
          value={solutionid}
          aria-describedby={cardId}
          data-e2eid="availabilities-multiple-btn"
        >
          {t("Choose")}
        </button>
      </div>
    </article>
  );
}
