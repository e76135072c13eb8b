/*
 * Finds an appointment close to the patient's current position and lets the patient check in from
 * a dialog. `fetchCandidates` loads the reservations and then the position, and `offerCheckin`
 * takes that result and opens the dialog if a reservation matches. The dialog goes from the offer
 * to a loader and then to a success or error message by showing and hiding elements of one
 * template. The check-in itself runs through `KIV.callCheckin`, which reports back through the
 * page options.
 */
import { View } from "../../framework/index.ts";
import { t } from "../../translations/translator.ts";
import { myPositionIn, type Position } from "../../utilities/distance.ts";
import { empty } from "../../utilities/emptiness.ts";
import { getServiceName } from "../../utilities/service-name.ts";
import { getTextFromHtml } from "../../utilities/text.ts";
import { formatClockTime } from "../formats/human-dates.ts";
import type { Kiv } from "../kiv.ts";
import { getResponseItems, type Id, type ResponseList } from "../platform-data.ts";
import type { CheckinData, CheckinPageOptions } from "./checkin.ts";

interface CheckinReservation extends CheckinData {
  latitude?: number | string | null;
  longitude?: number | string | null;
  typologyTitle?: string;
  activityTitle?: string;
  startTime?: string;
  /** The name of the patient, who may be a family member of the phone's user. */
  fname?: string;
  social_name?: string | null;
  lname?: string;
  replaceable_resid?: Id | null;
}

interface CheckinCandidates {
  reservations: CheckinReservation[];
  myPosition: Position;
}

const CHECKIN_RADIUS_KM = 0.25;

/**
 * Returns the first match in the order of the response, which need not be the closest one. A
 * reservation without coordinates never matches.
 */
export function findNearbyReservation({ reservations, myPosition }: CheckinCandidates): CheckinReservation | undefined {
  return reservations.find(({ latitude, longitude, replaceable_resid }) => {
    // Ignores an earlier appointment that the clinic has offered and the patient has not accepted.
    if (empty(latitude) || empty(longitude) || !empty(replaceable_resid)) return false;
    // Coordinates may arrive as text, so they become numbers before the distance check.
    const place = { latitude: Number(latitude), longitude: Number(longitude) };
    return myPositionIn(place, myPosition, CHECKIN_RADIUS_KM);
  });
}

/**
 * Accepts a record with a `description` or a plain value. A null description gives an empty text,
 * so the patient does not read the word "null".
 */
function formatWaitingInstructions(info: unknown): string {
  if (typeof info === "object" && info !== null && "description" in info) return String(info.description ?? "");
  return empty(info) ? "" : String(info);
}

/**
 * An empty social name falls back to `fname` just as a missing one does, because of `||`.
 */
const getSocialOrFirstName = ({ social_name, fname }: CheckinReservation) => social_name || fname;

class CheckinDialog extends View {
  override template = "checkin_dialog";

  constructor(
    private readonly KIV: Kiv,
    private readonly reservation: CheckinReservation,
  ) {
    super();
  }

  /**
   * Prepares the offer and the success text together, before any check-in, so the success text is
   * built from the reservation and not from the response.
   */
  override data() {
    const { startTime, resourceName, checkin_info, lname } = this.reservation;
    const fname = getSocialOrFirstName(this.reservation);
    const time = formatClockTime(this.KIV, startTime);
    return {
      checkin_msg: t("App Checkin Banner", [getServiceName(this.reservation), time, resourceName, `${fname} ${lname}`]),
      checkedin_msg: t("Checkin Kiosk Success", {
        3: fname,
        4: lname,
        5: resourceName,
        69: formatWaitingInstructions(checkin_info),
      }),
    };
  }

  override events() {
    const close = () => void this.KIV.execute("KIV:dialog:destroy");
    return {
      "click #checkin_button": () => this.checkIn(),
      // Only closes the dialog. Patients who are early or pass by get the offer again when they next open the home page
      // or a search page.
      "click #checkin_later_button": close,
      "click #checkedin_close_button": close,
    };
  }

  private updateVisibility(visibility: { show: string[]; hide: string[] }): void {
    const findElements = (ids: string[]) => ids.map((id) => this.find(`#${id}`));
    this.KIV.TM.updateVisibility({ show: findElements(visibility.show), hide: findElements(visibility.hide) });
  }

  /**
   * Swaps the buttons for the loader first, so the patient cannot press the check-in button again
   * while the request runs.
   */
  private checkIn(): void {
    const { checkin_code, resid, resourceName, checkin_info, lname } = this.reservation;
    this.updateVisibility({
      show: ["checkin_dialog_loader_container"],
      hide: ["checkin_dialog_button_container", "checkin_dialog_checkin_msg"],
    });
    // Tells the `catch` below whether a result is already on screen, so that a later failure does
    // not replace it.
    let isResultShown = false;
    const showResult = (isCheckedIn: boolean, msg: string) => {
      isResultShown = true;
      this.showCheckinResult(isCheckedIn, msg);
    };
    const page: CheckinPageOptions = {
      subjectName: `${getSocialOrFirstName(this.reservation)} ${lname}, ${getServiceName(this.reservation)}`,
      // Patients who have closed the dialog still get the result as an alert.
      isShown: () => this.el.isConnected,
      // Any state other than `made` is shown as an error.
      show: ({ state }, { msg = "" }) => showResult(state === "made", msg),
    };
    // Without this, a rejection before any result would leave the loader on screen. The text
    // depends on whether the network is reachable at that moment.
    this.KIV.callCheckin({ checkin_code, resid, resourceName, checkin_info }, page).catch(() => {
      if (!isResultShown)
        showResult(false, t(this.KIV.state.networkReachability ? "Something Went Wrong" : "Network Down"));
    });
  }

  /**
   * Uses `msg` only after a failure, because the template already holds the success text. The
   * message may contain markup, so it is reduced to text first.
   */
  private showCheckinResult(isCheckedIn: boolean, msg: string): void {
    const [done, failed] = ["checkin_dialog_checked_msg", "checkin_dialog_checked_msg_error"];
    const content = this.find("#checkin_dialog_checked_msg_error_content");
    if (content && !isCheckedIn) content.textContent = getTextFromHtml(msg);
    const [shown, hidden] = isCheckedIn ? [done, failed] : [failed, done];
    this.updateVisibility({
      show: [shown, "checked_dialog_button_container"],
      hide: [hidden, "checkin_dialog_loader_container"],
    });
    // Comes after the visibility update, because a hidden element cannot take the focus.
    this.find("#checkedin_close_button")?.focus();
  }
}

/** Offers the check-in to a patient who is near the location of an appointment. */
export const createNearbyCheckinOffer = (KIV: Kiv) => ({
  async fetchCandidates(): Promise<CheckinCandidates> {
    const response = await KIV.ajaxRest<ResponseList<CheckinReservation>>({
      searchPath: "reservations",
      querystring: { checkinable: 1, pager_limit: 0, userid: KIV.getLoggedUserId() },
      ajax: { options: { method: "GET" } },
      bypassCheckResponse: true,
      loading: { enabled: false },
    });
    // A response without a `result` passes. Any other value than "OK" rejects with the response
    // itself, before the position is requested.
    if (response.result && response.result !== "OK") throw response;
    // Requests the current position again, because a phone app stays open for days and the last one may be from the
    // patient's home.
    const { coords } = await KIV.config.geolocatorFactory().loadCurrentCoordinates();
    return { reservations: getResponseItems(response.return), myPosition: coords };
  },

  offerCheckin(candidates: CheckinCandidates): true {
    const reservation = findNearbyReservation(candidates);
    // The timeout lets this method return before the dialog opens. The return value is true with
    // or without a match.
    if (reservation) setTimeout(() => KIV.execute("KIV:dialog:show", new CheckinDialog(KIV, reservation)));
    return true;
  },
});
