import { createKiv } from "./core/create-kiv.ts";
import { loadPendingChanges, pendingChanges } from "./core/page/pending-changes.ts";
import { prepareAndBoot } from "./core/start/boot.ts";
import { pages, widgets } from "./pages/index.ts";
import { registerSharedRecords } from "./records/index.ts";
import { handleSchemaUrl } from "./services/deep-links.ts";
import { registerBehaviors } from "./shell/behaviors.ts";
import { createCommonViews } from "./shell/common-views.ts";
import { templateModule } from "./shell/template-module.ts";
import { Translator } from "./translations/translator.ts";

const KIV = createKiv({
  pages,
  widgets,
  importUtilities: async () => (await import("./services/index.ts")).utilities,
  templateModule,
  commonViews: createCommonViews,
  registerBehaviors,
  registerRecords: registerSharedRecords,
  prefetch: async (KIV) => {
    if (KIV.getPageFromRoute() !== "availabilities") return;
    const { prefetchSlots } = await import("./scheduling/slot-prefetch.ts");
    prefetchSlots(KIV);
  },
  loadShell: async (KIV) => {
    const { startShell } = await KIV.retryLoad(() => import("./shell/start-shell.ts"));
    await startShell(KIV);
    // After a reload or a new sign-in, shows the unread alerts again and checks the changes that are still pending.
    let checkedUserId: unknown = null;
    const resumeAfterSignIn = () => {
      // Skips a renewed session of the same user, because the phone app can renew it while a change is being sent.
      if (KIV.getLoggedUserId() === checkedUserId) return;
      checkedUserId = KIV.getLoggedUserId();
      for (const alert of KIV.localStorage.take("unreadAlerts") ?? []) KIV.execute("KIV:alert", alert);
      loadPendingChanges(KIV);
      if (pendingChanges.size > 0)
        import("./pages/changes.ts").then((code) => code.checkChangesAfterReload(KIV)).catch(KIV.log);
    };
    KIV.vent.on("session:set", resumeAfterSignIn).on("session:reset", () => {
      checkedUserId = null;
    });
    resumeAfterSignIn();
    KIV.partRefreshes.add(async () => (await import("./shell/refresh-user-details.ts")).refreshUserDetails(KIV));
  },
});

window.QVPolyglot = Translator;
prepareAndBoot(KIV, handleSchemaUrl);
