import type { Kiv } from "../../core/kiv.ts";
import { addRoutes } from "../../framework/index.ts";
import { createContactInfoView } from "./contact-info.tsx";
import { createContactStore } from "./store.ts";
import { createSupportView } from "./support-form.tsx";

export function register(KIV: Kiv): void {
  const clearFormUnlessSending = () => {
    const { memory } = KIV.localStorage;
    // Deletes the form, but not while its message is being sent. Otherwise the user could send the message again from a
    // new form.
    if (!memory.get("contactForm")?.getState().sendButtonLoader) memory.unset("contactForm");
  };
  const app = KIV.registerSubApp({
    name: "ContactusApp",
    page: "contactus",
    // Deletes the form here too, because its message may have been sent after the user had left the page.
    onStart: clearFormUnlessSending,
    onStop: clearFormUnlessSending,
  });

  const showSupport = () =>
    KIV.executeAction(app.name, () => {
      const { memory } = KIV.localStorage;
      const savedForm = memory.get("contactForm");
      // Replaces the form of a sent message with a new form. The user may have another message, or be the next person
      // at a kiosk.
      const contactForm = savedForm && !savedForm.getState().showThumbsUp ? savedForm : createContactStore(KIV);
      memory.set({ contactForm });
      KIV.mainRegion.show(createSupportView(KIV, contactForm), "never ages");
    });
  const showCustom = () =>
    KIV.executeAction(app.name, () => KIV.mainRegion.show(createContactInfoView(KIV), "never ages"));
  KIV.addInitializer(() =>
    addRoutes({ contactus: showSupport, "contactus/support": showSupport, "contactus/custom": showCustom }),
  );
}
