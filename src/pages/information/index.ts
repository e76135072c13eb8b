import type { Kiv } from "../../core/kiv.ts";
import { addRoutes } from "../../screen/index.ts";
import { createSignInGuard } from "../../shell/sign-in-guard.ts";
import { InformationView } from "./information-view.ts";

interface InformationPageOptions {
  /** Name of the page's module. */
  name: string;
  /** Name of the page, which is also its route. */
  page: string;
  /** Key of the entry in the clinic's menu settings that contains the URL. */
  menuKey: string;
  title: string;
}

function createInformationPageModule({ name, page, menuKey, title }: InformationPageOptions) {
  return {
    register(KIV: Kiv): void {
      KIV.registerSubApp({ name, page, title });

      const canEnter = createSignInGuard(KIV, page, menuKey);
      const showPage = () => KIV.mainRegion.show(new InformationView(KIV, menuKey, title), "never ages");
      KIV.addInitializer(() => addRoutes({ [page]: () => KIV.executeAction(name, showPage, [], canEnter) }));
    },
  };
}

/** External web pages of the clinic that are shown inside the app. */
export const blog = createInformationPageModule({
  name: "BlogApp",
  page: "blog",
  menuKey: "blog",
  title: "App Menu Blog",
});
export const community = createInformationPageModule({
  name: "CommunityApp",
  page: "community",
  menuKey: "community",
  title: "App Menu Community",
});
export const prices = createInformationPageModule({
  name: "PricesApp",
  page: "prices",
  menuKey: "price",
  title: "App Menu Prices",
});
