import type { Kiv } from "../../core/kiv.ts";
import { goBack } from "../../core/navigation/navigation.ts";
import { history, type View } from "../../screen/index.ts";
import { type HeaderActions, signedInUser } from "./actions.ts";
import type { HeaderStore } from "./state.ts";

type BackAction = () => void;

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
    KIV.off(undefined, undefined, view);
    KIV.HeaderApp.showBackCallback = undefined;
  });

  let backActions: BackAction[] = [];
  /** While a way back or a page keeps the bottom bar hidden, the keyboard must not bring it back. */
  let isHeld = store.getState().hideBottomBar;

  const hideBottomBar = (hide: boolean) => {
    isHeld = hide;
    actions.setHideBottomBar(hide);
  };

  const takeBackAction = (): BackAction | undefined => {
    const action = backActions.pop();
    const isLeft = backActions.length > 0;
    actions.updateShowback(isLeft);
    hideBottomBar(isLeft);
    return action;
  };

  KIV.on(
    "showBack",
    (show, callback, context) => {
      if (!show) backActions = [];
      else backActions.push(callback ? () => callback.call(context) : () => goBack(KIV));
      const hasWayBack = backActions.length > 0;
      KIV.HeaderApp.showBackCallback = () => {
        if (backActions.length > 0) takeBackAction()?.();
      };
      actions.updateShowback(hasWayBack);
      if (isMobile) hideBottomBar(hasWayBack);
    },
    view,
  );
  KIV.on("popCallback", () => void takeBackAction(), view);
  KIV.on("hideBottomBar", hideBottomBar, view);
  KIV.on("hideHeader", actions.setHideHeader, view);
  KIV.on("setDisabled", actions.setDisabled, view);
  KIV.on("clearUnreadNotifications", () => actions.setUnreadNotifications(0), view);
  KIV.on("subapp:start", actions.setRightPage, view);
  // A tapped notification or a link into the app may ask for a page while the menu covers it.
  KIV.on("page:opening", () => actions.setShowSideMenu(false), view);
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
    if (isMobile) hideBottomBar(store.getState().hideBottomBar || backActions.length > 0);
    if (user && KIV.isOneTimeUser()) KIV.startCountdownKillSession();
    KIV.clearResponseCacheItemsByJsonFn("start_new_kiv");
    if (loggedUser.hasChanged("sessionid")) {
      if (!user) actions.setShowSideMenu(false);
      // Nobody who signs in or out sees the mark of whoever was signed in before.
      actions.setUnreadNotifications(0);
      if (user && isMobile) actions.getUnreadNotifications();
      for (const name of personalLists) KIV.clearResponseCacheItemsByJsonFn(name);
    }
  };
  loggedUser.on("change", followUser);
  signal.addEventListener("abort", () => loggedUser.off("change", followUser));

  if (!isMobile) return;
  if (KIV.isLoggedIn()) actions.getUnreadNotifications();

  // On the next turn: a bar that came up under the finger would catch the tap that took the focus away.
  const followFocus = ({ target }: Event) => {
    if (!isTextField(target)) return;
    setTimeout(() => {
      if (!isHeld && !signal.aborted) actions.setHideBottomBar(isTextField(document.activeElement));
    });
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
    if (fullHeight && !isHeld) actions.setHideBottomBar(false);
  };
  window.addEventListener("resize", followKeyboard, { signal });
}
