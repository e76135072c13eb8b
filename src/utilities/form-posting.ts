import type { Kiv } from "../core/kiv.ts";
import { t } from "../core/translator.ts";
import { requireApp } from "./app-argument.ts";
import { isMobileApp, isSafariBrowser } from "./browser.ts";
import { empty } from "./emptiness.ts";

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

export function openUrlInNewTabWithPostParameters(address: string, fields: Record<string, unknown>): void {
  const form = createHiddenForm("", address, Object.entries(fields));
  form.target = "_blank";
  form.submit();
  form.remove();
}

/** In the phone app the clinic's page opens over the app, from a small page that sends the form by itself. */
function postFromInAppBrowser(KIV: Kiv, form: HTMLFormElement): void {
  const copy = document.createElement("form");
  for (const name of ["id", "action"]) copy.setAttribute(name, form.getAttribute(name) ?? "");
  copy.setAttribute("method", "post");
  copy.setAttribute("type", "hidden");
  copy.innerHTML = form.innerHTML;
  const page = `<html><head></head><body>${copy.outerHTML}<script>document.forms[0].submit()</script></body></html>`;
  // Base64 takes bytes only; names in other scripts travel as character references.
  const bytes = page.replace(/[^\0-\x7f]/gu, (character) => `&#${character.codePointAt(0)};`);
  const address = `data:text/html;base64,${btoa(bytes)}`;
  const opened = KIV.bridge.inAppBrowser.open(address, "_blank", "location=no,hidespinner=yes");
  opened.addEventListener("exit", () => KIV.changePage("home"));
}

function submitFromFrame(KIV: Kiv, form: HTMLFormElement): void {
  if (KIV.config.isMobile()) form.target = "_top";
  KIV.embeddingPage.allowFrameScrolling();
  form.submit();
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
    const ownWindow = !empty(KIV.config.getInstanceConfig("customDeferredReservationTarget"));
    if (isMobileApp()) postFromInAppBrowser(KIV, form);
    else if (!ownWindow && !(KIV.config.isMobile() && isSafariBrowser())) {
      form.target = "_blank";
      form.submit();
      KIV.changePage("search");
    } else if (KIV.config.isInIFrame()) submitFromFrame(KIV, form);
    else form.submit();
  }
  form.remove();
}

/** Sends a form to a sign-on service, which leads back to the app. */
export function handleSSOFormRedirection(KIV: Kiv, form: HTMLFormElement): void {
  requireApp(KIV);
  if (canBeSent(KIV, form)) {
    if (isMobileApp()) postFromInAppBrowser(KIV, form);
    else if (KIV.config.isInIFrame()) submitFromFrame(KIV, form);
    else {
      form.target = "_self";
      form.submit();
    }
  }
  form.remove();
}
