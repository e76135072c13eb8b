/*
 * Creates the store behind the header and the functions that change it. `headerStore` takes the
 * first state from the app, and `headerActions` wraps the store's `dispatch`, so that callers need
 * not know the action types. Most actions pass on the given value, while `setRightPage`,
 * `readUnread` and `reload` first gather current data from the app.
 */
import type { Kiv } from "../../core/kiv.ts";
import type { UserFields } from "../../records/user-fields.ts";
import { describePage, noPage } from "./active-page.ts";
import { createHeaderStore, type HeaderStore } from "./state.ts";

export interface HeaderActions {
  setLoggedUser(user: UserFields | null): void;
  setRightPage(): void;
  updateShowback(show: boolean, text?: string): void;
  /** Marks the way to the messages when there are new ones. */
  readUnread(): Promise<boolean>;
  setUnreadNotifications(count: number): void;
  setHideHeader(hide: boolean): void;
  setHideBottomBar(hide: boolean): void;
  setDisabled(disabled: boolean): void;
  reload(user: UserFields | null): void;
  setShowSideMenu(open: boolean): void;
}

/**
 * A required sign-in hides the bars only until the user is logged in. The other two conditions
 * apply regardless of the login.
 */
export const startsHidden = (KIV: Kiv): boolean =>
  (KIV.config.isLoginFirst() && !KIV.isLoggedIn()) || KIV.config.isOtuFirst(KIV) || KIV.config.isOtuPost(KIV);

/**
 * Turns every falsy value into null, so that the state has a single value for "nobody".
 */
export const signedInUser = (KIV: Kiv): UserFields | null => KIV.getLoggedUserData() || null;

/**
 * `forceDisabled` can only add to the app's own state: with false, the header is still disabled
 * while the user is held. The active page stays empty until `setRightPage` runs.
 */
export function headerStore(KIV: Kiv, forceDisabled = false): HeaderStore {
  const loggedUser = signedInUser(KIV);
  return createHeaderStore({
    loggedUser,
    disabled: forceDisabled || KIV.isUserHeld(),
    activePage: noPage,
    showBack: false,
    unreadNotifications: 0,
    hideHeader: startsHidden(KIV),
    hideBottomBar: startsHidden(KIV),
    showSideMenu: false,
  });
}

export function headerActions(KIV: Kiv, { dispatch }: HeaderStore): HeaderActions {
  const actions: HeaderActions = {
    setLoggedUser: (state) => dispatch({ type: "SET_LOGGED_USER", state }),
    setDisabled: (state) => dispatch({ type: "SET_DISABLED", state }),
    setHideHeader: (state) => dispatch({ type: "SET_HIDE_HEADER", state }),
    setHideBottomBar: (state) => dispatch({ type: "SET_HIDE_BOTTOM_BAR", state }),
    setShowSideMenu: (state) => dispatch({ type: "SET_SHOW_SIDE_MENU", state }),
    setUnreadNotifications: (state) => dispatch({ type: "SET_UNREAD_NOTIFICATIONS", state }),
    updateShowback: (show, text) => dispatch({ type: "SET_SHOWBACK", state: { show, text, timestamp: Date.now() } }),

    setRightPage() {
      const route = KIV.getCurrentRoute() ?? "";
      const state = describePage(KIV.pages, KIV.getCurrentPage(), route, KIV.isLoggedIn());
      // Changes the disabled state only on the sign-in code's page: disabled if the user is
      // already logged in, otherwise enabled. Other pages leave it as it is.
      if (state.route === "otp") actions.setDisabled(KIV.isLoggedIn());
      dispatch({ type: "SET_ACTIVE_PAGE", state });
    },

    async readUnread() {
      const { countUnread } = await import("./unread.ts");
      const count = await countUnread(KIV);
      // Compares with undefined because 0 is a valid count that must reach the store. Without a
      // count, the old number stays and the result is false.
      if (count !== undefined) actions.setUnreadNotifications(count);
      return count !== undefined;
    },

    reload(user) {
      actions.setDisabled(KIV.isUserHeld());
      // On mobile, leaves the header as it is, so a change of user does not override what
      // `setHideHeader` has set.
      if (!KIV.config.isMobile()) actions.setHideHeader(startsHidden(KIV));
      actions.setLoggedUser(user);
    },
  };
  return actions;
}
