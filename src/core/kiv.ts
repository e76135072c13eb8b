import type { Bridge } from "../bridge/bridge.ts";
import type { User, UserFields } from "../records/user.ts";
import { createEvents, type Events, Handlers, type Region, type SubApp, type View } from "../screen/index.ts";
import type { Utilities } from "../services/index.ts";
import type { CommonViews } from "../shell/common-views.ts";
import type { TemplateModule } from "../shell/page-helpers.ts";
import type { AccessorMembers } from "./accessors.ts";
import type { ConfigModel } from "./config/config.ts";
import type { Constants } from "./constants.ts";
import type { CheckinMembers } from "./device/checkin.ts";
import type { DeviceModule, RatingMembers } from "./device/device.ts";
import type { SharedValues } from "./memory/remembered.ts";
import type { SessionStorage, StorageModel } from "./memory/storage.ts";
import type { WindowStore } from "./memory/window-store.ts";
import type { GuardMembers } from "./navigation/guard.ts";
import type { LinkRules } from "./navigation/link-rules.ts";
import type { NavigationMembers } from "./navigation/navigation.ts";
import type { PageChangeMembers } from "./navigation/page-change.ts";
import type { PageLoaderMembers } from "./navigation/page-loader.ts";
import type { PageTable } from "./navigation/page-table.ts";
import type { ParentFrameMembers } from "./navigation/parent-frame.ts";
import type { CommonViewModule, ShortcutMembers } from "./navigation/shortcuts.ts";
import type { AlertOptions, DialogOptions } from "./page/commands.ts";
import type { DOMModule } from "./page/dom.ts";
import type { PageRegion, Reading } from "./page/readings.ts";
import type { WidgetMembers } from "./page/widgets.ts";
import type { AnswerCheckMembers } from "./requests/answer-check.ts";
import type { RequestMembers, RequestUtilities } from "./requests/requests.ts";
import type { ResponseCacheMembers } from "./requests/response-cache.ts";
import type { LoginModule } from "./session/login.ts";
import type { SessionMembers } from "./session/sessions.ts";
import type { BackgroundModule } from "./start/background.ts";
import type { StartMembers } from "./start/start.ts";

/** The person who is signed in. */
export type { User, UserFields };

/** App-wide commands. Pages add theirs by declaring this interface again for this module. */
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

/** Requests answered by the record modules, which add their names here. */
// biome-ignore lint/suspicious/noEmptyInterface: filled by the modules that answer
export interface Requests {}

/** Events of the application object with their arguments; pages add theirs. */
export interface AppEvents {
  start: [];
  "subapp:start": [page: string];
  "subapp:stop": [page: string];
  /** A route is about to show its page, or another state of the one that stands. */
  "route:action": [];
  "search:change": [...unknown[]];
  "search:reset": [...unknown[]];
  "header:show": [disabled?: boolean];
  "footer:show": [];
  /**
   * `false` takes the page's back action away, `true` puts the given one on the header's stack. With a `text` the header
   * says that in place of the page's `backTitle`.
   */
  showBack: [show: boolean, action?: (...args: unknown[]) => void, context?: unknown, text?: string];
  popCallback: [];
  setDisabled: [disabled: boolean];
  hideBottomBar: [hide: boolean];
  hideHeader: [hide: boolean];
  clearUnreadNotifications: [];
  /** A page change has begun. */
  "page:opening": [];
  /** The platform has answered again after a call had failed. */
  "platform:back": [];
}

export interface VentEvents {
  "session:set": [];
  /** Raised before a sign-out asks about unfinished work, so that pages can save what stands there. */
  "signout:asked": [];
  /**
   * Raised before the user's data are put away, so that pages can save what stands there. `isAwaited`: the clinic has ended
   * the session, and the user may come back.
   */
  "session:ending": [isAwaited: boolean];
  /** They have gone. */
  "session:reset": [];
  "view:mobile": [];
  "view:desktop": [];
}

/** A visit that staff begin. */
export interface VisitBeginning {
  /** Nobody yet where they are chosen later. */
  patient?: unknown;
  /** With this visit staff go on to their next caller. */
  isNextCaller?: boolean;
  /** An earlier phone call, with which staff go on. */
  call?: string | undefined;
}

/** A sign-on session or a page that a deep link or the page query asked for, until it is carried out. */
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
  mainRegion: PageRegion;
  mainTransitionRegion: PageRegion;
  footerRegion: Region;
  loadingRegion: Region;
  alertRegion: Region & { closeAlert(): void; readonly isGoing: boolean };
  permanentAlert: Region;
  bannerRegion: Region;
  dialogRegion: Region;
}

/** What the application object holds by itself. */
export interface AppMembers extends Regions {
  config: ConfigModel;
  pages: PageTable;
  constants: Constants;
  environment: string;
  querystring: Record<string, string>;
  queryStringSchemaUrl: PendingLink;
  /** Despite its name the browser's session store: it belongs to this window. `permanentLocalStorage` is the lasting one. */
  localStorage: WindowStore;
  /** Of the session: all windows share it, unless a link of the clinic's has opened one for this window alone. */
  permanentLocalStorage: StorageModel<SharedValues>;
  /** Only where a link of the clinic's has signed somebody in, for this window alone; the others go on sharing that store. */
  linkSession?: { browserStore: StorageModel<SharedValues> } | undefined;
  linkRules?: LinkRules;
  SessionStorage: SessionStorage;
  state: { loggedUser: User; networkReachability: boolean };
  bridge: Bridge;
  /** The page's chores: loading masks, errors beside fields, scrolling, and what the menu shows. */
  TM: TemplateModule;
  templateModule: TemplateModule;
  /** The phone: its data, messages that wake the app, the banner for the check-in, the panel with contacts. */
  MAM: DeviceModule;
  /** Fetches in the background what has to stay fresh while the app is open. */
  BCKGM: BackgroundModule;
  /** The shared helpers in one record, complete soon after the first page. Pages import them by name. */
  Utilities: Partial<Utilities> & RequestUtilities;
  /** Signs people in and out. */
  LM: LoginModule;
  loginModule: LoginModule;
  /** Opens the page that a clicked element names. */
  CVM: CommonViewModule;
  commonViewModule: CommonViewModule;
  /** What is added to the document: frames, scripts and styles, suggestions of addresses; and new windows. */
  DM: DOMModule;
  DOMModule: DOMModule;
  Common: { Views: CommonViews };
  isMaintenanceMode: boolean;
  currentApp: SubApp | undefined;
  /**
   * There as soon as the code of the staff's pages is (`src/staff/calls.ts`). Changes nothing yet: what it answers is for the
   * moment in which the page opens.
   */
  beginVisit?: (visit: VisitBeginning) => (() => void) | undefined;
  /** Those of the page's parts, and of what belongs to no page. */
  readings: Set<Reading>;

  commands: Handlers<Commands>;
  execute: Handlers<Commands>["execute"];
  reqres: Handlers<Requests>;
  request: Handlers<Requests>["execute"];
  vent: Events<VentEvents>;

  /** Runs once when the application starts, or at once when it has started. */
  addInitializer(action: () => void): void;
  /** Makes a page known under its module name. */
  registerSubApp(app: SubApp): SubApp;
  getSubApp(name: string): SubApp | undefined;
  start(): void;
}

export type Kiv = Events<AppEvents> &
  AppMembers &
  AccessorMembers &
  AnswerCheckMembers &
  CheckinMembers &
  GuardMembers &
  NavigationMembers &
  PageChangeMembers &
  PageLoaderMembers &
  ParentFrameMembers &
  RatingMembers &
  RequestMembers &
  ResponseCacheMembers &
  SessionMembers &
  ShortcutMembers &
  StartMembers &
  WidgetMembers;

/** The bare application object: its buses, initializers and sub-applications. `assembleKiv` adds the rest. */
export function createApplication(): Kiv {
  const commands = new Handlers<Commands>();
  const reqres = new Handlers<Requests>();
  const subApps = new Map<string, SubApp>();
  const waiting: (() => void)[] = [];
  let started = false;

  const KIV = Object.assign(createEvents<AppEvents>(), {
    commands,
    reqres,
    execute: commands.execute.bind(commands),
    request: reqres.execute.bind(reqres),
    vent: createEvents<VentEvents>(),
    querystring: {},
    queryStringSchemaUrl: {},
    isMaintenanceMode: false,
    readings: new Set(),
    addInitializer(action: () => void) {
      if (started) action();
      else waiting.push(action);
    },
    registerSubApp(app: SubApp) {
      subApps.set(app.name, app);
      return app;
    },
    getSubApp: (name: string) => subApps.get(name),
    start() {
      started = true;
      for (const action of waiting.splice(0)) action();
      KIV.trigger("start");
    },
  });
  return KIV as unknown as Kiv;
}
