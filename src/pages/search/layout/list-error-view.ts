import { View } from "../../../framework/index.ts";
import "./search-interrupted.hbs";

/** Shows an error and a retry button in place of a list that could not be loaded. */
export class ListErrorView extends View {
  override template = "search-interrupted";

  constructor(private readonly onRetry: () => void) {
    super();
  }

  override events() {
    return { "click button": this.onRetry };
  }
}
