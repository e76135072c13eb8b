import type { Kiv } from "../core/kiv.ts";
import type { WindowValues } from "../core/memory/remembered.ts";
import { ownerName } from "../core/memory/window-store.ts";
import { registerTemplateHelpers } from "../core/templates/template-helpers.ts";
import { fakeKiv, windowStore } from "../core/testing.ts";
import { registerBehaviors } from "./behaviors.ts";
import { templateModule } from "./page-helpers.ts";

export interface ShellState {
  /** Settings of the clinic. */
  settings?: Record<string, unknown>;
  /** What the configuration answers; layout and embedding among it. */
  config?: Partial<Record<keyof Kiv["config"], unknown>>;
  stored?: Partial<WindowValues>;
  members?: { [Name in keyof Kiv]?: unknown };
}

/** An application object with the real page helpers, and a log of what was told to the embedding page. */
export function shellKiv({ settings = {}, config = {}, stored = {}, members = {} }: ShellState = {}) {
  const told: { fn: string; value?: unknown; resp?: { x: number; y: number } }[] = [];
  const no = () => false;
  const store = windowStore(stored);
  const KIV = fakeKiv({
    config: {
      isMobile: no,
      isMobileApp: no,
      isInIFrame: no,
      isOldLauncher: no,
      isNewLauncher: no,
      allowFamilies: no,
      isAllowedGuestRegistration: no,
      isAllowMultipleReservationsEnabled: no,
      isCompulsory: (policy: unknown) => policy === 2,
      getInstanceConfig: (name: string) => settings[name],
      isOtuFirst: () => false,
      ...config,
    },
    localStorage: store,
    state: { networkReachability: true },
    sendMessageToParentFrame: (message: (typeof told)[number]) => told.push(message),
    isLoggedIn: no,
    isKioskKiv: no,
    getDbName: () => "demo",
    retryLoad: (load: () => Promise<unknown>) => load(),
    ...members,
  });
  store.passOn(ownerName(KIV.getLoggedUserId?.()));
  KIV.templateModule = KIV.TM = templateModule(KIV);
  registerTemplateHelpers(KIV);
  registerBehaviors(KIV);
  return { KIV, told, store };
}
