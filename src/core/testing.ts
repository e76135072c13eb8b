import { ClinicSettingsModel } from "./config/clinic-settings.ts";
import { createKivBase, type Kiv } from "./kiv.ts";
import { StorageModel } from "./storage/key-value-store.ts";
import type { WindowValues } from "./storage/stored-values.ts";
import { type Sections, WindowStore } from "./storage/window-store.ts";

/**
 * Creates an application object for tests, with real events and only the given members, so that a test shows what the
 * tested code uses.
 */
export function fakeKiv(members: { [Name in keyof Kiv]?: unknown } = {}): Kiv {
  const config = members.config as Partial<Kiv["config"]> | undefined;
  if (config?.getInstanceConfig) config.isSettingOn ??= ClinicSettingsModel.prototype.isSettingOn;
  return Object.assign(createKivBase(), members) as Kiv;
}

/** Creates the store of a window for this owner, or for a visitor. */
export const createTestWindowStore = (values: Partial<WindowValues> = {}, owner = ""): WindowStore =>
  new WindowStore(
    new StorageModel<Sections>(
      { id: `window-${Math.random()}`, type: "sessionStorage" },
      { current: { owner, values } },
    ),
  );
