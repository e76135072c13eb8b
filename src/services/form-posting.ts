import type { InAppWindow } from "../bridge/bridge.ts";
import { assertApp } from "../core/assert-app.ts";
import type { Kiv } from "../core/kiv.ts";
import { t } from "../translations/translator.ts";
import { isMobileApp, isSafariBrowser } from "../utilities/browser.ts";
import { empty } from "../utilities/emptiness.ts";

/** Adds "https://" to the URL of a clinic's own site if the URL has no scheme, because clinics often omit it. */
export function externalLinkProtocolValidator(_KIV: Kiv, url?: string | null): string | null {
  if (!url || empty(url)) return null;
  return url.startsWith("http") ? url : `https://${url}`;
}

export function createHiddenFormInput(name: string, value: unknown): HTMLInputElement {
  const input = document.createElement("input");
  const attributes = { type: "hidden", name, value: String(value) };
  for (const [attribute, text] of Object.entries(attributes)) input.setAttribute(attribute, text);
  return input;
}

/**
 * Creates a hidden form and adds it to the page. `action` may be null, because `checkFormAction` shows an error instead
 * of submitting such a form.
 */
export function addHiddenFormToPage(id: string, action: string | null, fields: [string, unknown][]): HTMLFormElement {
  const form = document.createElement("form");
  const attributes = { id, method: "post", type: "hidden", ...(action && { action }) };
  for (const [attribute, text] of Object.entries(attributes)) form.setAttribute(attribute, text);
  form.append(...fields.map(([name, value]) => createHiddenFormInput(name, value)));
  document.body.append(form);
  return form;
}

// Calls the prototype's `submit`, because a field named "submit" would hide the form's own method.
const submit = (form: HTMLFormElement, target?: string) => {
  if (target) form.setAttribute("target", target);
  HTMLFormElement.prototype.submit.call(form);
};
const SUBMIT_SCRIPT = "HTMLFormElement.prototype.submit.call(document.forms[0])";

const encodeBase64 = (text: string) =>
  btoa(Array.from(new TextEncoder().encode(text), (byte) => String.fromCharCode(byte)).join(""));

export function openUrlInNewTabWithPostParameters(url: string, fields: Record<string, unknown>): void {
  const form = addHiddenFormToPage("", url, Object.entries(fields));
  submit(form, "_blank");
  form.remove();
}

/**
 * Submits the form in a browser that opens above the phone app. That browser first loads a small page with a copy of
 * the form.
 */
export function submitInAppBrowser(KIV: Kiv, form: HTMLFormElement): InAppWindow {
  const copy = document.createElement("form");
  for (const name of ["id", "action", "method"]) copy.setAttribute(name, form.getAttribute(name) ?? "");
  copy.setAttribute("type", "hidden");
  copy.innerHTML = form.innerHTML;
  // Declares the encoding. Otherwise the browser would send accents and non-Latin scripts incorrectly.
  const page = `<html><head><meta charset="utf-8"></head><body>${copy.outerHTML}<script>${SUBMIT_SCRIPT}</script></body></html>`;
  const url = `data:text/html;base64,${encodeBase64(page)}`;
  return KIV.bridge.inAppBrowser.open(url, "_blank", "location=no,hidespinner=yes");
}

function submitInAppBrowserThenGoHome(KIV: Kiv, form: HTMLFormElement): void {
  const appBrowser = submitInAppBrowser(KIV, form);
  appBrowser.addEventListener("exit", () => KIV.changePage("home"));
}

function submitFromEmbeddedApp(KIV: Kiv, form: HTMLFormElement): void {
  KIV.parentPage.allowFrameScrolling();
  submit(form, KIV.config.isMobile() ? "_top" : undefined);
}

/**
 * Submits the form to a new window. Returns false if the browser blocks the window, because browsers only allow new
 * windows directly after a click.
 */
function submitToNewWindow(form: HTMLFormElement): boolean {
  const name = `form-${Date.now()}`;
  const newWindow = window.open("", name);
  if (!newWindow) return false;
  submit(form, name);
  // Prevents the other site from controlling the app's window.
  newWindow.opener = null;
  return true;
}

/**
 * Returns whether the form has an action, and shows an error if not. Without an action, the browser would send the
 * patient's data to the app's own page.
 */
function checkFormAction(KIV: Kiv, form: HTMLFormElement): boolean {
  if (form.getAttribute("action")) return true;
  KIV.execute("KIV:alert:danger", { msg: t("Something Went Wrong") });
  return false;
}

/**
 * Submits a form to the clinic's own site and removes the form from the page. The app then continues with the search,
 * or with the home page in the phone app.
 */
export function handleFormRedirection(KIV: Kiv, form: HTMLFormElement): void {
  assertApp(KIV);
  if (checkFormAction(KIV, form)) {
    const usesSameWindow = KIV.config.isSettingOn("customDeferredReservationTarget");
    const opensInSameWindow = usesSameWindow || (KIV.config.isMobile() && isSafariBrowser());
    if (isMobileApp()) submitInAppBrowserThenGoHome(KIV, form);
    else if (!opensInSameWindow && submitToNewWindow(form)) KIV.changePage("search");
    else {
      // Replaces the current history entry by the search. Otherwise going back from the clinic's page would start the
      // same request again.
      KIV.navigate("search", { replace: true });
      if (KIV.config.isInIFrame()) submitFromEmbeddedApp(KIV, form);
      else submit(form);
    }
  }
  form.remove();
}

/** Submits a form to an external sign-in service, which returns to the app. */
export function handleSSOFormRedirection(KIV: Kiv, form: HTMLFormElement): void {
  assertApp(KIV);
  if (checkFormAction(KIV, form)) {
    if (isMobileApp()) submitInAppBrowserThenGoHome(KIV, form);
    else if (KIV.config.isInIFrame()) submitFromEmbeddedApp(KIV, form);
    else submit(form, "_self");
  }
  form.remove();
}
