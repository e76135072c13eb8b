import type { Kiv } from "../../../core/kiv.ts";
import { registerTypologyCommands, TypologyActivity } from "../activity/widget.ts";
import type { Base, WidgetOptions } from "../engine/base.ts";
import type { QuestionName } from "../questions.ts";
import { Area } from "./area.ts";
import { AreaLocalization, registerLocalizationCommands } from "./area-localization.ts";
import { DateWidget, registerDateCommand } from "./date.ts";
import { Insurance } from "./insurance.ts";
import { Province } from "./province.ts";
import { Resource } from "./resource.ts";
import { Time } from "./time.ts";
import { registerWorkingTimes } from "./working-times.ts";

export type WidgetKinds = Partial<Record<QuestionName, new (KIV: Kiv, options: WidgetOptions) => Base>>;

export const widgetKinds: WidgetKinds = {
  Insurance,
  Province,
  TypologyActivity,
  Area,
  AreaLocalization,
  Resource,
  Date: DateWidget,
  Time,
};

/** Commands and lists that belong to single criteria. */
export function registerWidgets(KIV: Kiv): void {
  registerTypologyCommands(KIV);
  registerLocalizationCommands(KIV);
  registerDateCommand(KIV);
  registerWorkingTimes(KIV);
}
