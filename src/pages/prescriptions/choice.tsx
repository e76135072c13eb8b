/*
 * Shows the services found for a prescription as a list of buttons, with a way back to the search.
 * It keeps no state: the parent passes the activities and learns of a choice or of going back
 * through the two callbacks. A booked service stays in the list, marked and disabled, and an empty
 * list shows a message instead.
 */
import { UiBackButton, UiIcon } from "../../kit/index.ts";
import { t } from "../../phrases/translator.ts";
import { isBooked, type PrescribedActivity } from "../../records/prescription-search.ts";
import { serviceName } from "../../utilities/service-name.ts";
import "../../kit/clinic/entry-row.css";

/**
 * Booked activities never reach onChoose by a click, because their button is disabled. The
 * activityid serves as the React key, so it must be unique within the list.
 */
interface ChoiceProps {
  activities: readonly PrescribedActivity[];
  onChoose: (activity: PrescribedActivity) => void;
  onBack: () => void;
}

/** The services of the prescription. Each can be booked once. */
export const Choice = ({ activities, onChoose, onBack }: ChoiceProps) => (
  <>
    <UiBackButton onClick={onBack}>{t("Rx Change")}</UiBackButton>
    <section className="qv-card">
      <h1 className="qv-card__title">{t("Rx Select")}</h1>
      {activities.length === 0 && <p>{t("Rx None")}</p>}
      <ul className="ui-entries">
        {activities.map((activity) => (
          <li key={activity.activityid}>
            <button
              type="button"
              className="ui-entry qv-prescriptions__entry"
              disabled={isBooked(activity)}
              onClick={() => onChoose(activity)}
            >
              <span className="ui-entry__texts">
                <span className="ui-entry__title">{serviceName(activity)}</span>
                {isBooked(activity) && <span className="ui-entry__line">{t("Rx Booked")}</span>}
              </span>
              <UiIcon name={isBooked(activity) ? "CheckSolid" : "ChevronRightSolid"} size="medium" />
            </button>
          </li>
        ))}
      </ul>
    </section>
  </>
);
