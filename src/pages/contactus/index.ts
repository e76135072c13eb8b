import type { Kiv } from "../../core/kiv.ts";
import { addRoutes } from "../../screen/index.ts";
import { customView } from "./custom.tsx";
import { createContactStore } from "./store.ts";
import { supportView } from "./support.tsx";

export function register(KIV: Kiv): void {
  const dropUnlessSending = () => {
    const { memory } = KIV.localStorage;
    // What is on its way is not offered for sending again.
    if (!memory.get("contactForm")?.getState().sendButtonLoader) memory.unset("contactForm");
  };
  const app = KIV.registerSubApp({
    name: "ContactusApp",
    page: "contactus",
    // What was sent after the page was left has been told of, and another message may follow.
    onStart: dropUnlessSending,
    onStop: dropUnlessSending,
  });

  const showSupport = () =>
    KIV.executeAction(app.name, () => {
      const { memory } = KIV.localStorage;
      const kept = memory.get("contactForm");
      // Whoever opens the page again from its thanks has more to say, or is the next person at a kiosk.
      const contactForm = kept && !kept.getState().showThumbsUp ? kept : createContactStore(KIV);
      memory.set({ contactForm });
      KIV.mainRegion.show(supportView(KIV, contactForm), "never ages");
    });
  const showCustom = () => KIV.executeAction(app.name, () => KIV.mainRegion.show(customView(KIV), "never ages"));
  KIV.addInitializer(() =>
    addRoutes({ contactus: showSupport, "contactus/support": showSupport, "contactus/custom": showCustom }),
  );
}
