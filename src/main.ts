import { assembleKiv } from "./core/assemble.ts";
import { enter } from "./core/start/boot.ts";
import { pages, widgets } from "./pages/index.ts";
import { Translator } from "./phrases/translator.ts";
import { registerRecords } from "./records/index.ts";
import { utilities } from "./services/index.ts";
import { registerBehaviors } from "./shell/behaviors.ts";
import { commonViews } from "./shell/common-views.ts";
import { templateModule } from "./shell/page-helpers.ts";

const KIV = assembleKiv({
  pages,
  widgets,
  utilities,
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
    startFrame(KIV);
    // The page was loaded anew while an appointment was being moved or cancelled.
    if (!KIV.localStorage.get("change_under_way")) return;
    import("./records/interrupted-change.ts").then((code) => code.followInterruptedChange(KIV), KIV.log);
  },
});

window.QVPolyglot = Translator;
enter(KIV);
