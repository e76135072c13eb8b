import type { Kiv } from "../../core/kiv.ts";
import { addRoutes, type SubApp } from "../../screen/index.ts";
import { customView } from "./custom.tsx";
import { type ContactStore, createContactStore } from "./store.ts";
import { supportView } from "./support.tsx";

interface ContactusApp extends SubApp {
  /** Both contact pages share it, so that a message can be looked up and gone on with. */
  store?: ContactStore;
}

export function register(KIV: Kiv): void {
  const dropStore = () => {
    app.store = undefined;
  };
  const dropUnlessSending = () => {
    // What is on its way is not offered for sending again.
    if (!app.store?.getState().support.sendButtonLoader) dropStore();
  };
  const app: ContactusApp = {
    name: "ContactusApp",
    page: "contactus",
    // What was sent after the page was left has been told of, and another message may follow.
    onStart: dropUnlessSending,
    onStop: dropUnlessSending,
  };
  KIV.registerSubApp(app);
  // Nobody else may find what one person has typed.
  KIV.vent.on("session:reset", dropStore);

  const showSupport = () =>
    KIV.executeAction(app.name, () => {
      app.store ??= createContactStore(KIV);
      KIV.mainRegion.show(supportView(KIV, app.store));
    });
  const showCustom = () => KIV.executeAction(app.name, () => KIV.mainRegion.show(customView(KIV)));
  KIV.addInitializer(() =>
    addRoutes({ contactus: showSupport, "contactus/support": showSupport, "contactus/custom": showCustom }),
  );
}
