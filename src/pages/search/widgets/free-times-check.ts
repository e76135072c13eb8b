import type { Kiv } from "../../../core/kiv.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { isRequestOnly } from "../deferred/activity-notice.ts";
import type { EntityBase } from "../engine/entity-base.ts";
import type { QuestionName } from "../questions.ts";
import { isArrangedByClinic } from "./insurance.ts";
import type {} from "./settings.ts";

const chosen = (KIV: Kiv, name: QuestionName) => (KIV.widgets[name] as EntityBase | undefined)?.collection.selected;

/**
 * Whether a place or a doctor is only taken once the platform has found free times there. There are none for what the
 * clinic arranges by request, whoever searches.
 */
export function checksFreeTimes(KIV: Kiv): boolean {
  const [insurance, service] = [chosen(KIV, "Insurance"), chosen(KIV, "TypologyActivity")];
  if ((insurance && isArrangedByClinic(insurance)) || (service && isRequestOnly(KIV, service))) return false;
  const kind = wholeNumber(KIV.config.getInstanceConfig("checkAvailabilityType"));
  return kind !== 0 && kind !== 2;
}
