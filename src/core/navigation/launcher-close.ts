/*
 * Leaves the closing to the parent frame: a click only sends the closeKivLauncher message, and
 * nothing here removes the button afterwards.
 */
import { t } from "../../translations/translator.ts";
import { LAUNCHERS_WITH_OWN_CLOSE_BUTTON } from "../app-constants.ts";
import type { Kiv } from "../kiv.ts";
import "./launcher-close.css";

/** Shows a button that closes the frame of an old launcher, unless the launcher has its own. */
export function showLauncherCloseButton(KIV: Kiv): void {
  if (LAUNCHERS_WITH_OWN_CLOSE_BUTTON.includes(KIV.config.getKIVLauncherOrigin(KIV) ?? "")) return;
  const button = document.createElement("button");
  button.type = "button";
  button.className = "qv-kiv-launcher-close-button";
  button.setAttribute("qv-kiv-launcher-close-button", "");
  // The icon is hidden from screen readers, so this label is the only name they can announce for
  // the button.
  button.setAttribute("aria-label", t("Close"));
  button.innerHTML = '<span class="qv-icon-times" aria-hidden="true"></span>';
  button.addEventListener("click", () => KIV.sendMessageToParentFrame({ fn: "closeKivLauncher" }));
  document.body.append(button);
  document.documentElement.classList.add("qv-launched");
}
