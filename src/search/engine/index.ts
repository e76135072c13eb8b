export { Base, type FillResult, type Item, type SearchField, type StepOptions, type WidgetOptions } from "./base.ts";
export { widgetNamed } from "./commands.ts";
export { EntityBase, type List } from "./entity-base.ts";
export { type ListTexts, type ListViewOptions, ViewBase } from "./view-base.ts";
