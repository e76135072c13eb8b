import type { Kiv } from "../../core/kiv.ts";
import { addRoutes } from "../../framework/index.ts";
import { createSignInGuard } from "../../shell/sign-in-guard.ts";
import { ExternalPageView } from "./external-page-view.ts";

interface ExternalPageOptions {
  /** Name of the page's module. */
  name: string;
  /** Name of the page, which is also its route. */
  page: string;
  /** Key of the entry in the clinic's menu settings that contains the URL. */
  menuKey: string;
  title: string;
}

function createExternalPageModule({ name, page, menuKey, title }: ExternalPageOptions) {
  return {
    register(KIV: Kiv): void {
      KIV.registerSubApp({ name, page, title });

      const canEnter = createSignInGuard(KIV, page, menuKey);
      const showPage = () => KIV.mainRegion.show(new ExternalPageView(KIV, menuKey, title), "never ages");
      KIV.addInitializer(() => addRoutes({ [page]: () => KIV.executeAction(name, showPage, [], canEnter) }));
    },
  };
}

/** External web pages of the clinic that are shown inside the app. */
export const blog = createExternalPageModule({
  name: "BlogApp",
  page: "blog",
  menuKey: "blog",
  title: "App Menu Blog",
});
export const community = createExternalPageModule({
  name: "CommunityApp",
  page: "community",
  menuKey: "community",
  title: "App Menu Community",
});
export const prices = createExternalPageModule({
  name: "PricesApp",
  page: "prices",
  menuKey: "price",
  title: "App Menu Prices",
});
