import type { Kiv } from "../../core/kiv.ts";
import { toWholeNumber } from "../../utilities/numbers.ts";

interface ChoiceListSetting {
  /** Enabled unless it is 0. */
  enabled?: number | string;
  label?: string;
  values?: string[];
}

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Lists of the form: the first one is the reason for the message, the second one is the clinic's own question. */
    addMoreInfoOnSupportRequest: { dropdown?: (ChoiceListSetting | undefined)[] };
    /** HTML. */
    kivContactsDescription: string;
  }
}

export interface ChoiceList {
  enabled: boolean;
  label: string;
  values: string[];
}

const createChoiceList = ({ enabled = 1, label = "", values = [] }: ChoiceListSetting = {}): ChoiceList => ({
  // A list without options is disabled. It would be a required field that nobody can fill in.
  enabled: toWholeNumber(enabled) !== 0 && values.length > 0,
  label,
  values,
});

export function getChoiceLists(KIV: Kiv): [supportType: ChoiceList, additionalInfo: ChoiceList] {
  const [first, second] = KIV.config.getInstanceConfig("addMoreInfoOnSupportRequest")?.dropdown ?? [];
  return [createChoiceList(first), createChoiceList(second)];
}
