export { createEvents, type Events, Handlers } from "./bus.ts";
export { animate, fadeIn, fadeOut, Region } from "./region.ts";
export { addRoutes, encodeAddress, history, type RouteTable } from "./router.ts";
export type { SubApp } from "./sub-app.ts";
export { loadRightTemplate, type Template, templateEngine, templates } from "./templates.ts";
export {
  type Behavior,
  type BehaviorFactory,
  behaviors,
  View,
  type ViewEventHandler,
  type ViewEvents,
} from "./view.ts";
