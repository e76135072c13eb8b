import { createBridge } from "../bridge/bridge.ts";
import type { Utilities } from "../services/index.ts";
import { createCheckinMembers } from "./device/checkin.ts";
import { createAppRatingMembers, createDeviceModule } from "./device/device.ts";
import { createKivBase, type Kiv } from "./kiv.ts";
import { commonViewModule, createAppointmentNavigationMembers } from "./navigation/go-to-page.ts";
import { createGuardMembers } from "./navigation/guard.ts";
import { createNavigationMembers } from "./navigation/navigation.ts";
import { createPageChangeMembers } from "./navigation/page-change.ts";
import { createPageLoaderMembers } from "./navigation/page-loader.ts";
import type { PageTable } from "./navigation/page-table.ts";
import { createParentFrameMembers } from "./navigation/parent-frame.ts";
import { registerCommands } from "./page/commands.ts";
import { createDomModule } from "./page/dom.ts";
import { createRegions } from "./page/regions.ts";
import { createLazyWidgetMembers, type WidgetImports } from "./page/widgets.ts";
import { createRequestMembers, createRequestUtilities } from "./requests/requests.ts";
import { createResponseCacheMembers } from "./requests/response-cache.ts";
import { createResponseCheckMembers } from "./requests/response-check.ts";
import { loginModule } from "./session/login.ts";
import { createSessionMembers } from "./session/sessions.ts";
import { createCacheRefresh } from "./start/cache-refresh.ts";
import { createStartMembers } from "./start/start.ts";
import { showStartError } from "./start/start-error.ts";
import { createAsyncSessionStorage } from "./storage/key-value-store.ts";
import { createUserAccessorMembers } from "./user-accessors.ts";

/**
 * Everything that pages, page shell and records add to the application object. The core does not import them itself.
 */
export interface AppParts {
  pages: PageTable;
  widgets: WidgetImports;
  /** Imports the shared helper functions as one object. */
  importUtilities: () => Promise<Utilities>;
  templateModule: (KIV: Kiv) => Kiv["templateModule"];
  /** Alerts, dialogs and loading masks. They are always loaded, because even the start can fail and show an alert. */
  commonViews: (KIV: Kiv) => Kiv["Common"]["Views"];
  /** Registers the request handlers of the record types. */
  registerRecords: (KIV: Kiv) => void;
  registerBehaviors: (KIV: Kiv) => void;
  /** Starts requests while the first page's code is still loading. */
  prefetch?: (KIV: Kiv) => Promise<void>;
  /** Loads the header and the footer. */
  loadShell: (KIV: Kiv) => Promise<void>;
}

/** Creates the application object, which exists once and as long as the app runs. */
export function createKiv(parts: AppParts): Kiv {
  const KIV = createKivBase();
  const templateModule = parts.templateModule(KIV);
  const login = loginModule(KIV);
  const commonView = commonViewModule(KIV);
  const dom = createDomModule(KIV);
  Object.assign(
    KIV,
    {
      pages: parts.pages,
      state: { loggedUser: undefined, networkReachability: true },
      Common: { Views: parts.commonViews(KIV) },
      SessionStorage: createAsyncSessionStorage(),
      bridge: createBridge(),
      templateModule,
      TM: templateModule,
      MAM: createDeviceModule(KIV),
      BCKGM: createCacheRefresh(KIV),
      Utilities: createRequestUtilities(),
      loginModule: login,
      LM: login,
      commonViewModule: commonView,
      CVM: commonView,
      DOMModule: dom,
      DM: dom,
    },
    createRegions(KIV),
    createUserAccessorMembers(KIV),
    createResponseCheckMembers(KIV),
    createCheckinMembers(KIV),
    createGuardMembers(KIV),
    createNavigationMembers(KIV),
    createPageChangeMembers(KIV),
    createAppointmentNavigationMembers(KIV),
    createPageLoaderMembers(KIV),
    createParentFrameMembers(KIV),
    createAppRatingMembers(KIV),
    createRequestMembers(KIV),
    createResponseCacheMembers(),
    createSessionMembers(KIV),
    createStartMembers(KIV),
    createLazyWidgetMembers(KIV, parts.widgets),
  );
  parts.registerBehaviors(KIV);
  parts.registerRecords(KIV);
  registerCommands(KIV);
  KIV.vent.on("view:desktop", () => KIV.refreshKIV());
  KIV.vent.on("view:mobile", () => KIV.refreshKIV());
  KIV.on("start", () => loadShellAndStartRouter(KIV, parts));
  return KIV;
}

/**
 * Delay before the shared helper functions are loaded, because no page waits for them and the first page needs the
 * connection.
 */
const UTILITIES_DELAY_MS = 10_000;

async function loadShellAndStartRouter(KIV: Kiv, parts: AppParts): Promise<void> {
  if (!KIV.isMaintenanceMode) {
    parts.prefetch?.(KIV).catch(KIV.log);
    try {
      await parts.loadShell(KIV);
    } catch (failure) {
      KIV.log(failure);
      showStartError(KIV);
      return;
    }
    // Removes the route of the maintenance page, so that going back does not lead there after the maintenance.
    if (window.location.hash.includes("maintenance")) window.history.replaceState(window.history.state, "", "#");
  }
  if (KIV.isKioskKiv())
    await import("./device/kiosk-privacy.ts").then(({ hidePreviousVisitorData }) => hidePreviousVisitorData(), KIV.log);
  KIV.startRouter(KIV);
  KIV.log("The app is starting");
  setTimeout(() => {
    parts.importUtilities().then((utilities) => Object.assign(KIV.Utilities, utilities), KIV.log);
  }, UTILITIES_DELAY_MS);
  // Scrolls at once in a frame, because browsers do not draw frames outside the window, and so never reach the next
  // animation frame.
  if (KIV.config.isInIFrame()) KIV.TM.scrollTop();
  // Waits for the next animation frame, so that the browser does not calculate the layout of an empty page.
  else requestAnimationFrame(() => KIV.TM.scrollTop());
  if (KIV.config.isNewLauncher()) KIV.sendMessageToParentFrame({ fn: "kivLauncher-hideLoader" });
  KIV.BCKGM.start();
  KIV.showCloseButtonLauncherEmbedded();
}
