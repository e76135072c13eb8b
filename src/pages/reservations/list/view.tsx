import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { kitView } from "../../../kit/index.ts";
import { isPortalFamilySelectorVisible } from "../../../records/reservation-helpers.ts";
import type { ReservationsApp } from "../index.ts";
import { createReservationsStore, followPerson } from "../store.ts";
import { ReservationsList } from "./reservations-list.tsx";

/** Shows future and past appointments, or in the cancel list future and cancelled ones. */
export function showList(KIV: Kiv, app: ReservationsApp, userid: Id | undefined, isCancel = false): void {
  app.store ??= createReservationsStore(KIV, userid);
  // Without the choice of a person on the page, a patient would not get from a relative's list to the own one.
  if (!isPortalFamilySelectorVisible(KIV)) followPerson(app.store, userid);
  KIV.mainRegion.show(kitView(KIV, <ReservationsList title={app.title} isCancel={isCancel} />, app.store));
  KIV.trigger("showBack", false);
}
