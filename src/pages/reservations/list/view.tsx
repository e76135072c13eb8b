import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { kitView } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { isOfFamily, keepForItsPerson } from "../../../records/link-of-other.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { ReservationsApp } from "../index.ts";
import { rereadReservations } from "../operations.ts";
import { listOwner } from "../person.ts";
import { createReservationsStore, followPerson } from "../store.ts";
import { ReservationsList } from "./reservations-list.tsx";

/** Shows future and past appointments, or in the cancel list future and cancelled ones. */
export function showList(KIV: Kiv, app: ReservationsApp, named: Id | undefined, isCancel = false): void {
  const [userid, route] = [listOwner(KIV, named), KIV.getCurrentRoute()];
  if (userid !== named) KIV.navigate(isCancel ? "reservations/cancel" : "reservations", { replace: true });
  app.store ??= createReservationsStore(KIV, userid);
  followPerson(app.store, userid);
  const page = <ReservationsList title={app.title} isCancel={isCancel} />;
  KIV.mainRegion.show(kitView(KIV, page, app.store), () => rereadReservations(KIV, app));
  KIV.trigger("showBack", false);
  const isStrangers = !empty(named) && userid !== named && !isOfFamily(KIV, named);
  if (!isStrangers) return;
  KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Link Of Another Account") });
  keepForItsPerson(KIV, route);
}
