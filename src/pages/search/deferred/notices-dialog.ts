import "../../../shell/dialogs/index.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { View } from "../../../framework/index.ts";
import { showSanitizedMarkup } from "../../../shell/show-sanitized-markup.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { Item } from "../engine/base.ts";
import type {} from "../widgets/settings.ts";
import { getActivityNotice } from "./activity-notice.ts";
import "./search_notifications_dialog.hbs";

interface ServiceNotices {
  /** Both texts are the clinic's HTML. */
  description: unknown;
  preparation: unknown;
}

class ServiceNoticesDialog extends View {
  override template = "search_notifications_dialog";

  constructor(
    private readonly KIV: Kiv,
    private readonly notices: ServiceNotices,
  ) {
    super();
  }

  override data(): ServiceNotices {
    return this.notices;
  }

  override onRender(): void {
    for (const name of ["description", "preparation"] as const) {
      showSanitizedMarkup(this.find(`#search-${name}`), String(this.notices[name])).catch(this.KIV.log);
    }
  }
}

/**
 * Shows the clinic's notices about a service in a dialog, for example how to prepare. Returns false if there is nothing
 * to show, or if the clinic has not turned on this dialog.
 */
export function showNoticesDialog(KIV: Kiv, activity: Item): boolean {
  const description = activity.get("description");
  // Leaves out the description if the page shows it next to a button for a request, because the dialog would cover that
  // button.
  const pageNotice = getActivityNotice(KIV, activity);
  const isShownOnPage = pageNotice?.buttonLabel !== undefined && pageNotice.description === description;
  const notices = { description: isShownOnPage ? "" : description, preparation: activity.get("preparation") };
  const isDialogEnabled = KIV.config.isSettingOn("alertNoticesDuringSearch");
  if (!isDialogEnabled || (empty(notices.description) && empty(notices.preparation))) return false;
  KIV.execute("KIV:dialog:show", new ServiceNoticesDialog(KIV, notices));
  return true;
}
