/*
 * Maps widget names to the classes that build them; the map is partial, so a lookup by name can
 * give undefined.
 */
import type { Kiv } from "../../core/kiv.ts";
import type { Base, WidgetOptions } from "../engine/base.ts";
import { Insurance } from "./insurance.ts";

export type WidgetName =
  "Insurance" | "Province" | "TypologyActivity" | "Area" | "AreaLocalization" | "Resource" | "Date" | "Time";

export type WidgetKinds = Partial<Record<WidgetName, new (KIV: Kiv, options: WidgetOptions) => Base>>;

export const widgetKinds: WidgetKinds = { Insurance };
