import type { Kiv } from "../../core/kiv.ts";
import { View } from "../../framework/index.ts";
import "./dossier-problem.hbs";

/** Replaces a page that could not be shown. Has a retry button if `retry` is given. */
class ErrorView extends View {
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

export const showErrorView = (KIV: Kiv, msg: string, retry?: () => void, title?: string): void =>
  void KIV.mainRegion.show(new ErrorView(msg, retry, title), "never ages");
