/*
 * Shows the clinic's messages and passes on the patient's wish to take an offered time. The button
 * of an offer carries the ids in data attributes, from which the view builds the swap and opens a
 * dialog. After the patient agrees, the view triggers "replace:confirm" and leaves the request to
 * whoever listens. That listener can call endOffer, which clears the offer in the view's messages
 * and renders the list again.
 */
import { faBell } from "@fortawesome/free-solid-svg-icons";
import { dateObjToHumanDate, formatAppointmentTime } from "../../core/formats/human-dates.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { UserMessage } from "../../records/messages.ts";
import { View } from "../../screen/index.ts";
import { registerIcons } from "../../shell/icons.ts";
import "../../shell/common/way-back.hbs";
import { twoDigits } from "../../utilities/numbers.ts";
import type { Swap } from "./swap.ts";
import "./notifications.css";
import "./notifications-reschedule-dialog.hbs";
import "./notifications-link.hbs";
import "./notifications-row.hbs";
import "./notifications-row-mobile.hbs";
import "./notifications-table-mobile.hbs";

registerIcons({ bell: faBell });

function sendingDate(KIV: Kiv, { timestamp }: UserMessage): string {
  // Converts seconds to the milliseconds that Date takes: 1700000000 turns into 1700000000000. The
  // time of day below follows the browser's time zone.
  const date = new Date(Number(timestamp) * 1000);
  const time = `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
  return formatAppointmentTime(KIV, dateObjToHumanDate(KIV, date), time);
}

export interface OfferMessage extends UserMessage {
  /** What taking the offered time means. */
  terms?: string | undefined;
}

class ReplaceReservationDialog extends View {
  override template = "notifications-reschedule-dialog";

  constructor(
    private readonly KIV: Kiv,
    private readonly offer: { replace_reservation_text: string; terms: string | undefined },
    private readonly accept: () => void,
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
        // The dialog goes before the callback runs, so that closing cannot remove something that
        // the callback opens.
        close();
        this.accept();
      },
    };
  }
}

/** What the clinic has sent to the patient. */
export class Notifications extends View {
  override template = "notifications-table-mobile";
  override behaviors = ["CommonBehavior"];

  constructor(
    private readonly KIV: Kiv,
    private messages: OfferMessage[],
  ) {
    super();
  }

  /** What the clinic has refused is not offered once more. */
  endOffer({ resid }: Swap): void {
    // Ids can differ in type, so both sides become strings and 2 matches "2".
    const isOffer = ({ reservationid }: UserMessage) => String(reservationid) === String(resid);
    // Builds a new array and copies the message concerned, so the objects that the caller passed
    // in keep their offer. The message itself stays in the list.
    this.messages = this.messages.map((one) => (isOffer(one) ? { ...one, waiting_reservationid: "" } : one));
    // A refusal may come in after the view was destroyed, in which case the list is updated but
    // not drawn.
    if (!this.isDestroyed) this.render();
  }

  override data() {
    const messages = this.messages.map((one) => ({ ...one, sendingDate: sendingDate(this.KIV, one) }));
    return { messagesSize: messages.length, messages };
  }

  override events() {
    const { KIV } = this;
    return {
      "click .js-back": () => this.goBack(),
      "click .notification-resid": (_: Event, { dataset }: HTMLElement) =>
        KIV.goToPrintReservation(dataset.entityId ?? ""),
      "click .replace-reservation": (_: Event, { dataset }: HTMLElement) => {
        // Looks up the terms by the string id from the button. If no message matches, the empty
        // object leaves terms undefined and the dialog still opens.
        const { terms } =
          this.messages.find((one: OfferMessage) => String(one.reservationid) === dataset.entityId) ?? {};
        const offer = { replace_reservation_text: dataset.entityReplaceReservationText ?? "", terms };
        const swap: Swap = {
          resid: dataset.entityId ?? "",
          replaceable_resid: dataset.entityWaitingReservationid ?? "",
        };
        // Runs when the patient agrees in the dialog, not on the first tap, and sends the ids that
        // the button had at the time of that tap.
        const accept = () => this.trigger("replace:confirm", swap);
        KIV.execute("KIV:dialog:show", new ReplaceReservationDialog(KIV, offer, accept));
      },
    };
  }

  /** A page opened directly is the first of the browser's history, which counts it. */
  private goBack(): void {
    // A length of 1 means that there is no earlier page to return to, so the home page opens
    // instead.
    if (window.history.length > 1) this.KIV.navigateBack();
    else this.KIV.changePage("home");
  }

  override onShow() {
    const { KIV } = this;
    // Gives the header's back control the same handler as the button in the page, so both treat a
    // directly opened page alike.
    KIV.trigger("showBack", true, () => this.goBack());
    KIV.trigger("clearUnreadNotifications");
  }
}
