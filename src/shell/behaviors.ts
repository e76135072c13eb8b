import type { Kiv } from "../core/kiv.ts";
import { suggestionBehavior } from "../core/page/suggestion-behavior.ts";
import { type BehaviorFactory, behaviorFactories, type View } from "../framework/index.ts";
import { createCommonBehavior } from "./common-behavior.ts";
import { createNestedPageBehavior } from "./nested-pages.ts";

/** Renders a view with the template that its `templateName` names. */
const templateNameBehavior: BehaviorFactory = (view: View & { templateName?: string }) => ({
  onCreate() {
    if (view.templateName) view.template = view.templateName;
  },
});

/** Registers the behaviours that views can use by name. */
export function registerBehaviors(KIV: Kiv): void {
  Object.assign(behaviorFactories, {
    CommonBehavior: createCommonBehavior(KIV),
    HotDogBehavior: suggestionBehavior,
    NestedPageBehavior: createNestedPageBehavior(KIV),
    ViewTemplateBehavior: templateNameBehavior,
  });
}
