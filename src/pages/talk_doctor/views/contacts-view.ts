/*
 * Shows the doctors as a clickable list, or a text that explains why it is empty. A click leads to
 * the existing conversations with that doctor, or straight to the question form if there are none.
 * The view only triggers these routes and does not load anything itself.
 */
import { formatAppointmentDateTime } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { View } from "../../../framework/index.ts";
import { t } from "../../../translations/translator.ts";
import { type DoctorContact, getContactPeriodDays } from "../doctor-contacts.ts";
import "./talk-doctor.css";
import "./talk_doctor.hbs";

/** List of the doctors with whom the patient has a conversation or may start one. */
export class TalkDoctor extends View {
  override template = "talk_doctor";
  override behaviorNames = ["CommonBehavior"];

  constructor(
    private readonly KIV: Kiv,
    private readonly title: string,
    private readonly resources: DoctorContact[],
  ) {
    super();
  }

  override data() {
    const { KIV, title } = this;
    const resources = this.resources.map((doctor) => ({
      ...doctor,
      lastDay: formatAppointmentDateTime(KIV, doctor.last_reservation.start_date ?? ""),
    }));
    // With a period of 30 days the text for an empty list mentions the 30. With 0 or less, another
    // text without a number is used.
    const days = getContactPeriodDays(KIV);
    const noDoctorText = days > 0 ? t("Talk To Doctor Empty Page", [days]) : t("Talk To Doctor Never");
    return { title, resources, noDoctorText };
  }

  override events() {
    return {
      "click .js-click-doctor": (_: Event, target: HTMLElement) => {
        // Attributes are text, so the id is converted before the comparison.
        const doctor = this.resources.find(({ machid }) => String(machid) === target.getAttribute("resourceid"));
        if (!doctor) return;
        const { machid, resourceName, issues } = doctor;
        if (issues.length > 0) this.KIV.trigger("talk_doctor:issues_for_resource", machid);
        else this.KIV.trigger("talk_doctor:start_talk", machid, resourceName);
      },
    };
  }

  override onShow() {
    this.KIV.trigger("showBack", false);
  }
}
