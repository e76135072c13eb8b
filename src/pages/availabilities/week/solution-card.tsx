/*
 * Renders one solution, a group of appointments chosen together, as a card with a single button.
 * The heading and the location come from the first slot, while every slot gets its own row with
 * avatar, resource, service and start time. The button has no click handler of its own: it carries
 * `solutionid` as its value, which identifies the choice.
 */
import { useId } from "react";
import { formatDurationSeconds } from "../../../core/formats/date-helpers.ts";
import { formatClockTime, humanDateLongFormat, humanDateToDateObj } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import { type Availability, isHiddenResource, type Solution } from "../../../scheduling/slot.ts";
import { t } from "../../../translations/translator.ts";
import { getServiceName } from "../../../utilities/service-name.ts";
import { isAreaDetailsVisible, ResourceNameLink, RowAvatar } from "../details/index.ts";

/**
 * Combines two sources: day and year are read from the parsed `start_date`, the weekday and month
 * texts from the slot itself. A date that parses to 5 March 2025 contributes 5 and 2025. Missing
 * texts become empty strings.
 */
function formatLongDate(KIV: Kiv, { start_date, start_date_day_abbr_week = "", start_date_month = "" }: Availability) {
  const day = humanDateToDateObj(KIV, start_date);
  return humanDateLongFormat(KIV, start_date_day_abbr_week, day.getDate(), start_date_month, day.getFullYear());
}

/** Shows several appointments that fit together, with date and location of the first one. */
export function MultipleSolutionCard({ solution }: { solution: Solution }) {
  const KIV = useKiv();
  const { solutionid, availabilities, duration } = solution;
  const [firstSlot] = availabilities;
  // Links the button to the whole article through `aria-describedby`, because several cards can
  // each have a button with the same label.
  const cardId = useId();
  // An empty solution has no date to show. This check has to stay below the hooks, which React
  // must call in the same order on each render.
  if (!firstSlot) return null;
  return (
    <article id={cardId} className="qv-solution" data-e2eid="multiple-availabilities-slots-container">
      <h2 className="qv-solution__date">
        <UiIcon name="CalendarLight" size="medium" />
        {formatLongDate(KIV, firstSlot)}
      </h2>
      {isAreaDetailsVisible(KIV, firstSlot) && (
        <div className="qv-slot-detail">
          <UiIcon name="BuildingLight" size="medium" />
          <div>
            <div className="qv-slot-detail__title">{firstSlot.areaTitle}</div>
            {firstSlot.address}
          </div>
        </div>
      )}
      {availabilities.map((slot) => (
        <div key={slot.id} className="qv-solution__slot">
          <RowAvatar {...slot} showResource={!isHiddenResource(KIV, slot)} />
          <div className="qv-solution__texts">
            <ResourceNameLink name={slot.resourceName} show={!isHiddenResource(KIV, slot)} />
            <div>{getServiceName(slot)}</div>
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
