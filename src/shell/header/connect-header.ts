import type { Kiv } from "../../core/kiv.ts";
import { goBack } from "../../core/navigation/navigation.ts";
import { appRouter, type View } from "../../framework/index.ts";
import type { HeaderStore } from "./header-store.ts";
import { getSignedInUser, type HeaderStoreActions, isHeaderInitiallyHidden } from "./header-store-actions.ts";

interface BackAction {
  run: () => void;
  text: string | undefined;
}

/** Names of cached lists that the platform filters by the signed-in user's permissions. */
const USER_SPECIFIC_LIST_NAMES = [
  "insurances",
  "typologies",
  "activities",
  "areas",
  "resources",
  "workingtime",
  "provinces",
];

const NON_TEXT_INPUT_TYPES = ["button", "checkbox", "color", "file", "radio", "range", "reset", "submit", "image"];

const isTextField = (target: unknown): boolean =>
  (target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement) &&
  !NON_TEXT_INPUT_TYPES.includes(target.type);

/** Connects the header's store with the app's events until the view is destroyed. */
export function connectHeader(KIV: Kiv, view: View, store: HeaderStore, actions: HeaderStoreActions): void {
  const isMobile = KIV.config.isMobile();
  const lifetime = new AbortController();
  const { signal } = lifetime;
  view.on("destroy", () => {
    lifetime.abort();
    KIV.partRefreshes.delete(actions.refreshUnreadCount);
    KIV.HeaderApp.showBackCallback = undefined;
  });

  let backActions: BackAction[] = [];
  let isHiddenInitially = store.getState().hideBottomBar;
  let isHiddenByPage = false;
  /**
   * Whether the bottom bar must stay hidden even after the keyboard has closed: for one-time users, before a required
   * sign-in, on pages that hide the bar, and while the phone's header has a back button.
   */
  const mustStayHidden = () => isHiddenInitially || isHiddenByPage || (isMobile && backActions.length > 0);
  const updateBottomBar = () => actions.setHideBottomBar(mustStayHidden());

  const removeBackAction = (): BackAction | undefined => {
    const action = backActions.pop();
    actions.updateShowback(backActions.length > 0, backActions.at(-1)?.text);
    updateBottomBar();
    return action;
  };

  view.listenTo(KIV, "showBack", (show, callback, context, text) => {
    if (!show) backActions = [];
    else backActions.push({ run: () => (callback ? callback.call(context) : goBack(KIV)), text });
    isHiddenInitially = false;
    KIV.HeaderApp.showBackCallback = () => {
      if (backActions.length > 0) removeBackAction()?.run();
    };
    actions.updateShowback(backActions.length > 0, text);
    updateBottomBar();
  });
  view.listenTo(KIV, "popCallback", () => void removeBackAction());
  const hideForPage = (hide: boolean) => {
    isHiddenByPage = hide;
    updateBottomBar();
  };
  view.listenTo(KIV, "hideBottomBar", hideForPage);
  view.listenTo(KIV, "route:action", () => hideForPage(false));
  view.listenTo(KIV, "hideHeader", actions.setHideHeader);
  view.listenTo(KIV, "setDisabled", actions.setDisabled);
  view.listenTo(KIV, "clearUnreadNotifications", () => actions.setUnreadNotifications(0));
  view.listenTo(KIV, "subapp:start", actions.setRightPage);
  // Closes the side menu when the app opens a page, for example after a tap on a notification.
  view.listenTo(KIV, "page:opening", () => actions.setShowSideMenu(false));
  const handleUrlChange = () => {
    // Closes the side menu if the user goes back or follows a link, but not if the app only updates the URL.
    if (appRouter.hasUnhandledUrl()) actions.setShowSideMenu(false);
    // Waits until the router has updated the current route.
    setTimeout(() => !signal.aborted && actions.setRightPage());
  };
  // Uses the capture phase to run before the router.
  window.addEventListener("hashchange", handleUrlChange, { signal, capture: true });

  const { loggedUser } = KIV.state;
  const handleUserChange = () => {
    const user = KIV.isLoggedIn() ? getSignedInUser(KIV) : null;
    actions.reload(user);
    isHiddenInitially = isHeaderInitiallyHidden(KIV);
    updateBottomBar();
    if (user && KIV.isOneTimeUser()) KIV.startCountdownKillSession();
    KIV.clearResponseCacheItemsByJsonFn("start_new_kiv");
    if (loggedUser.hasChanged("sessionid")) {
      if (!user) actions.setShowSideMenu(false);
      // Removes the dot for unread messages, because it belongs to the previous user.
      actions.setUnreadNotifications(0);
      if (user && isMobile) actions.refreshUnreadCount().catch(KIV.log);
      for (const name of USER_SPECIFIC_LIST_NAMES) KIV.clearResponseCacheItemsByJsonFn(name);
    }
  };
  view.listenTo(loggedUser, "change", handleUserChange);
  // Updates the user's name, which is hidden while the user is unverified.
  view.listenTo(KIV.vent, "session:set", () => actions.reload(getSignedInUser(KIV)));

  if (!isMobile) return;
  if (KIV.isLoggedIn()) actions.refreshUnreadCount().catch(KIV.log);
  KIV.partRefreshes.add(actions.refreshUnreadCount);

  // Shows the bottom bar only after a tap has ended. Otherwise a tap that removes the focus from a field would hit the
  // bar that appears under the finger.
  let isPressed = false;
  let isUpdateDelayed = false;
  const updateBarForField = () => {
    isUpdateDelayed = isPressed;
    if (!isPressed && !mustStayHidden() && !signal.aborted)
      actions.setHideBottomBar(isTextField(document.activeElement));
  };
  const handlePress = ({ type }: Event) => {
    isPressed = type === "pointerdown";
    if (isUpdateDelayed && !isPressed) setTimeout(updateBarForField);
  };
  for (const type of ["pointerdown", "pointerup", "pointercancel"]) {
    document.addEventListener(type, handlePress, { signal, capture: true });
  }
  const handleFocusChange = ({ target }: Event) => {
    if (isTextField(target)) setTimeout(updateBarForField);
  };
  document.addEventListener("focusin", handleFocusChange, { signal });
  document.addEventListener("focusout", handleFocusChange, { signal });

  // Detects a closed keyboard by the window's height, because some phones keep the focus in the field. Stores one
  // height per width, because the phone may be rotated.
  const heightsWithoutKeyboard = new Map([[window.innerWidth, window.innerHeight]]);
  const handleResize = () => {
    const { innerWidth, innerHeight } = window;
    const heightWithoutKeyboard = heightsWithoutKeyboard.get(innerWidth);
    if (innerHeight < (heightWithoutKeyboard ?? 0)) return;
    heightsWithoutKeyboard.set(innerWidth, innerHeight);
    if (heightWithoutKeyboard && !mustStayHidden()) actions.setHideBottomBar(false);
  };
  window.addEventListener("resize", handleResize, { signal });
}
