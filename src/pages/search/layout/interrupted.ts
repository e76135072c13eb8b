import { View } from "../../../screen/index.ts";
import "./search-interrupted.hbs";

/** Stands where a list of the search could not be had. */
export class Interrupted extends View {
  override template = "search-interrupted";

  constructor(private readonly tryAgain: () => void) {
    super();
  }

  override events() {
    return { "click button": this.tryAgain };
  }
}
