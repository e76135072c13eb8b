/*
 * Offers a check-in to a patient who stands close to the place of an appointment, and carries it
 * out from a dialog. `init` fetches the appointments and then the position, and `run` takes that
 * result, picks an appointment and opens the dialog. The dialog moves from question to loader to
 * outcome by showing and hiding parts of one template. The outcome arrives through the `show`
 * callback of the check-in or, if that was never called, through its rejection.
 */
import { t } from "../../phrases/translator.ts";
import { View } from "../../screen/index.ts";
import { myPositionIn, type Position } from "../../utilities/distance.ts";
import { empty } from "../../utilities/emptiness.ts";
import { serviceName } from "../../utilities/service-name.ts";
import { textOfMarkup } from "../../utilities/text.ts";
import { type Id, itemsOf, type ListReturn } from "../envelope.ts";
import { formatClockTime } from "../formats/human-dates.ts";
import type { Kiv } from "../kiv.ts";
import type { CheckinData, CheckinPage } from "./checkin.ts";

interface CheckinReservation extends CheckinData {
  /**
   * Coordinates may come as numbers or text, or be missing, so they are tested and converted
   * before use.
   */
  latitude?: number | string | null;
  longitude?: number | string | null;
  typologyTitle?: string;
  activityTitle?: string;
  startTime?: string;
  /** The patient, who may be a relative of the person who holds the phone. */
  fname?: string;
  social_name?: string | null;
  lname?: string;
  replaceable_resid?: Id | null;
}

interface CheckinOffer {
  reservations: CheckinReservation[];
  myPosition: Position;
}

/**
 * In kilometres, so 250 m. A difference of 0.002 degrees of latitude, about 222 m, is inside;
 * 0.003 degrees, about 333 m, is outside.
 */
const RADIUS_KM = 0.25;

/** The first appointment whose place the patient stands at. */
export function nearReservation({ reservations, myPosition }: CheckinOffer): CheckinReservation | undefined {
  // The order of the list decides, not the distance: a closer appointment further down is not
  // considered.
  return reservations.find(({ latitude, longitude, replaceable_resid }) => {
    // Nobody is expected at a time that is only offered.
    if (empty(latitude) || empty(longitude) || !empty(replaceable_resid)) return false;
    // Number turns null and an empty text into 0, so without the check above a missing place would
    // become the point 0, 0.
    const place = { latitude: Number(latitude), longitude: Number(longitude) };
    return myPositionIn(place, myPosition, RADIUS_KM);
  });
}

/** Once checked in, the clinic tells here where to go. */
function describe(info: unknown): string {
  // { description: "Room 2" } gives "Room 2". The null test is needed because typeof null is
  // "object" too, and `in` throws on null.
  if (typeof info === "object" && info !== null && "description" in info) return String(info.description ?? "");
  return empty(info) ? "" : String(info);
}

/**
 * With `||`, an empty social name also falls back to `fname`.
 */
const firstName = ({ social_name, fname }: CheckinReservation) => social_name || fname;

class CheckinDialog extends View {
  override template = "checkin_dialog";

  constructor(
    private readonly KIV: Kiv,
    private readonly reservation: CheckinReservation,
  ) {
    super();
  }

  /**
   * Both texts are made before the check-in, so the success text uses the `checkin_info` that came
   * with the list. The outcome step only reveals it.
   */
  override data() {
    const { startTime, resourceName, checkin_info, lname } = this.reservation;
    const fname = firstName(this.reservation);
    const time = formatClockTime(this.KIV, startTime);
    return {
      checkin_msg: t("App Checkin Banner", [serviceName(this.reservation), time, resourceName, `${fname} ${lname}`]),
      checkedin_msg: t("Checkin Kiosk Success", { 3: fname, 4: lname, 5: resourceName, 69: describe(checkin_info) }),
    };
  }

  override events() {
    const close = () => void this.KIV.execute("KIV:dialog:destroy");
    return {
      "click #checkin_button": () => this.checkIn(),
      // Whoever comes early, or only passes by, is asked again with the next search.
      "click #checkin_later_button": close,
      "click #checkedin_close_button": close,
    };
  }

  private change(change: { show: string[]; hide: string[] }): void {
    const found = (ids: string[]) => ids.map((id) => this.find(`#${id}`));
    this.KIV.TM.updateVisibility({ show: found(change.show), hide: found(change.hide) });
  }

  private checkIn(): void {
    const { checkin_code, resid, resourceName, checkin_info, lname } = this.reservation;
    // The buttons disappear before the request starts, so a second tap cannot send the check-in
    // again.
    this.change({
      show: ["checkin_dialog_loader_container"],
      hide: ["checkin_dialog_button_container", "checkin_dialog_checkin_msg"],
    });
    // A refused check-in can be reported through `show` and then reject as well. The flag keeps
    // the general message below from replacing a specific one such as "Too early".
    let isTold = false;
    const tell = (isCheckedIn: boolean, msg: string) => {
      isTold = true;
      this.showOutcome(isCheckedIn, msg);
    };
    const page: CheckinPage = {
      about: `${firstName(this.reservation)} ${lname}, ${serviceName(this.reservation)}`,
      // Whoever has closed the dialog still hears whether the clinic expects them inside.
      isShown: () => this.el.isConnected,
      show: ({ state }, { msg = "" }) => tell(state === "made", msg),
    };
    // Reaches the patient when `show` was never called, for example because the code imported on
    // demand could not be loaded.
    this.KIV.callCheckin({ checkin_code, resid, resourceName, checkin_info }, page).catch(() => {
      if (!isTold) tell(false, t(this.KIV.state.networkReachability ? "Something Went Wrong" : "Network Down"));
    });
  }

  private showOutcome(isCheckedIn: boolean, msg: string): void {
    const [done, failed] = ["checkin_dialog_checked_msg", "checkin_dialog_checked_msg_error"];
    const content = this.find("#checkin_dialog_checked_msg_error_content");
    // Only a failure writes its message here, as plain text without markup.
    if (content && !isCheckedIn) content.textContent = textOfMarkup(msg);
    const [shown, hidden] = isCheckedIn ? [done, failed] : [failed, done];
    this.change({
      show: [shown, "checked_dialog_button_container"],
      hide: [hidden, "checkin_dialog_loader_container"],
    });
    // The pressed button is hidden by now, so the focus moves on. This must follow the change
    // above, because a hidden button cannot take the focus.
    this.find("#checkedin_close_button")?.focus();
  }
}

/** Offers the check-in to a patient who stands near the place of an appointment. */
export const checkinBanner = (KIV: Kiv) => ({
  async init(): Promise<CheckinOffer> {
    const answer = await KIV.ajaxRest<ListReturn<CheckinReservation>>({
      searchPath: "reservations",
      querystring: { checkinable: 1, pager_limit: 0, userid: KIV.getLoggedUserId() },
      ajax: { options: { method: "GET" } },
      bypassCheckResponse: true,
      loading: { enabled: false },
    });
    // An answer without a `result` counts as a success. Otherwise the whole answer is thrown,
    // before the position is requested.
    if (answer.result && answer.result !== "OK") throw answer;
    // Phone apps stay open for days: the patient may have been at home when the position was first asked for.
    const { coords } = await KIV.config.geolocatorFactory().loadCurrentCoordinates();
    return { reservations: itemsOf(answer.return), myPosition: coords };
  },

  run(offer: CheckinOffer): true {
    const reservation = nearReservation(offer);
    // The timeout lets `run` return before the dialog opens.
    if (reservation) setTimeout(() => KIV.execute("KIV:dialog:show", new CheckinDialog(KIV, reservation)));
    return true;
  },
});
