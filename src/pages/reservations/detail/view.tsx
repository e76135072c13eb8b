import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { kitView } from "../../../kit/index.ts";
import { goBackToList } from "../../../shell/list-place.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { ReservationsApp } from "../index.ts";
import { createReservationsStore, followPerson } from "../store.ts";
import { ReservationPrintPage } from "./page.tsx";
import { takeSeed } from "./seed.ts";

interface AppointmentRoute {
  userid?: Id;
  resid?: Id | null;
  /** The page that the person came from: "home" or "cancel"; the list otherwise. */
  fromPage?: string | null;
}

export function showAppointment(KIV: Kiv, app: ReservationsApp, { userid, resid, fromPage }: AppointmentRoute): void {
  if (!resid || empty(resid)) {
    KIV.changePage("reservations");
    return;
  }
  app.store ??= createReservationsStore(KIV, userid, takeSeed(KIV, resid));
  followPerson(app.store, userid);
  const isFromHome = fromPage === "home" && !KIV.isOneTimeUser();
  const goBack = () => {
    KIV.execute("KIV:clearAlert");
    if (goBackToList(KIV)) return;
    if (isFromHome) KIV.changePage("home");
    else if (fromPage === "cancel" && !KIV.isOneTimeUser()) KIV.trigger("reservations:cancel", userid);
    else KIV.trigger("reservations:index", userid);
  };
  const page = <ReservationPrintPage resid={resid} onBack={goBack} isFromHome={isFromHome} />;
  KIV.mainRegion.show(kitView(KIV, page, app.store));
}
