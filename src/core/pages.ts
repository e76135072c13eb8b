import type { Kiv } from "./kiv.ts";

interface PageCode {
  /** Makes the page's sub-application and routes known; called once. */
  register(KIV: Kiv): void;
}

export type PageSource = (KIV: Kiv) => Promise<PageCode>;

/** Every page that the app has, with its code, which loads when the page is first opened. */
export const pages: Record<string, PageSource> = {
  availabilities: () => import("../availabilities/index.ts"),
  blog: async () => (await import("../information/index.ts")).blog,
  community: async () => (await import("../information/index.ts")).community,
  delay: () => import("../delay/index.ts"),
  login: () => import("../login/index.ts"),
  reservations: () => import("../reservations/index.ts"),
  maintenance: () => import("../maintenance/index.ts"),
  payment: () => import("../payment/index.ts"),
  prices: async () => (await import("../information/index.ts")).prices,
  profile: () => import("../profile/index.ts"),
  search: () => import("../search/index.ts"),
};
