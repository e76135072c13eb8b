/*
 * Opens the reservations list for a requested person, or for the one that `getListUserId` settles
 * on instead. The store lives on `app` and is reused when the list is shown again. If the link
 * named somebody who is neither the user nor family, a warning follows once the page is up.
 */
import type { Kiv } from "../../../core/kiv.ts";
import type { Id } from "../../../core/platform-data.ts";
import { createKitView } from "../../../kit/index.ts";
import { isUserOrFamilyMember, reopenLinkAfterUserSwitch } from "../../../records/link-for-other-user.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { ReservationsApp } from "../index.ts";
import { getListUserId } from "../list-user.ts";
import { createReservationsStore, switchToRequestedUser } from "../store.ts";
import { refreshReservations } from "../thunks.ts";
import { ReservationsList } from "./reservations-list.tsx";

/** Shows upcoming and past appointments. The cancel list shows upcoming and cancelled ones. */
export function showReservationsList(
  KIV: Kiv,
  app: ReservationsApp,
  requestedUserId: Id | undefined,
  isCancelList = false,
): void {
  // The route is read before `navigate` can replace it, because the end of the function still
  // needs the link as it was opened.
  const [userid, route] = [getListUserId(KIV, requestedUserId), KIV.getCurrentRoute()];
  if (userid !== requestedUserId)
    KIV.navigate(isCancelList ? "reservations/cancel" : "reservations", { replace: true });
  // A store that already exists keeps its own person, so the next line has to switch it.
  app.store ??= createReservationsStore(KIV, userid);
  switchToRequestedUser(app.store, userid);
  const page = <ReservationsList title={app.title} isCancelList={isCancelList} />;
  KIV.mainRegion.show(createKitView(KIV, page, app.store), () => refreshReservations(KIV, app));
  KIV.trigger("showBack", false);
  const isForUnrelatedUser =
    !empty(requestedUserId) && userid !== requestedUserId && !isUserOrFamilyMember(KIV, requestedUserId);
  if (!isForUnrelatedUser) return;
  KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Link Of Another Account") });
  reopenLinkAfterUserSwitch(KIV, route);
}
