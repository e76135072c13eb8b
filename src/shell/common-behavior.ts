import type { Kiv } from "../core/kiv.ts";
import type { BehaviorFactory, Events } from "../framework/index.ts";
import { t } from "../translations/translator.ts";

const LONG_TEXT_LENGTH = 35;

const findSiblingByClass = (element: HTMLElement, className: string) =>
  [...(element.parentElement?.children ?? [])].find(
    (other) => other !== element && other.classList.contains(className),
  );

function togglePasswordVisibility(event: Event, button: HTMLElement): void {
  event.preventDefault();
  const input = findSiblingByClass(button, "js-toggle-password-visibility-input");
  if (!(input instanceof HTMLInputElement)) return;
  const isHidden = input.type === "password";
  input.type = isHidden ? "text" : "password";
  button.textContent = t(isHidden ? "Hide" : "Show");
}

/**
 * Creates the event handlers of views with `CommonBehavior`: trigger app events, open page links and the contact page,
 * sign out, show and hide a password, and make long typed text smaller.
 */
export function createCommonBehavior(KIV: Kiv): BehaviorFactory {
  // Accepts all event names, because templates may trigger events that only their page defines.
  const events = KIV as unknown as Events<Record<string, [unknown]>>;
  // Clicks the page, because open menus close after a click outside of them.
  const closeMenus = () => document.body.click();

  return () => ({
    events: {
      "click [data-trigger]": (_event, { dataset }) => {
        const option = dataset.triggerOption;
        events.trigger(dataset.trigger ?? "", option ? { [option]: 1 } : null);
      },
      "click .pageLink": (event, target) => {
        event.preventDefault();
        event.stopPropagation();
        closeMenus();
        KIV.CVM.goToPage(event, target);
      },
      "click #logout": () => {
        KIV.LM.doLogout();
        if (KIV.config.isMobile()) closeMenus();
      },
      "click .contactus-link": (event) => {
        event.preventDefault();
        KIV.MAM.startContactus();
      },
      "keyup .qv-dynamic-text": (_event, input) => {
        const isLong = (input as HTMLInputElement).value.length > LONG_TEXT_LENGTH;
        input.classList.toggle("textbox-smaller", isLong);
        input.classList.toggle("textbox", !isLong);
      },
      "click .js-toggle-password-visibility-btn": togglePasswordVisibility,
    },
  });
}
