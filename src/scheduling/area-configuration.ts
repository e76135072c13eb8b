import type { Kiv } from "../core/kiv.ts";
import type { Id, NumericValue } from "../core/platform-data.ts";
import type { CustomReservationField } from "../shell/booking-form-fields/field-settings.ts";

/** Clinic settings that can have a different value for each location. */
export interface AreaConfiguration {
  customsReservationConfigurations: Record<string, CustomReservationField | undefined>;
  addReservationAdditionalFields: { communicationEmail?: NumericValue; communicationPhone?: NumericValue };
  prescriptionPolicy: {
    kivCode?: NumericValue;
    kivPriority?: NumericValue;
    kivDoctor?: NumericValue;
    kivSummary?: NumericValue;
  };
  /**
   * Offers only the first slot of each doctor or location on a day. For staff, this also depends on a setting of their
   * own account.
   */
  showOnlyFirstAvailability: NumericValue;
}

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Key: the clinic's database name, then the location's id. */
    areasConfigurations: Record<string, Record<string, Partial<AreaConfiguration> | undefined> | undefined>;
  }
}

/** Returns the location's own setting, or the clinic's setting if the location has none. */
export function getAreaConfiguration<Key extends keyof AreaConfiguration>(
  KIV: Kiv,
  key: Key,
  areaid: Id | undefined,
  memberName?: string,
): AreaConfiguration[Key] | undefined {
  const areaConfigurations = KIV.config.getInstanceConfig("areasConfigurations")?.[memberName || KIV.getDbName()];
  const areaValue = areaConfigurations?.[String(areaid)]?.[key];
  return areaValue ?? (KIV.config.getInstanceConfig(key as string) as AreaConfiguration[Key] | undefined);
}
