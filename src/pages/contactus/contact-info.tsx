import { useEffect } from "react";
import type { Kiv } from "../../core/kiv.ts";
import { createKitView, UiText, useKiv } from "../../kit/index.ts";
import { t } from "../../translations/translator.ts";
import "./contactus.css";

/** Shows the clinic's contact text, or only its phone number if there is no text. */
function Custom() {
  const KIV = useKiv();
  const description = KIV.config.getInstanceConfig("kivContactsDescription");
  const phone = KIV.config.getInstanceConfig("adminPhone");
  useEffect(() => void KIV.trigger("showBack", false), [KIV]);
  if (!description && !phone) return null;
  return (
    <div className="qv-card qv-support">
      <h1 className="qv-card__title">{KIV.TM.getMenuPageTitle("info", t("Menu info"))}</h1>
      {description ? (
        // biome-ignore lint/security/noDangerouslySetInnerHtml: UiText sanitizes the markup
        <UiText size="medium" isClinicText dangerouslySetInnerHTML={description} />
      ) : (
        <UiText size="medium">{phone}</UiText>
      )}
    </div>
  );
}

export const createContactInfoView = (KIV: Kiv) => createKitView(KIV, <Custom />);
