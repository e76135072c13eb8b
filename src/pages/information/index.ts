import type { Kiv } from "../../core/kiv.ts";
import { addRoutes } from "../../screen/index.ts";
import { menuGuard } from "../../shell/menu-guard.ts";
import { InformationView } from "./view.ts";

interface InformationPage {
  /** Module name. */
  name: string;
  /** Page name and route. */
  page: string;
  /** Key of the clinic's menu, which holds the address. */
  menuKey: string;
  title: string;
}

function informationPage({ name, page, menuKey, title }: InformationPage) {
  return {
    register(KIV: Kiv): void {
      KIV.registerSubApp({ name, page, title });

      const mayEnter = menuGuard(KIV, page, menuKey);
      const show = () => KIV.mainRegion.show(new InformationView(KIV, menuKey, title), "never ages");
      KIV.addInitializer(() => addRoutes({ [page]: () => KIV.executeAction(name, show, [], mayEnter) }));
    },
  };
}

/** Web pages that the clinic keeps elsewhere and shows inside the app. */
export const blog = informationPage({ name: "BlogApp", page: "blog", menuKey: "blog", title: "App Menu Blog" });
export const community = informationPage({
  name: "CommunityApp",
  page: "community",
  menuKey: "community",
  title: "App Menu Community",
});
export const prices = informationPage({
  name: "PricesApp",
  page: "prices",
  menuKey: "price",
  title: "App Menu Prices",
});
