import { assembleKiv } from "./core/assemble.ts";
import { openChanges, readOpenChanges } from "./core/page/open-changes.ts";
import { enter } from "./core/start/boot.ts";
import { pages, widgets } from "./pages/index.ts";
import { Translator } from "./phrases/translator.ts";
import { registerRecords } from "./records/index.ts";
import { handleSchemaUrl } from "./services/deep-links.ts";
import { registerBehaviors } from "./shell/behaviors.ts";
import { commonViews } from "./shell/common-views.ts";
import { templateModule } from "./shell/page-helpers.ts";

const KIV = assembleKiv({
  pages,
  widgets,
  utilities: async () => (await import("./services/index.ts")).utilities,
  templateModule,
  commonViews,
  behaviors: registerBehaviors,
  records: registerRecords,
  ahead: async (KIV) => {
    if (KIV.getPageFromRoute() !== "availabilities") return;
    const { searchEarly } = await import("./visit/early-search.ts");
    searchEarly(KIV);
  },
  shell: async (KIV) => {
    const { startFrame } = await KIV.retryLoad(() => import("./shell/frame.ts"));
    await startFrame(KIV);
    // The page was loaded anew while the outcome of a change was open, perhaps after its person's session had ended.
    let person: unknown = null;
    const goOn = () => {
      // The phone app opens a new session for the same person in the middle of what is being sent.
      if (KIV.getLoggedUserId() === person) return;
      person = KIV.getLoggedUserId();
      for (const alert of KIV.localStorage.take("unread") ?? []) KIV.execute("KIV:alert", alert);
      readOpenChanges(KIV);
      if (openChanges.size > 0) import("./pages/changes.ts").then((code) => code.goOnWithChanges(KIV)).catch(KIV.log);
    };
    KIV.vent.on("session:set", goOn).on("session:reset", () => {
      person = null;
    });
    goOn();
    KIV.readings.add(async () => (await import("./shell/own-details.ts")).rereadOwnDetails(KIV));
  },
});

window.QVPolyglot = Translator;
enter(KIV, handleSchemaUrl);
