export { createEvents, type Events, HandlerRegistry } from "./events.ts";
export { animate, fadeIn, fadeOut, Region } from "./region.ts";
export { addRoutes, appRouter, encodeUrl, type RouteTable } from "./router.ts";
export type { SubApp } from "./sub-app.ts";
export { loadRightTemplate, type Template, templateEngine, templates } from "./templates.ts";
export {
  type Behavior,
  type BehaviorFactory,
  behaviorFactories,
  View,
  type ViewEventHandler,
  type ViewEvents,
} from "./view.ts";
