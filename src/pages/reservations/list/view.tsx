import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { kitView } from "../../../kit/index.ts";
import { isPortalFamilySelectorVisible } from "../../../records/reservation-helpers.ts";
import { User } from "../../../records/user.ts";
import type { ReservationsApp } from "../index.ts";
import { createReservationsStore, followPerson } from "../store.ts";
import { ReservationsList } from "./reservations-list.tsx";

/**
 * An address from another patient's session or an e-mail may name somebody whom this patient does not look after: of
 * them there would be no appointments, which would be read as one's own.
 */
function personOf(KIV: Kiv, userid: Id | undefined): Id | undefined {
  const people = User.getReservationUsersByPatient(KIV);
  const isStranger = Object.keys(people).length > 0 && !Object.hasOwn(people, String(userid));
  return isStranger && !KIV.isFromKEZ111() ? KIV.getLoggedUserId() : userid;
}

/** Shows future and past appointments, or in the cancel list future and cancelled ones. */
export function showList(KIV: Kiv, app: ReservationsApp, named: Id | undefined, isCancel = false): void {
  const userid = personOf(KIV, named);
  if (userid !== named) KIV.navigate(isCancel ? "reservations/cancel" : "reservations", { replace: true });
  app.store ??= createReservationsStore(KIV, userid);
  // Without the choice of a person on the page, a patient would not get from a relative's list to the own one.
  if (!isPortalFamilySelectorVisible(KIV)) followPerson(app.store, userid);
  KIV.mainRegion.show(kitView(KIV, <ReservationsList title={app.title} isCancel={isCancel} />, app.store));
  KIV.trigger("showBack", false);
}
