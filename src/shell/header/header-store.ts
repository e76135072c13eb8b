import type { UserFields } from "../../records/user-fields.ts";
import type { ActivePage } from "./active-page.ts";

export interface HeaderState {
  loggedUser: UserFields | null;
  /** Whether the menus are greyed out and ignore clicks. */
  disabled: boolean;
  activePage: ActivePage;
  /** Back button of the phone's header. False until a page has shown or removed the button. */
  showBack: false | { show: boolean; text: string | undefined; timestamp: number };
  unreadNotifications: number;
  hideHeader: boolean;
  hideBottomBar: boolean;
  showSideMenu: boolean;
}

const fields = {
  SET_LOGGED_USER: "loggedUser",
  SET_DISABLED: "disabled",
  SET_ACTIVE_PAGE: "activePage",
  SET_SHOWBACK: "showBack",
  SET_UNREAD_NOTIFICATIONS: "unreadNotifications",
  SET_HIDE_HEADER: "hideHeader",
  SET_HIDE_BOTTOM_BAR: "hideBottomBar",
  SET_SHOW_SIDE_MENU: "showSideMenu",
} as const satisfies Record<string, keyof HeaderState>;

type HeaderActionType = keyof typeof fields;

/** Sets one field of the state. */
export type HeaderAction = {
  [Type in HeaderActionType]: { type: Type; state: HeaderState[(typeof fields)[Type]] };
}[HeaderActionType];

export interface HeaderStore {
  getState(): Readonly<HeaderState>;
  dispatch(action: HeaderAction): void;
  subscribe(listener: () => void): void;
}

/** Creates a small store for the header. A store library would slow down the first page. */
export function createHeaderStore(initialState: HeaderState): HeaderStore {
  const listeners: (() => void)[] = [];
  let state = initialState;
  return {
    getState: () => state,
    dispatch(action) {
      const field = fields[action.type];
      if (Object.is(state[field], action.state)) return;
      state = { ...state, [field]: action.state };
      for (const listener of listeners) listener();
    },
    subscribe: (listener) => void listeners.push(listener),
  };
}
