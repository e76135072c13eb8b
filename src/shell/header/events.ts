import type { Kiv } from "../../core/kiv.ts";
import { goBack } from "../../core/navigation/navigation.ts";
import { history, type View } from "../../screen/index.ts";
import { type HeaderActions, signedInUser, startsHidden } from "./actions.ts";
import type { HeaderStore } from "./state.ts";

interface BackAction {
  run: () => void;
  text: string | undefined;
}

/** Lists that the platform answers by what the signed-in user may see. */
const personalLists = ["insurances", "typologies", "activities", "areas", "resources", "workingtime", "provinces"];

const noTextTypes = ["button", "checkbox", "color", "file", "radio", "range", "reset", "submit", "image"];

const isTextField = (target: unknown): boolean =>
  (target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement) && !noTextTypes.includes(target.type);

/** Ties the header's state to the rest of the app for as long as the view lives. */
export function connectHeader(KIV: Kiv, view: View, store: HeaderStore, actions: HeaderActions): void {
  const isMobile = KIV.config.isMobile();
  const lifetime = new AbortController();
  const { signal } = lifetime;
  view.on("destroy", () => {
    lifetime.abort();
    KIV.readings.delete(actions.readUnread);
    KIV.HeaderApp.showBackCallback = undefined;
  });

  let backActions: BackAction[] = [];
  let isHiddenAtFirst = store.getState().hideBottomBar;
  let isHiddenByPage = false;
  /** Each reason keeps the bottom bar away by itself; neither the keyboard nor another reason brings it back. */
  const isKeptAway = () => isHiddenAtFirst || isHiddenByPage || (isMobile && backActions.length > 0);
  const updateBottomBar = () => actions.setHideBottomBar(isKeptAway());

  const takeBackAction = (): BackAction | undefined => {
    const action = backActions.pop();
    actions.updateShowback(backActions.length > 0, backActions.at(-1)?.text);
    updateBottomBar();
    return action;
  };

  view.listenTo(KIV, "showBack", (show, callback, context, text) => {
    if (!show) backActions = [];
    else backActions.push({ run: () => (callback ? callback.call(context) : goBack(KIV)), text });
    isHiddenAtFirst = false;
    KIV.HeaderApp.showBackCallback = () => {
      if (backActions.length > 0) takeBackAction()?.run();
    };
    actions.updateShowback(backActions.length > 0, text);
    updateBottomBar();
  });
  view.listenTo(KIV, "popCallback", () => void takeBackAction());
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
  // A tapped notification or a link into the app may ask for a page while the menu covers it.
  view.listenTo(KIV, "page:opening", () => actions.setShowSideMenu(false));
  const followAddress = () => {
    // Whoever goes back or follows a link leaves the menu too. A page that the app was still opening must not close it.
    if (history.isBehind()) actions.setShowSideMenu(false);
    // The router takes note of the new route by the same event.
    setTimeout(() => !signal.aborted && actions.setRightPage());
  };
  // Before the router takes note of it.
  window.addEventListener("hashchange", followAddress, { signal, capture: true });

  const { loggedUser } = KIV.state;
  const followUser = () => {
    const user = KIV.isLoggedIn() ? signedInUser(KIV) : null;
    actions.reload(user);
    isHiddenAtFirst = startsHidden(KIV);
    updateBottomBar();
    if (user && KIV.isOneTimeUser()) KIV.startCountdownKillSession();
    KIV.clearResponseCacheItemsByJsonFn("start_new_kiv");
    if (loggedUser.hasChanged("sessionid")) {
      if (!user) actions.setShowSideMenu(false);
      // Nobody who signs in or out sees the mark of whoever was signed in before.
      actions.setUnreadNotifications(0);
      if (user && isMobile) actions.readUnread().catch(KIV.log);
      for (const name of personalLists) KIV.clearResponseCacheItemsByJsonFn(name);
    }
  };
  view.listenTo(loggedUser, "change", followUser);
  // Only then it is known whether they may be named.
  view.listenTo(KIV.vent, "session:set", () => actions.reload(signedInUser(KIV)));

  if (!isMobile) return;
  if (KIV.isLoggedIn()) actions.readUnread().catch(KIV.log);
  KIV.readings.add(actions.readUnread);

  // A bar that came up under the finger would catch the tap that took the focus away, so it waits for the next turn; with
  // a mouse, for the end of the click.
  let isPressed = false;
  let isLate = false;
  const followField = () => {
    isLate = isPressed;
    if (!isPressed && !isKeptAway() && !signal.aborted) actions.setHideBottomBar(isTextField(document.activeElement));
  };
  const followPress = ({ type }: Event) => {
    isPressed = type === "pointerdown";
    if (isLate && !isPressed) setTimeout(followField);
  };
  for (const type of ["pointerdown", "pointerup", "pointercancel"]) {
    document.addEventListener(type, followPress, { signal, capture: true });
  }
  const followFocus = ({ target }: Event) => {
    if (isTextField(target)) setTimeout(followField);
  };
  document.addEventListener("focusin", followFocus, { signal });
  document.addEventListener("focusout", followFocus, { signal });

  // Some phones close their keyboard and leave the focus in the field. Turned, the keyboard may have been open from the start.
  const fullHeights = new Map([[window.innerWidth, window.innerHeight]]);
  const followKeyboard = () => {
    const { innerWidth, innerHeight } = window;
    const fullHeight = fullHeights.get(innerWidth);
    if (innerHeight < (fullHeight ?? 0)) return;
    fullHeights.set(innerWidth, innerHeight);
    if (fullHeight && !isKeptAway()) actions.setHideBottomBar(false);
  };
  window.addEventListener("resize", followKeyboard, { signal });
}
