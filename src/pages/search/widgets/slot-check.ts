import type { Kiv } from "../../../core/kiv.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import { isRequestOnly } from "../deferred/activity-notice.ts";
import type { EntityBase } from "../engine/entity-base.ts";
import type { WidgetName } from "../widget-rules.ts";
import { isRequestOnlyInsurance } from "./insurance.ts";
import type {} from "./settings.ts";

const getSelectedItem = (KIV: Kiv, name: WidgetName) =>
  (KIV.widgets[name] as EntityBase | undefined)?.collection.selected;

/**
 * True if the platform must find free slots before a location or doctor can be selected. False for services and
 * insurances that can only be requested, because they have no slots.
 */
export function shouldCheckSlots(KIV: Kiv): boolean {
  const [insurance, service] = [getSelectedItem(KIV, "Insurance"), getSelectedItem(KIV, "TypologyActivity")];
  if ((insurance && isRequestOnlyInsurance(insurance)) || (service && isRequestOnly(KIV, service))) return false;
  const checkType = toInteger(KIV.config.getInstanceConfig("checkAvailabilityType"));
  return checkType !== 0 && checkType !== 2;
}
