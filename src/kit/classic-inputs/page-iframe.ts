import { t } from "../../translations/translator.ts";
import "./page-iframe.css";

interface PageIframeOptions {
  /** Selector of the element to which the iframe is added. */
  container: string;
  url: string;
  /** Called when the page has loaded. If this callback is set, the iframe also fills the main region. */
  onLoadCallback?: () => void;
}

/** Shows an external page, such as the clinic's blog, in an iframe. */
export function appendPageIframe({ container, url, onLoadCallback }: PageIframeOptions): void {
  const containerElement = document.querySelector(container);
  if (!containerElement) return;
  const iframe = document.createElement("iframe");
  iframe.className = "qv-page-iframe";
  iframe.title = t("KIV Page Frame");
  iframe.setAttribute("scrollable", "auto");
  if (onLoadCallback) {
    iframe.addEventListener("load", () => {
      onLoadCallback();
      document.getElementById("main-region")?.classList.add("qv-main-region-iframe-wrapper");
      const mainContainer = document.querySelector<HTMLElement>(".qv-main-container");
      if (mainContainer) mainContainer.style.height = "100%";
    });
  }
  iframe.src = url;
  containerElement.append(iframe);
}
