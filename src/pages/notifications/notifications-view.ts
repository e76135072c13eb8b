/*
 * Renders the patient's messages and lets the patient accept an earlier slot that a message
 * offers. A tap on an offer opens a dialog with its terms; accepting closes the dialog and
 * triggers "replace:confirm" on the list view with both appointment ids. The view sends no swap
 * request itself: a listener has to do that and call endOffer if the offer is gone. Rendering
 * reads the view's own message array, so endOffer updates that array first.
 */
import { faBell } from "@fortawesome/free-solid-svg-icons";
import { dateObjToHumanDate, formatAppointmentDateTime } from "../../core/formats/human-dates.ts";
import type { Kiv } from "../../core/kiv.ts";
import { View } from "../../framework/index.ts";
import type { ClinicMessage } from "../../records/messages.ts";
import { registerIcons } from "../../shell/icon-classes.ts";
import "../../shell/common/back-button.hbs";
import { formatTwoDigits } from "../../utilities/numbers.ts";
import type { AppointmentSwap } from "./swap-appointments.ts";
import "./notifications.css";
import "./notifications-reschedule-dialog.hbs";
import "./notifications-link.hbs";
import "./notifications-row.hbs";
import "./notifications-row-mobile.hbs";
import "./notifications-table-mobile.hbs";

registerIcons({ bell: faBell });

function formatSendingDate(KIV: Kiv, { timestamp }: ClinicMessage): string {
  // The timestamp counts seconds but Date expects milliseconds, so 1700000000 becomes
  // 1700000000000. The hours and minutes below are read in the browser's time zone.
  const date = new Date(Number(timestamp) * 1000);
  const time = `${formatTwoDigits(date.getHours())}:${formatTwoDigits(date.getMinutes())}`;
  return formatAppointmentDateTime(KIV, dateObjToHumanDate(KIV, date), time);
}

export interface ListedMessage extends ClinicMessage {
  /** Text that explains the consequences of accepting the offer. */
  terms?: string | undefined;
}

class ReplaceReservationDialog extends View {
  override template = "notifications-reschedule-dialog";

  constructor(
    private readonly KIV: Kiv,
    private readonly offer: { replace_reservation_text: string; terms: string | undefined },
    private readonly onAccept: () => void,
  ) {
    super();
  }

  override data() {
    return this.offer;
  }

  override events() {
    const close = () => this.KIV.execute("KIV:dialog:destroy");
    return {
      "click .dismiss": close,
      "click #replaceReservation": () => {
        // Closes first, because the destroy command could otherwise hit a dialog that the callback
        // has just opened.
        close();
        this.onAccept();
      },
    };
  }
}

/** List of the messages that the clinic has sent to the patient. */
export class Notifications extends View {
  override template = "notifications-table-mobile";
  override behaviorNames = ["CommonBehavior"];

  constructor(
    private readonly KIV: Kiv,
    private messages: ListedMessage[],
  ) {
    super();
  }

  /** Removes an offer from its message after the platform has refused the swap. The message stays in the list. */
  endOffer({ resid }: AppointmentSwap): void {
    // Compares as strings, so that the number 2 and the string "2" count as the same appointment.
    const isOffer = ({ reservationid }: ClinicMessage) => String(reservationid) === String(resid);
    // Copies the changed message instead of writing to it, because the objects come from the
    // caller. An empty waiting_reservationid marks a message without an open offer.
    this.messages = this.messages.map((message) =>
      isOffer(message) ? { ...message, waiting_reservationid: "" } : message,
    );
    // The result of a swap can arrive after the patient has left the page, and then there is
    // nothing to render.
    if (!this.isDestroyed) this.render();
  }

  override data() {
    const messages = this.messages.map((message) => ({
      ...message,
      sendingDate: formatSendingDate(this.KIV, message),
    }));
    return { messagesSize: messages.length, messages };
  }

  override events() {
    const { KIV } = this;
    return {
      "click .js-back": () => this.goBack(),
      "click .notification-resid": (_: Event, { dataset }: HTMLElement) =>
        KIV.goToPrintReservation(dataset.entityId ?? ""),
      "click .replace-reservation": (_: Event, { dataset }: HTMLElement) => {
        // Data attributes are strings, so the id is converted before the comparison. Without a
        // matching message, terms is undefined and the dialog opens anyway.
        const { terms } =
          this.messages.find((one: ListedMessage) => String(one.reservationid) === dataset.entityId) ?? {};
        const offer = { replace_reservation_text: dataset.entityReplaceReservationText ?? "", terms };
        const swap: AppointmentSwap = {
          resid: dataset.entityId ?? "",
          replaceable_resid: dataset.entityWaitingReservationid ?? "",
        };
        const accept = () => this.trigger("replace:confirm", swap);
        KIV.execute("KIV:dialog:show", new ReplaceReservationDialog(KIV, offer, accept));
      },
    };
  }

  /**
   * Opens the home page if the browser's history has only one entry. There is no page to go back to then, because this
   * page was opened directly.
   */
  private goBack(): void {
    if (window.history.length > 1) this.KIV.navigateBack();
    else this.KIV.changePage("home");
  }

  override onShow() {
    const { KIV } = this;
    KIV.trigger("showBack", true, () => this.goBack());
    KIV.trigger("clearUnreadNotifications");
  }
}
