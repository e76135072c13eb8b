/*
 * Connects widget names with the classes that implement them, and registers the command and
 * request handlers that belong to particular widgets.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { registerTypologyCommands, TypologyActivity } from "../activity/typology-activity.ts";
import type { Base, WidgetOptions } from "../engine/base.ts";
import type { WidgetName } from "../widget-rules.ts";
import { Area } from "./area.ts";
import { AreaLocalization, registerNearbyAddressCommands } from "./area-localization.ts";
import { DateWidget, registerDateCommand } from "./date-widget.ts";
import { Insurance } from "./insurance.ts";
import { Province } from "./province.ts";
import { Resource } from "./resource.ts";
import { Time } from "./time.ts";
import { registerWorkingTimeRequests } from "./working-times.ts";

/**
 * The record is partial, so a lookup by name can give undefined and callers must allow for that.
 */
export type WidgetClasses = Partial<Record<WidgetName, new (KIV: Kiv, options: WidgetOptions) => Base>>;

/**
 * In the short form the imported class name is also the widget name, so renaming such a class
 * changes its key. DateWidget therefore has its key written out.
 */
export const WIDGET_CLASSES: WidgetClasses = {
  Insurance,
  Province,
  TypologyActivity,
  Area,
  AreaLocalization,
  Resource,
  Date: DateWidget,
  Time,
};

export function registerWidgetSpecificHandlers(KIV: Kiv): void {
  registerTypologyCommands(KIV);
  registerNearbyAddressCommands(KIV);
  registerDateCommand(KIV);
  registerWorkingTimeRequests(KIV);
}
