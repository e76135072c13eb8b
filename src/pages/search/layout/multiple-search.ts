import type { Kiv } from "../../../core/kiv.ts";
import { View } from "../../../framework/index.ts";
import { getServiceName } from "../../../utilities/service-name.ts";
import "./search-multiple-container.hbs";
import "./search-multiple-element.hbs";

/** Lists the appointments that the user has added to the booking. */
export class MultipleSearchContainer extends View {
  override template = "search-multiple-container";

  constructor(private readonly KIV: Kiv) {
    super();
    // Uses `listenTo`, which ends with this view, because the collection is kept when the page is created again for the
    // next appointment.
    if (KIV.searchObjects) this.listenTo(KIV.searchObjects, "remove change:activityTitle", () => this.render());
  }

  override data() {
    const searches =
      this.KIV.searchObjects?.map((search) => ({ name: getServiceName(search.attributes), cid: search.cid })) ?? [];
    return { searches, collectionLength: searches.length };
  }

  override events() {
    return {
      "click .removeSearch": (_: Event, { id }: HTMLElement) => this.KIV.trigger("search:multiple:remove", id),
    };
  }
}
