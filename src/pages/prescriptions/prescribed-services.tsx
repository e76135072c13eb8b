/*
 * Renders the services of one prescription as a list of buttons, below a button that leads back.
 * It holds no state: the list comes in through props, and clicks go out through callbacks. Whether
 * a service is booked decides three things together: the button is disabled, an extra line of text
 * appears, and the icon changes from a chevron to a check mark. An empty list shows a message
 * above the empty list element.
 */
import { UiBackButton, UiIcon } from "../../kit/index.ts";
import { isPrescribedServiceBooked, type PrescribedActivity } from "../../records/prescription-search.ts";
import { t } from "../../translations/translator.ts";
import { getServiceName } from "../../utilities/service-name.ts";
import "../../kit/clinic/list-item.css";

interface PrescribedServicesProps {
  activities: readonly PrescribedActivity[];
  /**
   * Not called for booked services, because their buttons are disabled.
   */
  onChoose: (activity: PrescribedActivity) => void;
  onBack: () => void;
}

/** Lists the services of a prescription. Each can be booked once. */
export const PrescribedServices = ({ activities, onChoose, onBack }: PrescribedServicesProps) => (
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
              disabled={isPrescribedServiceBooked(activity)}
              onClick={() => onChoose(activity)}
            >
              <span className="ui-entry__texts">
                <span className="ui-entry__title">{getServiceName(activity)}</span>
                {isPrescribedServiceBooked(activity) && <span className="ui-entry__line">{t("Rx Booked")}</span>}
              </span>
              <UiIcon name={isPrescribedServiceBooked(activity) ? "CheckSolid" : "ChevronRightSolid"} size="medium" />
            </button>
          </li>
        ))}
      </ul>
    </section>
  </>
);
