import { createBridge } from "../bridge/bridge.ts";
import type { Utilities } from "../services/index.ts";
import { accessorMembers } from "./accessors.ts";
import { checkinMembers } from "./device/checkin.ts";
import { deviceModule, ratingMembers } from "./device/device.ts";
import { createApplication, type Kiv } from "./kiv.ts";
import { createSessionStorage } from "./memory/storage.ts";
import { guardMembers } from "./navigation/guard.ts";
import { navigationMembers } from "./navigation/navigation.ts";
import { pageChangeMembers } from "./navigation/page-change.ts";
import { pageLoaderMembers } from "./navigation/page-loader.ts";
import type { PageTable } from "./navigation/page-table.ts";
import { parentFrameMembers } from "./navigation/parent-frame.ts";
import { commonViewModule, shortcutMembers } from "./navigation/shortcuts.ts";
import { registerCommands } from "./page/commands.ts";
import { domModule } from "./page/dom.ts";
import { createRegions } from "./page/regions.ts";
import { type WidgetTable, widgetMembers } from "./page/widgets.ts";
import { answerCheckMembers } from "./requests/answer-check.ts";
import { requestMembers, requestUtilities } from "./requests/requests.ts";
import { responseCacheMembers } from "./requests/response-cache.ts";
import { loginModule } from "./session/login.ts";
import { sessionMembers } from "./session/sessions.ts";
import { backgroundModule } from "./start/background.ts";
import { showFailedStart } from "./start/failed-start.ts";
import { startMembers } from "./start/start.ts";

/** What the pages, the page shell and the records add to the application object; the core itself knows none of them. */
export interface Parts {
  pages: PageTable;
  widgets: WidgetTable;
  /** Loads the shared helpers and operations in one record. */
  utilities: () => Promise<Utilities>;
  templateModule: (KIV: Kiv) => Kiv["templateModule"];
  /** Alerts, dialogs and loading masks: needed from the first moment, since the start itself can fail. */
  commonViews: (KIV: Kiv) => Kiv["Common"]["Views"];
  /** Registers the request handlers of the record types. */
  records: (KIV: Kiv) => void;
  behaviors: (KIV: Kiv) => void;
  /** What can begin while the first page's code is still on its way. */
  ahead?: (KIV: Kiv) => Promise<void>;
  /** Loads the header and the footer. */
  shell: (KIV: Kiv) => Promise<void>;
}

/** Builds the one application object. Everything that it holds lives for the whole run. */
export function assembleKiv(parts: Parts): Kiv {
  const KIV = createApplication();
  const templateModule = parts.templateModule(KIV);
  const login = loginModule(KIV);
  const commonView = commonViewModule(KIV);
  const dom = domModule(KIV);
  Object.assign(
    KIV,
    {
      pages: parts.pages,
      state: { loggedUser: undefined, networkReachability: true },
      Common: { Views: parts.commonViews(KIV) },
      SessionStorage: createSessionStorage(),
      bridge: createBridge(),
      templateModule,
      TM: templateModule,
      MAM: deviceModule(KIV),
      BCKGM: backgroundModule(KIV),
      Utilities: requestUtilities(),
      loginModule: login,
      LM: login,
      commonViewModule: commonView,
      CVM: commonView,
      DOMModule: dom,
      DM: dom,
    },
    createRegions(KIV),
    accessorMembers(KIV),
    answerCheckMembers(KIV),
    checkinMembers(KIV),
    guardMembers(KIV),
    navigationMembers(KIV),
    pageChangeMembers(KIV),
    shortcutMembers(KIV),
    pageLoaderMembers(KIV),
    parentFrameMembers(KIV),
    ratingMembers(KIV),
    requestMembers(KIV),
    responseCacheMembers(),
    sessionMembers(KIV),
    startMembers(KIV),
    widgetMembers(KIV, parts.widgets),
  );
  parts.behaviors(KIV);
  parts.records(KIV);
  registerCommands(KIV);
  KIV.vent.on("view:desktop", () => KIV.refreshKIV());
  KIV.vent.on("view:mobile", () => KIV.refreshKIV());
  KIV.on("start", () => showFirstPage(KIV, parts));
  return KIV;
}

/** By then the line is free: no page waits for them. */
const UTILITIES_AFTER_MS = 10_000;

async function showFirstPage(KIV: Kiv, parts: Parts): Promise<void> {
  if (!KIV.isMaintenanceMode) {
    parts.ahead?.(KIV).catch(KIV.log);
    try {
      await parts.shell(KIV);
    } catch (failure) {
      KIV.log(failure);
      showFailedStart(KIV);
      return;
    }
    // Going back must not lead to a maintenance that is over.
    if (window.location.hash.includes("maintenance")) window.history.replaceState(window.history.state, "", "#");
  }
  if (KIV.isKioskKiv()) await import("./device/kiosk-guard.ts").then(({ guardKiosk }) => guardKiosk(), KIV.log);
  KIV.startRouter(KIV);
  KIV.log("The app is starting");
  setTimeout(() => {
    parts.utilities().then((utilities) => Object.assign(KIV.Utilities, utilities), KIV.log);
  }, UTILITIES_AFTER_MS);
  // The page around a frame would move only once somebody has come down to the app: what is out of sight isn't drawn.
  if (KIV.config.isInIFrame()) KIV.TM.scrollTop();
  // At once, it would have the browser lay out a page that is not there yet.
  else requestAnimationFrame(() => KIV.TM.scrollTop());
  if (KIV.config.isNewLauncher()) KIV.sendMessageToParentFrame({ fn: "kivLauncher-hideLoader" });
  KIV.BCKGM.start();
  KIV.showCloseButtonLauncherEmbedded();
}
