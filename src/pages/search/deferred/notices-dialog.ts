import "../../../shell/dialogs/index.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { View } from "../../../screen/index.ts";
import { showMarkup } from "../../../shell/show-markup.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { Item } from "../engine/base.ts";
import type {} from "../widgets/settings.ts";
import { activityNotice } from "./activity-notice.ts";
import "./search_notifications_dialog.hbs";

interface Notices {
  /** Markup of the clinic, both. */
  description: unknown;
  preparation: unknown;
}

class NoticesDialog extends View {
  override template = "search_notifications_dialog";

  constructor(
    private readonly KIV: Kiv,
    private readonly notices: Notices,
  ) {
    super();
  }

  override data(): Notices {
    return this.notices;
  }

  override onRender(): void {
    for (const name of ["description", "preparation"] as const) {
      showMarkup(this.find(`#search-${name}`), String(this.notices[name])).catch(this.KIV.log);
    }
  }
}

/**
 * Clinics that want it make sure that patients have read how to prepare before they go on. Answers whether there was
 * something to read.
 */
export function showNoticesDialog(KIV: Kiv, activity: Item): boolean {
  const description = activity.get("description");
  // The page itself says it beside the button for a request, which the window would cover.
  const onPage = activityNotice(KIV, activity);
  const isSaid = onPage?.button !== undefined && onPage.description === description;
  const notices = { description: isSaid ? "" : description, preparation: activity.get("preparation") };
  const isWanted = KIV.config.isSettingOn("alertNoticesDuringSearch");
  if (!isWanted || (empty(notices.description) && empty(notices.preparation))) return false;
  KIV.execute("KIV:dialog:show", new NoticesDialog(KIV, notices));
  return true;
}
