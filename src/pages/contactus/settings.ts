import type { Kiv } from "../../core/kiv.ts";
import { wholeNumber } from "../../utilities/numbers.ts";

interface ConfiguredList {
  /** On unless it is 0. */
  enabled?: number | string;
  label?: string;
  values?: string[];
}

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** What a message is about, and something more that the clinic wants to know. */
    addMoreInfoOnSupportRequest: { dropdown?: (ConfiguredList | undefined)[] };
    /** Markup. */
    kivContactsDescription: string;
  }
}

export interface ChoiceList {
  enabled: boolean;
  label: string;
  values: string[];
}

const choiceList = ({ enabled = 1, label = "", values = [] }: ConfiguredList = {}): ChoiceList => ({
  // Nobody could answer without a choice, nor send the message.
  enabled: wholeNumber(enabled) !== 0 && values.length > 0,
  label,
  values,
});

export function choiceLists(KIV: Kiv): [supportType: ChoiceList, additionalInfo: ChoiceList] {
  const [first, second] = KIV.config.getInstanceConfig("addMoreInfoOnSupportRequest")?.dropdown ?? [];
  return [choiceList(first), choiceList(second)];
}
