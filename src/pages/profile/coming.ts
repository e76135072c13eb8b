import type { Kiv } from "../../core/kiv.ts";
import { unavailableView } from "../../shell/unavailable.ts";

/** Stands for a screen that is still to come. */
export const comingScreen = (KIV: Kiv) =>
  unavailableView(KIV, {
    title: "Kiv Profile Title",
    backLabel: "Kiv Profile Back",
    onBack: () => KIV.goToLastPage(null, "search"),
  });
