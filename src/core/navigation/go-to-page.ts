/*
 * Works out the page and route for a patient's appointments or for a clicked link and hands them
 * to KIV.changePage. Patients go to the reservations page; staff go to the patients page, in its
 * newer or older route format, or to the agenda. Routes are built from path segments, with ids
 * encoded before they are joined. A link from one search page to another triggers an event instead
 * of a page change.
 */
import { empty, encodePathSegment, encodeQuery, isMobileApp } from "../../utilities/index.ts";
import { usesNewerPage } from "../config/newer-pages.ts";
import type { Kiv } from "../kiv.ts";
import type { AlertOptions } from "../page/commands.ts";
import type { Id } from "../platform-data.ts";
import { isPageAllowedForLink } from "../session/link-session.ts";

/** Functions that open a patient's appointments. Staff see them on other pages than patients do. */
export interface AppointmentNavigationMembers {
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
  /** Opens the page to which the clicked element links (`data-page-linked`, `data-page-route`). */
  goToPage(event: Event, target?: HTMLElement): void;
}

export function createAppointmentNavigationMembers(KIV: Kiv): AppointmentNavigationMembers {
  const openPage = (page: string, route: string, alert?: AlertOptions | null, force = false) =>
    KIV.changePage(page, route, { alert, force });
  // The older patients page takes the user inside an encoded query segment. For user 7 the text
  // "&userid=7" is encoded, and without a user a lone "&", so that the segment is still there.
  const patientQuery = (userid?: Id) => `query/${encodeQuery(userid ? `&userid=${encodePathSegment(userid)}` : "&")}`;

  const isVisible = (menuKey: string) => KIV.TM.isMenuPageVisibileForUserRole(menuKey);

  return {
    goToPrintReservation(reservationId, userid, alert, force, fromPage) {
      const [reservation, user] = [encodePathSegment(reservationId), encodePathSegment(userid)];
      const print = `print/${reservation}`;
      if (!KIV.isAdminLoggedIn()) {
        // Parts that do not apply are falsy and filtered out before joining. Reservation 5 of user
        // 7 with force gives "userid/7/print/5/force/true".
        const parts = [user && `userid/${user}`, print, force && "force/true", fromPage && `fromPage/${fromPage}`];
        openPage("reservations", parts.filter(Boolean).join("/"), alert, force);
      } else if (!KIV.TM.isMenuPageVisibileForUserRole("patients")) {
        // Staff without the patients page in their menu see the appointment in the agenda, whose
        // route has no place for the user.
        openPage("agenda", `agenda/${reservation}/summary`, alert, force);
      } else if (usesNewerPage(KIV, "patients")) {
        // User 7 and reservation 5 give "user/7/print/5".
        openPage("patients", user ? `user/${user}/${print}` : print, alert, force);
      } else {
        openPage("patients", `${patientQuery(userid)}/${print}`, alert, force);
      }
    },
    goToMyReservations(userid, alert, cancelled, force) {
      const user = encodePathSegment(userid);
      if (!KIV.isAdminLoggedIn()) {
        const [hasList, hasCancelView] = [isVisible("myReservations"), isVisible("cancelReservations")];
        if (!isPageAllowedForLink(KIV, "reservations") || !(hasList || hasCancelView)) {
          // Opens the first page if this user may not open the page with the appointments. The first page shows the
          // alert about the booking or payment.
          const { page, route } = KIV.getFirstActivePage();
          openPage(page, route, alert, force);
          return;
        }
        // With both menu entries visible, the cancel view opens only for a non-empty cancelled
        // value. Without the list it opens in any case, because the check above guarantees that
        // one of the two is visible.
        const isCancelView = hasCancelView && (!empty(cancelled) || !hasList);
        const parts = [isCancelView && "cancel", user && `userid/${user}`, force && "force/true"];
        // The route is empty if no part applies, which opens the page's plain list.
        openPage("reservations", parts.filter(Boolean).join("/"), alert, force);
      } else if (usesNewerPage(KIV, "patients")) {
        openPage("patients", user ? `user/${user}` : "", alert, force);
      } else {
        openPage("patients", patientQuery(userid), alert, force);
      }
    },
  };
}

export function commonViewModule(KIV: Kiv): CommonViewModule {
  return {
    goToPage(event, target) {
      const element = target ?? (event.currentTarget as HTMLElement);
      // The click may land on a child of the link, so the parent is asked too. An empty attribute
      // on the element itself counts as found and ends the lookup.
      const getLinkAttribute = (name: string) =>
        element.getAttribute(name) ?? element.parentElement?.getAttribute(name);
      const page = getLinkAttribute("data-page-linked") ?? "";
      // A full web address is not a page of the app and opens in a new tab.
      if (page.includes("http")) {
        KIV.DM.openURLNewTab(page, isMobileApp());
      } else if (KIV.isSearchPage(KIV.getCurrentPage()) && KIV.isSearchPage(page)) {
        // The search is already open, so it is told to reset or change itself. The newer and the
        // older search listen to different events.
        KIV.trigger(usesNewerPage(KIV, "search") ? "search:reset" : "search:change");
      } else {
        KIV.changePage(page, getLinkAttribute("data-page-route"));
      }
    },
  };
}
