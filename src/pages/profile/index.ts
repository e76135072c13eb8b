import type { Kiv } from "../../core/kiv.ts";
import { addRoutes } from "../../screen/index.ts";
import { unavailableView } from "../../shell/unavailable.ts";

/** Until people can change their profile here, the page says so and leads back to where they came from. */
export function register(KIV: Kiv): void {
  KIV.registerSubApp({ name: "ProfileApp", page: "profile" });

  const show = () =>
    KIV.executeAction("ProfileApp", () => {
      KIV.mainRegion.show(
        unavailableView(KIV, {
          title: "Kiv Profile Title",
          backLabel: "Kiv Profile Back",
          onBack: () => KIV.goToLastPage(null, "search"),
        }),
      );
    });

  KIV.addInitializer(() => addRoutes({ "profile(/*path)": show }));
}
