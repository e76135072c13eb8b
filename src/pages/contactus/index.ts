import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { addRoutes, type SubApp } from "../../screen/index.ts";
import { unsentWords } from "../../shell/unsent.ts";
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
  const app: ContactusApp = { name: "ContactusApp", page: "contactus", onStart: dropStore, onStop: dropStore };
  KIV.registerSubApp(app);
  let owner: Id | undefined;
  const unsent = unsentWords<ContactStore>(KIV);
  // Nobody else may find what one person has typed.
  KIV.vent.on("session:reset", () => {
    const { showThumbsUp, fields } = app.store?.getState().support ?? {};
    if (fields?.textArea.value && !showThumbsUp) unsent.keep(owner, app.store);
    dropStore();
  });

  const showSupport = () =>
    KIV.executeAction(app.name, () => {
      owner = KIV.getLoggedUserId();
      app.store ??= unsent.take() ?? createContactStore(KIV);
      KIV.mainRegion.show(supportView(KIV, app.store));
    });
  const showCustom = () => KIV.executeAction(app.name, () => KIV.mainRegion.show(customView(KIV)));
  KIV.addInitializer(() =>
    addRoutes({ contactus: showSupport, "contactus/support": showSupport, "contactus/custom": showCustom }),
  );
}
