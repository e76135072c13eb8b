import type { Kiv } from "../../../core/kiv.ts";
import { goBackToList } from "../../../core/navigation/return-route.ts";
import type { Id } from "../../../core/platform-data.ts";
import { createKitView } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { ReservationsApp } from "../index.ts";
import { getListUserId } from "../list-user.ts";
import { createReservationsStore, switchToRequestedUser } from "../store.ts";
import { refreshReservations } from "../thunks.ts";
import { ReservationPrintPage } from "./page.tsx";
import { takePreloadedReservation } from "./preloaded-reservation.ts";

interface AppointmentRouteParams {
  userid?: Id;
  resid?: Id | null;
  /**
   * The page to which the back button leads: "home", "cancel" (list of cancelled appointments) or "first" (the first
   * active page, for clinics without a list and a home page). Empty for the normal list.
   */
  fromPage?: string | null;
}

export function showAppointment(
  KIV: Kiv,
  app: ReservationsApp,
  { userid: requestedUserId, resid, fromPage }: AppointmentRouteParams,
): void {
  if (!resid || empty(resid)) {
    KIV.changePage("reservations");
    return;
  }
  const userid = getListUserId(KIV, requestedUserId);
  app.store ??= createReservationsStore(KIV, userid, takePreloadedReservation(KIV, resid));
  switchToRequestedUser(app.store, userid);
  const { data, notFetch } = app.store.getState().reservations;
  const isFromHome = fromPage === "home" && !KIV.isOneTimeUser();
  const isFromFirstPage = fromPage === "first";
  const backText = isFromHome ? "Kiv Back To Home" : isFromFirstPage ? "Go Back" : "Kiv Reservation Back Button";
  const goBack = () => {
    KIV.execute("KIV:clearAlert");
    if (goBackToList(KIV)) return;
    // Uses the user id of the loaded list, because the link may have contained only the appointment's id.
    const listUserId = app.store?.getState().userid ?? userid;
    if (isFromHome) KIV.changePage("home");
    else if (isFromFirstPage) {
      const { page, route } = KIV.getFirstActivePage();
      KIV.changePage(page, route);
    } else if (fromPage === "cancel" && !KIV.isOneTimeUser()) KIV.trigger("reservations:cancel", listUserId);
    else KIV.trigger("reservations:index", listUserId);
  };
  const page = <ReservationPrintPage resid={resid} onBack={goBack} backText={t(backText)} />;
  KIV.mainRegion.show(createKitView(KIV, page, app.store), () => refreshReservations(KIV, app));
  if (!notFetch && data.some((reservation) => reservation.resid === resid)) KIV.trigger("page:kept");
}
