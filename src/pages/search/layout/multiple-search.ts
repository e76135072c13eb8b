import type { Kiv } from "../../../core/kiv.ts";
import { View } from "../../../screen/index.ts";
import { serviceName } from "../../../utilities/service-name.ts";
import "./search-multiple-container.hbs";
import "./search-multiple-element.hbs";

/** The appointments that have been put together so far. */
export class MultipleSearchContainer extends View {
  override template = "search-multiple-container";

  constructor(private readonly KIV: Kiv) {
    super();
    // The list outlives the page, which is built anew for each appointment.
    if (KIV.searchObjects) this.listenTo(KIV.searchObjects, "remove change:activityTitle", () => this.render());
  }

  override data() {
    const searches =
      this.KIV.searchObjects?.map((search) => ({ name: serviceName(search.attributes), cid: search.cid })) ?? [];
    return { searches, collectionLength: searches.length };
  }

  override events() {
    return {
      "click .removeSearch": (_: Event, { id }: HTMLElement) => this.KIV.trigger("search:multiple:remove", id),
    };
  }
}
