import { SettingsRecord } from "./config/config-settings.ts";
import { createApplication, type Kiv } from "./kiv.ts";
import type { WindowValues } from "./memory/remembered.ts";
import { StorageModel } from "./memory/storage.ts";
import { type Sections, WindowStore } from "./memory/window-store.ts";

/**
 * An application object for tests: real buses, and of the other members only the given ones, so that a test shows what
 * the code under test relies on.
 */
export function fakeKiv(members: { [Name in keyof Kiv]?: unknown } = {}): Kiv {
  const config = members.config as Partial<Kiv["config"]> | undefined;
  if (config?.getInstanceConfig) config.isSettingOn ??= SettingsRecord.prototype.isSettingOn;
  return Object.assign(createApplication(), members) as Kiv;
}

/** What one window keeps, as `owner` finds it; a visitor, unless somebody is named. */
export const windowStore = (values: Partial<WindowValues> = {}, owner = ""): WindowStore =>
  new WindowStore(
    new StorageModel<Sections>({ id: `window-${Math.random()}`, type: "sessionStorage" }, { here: { owner, values } }),
  );
