import type { Kiv } from "../../core/kiv.ts";
import { toInteger } from "../../utilities/numbers.ts";

interface ChoiceListSetting {
  /** 0 disables the list. */
  enabled?: number | string;
  label?: string;
  values?: string[];
}

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Lists of the form: the first one is the reason for the message, the second one is the clinic's own question. */
    addMoreInfoOnSupportRequest: { dropdown?: (ChoiceListSetting | undefined)[] };
    /** HTML text that tells how to reach the clinic. */
    kivContactsDescription: string;
  }
}

export interface ChoiceList {
  enabled: boolean;
  label: string;
  values: string[];
}

const createChoiceList = ({ enabled = 1, label = "", values = [] }: ChoiceListSetting = {}): ChoiceList => ({
  // Disables a list without options. Otherwise the form would have a required field that cannot be filled in.
  enabled: toInteger(enabled) !== 0 && values.length > 0,
  label,
  values,
});

export function getChoiceLists(KIV: Kiv): [supportType: ChoiceList, additionalInfo: ChoiceList] {
  const [first, second] = KIV.config.getInstanceConfig("addMoreInfoOnSupportRequest")?.dropdown ?? [];
  return [createChoiceList(first), createChoiceList(second)];
}
