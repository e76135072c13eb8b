import type { Kiv } from "../core/kiv.ts";
import { hotDogBehavior } from "../core/page/hot-dog-behavior.ts";
import { type BehaviorFactory, behaviors, type View } from "../screen/index.ts";
import { commonBehavior } from "./common-behavior.ts";
import { nestedPageBehavior } from "./nested-pages.ts";

/**
 * Lets a view name its template by `templateName`. The template is drawn anew each time: markup kept from an earlier
 * page would show that page's content and language.
 */
const viewTemplateBehavior: BehaviorFactory = (view: View & { templateName?: string }) => ({
  onCreate() {
    if (view.templateName) view.template = view.templateName;
  },
});

/** Puts the shared behaviours where views look them up. */
export function registerBehaviors(KIV: Kiv): void {
  Object.assign(behaviors, {
    CommonBehavior: commonBehavior(KIV),
    HotDogBehavior: hotDogBehavior,
    NestedPageBehavior: nestedPageBehavior(KIV),
    ViewTemplateBehavior: viewTemplateBehavior,
  });
}
