import type { Kiv } from "../core/kiv.ts";
import { isMobileApp } from "./browser.ts";
import { empty } from "./emptiness.ts";

export function createHiddenFormInput(name: string, value: unknown): HTMLInputElement {
  const input = document.createElement("input");
  input.setAttribute("type", "hidden");
  input.setAttribute("name", name);
  input.setAttribute("value", String(value));
  return input;
}

export function externalLinkProtocolValidator(_KIV: Kiv, address: string | null | undefined): string | null {
  if (!address || empty(address)) return null;
  return address.startsWith("http") ? address : `https://${address}`;
}

// A field may be called "submit" and would then hide the form's own operation.
const SUBMIT = "HTMLFormElement.prototype.submit.call(document.forms[0])";
const submit = (form: HTMLFormElement) => HTMLFormElement.prototype.submit.call(form);

function base64(text: string): string {
  return btoa(Array.from(new TextEncoder().encode(text), (byte) => String.fromCharCode(byte)).join(""));
}

/** The phone app's web view cannot leave the app, so a page that posts the form is opened in the in-app browser. */
export function postFormInAppBrowser(KIV: Kiv, form: HTMLFormElement): void {
  const copy = document.createElement("form");
  for (const name of ["id", "action"]) copy.setAttribute(name, form.getAttribute(name) ?? "");
  copy.setAttribute("method", "post");
  copy.innerHTML = form.innerHTML;
  const page = `<html><head><meta charset="utf-8"></head><body>${copy.outerHTML}<script>${SUBMIT}</script></body></html>`;
  KIV.bridge.inAppBrowser
    .open(`data:text/html;base64,${base64(page)}`, "_blank", "location=no,hidespinner=yes")
    .addEventListener("exit", () => KIV.changePage("home"));
}

/** Leaves for an identity provider by posting the form, which must already stand in the page. */
export function handleSSOFormRedirection(KIV: Kiv, form: HTMLFormElement): void {
  if (isMobileApp()) {
    postFormInAppBrowser(KIV, form);
  } else {
    const isFramed = KIV.config.isInIFrame();
    if (isFramed) KIV.embeddingPage.allowFrameScrolling();
    if (!isFramed) form.setAttribute("target", "_self");
    else if (KIV.config.isMobile()) form.setAttribute("target", "_top");
    submit(form);
  }
  form.remove();
}
