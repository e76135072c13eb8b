import type { Kiv } from "../core/kiv.ts";
import { t } from "../phrases/translator.ts";

/** What no menu leads to is a step of booking. */
export function pageName(KIV: Kiv, page: string): string {
  const { title, links } = KIV.pages[page] ?? {};
  const [{ config = "", label = "" } = {}] = links ?? KIV.pages.search?.links ?? [];
  return title ? t(title) : KIV.TM.getMenuPageTitle(config, label);
}

/**
 * A screen reader begins with the window's title, and tabs are told apart by it. It names the page and nothing on it, since
 * browsers keep it in their history. A page has its name from the start; a step that is something else says so, and gives
 * the page's back when it goes: `useEffect(() => nameWindow(KIV, name), …)`.
 */
export function nameWindow(KIV: Kiv, name: string): () => void {
  const before = document.title;
  const title = [name, KIV.config.getInstanceConfig("title")].filter(Boolean).join(" · ");
  document.title = title;
  return () => {
    // The next page may have its name already.
    if (document.title === title) document.title = before;
  };
}
