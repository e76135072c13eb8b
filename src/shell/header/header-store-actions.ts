/*
 * Creates the header's store from the current state of the app and wraps its dispatch function in
 * named methods. Most of them write the given value to one field. The others first work out the
 * value: from the current route, from a fetched message count, or from the app's settings and
 * session. Subscribers run after each field that really changes, so a method that writes several
 * fields can notify them several times.
 */
import type { Kiv } from "../../core/kiv.ts";
import type { UserFields } from "../../records/user-fields.ts";
import { getActivePage, NO_ACTIVE_PAGE } from "./active-page.ts";
import { createHeaderStore, type HeaderStore } from "./header-store.ts";

export interface HeaderStoreActions {
  setLoggedUser(user: UserFields | null): void;
  setRightPage(): void;
  updateShowback(show: boolean, text?: string): void;
  /** Updates the dot for unread messages. Resolves with false after an error. */
  refreshUnreadCount(): Promise<boolean>;
  setUnreadNotifications(count: number): void;
  setHideHeader(hide: boolean): void;
  setHideBottomBar(hide: boolean): void;
  setDisabled(disabled: boolean): void;
  reload(user: UserFields | null): void;
  setShowSideMenu(open: boolean): void;
}

export const isHeaderInitiallyHidden = (KIV: Kiv): boolean =>
  (KIV.config.isLoginFirst() && !KIV.isLoggedIn()) || KIV.config.isOtuFirst(KIV) || KIV.config.isOtuPost(KIV);

export const getSignedInUser = (KIV: Kiv): UserFields | null => KIV.getLoggedUserData() || null;

/**
 * `forceDisabled` only affects the initial state. The next `reload` sets the field from the app
 * again.
 */
export function createHeaderStoreFromKiv(KIV: Kiv, forceDisabled = false): HeaderStore {
  const loggedUser = getSignedInUser(KIV);
  return createHeaderStore({
    loggedUser,
    disabled: forceDisabled || KIV.isNavigationBlocked(),
    activePage: NO_ACTIVE_PAGE,
    showBack: false,
    unreadNotifications: 0,
    hideHeader: isHeaderInitiallyHidden(KIV),
    hideBottomBar: isHeaderInitiallyHidden(KIV),
    showSideMenu: false,
  });
}

export function createHeaderStoreActions(KIV: Kiv, { dispatch }: HeaderStore): HeaderStoreActions {
  const actions: HeaderStoreActions = {
    setLoggedUser: (state) => dispatch({ type: "SET_LOGGED_USER", state }),
    setDisabled: (state) => dispatch({ type: "SET_DISABLED", state }),
    setHideHeader: (state) => dispatch({ type: "SET_HIDE_HEADER", state }),
    setHideBottomBar: (state) => dispatch({ type: "SET_HIDE_BOTTOM_BAR", state }),
    setShowSideMenu: (state) => dispatch({ type: "SET_SHOW_SIDE_MENU", state }),
    setUnreadNotifications: (state) => dispatch({ type: "SET_UNREAD_NOTIFICATIONS", state }),
    // Each call creates a new object, so the store sees a change and notifies its subscribers even
    // if the button and its text stay the same.
    updateShowback: (show, text) => dispatch({ type: "SET_SHOWBACK", state: { show, text, timestamp: Date.now() } }),

    setRightPage() {
      const route = KIV.getCurrentRoute() ?? "";
      const state = getActivePage(KIV.pages, KIV.getCurrentPage(), route, KIV.isLoggedIn());
      // Runs before the page is dispatched, so that subscribers who react to the new page already
      // see the matching disabled state.
      if (state.route === "otp") actions.setDisabled(KIV.isLoggedIn());
      dispatch({ type: "SET_ACTIVE_PAGE", state });
    },

    async refreshUnreadCount() {
      const { fetchUnreadMessageCount } = await import("./unread-messages.ts");
      const count = await fetchUnreadMessageCount(KIV);
      // A count of 0 is a valid answer and clears the dot. Only undefined counts as a failure, and
      // it leaves the previous count in place.
      if (count !== undefined) actions.setUnreadNotifications(count);
      return count !== undefined;
    },

    reload(user) {
      actions.setDisabled(KIV.isNavigationBlocked());
      // On phones the header keeps its current visibility when the user changes.
      if (!KIV.config.isMobile()) actions.setHideHeader(isHeaderInitiallyHidden(KIV));
      actions.setLoggedUser(user);
    },
  };
  return actions;
}
