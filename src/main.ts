import { assembleKiv } from "./core/assemble.ts";
import { enter } from "./core/boot.ts";
import { registerRecords } from "./records/index.ts";
import { registerBehaviors } from "./shell/behaviors.ts";
import { templateModule } from "./shell/page-helpers.ts";

const KIV = assembleKiv({
  templateModule,
  behaviors: registerBehaviors,
  records: registerRecords,
  shell: async (KIV) => {
    const { commonViews } = await import("./shell/common-views.ts");
    KIV.Common ??= { Views: commonViews(KIV) };
  },
});

enter(KIV);
