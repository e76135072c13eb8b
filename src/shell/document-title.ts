import type { Kiv } from "../core/kiv.ts";
import { t } from "../translations/translator.ts";

/**
 * Returns the page's title. Pages without a title or menu item belong to booking and are named like the search page.
 */
export function getPageTitle(KIV: Kiv, page: string): string {
  const { title, links } = KIV.pages[page] ?? {};
  const [{ config = "", label = "" } = {}] = links ?? KIV.pages.search?.links ?? [];
  return title ? t(title) : KIV.TM.getMenuPageTitle(config, label);
}

/**
 * Sets the browser's title to the page's name and the clinic's. Screen readers read it first. Never add personal data,
 * because browsers save titles in their history. Returns a function that restores the previous title, for steps within
 * a page: `useEffect(() => setDocumentTitle(KIV, name), …)`.
 */
export function setDocumentTitle(KIV: Kiv, name: string): () => void {
  const previousTitle = document.title;
  const title = [name, KIV.config.getInstanceConfig("title")].filter(Boolean).join(" · ");
  document.title = title;
  return () => {
    // Keeps a title that the next page has already set.
    if (document.title === title) document.title = previousTitle;
  };
}
