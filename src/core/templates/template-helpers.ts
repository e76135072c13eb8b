import type { HelperOptions } from "handlebars";
import { chooseVariantsBy, templateEngine } from "../../screen/templates.ts";
import type { Kiv } from "../kiv.ts";
import { templateConditions } from "./template-conditions.ts";
import { dataValues, type TemplateData, templateValues } from "./template-values.ts";

type Helper = (...values: unknown[]) => unknown;

/** The engine hands its own options over as the last argument, which no helper of ours should take for a value. */
const withoutOptions = (received: unknown[]) => received.slice(0, -1);

const registerAll = (helpers: object, adapt: (helper: Helper) => Helper) => {
  for (const [name, helper] of Object.entries(helpers)) templateEngine.registerHelper(name, adapt(helper));
};

/** Makes the app's helpers known to every template. They read the live application object. */
export function registerTemplateHelpers(KIV: Kiv): void {
  chooseVariantsBy(() => KIV.config.isMobile());

  registerAll(
    templateValues(KIV),
    (value) =>
      (...received) =>
        value(...withoutOptions(received)),
  );
  registerAll(
    dataValues,
    (value) =>
      function (this: TemplateData) {
        return value(this);
      },
  );
  registerAll(
    templateConditions(KIV),
    (holds) =>
      function (this: unknown, ...received) {
        const { fn, inverse } = received.at(-1) as HelperOptions;
        return holds(...withoutOptions(received)) ? fn(this) : inverse(this);
      },
  );
}
