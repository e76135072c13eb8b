import type { Kiv } from "../../core/kiv.ts";
import { View } from "../../screen/index.ts";
import "./dossier-problem.hbs";

/** Stands where a page could not be shown: what is the matter, and another try where one can help. */
class Problem extends View {
  override template = "dossier-problem";

  constructor(
    private readonly msg: string,
    private readonly retry?: () => void,
    private readonly title?: string,
  ) {
    super();
  }

  override data() {
    return { title: this.title, msg: this.msg, canRetry: this.retry !== undefined };
  }

  override events() {
    return { "click .js-retry": () => this.retry?.() };
  }
}

export const showProblem = (KIV: Kiv, msg: string, retry?: () => void, title?: string): void =>
  void KIV.mainRegion.show(new Problem(msg, retry, title), "never ages");
