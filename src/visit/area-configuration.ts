import type { Digits, Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import type { CustomReservationField } from "../shell/custom-fields/field-settings.ts";

/** What a place can arrange differently from its clinic. */
export interface AreaConfiguration {
  customsReservationConfigurations: Record<string, CustomReservationField | undefined>;
  addReservationAdditionalFields: { communicationEmail?: Digits; communicationPhone?: Digits };
  prescriptionPolicy: { kivCode?: Digits; kivPriority?: Digits; kivDoctor?: Digits; kivSummary?: Digits };
  /** Only the first time of a day can be booked. */
  showOnlyFirstAvailability: Digits;
}

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** By the database name of the clinic, then by place. */
    areasConfigurations: Record<string, Record<string, Partial<AreaConfiguration> | undefined> | undefined>;
  }
}

/** The setting of a place, or the clinic's own where the place has none. */
export function getAreaConfiguration<Key extends keyof AreaConfiguration>(
  KIV: Kiv,
  key: Key,
  areaid: Id | undefined,
  memberName?: string,
): AreaConfiguration[Key] | undefined {
  const places = KIV.config.getInstanceConfig("areasConfigurations")?.[memberName || KIV.getDbName()];
  const own = places?.[String(areaid)]?.[key];
  return own ?? (KIV.config.getInstanceConfig(key as string) as AreaConfiguration[Key] | undefined);
}
