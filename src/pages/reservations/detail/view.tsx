import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { goBackToList } from "../../../core/navigation/way-back.ts";
import { kitView } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { ReservationsApp } from "../index.ts";
import { rereadReservations } from "../operations.ts";
import { listOwner } from "../person.ts";
import { createReservationsStore, followPerson } from "../store.ts";
import { ReservationPrintPage } from "./page.tsx";
import { takeSeed } from "./seed.ts";

interface AppointmentRoute {
  userid?: Id;
  resid?: Id | null;
  /** The page that the person came from: "home", "cancel" or, without a list, the "first" one; the list otherwise. */
  fromPage?: string | null;
}

export function showAppointment(
  KIV: Kiv,
  app: ReservationsApp,
  { userid: named, resid, fromPage }: AppointmentRoute,
): void {
  if (!resid || empty(resid)) {
    KIV.changePage("reservations");
    return;
  }
  const userid = listOwner(KIV, named);
  app.store ??= createReservationsStore(KIV, userid, takeSeed(KIV, resid));
  followPerson(app.store, userid);
  const { data, notFetch } = app.store.getState().reservations;
  const isFromHome = fromPage === "home" && !KIV.isOneTimeUser();
  const isFromFirst = fromPage === "first";
  const backText = isFromHome ? "Kiv Back To Home" : isFromFirst ? "Go Back" : "Kiv Reservation Back Button";
  const goBack = () => {
    KIV.execute("KIV:clearAlert");
    if (goBackToList(KIV)) return;
    // A link may name a relative's appointment alone: its list is the relative's.
    const listed = app.store?.getState().userid ?? userid;
    if (isFromHome) KIV.changePage("home");
    else if (isFromFirst) {
      const { page, route } = KIV.getFirstActivePage();
      KIV.changePage(page, route);
    } else if (fromPage === "cancel" && !KIV.isOneTimeUser()) KIV.trigger("reservations:cancel", listed);
    else KIV.trigger("reservations:index", listed);
  };
  const page = <ReservationPrintPage resid={resid} onBack={goBack} backText={t(backText)} />;
  KIV.mainRegion.show(kitView(KIV, page, app.store), () => rereadReservations(KIV, app));
  if (!notFetch && data.some((one) => one.resid === resid)) KIV.trigger("page:kept");
}
