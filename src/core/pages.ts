import type { Kiv } from "./kiv.ts";

interface PageCode {
  /** Makes the page's sub-application and routes known; called once. */
  register(KIV: Kiv): void;
}

export type PageSource = (KIV: Kiv) => Promise<PageCode>;

/** Every page that the app has, with its code, which loads when the page is first opened. */
export const pages: Record<string, PageSource> = {
  login: () => import("../login/index.ts"),
  search: () => import("../search/index.ts"),
};
