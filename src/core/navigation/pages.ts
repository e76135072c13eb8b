import type { Kiv } from "../kiv.ts";

interface PageCode {
  /** Makes the page's sub-application and routes known; called once. */
  register(KIV: Kiv): void;
}

export type PageSource = (KIV: Kiv) => Promise<PageCode>;

/** Every page that the app has, with its code, which loads when the page is first opened. */
export const pages: Record<string, PageSource> = {
  availabilities: () => import("../../pages/availabilities/index.ts"),
  blog: async () => (await import("../../pages/information/index.ts")).blog,
  community: async () => (await import("../../pages/information/index.ts")).community,
  delay: () => import("../../pages/delay/index.ts"),
  login: () => import("../../pages/login/index.ts"),
  reservations: () => import("../../pages/reservations/index.ts"),
  maintenance: () => import("../../pages/maintenance/index.ts"),
  payment: () => import("../../pages/payment/index.ts"),
  prices: async () => (await import("../../pages/information/index.ts")).prices,
  profile: () => import("../../pages/profile/index.ts"),
  search: () => import("../../pages/search/index.ts"),
};
