/*
 * Turns requests such as showing a person's appointments into a page and a route and hands both to
 * `KIV.changePage`. Whether an admin is signed in decides first: without one the target is
 * normally `reservations`, with one it is `patients` or `agenda`, and `usesNewerPage` selects the
 * route format. `commonViewModule` does the same for a clicked element, whose attributes name the
 * target. Nothing is kept between calls.
 */
import { empty, encodeQuery, isMobileApp, pathSegment } from "../../utilities/index.ts";
import { usesNewerPage } from "../config/front-ends.ts";
import type { Id } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";
import type { AlertOptions } from "../page/commands.ts";
import { isOpenByLink } from "../session/link-session.ts";

/** Ways to a person's appointments, which stand on other pages for the clinic's staff. */
export interface ShortcutMembers {
  goToPrintReservation(
    reservationId: Id,
    userid?: Id,
    alert?: AlertOptions | null,
    force?: boolean,
    fromPage?: string,
  ): void;
  goToMyReservations(userid?: Id, alert?: AlertOptions | null, cancelled?: unknown, force?: boolean): void;
}

export interface CommonViewModule {
  /** Follows the page link of the clicked element (`data-page-linked`, `data-page-route`). */
  goToPage(event: Event, target?: HTMLElement): void;
}

export function shortcutMembers(KIV: Kiv): ShortcutMembers {
  const open = (page: string, route: string, alert?: AlertOptions | null, force = false) =>
    KIV.changePage(page, route, { alert, force });
  // Without the newer page, `patients` takes its filter as an encoded query. For user 5 the text
  // before encoding is `&userid=5`; without a user it is a bare `&`, so the query segment is there
  // in both cases.
  const patientQuery = (userid?: Id) => `query/${encodeQuery(userid ? `&userid=${pathSegment(userid)}` : "&")}`;

  const isVisible = (menuKey: string) => KIV.TM.isMenuPageVisibileForUserRole(menuKey);

  return {
    goToPrintReservation(reservationId, userid, alert, force, fromPage) {
      const [reservation, user] = [pathSegment(reservationId), pathSegment(userid)];
      const print = `print/${reservation}`;
      if (!KIV.isAdminLoggedIn()) {
        // Empty and false parts drop out before joining, so no double slash arises. Reservation 12
        // of user 5 with `force` gives `userid/5/print/12/force/true`.
        const parts = [user && `userid/${user}`, print, force && "force/true", fromPage && `fromPage/${fromPage}`];
        open("reservations", parts.filter(Boolean).join("/"), alert, force);
      } else if (!KIV.TM.isMenuPageVisibileForUserRole("patients")) {
        // For staff whose role does not show the `patients` page. The user id plays no part in
        // this route.
        open("agenda", `agenda/${reservation}/summary`, alert, force);
      } else if (usesNewerPage(KIV, "patients")) {
        open("patients", user ? `user/${user}/${print}` : print, alert, force);
      } else {
        open("patients", `${patientQuery(userid)}/${print}`, alert, force);
      }
    },
    goToMyReservations(userid, alert, cancelled, force) {
      const user = pathSegment(userid);
      if (!KIV.isAdminLoggedIn()) {
        const [hasList, hasCancelView] = [isVisible("myReservations"), isVisible("cancelReservations")];
        if (!isOpenByLink(KIV, "reservations") || !(hasList || hasCancelView)) {
          // What has just been booked, or paid, is told all the same.
          const { page, route } = KIV.getFirstActivePage();
          open(page, route, alert, force);
          return;
        }
        // The cancel view needs its own menu page. Given that, it opens when `cancelled` is
        // filled, or when the list is not visible and this is the only view left.
        const isCancelView = hasCancelView && (!empty(cancelled) || !hasList);
        const parts = [isCancelView && "cancel", user && `userid/${user}`, force && "force/true"];
        open("reservations", parts.filter(Boolean).join("/"), alert, force);
      } else if (usesNewerPage(KIV, "patients")) {
        open("patients", user ? `user/${user}` : "", alert, force);
      } else {
        open("patients", patientQuery(userid), alert, force);
      }
    },
  };
}

export function commonViewModule(KIV: Kiv): CommonViewModule {
  return {
    goToPage(event, target) {
      const element = target ?? (event.currentTarget as HTMLElement);
      // Falls back to the parent only when the attribute is absent; an empty attribute on the
      // element itself still wins.
      const linked = (name: string) => element.getAttribute(name) ?? element.parentElement?.getAttribute(name);
      const page = linked("data-page-linked") ?? "";
      if (page.includes("http")) {
        KIV.DM.openURLNewTab(page, isMobileApp());
      } else if (KIV.isSearchPage(KIV.getCurrentPage()) && KIV.isSearchPage(page)) {
        // Going from one search page to another only sends an event, so `data-page-route` is not
        // used here.
        KIV.trigger(usesNewerPage(KIV, "search") ? "search:reset" : "search:change");
      } else {
        KIV.changePage(page, linked("data-page-route"));
      }
    },
  };
}
