import type { Kiv } from "../core/kiv.ts";
import { t } from "../phrases/translator.ts";
import type { BehaviorFactory, Events } from "../screen/index.ts";

const LONG_TEXT = 35;

const siblingOf = (element: HTMLElement, className: string) =>
  [...(element.parentElement?.children ?? [])].find(
    (other) => other !== element && other.classList.contains(className),
  );

function togglePassword(event: Event, button: HTMLElement): void {
  event.preventDefault();
  const input = siblingOf(button, "js-toggle-password-visibility-input");
  if (!(input instanceof HTMLInputElement)) return;
  const isHidden = input.type === "password";
  input.type = isHidden ? "text" : "password";
  button.textContent = t(isHidden ? "Hide" : "Show");
}

/** What any view's markup can ask for: raise an app event, follow a page link, log out, show a password. */
export function commonBehavior(KIV: Kiv): BehaviorFactory {
  // Markup names events that pages add, so their names are known to the page only.
  const events = KIV as unknown as Events<Record<string, [unknown]>>;
  // Open menus close on a click anywhere in the page.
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
        const isLong = (input as HTMLInputElement).value.length > LONG_TEXT;
        input.classList.toggle("textbox-smaller", isLong);
        input.classList.toggle("textbox", !isLong);
      },
      "click .js-toggle-password-visibility-btn": togglePassword,
    },
  });
}
