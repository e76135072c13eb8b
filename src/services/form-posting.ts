import type { InAppWindow } from "../bridge/bridge.ts";
import { requireApp } from "../core/app-argument.ts";
import type { Kiv } from "../core/kiv.ts";
import { t } from "../phrases/translator.ts";
import { isMobileApp, isSafariBrowser } from "../utilities/browser.ts";
import { empty } from "../utilities/emptiness.ts";

/** An address of a clinic's own site, which clinics often write without a scheme. */
export function externalLinkProtocolValidator(_KIV: Kiv, address?: string | null): string | null {
  if (!address || empty(address)) return null;
  return address.startsWith("http") ? address : `https://${address}`;
}

export function createHiddenFormInput(name: string, value: unknown): HTMLInputElement {
  const input = document.createElement("input");
  const attributes = { type: "hidden", name, value: String(value) };
  for (const [attribute, text] of Object.entries(attributes)) input.setAttribute(attribute, text);
  return input;
}

/** A form that is already in the page. Without an address it can hold data but is never sent. */
export function createHiddenForm(id: string, action: string | null, fields: [string, unknown][]): HTMLFormElement {
  const form = document.createElement("form");
  const attributes = { id, method: "post", type: "hidden", ...(action && { action }) };
  for (const [attribute, text] of Object.entries(attributes)) form.setAttribute(attribute, text);
  form.append(...fields.map(([name, value]) => createHiddenFormInput(name, value)));
  document.body.append(form);
  return form;
}

// A field may be called "submit" and would then hide the form's own operation.
const submit = (form: HTMLFormElement, target?: string) => {
  if (target) form.setAttribute("target", target);
  HTMLFormElement.prototype.submit.call(form);
};
const SUBMIT_FIRST_FORM = "HTMLFormElement.prototype.submit.call(document.forms[0])";

const base64 = (text: string) =>
  btoa(Array.from(new TextEncoder().encode(text), (byte) => String.fromCharCode(byte)).join(""));

export function openUrlInNewTabWithPostParameters(address: string, fields: Record<string, unknown>): void {
  const form = createHiddenForm("", address, Object.entries(fields));
  submit(form, "_blank");
  form.remove();
}

/** In the phone app another site opens over the app, from a small page that sends the form by itself. */
export function openFormInAppBrowser(KIV: Kiv, form: HTMLFormElement): InAppWindow {
  const copy = document.createElement("form");
  for (const name of ["id", "action"]) copy.setAttribute(name, form.getAttribute(name) ?? "");
  copy.setAttribute("method", "post");
  copy.setAttribute("type", "hidden");
  copy.innerHTML = form.innerHTML;
  // The form is sent in the encoding of its page: without a declared one, accents and other scripts arrive garbled.
  const page = `<html><head><meta charset="utf-8"></head><body>${copy.outerHTML}<script>${SUBMIT_FIRST_FORM}</script></body></html>`;
  const address = `data:text/html;base64,${base64(page)}`;
  return KIV.bridge.inAppBrowser.open(address, "_blank", "location=no,hidespinner=yes");
}

function postFromInAppBrowser(KIV: Kiv, form: HTMLFormElement): void {
  const opened = openFormInAppBrowser(KIV, form);
  opened.addEventListener("exit", () => KIV.changePage("home"));
}

function submitFromFrame(KIV: Kiv, form: HTMLFormElement): void {
  KIV.embeddingPage.allowFrameScrolling();
  submit(form, KIV.config.isMobile() ? "_top" : undefined);
}

/** False where the browser refuses a window: it opens one only while somebody presses, not once an answer has come. */
function submitToNewWindow(form: HTMLFormElement): boolean {
  const name = `form-${Date.now()}`;
  const opened = window.open("", name);
  if (!opened) return false;
  submit(form, name);
  // A foreign page must not steer the window that the app runs in.
  opened.opener = null;
  return true;
}

/** True when the form has an address. Otherwise it would carry a patient's data to the app's own page. */
function canBeSent(KIV: Kiv, form: HTMLFormElement): boolean {
  if (form.getAttribute("action")) return true;
  KIV.execute("KIV:alert:danger", { msg: t("Something Went Wrong") });
  return false;
}

/** Sends a form to the clinic's own site and takes it out of the page. */
export function handleFormRedirection(KIV: Kiv, form: HTMLFormElement): void {
  requireApp(KIV);
  if (canBeSent(KIV, form)) {
    const isForOwnWindow = KIV.config.isSettingOn("customDeferredReservationTarget");
    const staysHere = isForOwnWindow || (KIV.config.isMobile() && isSafariBrowser());
    if (isMobileApp()) postFromInAppBrowser(KIV, form);
    else if (!staysHere && submitToNewWindow(form)) KIV.changePage("search");
    else {
      // Going back from the clinic's page must not begin the same request once more.
      KIV.navigate("search", { replace: true });
      if (KIV.config.isInIFrame()) submitFromFrame(KIV, form);
      else submit(form);
    }
  }
  form.remove();
}

/** Sends a form to a sign-on service, which leads back to the app. */
export function handleSSOFormRedirection(KIV: Kiv, form: HTMLFormElement): void {
  requireApp(KIV);
  if (canBeSent(KIV, form)) {
    if (isMobileApp()) postFromInAppBrowser(KIV, form);
    else if (KIV.config.isInIFrame()) submitFromFrame(KIV, form);
    else submit(form, "_self");
  }
  form.remove();
}
