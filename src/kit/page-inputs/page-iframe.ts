import { t } from "../../phrases/translator.ts";
import "./page-iframe.css";

interface PageIframe {
  /** Selector of the element that the frame is put into. */
  container: string;
  url: string;
  /** Its presence also lets the frame fill the main region. */
  onLoadCallback?: () => void;
}

/** Shows an outside page, such as the clinic's blog, in place of one of ours. */
export function appendPageIframe({ container, url, onLoadCallback }: PageIframe): void {
  const target = document.querySelector(container);
  if (!target) return;
  const frame = document.createElement("iframe");
  frame.className = "qv-page-iframe";
  frame.title = t("KIV Page Frame");
  frame.setAttribute("scrollable", "auto");
  if (onLoadCallback) {
    frame.addEventListener("load", () => {
      onLoadCallback();
      document.getElementById("main-region")?.classList.add("qv-main-region-iframe-wrapper");
      const main = document.querySelector<HTMLElement>(".qv-main-container");
      if (main) main.style.height = "100%";
    });
  }
  frame.src = url;
  target.append(frame);
}
