/*
 * Adapts plain functions to the template engine, which passes a helper the template's arguments
 * followed by its own options, and the current data as `this`. Value helpers receive just the
 * arguments, data helpers just the data, and conditions choose which part of their block is
 * rendered.
 */
import type { HelperOptions } from "handlebars";
import { setMobileLayoutCheck, templateEngine } from "../../framework/templates.ts";
import type { Kiv } from "../kiv.ts";
import { createTemplateConditions } from "./template-conditions.ts";
import { createValueHelpers, DATA_HELPERS, type TemplateData } from "./template-values.ts";

type Helper = (...values: unknown[]) => unknown;

/** Removes the last argument, in which the template engine passes its own options. */
const removeEngineOptions = (parameters: unknown[]) => parameters.slice(0, -1);

const registerHelpers = (helpers: object, adapt: (helper: Helper) => Helper) => {
  for (const [name, helper] of Object.entries(helpers)) templateEngine.registerHelper(name, adapt(helper));
};

export function registerTemplateHelpers(KIV: Kiv): void {
  // Passes a function, so the layout is not fixed at registration.
  setMobileLayoutCheck(() => KIV.config.isMobile());

  registerHelpers(
    createValueHelpers(KIV),
    (value) =>
      (...parameters) =>
        value(...removeEngineOptions(parameters)),
  );
  registerHelpers(
    DATA_HELPERS,
    (value) =>
      function (this: TemplateData) {
        return value(this);
      },
  );
  registerHelpers(
    createTemplateConditions(KIV),
    (condition) =>
      function (this: unknown, ...parameters) {
        const { fn, inverse } = parameters.at(-1) as HelperOptions;
        // `this` is the block's data, which an arrow function would not receive from the engine.
        return condition(...removeEngineOptions(parameters)) ? fn(this) : inverse(this);
      },
  );
}
