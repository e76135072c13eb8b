import { requireApp } from "../app-argument.ts";
import type { Kiv } from "../kiv.ts";

export interface PageRoute {
  page: string;
  route: string;
}

export function formatPageRoute(KIV: Kiv, page?: string | null, route?: string | null): PageRoute {
  requireApp(KIV, "The KIV parameter is missing.");
  const asked = page || KIV.getCurrentPage() || "";
  // Cancelling is a route of the appointments page, but links and menus name it as a page.
  const [target, path] = asked === "cancel" ? ["reservations", "cancel"] : [asked, route];
  if (!path || path === target) return { page: target, route: target };
  return { page: target, route: path.startsWith(`${target}/`) ? path : `${target}/${path}` };
}
