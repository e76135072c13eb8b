import type { Bridge } from "../bridge/bridge.ts";
import { createEvents, type Events, HandlerRegistry, type Region, type SubApp, type View } from "../framework/index.ts";
import type { User, UserFields } from "../records/user.ts";
import type { Utilities } from "../services/index.ts";
import type { CommonViews } from "../shell/common-views.ts";
import type { AllPageHelpers } from "../shell/template-module.ts";
import type { PhoneCallForms } from "../staff/phone-call-forms.ts";
import type { ConfigModel } from "./config/config.ts";
import type { Constants } from "./constants.ts";
import type { CheckinMembers } from "./device/checkin.ts";
import type { AppRatingMembers, DeviceModule } from "./device/device.ts";
import type { AppointmentNavigationMembers, CommonViewModule } from "./navigation/go-to-page.ts";
import type { GuardMembers } from "./navigation/guard.ts";
import type { LinkSessionRules } from "./navigation/link-rules.ts";
import type { NavigationMembers } from "./navigation/navigation.ts";
import type { PageChangeMembers } from "./navigation/page-change.ts";
import type { PageLoaderMembers } from "./navigation/page-loader.ts";
import type { PageTable } from "./navigation/page-table.ts";
import type { ParentFrameMembers } from "./navigation/parent-frame.ts";
import type { AlertOptions, DialogOptions } from "./page/commands.ts";
import type { DOMModule } from "./page/dom.ts";
import type { RefreshableRegion, RefreshFunction } from "./page/page-refresh.ts";
import type { LazyWidgetMembers } from "./page/widgets.ts";
import type { RequestMembers, RequestUtilities } from "./requests/requests.ts";
import type { ResponseCacheMembers } from "./requests/response-cache.ts";
import type { ResponseCheckMembers } from "./requests/response-check.ts";
import type { LoginModule } from "./session/login.ts";
import type { SessionMembers } from "./session/sessions.ts";
import type { CacheRefresh } from "./start/cache-refresh.ts";
import type { StartMembers } from "./start/start.ts";
import type { SessionStorage, StorageModel } from "./storage/key-value-store.ts";
import type { SharedValues } from "./storage/stored-values.ts";
import type { WindowStore } from "./storage/window-store.ts";
import type { UserAccessorMembers } from "./user-accessors.ts";

export type { User, UserFields };

/** App-wide commands. Pages add their own by declaring this interface again. */
export interface Commands {
  "KIV:alert": (options?: AlertOptions) => void;
  "KIV:alert:danger": (options?: AlertOptions) => void;
  "KIV:alert:success": (options?: AlertOptions) => void;
  "KIV:clearAlert": () => void;
  "KIV:banner:show": () => void;
  "KIV:permanentAlert:show": (text: string) => void;
  "KIV:dialog:show": (content: View | DialogOptions) => void;
  "KIV:dialog:destroy": () => void;
  "KIV:contactus:show": () => void;
}

/**
 * Requests that modules of the app answer, such as `area:entities`. Each module adds its requests by declaring this
 * interface again.
 */
// biome-ignore lint/suspicious/noEmptyInterface: other modules add their requests
export interface InternalRequests {}

/**
 * Events of the application object with their arguments. Other files add their own by declaring this interface again.
 */
export interface KivEventMap {
  start: [];
  "subapp:start": [page: string];
  "subapp:stop": [page: string];
  /** A route is about to show its page, or another state of the current page. */
  "route:action": [];
  "search:change": [...unknown[]];
  "search:reset": [...unknown[]];
  "header:show": [disabled?: boolean];
  "footer:show": [];
  /**
   * `false` removes all back actions from the header, `true` adds the given one. `text` replaces the page's `backTitle`
   * in the header.
   */
  showBack: [show: boolean, action?: (...args: unknown[]) => void, context?: unknown, text?: string];
  popCallback: [];
  setDisabled: [disabled: boolean];
  hideBottomBar: [hide: boolean];
  hideHeader: [hide: boolean];
  clearUnreadNotifications: [];
  /** The app has begun to open a page, whose code may still be loading. */
  "page:opening": [];
  /** The platform responds again after a failed request. */
  "platform:back": [];
}

export interface VentEventMap {
  "session:set": [];
  /** The user wants to sign out, and the app is about to ask about unsaved work. Pages save their forms now. */
  "signout:asked": [];
  /**
   * Fired before the user's data are removed, so that pages can save their state. `isExpired`: the clinic has ended the
   * session, and the user may return.
   */
  "session:ending": [isExpired: boolean];
  /** The user's data have been removed. */
  "session:reset": [];
  "view:mobile": [];
  "view:desktop": [];
}

export interface StaffBookingOptions {
  /** Empty if the patient is chosen later. */
  patient?: unknown;
  /** Always starts a new phone call. Otherwise the current phone call usually continues. */
  isForNextCaller?: boolean;
  /** The earlier phone call with which staff continue. */
  phoneCallId?: string | undefined;
}

/** A link into the app that was not handled yet: the session of an external sign-in, or a page to open. */
export interface PendingLink {
  doLoginForSchemaUrl?: boolean;
  sessionid?: string;
  ots_token?: string;
  automatic_login?: boolean;
  hidden_login?: boolean;
  doChangePageForSchemaUrl?: boolean;
  forcePage?: string;
  forceRoute?: string;
  [name: string]: unknown;
}

export interface Regions {
  bodyRegion: Region;
  mobileMenuRegion: Region;
  headerRegion: Region;
  mainRegion: RefreshableRegion;
  mainTransitionRegion: RefreshableRegion;
  footerRegion: Region;
  loadingRegion: Region;
  alertRegion: Region & { closeAlert(): void; readonly isFadingOut: boolean };
  permanentAlert: Region;
  bannerRegion: Region;
  dialogRegion: Region;
}

export interface AppMembers extends Regions {
  config: ConfigModel;
  pages: PageTable;
  constants: Constants;
  environment: string;
  querystring: Record<string, string>;
  queryStringSchemaUrl: PendingLink;
  /** The session storage of this window, despite its name. `permanentLocalStorage` is the local storage. */
  localStorage: WindowStore;
  /**
   * The local storage, which all windows share. If a link has opened this window's session, this window has its own
   * store instead.
   */
  permanentLocalStorage: StorageModel<SharedValues>;
  /** Only set if a link has opened this window's session. Contains the store that the other windows share. */
  linkSession?: { browserStore: StorageModel<SharedValues> } | undefined;
  linkRules?: LinkSessionRules;
  SessionStorage: SessionStorage;
  state: { loggedUser: User; networkReachability: boolean };
  bridge: Bridge;
  /** Helpers for the page: loading masks, errors of fields, scrolling, and the visibility of menu items. */
  TM: AllPageHelpers;
  templateModule: AllPageHelpers;
  /** The phone app: device data, push notifications, the check-in banner and the contact panel. */
  MAM: DeviceModule;
  /** Refreshes cached data in the background. */
  BCKGM: CacheRefresh;
  /**
   * The shared helper functions as one object, for the views of single clinics. It is complete some seconds after the
   * first page. Pages import the functions instead.
   */
  Utilities: Partial<Utilities> & RequestUtilities;
  /** The sign-in and sign-out. */
  LM: LoginModule;
  loginModule: LoginModule;
  /** Opens the page to which a clicked element links. */
  CVM: CommonViewModule;
  commonViewModule: CommonViewModule;
  /** Inserts frames, scripts, styles and address suggestions into the document, and opens new windows. */
  DM: DOMModule;
  DOMModule: DOMModule;
  Common: { Views: CommonViews };
  isMaintenanceMode: boolean;
  currentApp: SubApp | undefined;
  /**
   * Prepares a booking by staff. Returns a function that the caller must run when the page opens, or undefined if the
   * current phone call continues. This member is missing until the code of the staff's pages is loaded
   * (`src/staff/phone-calls.ts`).
   */
  prepareBooking?: (bookingStart: StaffBookingOptions) => (() => void) | undefined;
  /** Like `prepareBooking`, this member is missing until the code of the staff's pages is loaded. */
  phoneCallForms?: PhoneCallForms;
  /** The refresh functions of the current page's parts, and of parts that belong to no page. */
  partRefreshes: Set<RefreshFunction>;

  commands: HandlerRegistry<Commands>;
  execute: HandlerRegistry<Commands>["execute"];
  reqres: HandlerRegistry<InternalRequests>;
  request: HandlerRegistry<InternalRequests>["execute"];
  vent: Events<VentEventMap>;

  /** Runs the action when the app starts, or at once if it has already started. */
  addInitializer(action: () => void): void;
  /** Registers a page under its module name. */
  registerSubApp(app: SubApp): SubApp;
  getSubApp(name: string): SubApp | undefined;
  start(): void;
}

export type Kiv = Events<KivEventMap> &
  AppMembers &
  UserAccessorMembers &
  ResponseCheckMembers &
  CheckinMembers &
  GuardMembers &
  NavigationMembers &
  PageChangeMembers &
  PageLoaderMembers &
  ParentFrameMembers &
  AppRatingMembers &
  RequestMembers &
  ResponseCacheMembers &
  SessionMembers &
  AppointmentNavigationMembers &
  StartMembers &
  LazyWidgetMembers;

/** Creates an application object with only its events, commands, initializers and pages. `createKiv` adds the rest. */
export function createKivBase(): Kiv {
  const commands = new HandlerRegistry<Commands>();
  const reqres = new HandlerRegistry<InternalRequests>();
  const subApps = new Map<string, SubApp>();
  const pendingInitializers: (() => void)[] = [];
  let hasStarted = false;

  const KIV = Object.assign(createEvents<KivEventMap>(), {
    commands,
    reqres,
    execute: commands.execute.bind(commands),
    request: reqres.execute.bind(reqres),
    vent: createEvents<VentEventMap>(),
    querystring: {},
    queryStringSchemaUrl: {},
    isMaintenanceMode: false,
    partRefreshes: new Set(),
    addInitializer(action: () => void) {
      if (hasStarted) action();
      else pendingInitializers.push(action);
    },
    registerSubApp(app: SubApp) {
      subApps.set(app.name, app);
      return app;
    },
    getSubApp: (name: string) => subApps.get(name),
    start() {
      hasStarted = true;
      for (const action of pendingInitializers.splice(0)) action();
      KIV.trigger("start");
    },
  });
  return KIV as unknown as Kiv;
}
