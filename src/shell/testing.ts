/*
 * Builds the application object that tests of the page helpers share. Defaults describe a
 * signed-out visitor on a desktop page outside any iframe, and a test overrides just what it
 * needs. The real helpers are attached last, because they are created from the finished object.
 */
import type { Kiv } from "../core/kiv.ts";
import type { WindowValues } from "../core/storage/stored-values.ts";
import { toOwnerId } from "../core/storage/window-store.ts";
import { registerTemplateHelpers } from "../core/templates/template-helpers.ts";
import { createTestWindowStore, fakeKiv } from "../core/testing.ts";
import { registerBehaviors } from "./behaviors.ts";
import { templateModule } from "./template-module.ts";

export interface FakeKivOptions {
  /**
   * Values that `getInstanceConfig` returns by name; a name that is absent gives undefined.
   */
  settings?: Record<string, unknown>;
  /** Functions that replace those of `KIV.config`, for example for the layout. */
  config?: Partial<Record<keyof Kiv["config"], unknown>>;
  stored?: Partial<WindowValues>;
  members?: { [Name in keyof Kiv]?: unknown };
}

/**
 * Creates an application object with the real page helpers. `parentMessages` contains the messages to the parent page.
 */
export function fakeKivWithPageHelpers({ settings = {}, config = {}, stored = {}, members = {} }: FakeKivOptions = {}) {
  // The same array is returned to the test, so messages sent later appear in it as well.
  const parentMessages: { fn: string; value?: unknown; resp?: { x: number; y: number } }[] = [];
  const returnFalse = () => false;
  const store = createTestWindowStore(stored);
  const KIV = fakeKiv({
    config: {
      isMobile: returnFalse,
      isMobileApp: returnFalse,
      isInIFrame: returnFalse,
      isOldLauncher: returnFalse,
      isNewLauncher: returnFalse,
      allowFamilies: returnFalse,
      isAllowedGuestRegistration: returnFalse,
      isAllowMultipleReservationsEnabled: returnFalse,
      isCompulsory: (policy: unknown) => policy === 2,
      getInstanceConfig: (name: string) => settings[name],
      isOtuFirst: () => false,
      ...config,
    },
    localStorage: store,
    state: { networkReachability: true },
    sendMessageToParentFrame: (message: (typeof parentMessages)[number]) => parentMessages.push(message),
    isLoggedIn: returnFalse,
    isKioskKiv: returnFalse,
    getDbName: () => "demo",
    // Calls the loader once and does not retry, so a failed import reaches the test directly.
    retryLoad: (load: () => Promise<unknown>) => load(),
    ...members,
  });
  // Selects the owner after the members have been applied, because a test may supply its own
  // getLoggedUserId.
  store.switchOwner(toOwnerId(KIV.getLoggedUserId?.()));
  // Both names refer to one object, so a helper replaced through one is also replaced through the
  // other.
  KIV.templateModule = KIV.TM = templateModule(KIV);
  registerTemplateHelpers(KIV);
  registerBehaviors(KIV);
  return { KIV, parentMessages, store };
}
