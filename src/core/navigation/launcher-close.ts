import { t } from "../../phrases/translator.ts";
import type { Kiv } from "../kiv.ts";
import { launchersWithOwnClose } from "../secondary-constants.ts";
import "./launcher-close.css";

/** Lets the person close the page that an old launcher has opened around the app. */
export function showLauncherClose(KIV: Kiv): void {
  if (launchersWithOwnClose.includes(KIV.config.getKIVLauncherOrigin(KIV) ?? "")) return;
  const button = document.createElement("button");
  button.type = "button";
  button.className = "qv-kiv-launcher-close-button";
  button.setAttribute("qv-kiv-launcher-close-button", "");
  button.setAttribute("aria-label", t("Close"));
  button.innerHTML = '<span class="qv-icon-times" aria-hidden="true"></span>';
  button.addEventListener("click", () => KIV.sendMessageToParentFrame({ fn: "closeKivLauncher" }));
  document.body.append(button);
  document.documentElement.classList.add("qv-launched");
}
