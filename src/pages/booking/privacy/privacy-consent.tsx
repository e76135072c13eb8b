import { useState } from "react";
import { UiCheckbox, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { isExternalType, PrivacyPolicyDialog, privacyLanguage } from "../../../shell/privacy/index.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { setPrivacy, useAvailabilities, useAvailabilitiesDispatch } from "../../../visit/store/index.ts";

/** On a portal patients agree to the privacy terms of the clinic that they book with. */
export function PrivacyConsent() {
  const KIV = useKiv();
  const dispatch = useAvailabilitiesDispatch();
  const field = useAvailabilities((state) => state.bookingData.privacy);
  const slots = useAvailabilities((state) => state.selectedAvailabilities);
  const [isOpen, setOpen] = useState(false);
  const [slot] = slots;
  if (!field || !slot) return null;
  const clinic = slots.find(({ areaTitle }) => !empty(areaTitle))?.areaTitle ?? KIV.config.getInstanceConfig("title");
  const { privacy_url: own } = slot;
  const isAccepted = !empty(field.data);
  // The front desk agrees to nothing for a patient.
  const isTold = KIV.isAdminLoggedIn();
  return (
    <div id={field.id} className="qv-summary__section">
      <UiCheckbox
        checked={isAccepted}
        onClick={() => dispatch(setPrivacy(!isAccepted))}
        error={field.error ? t(isTold ? "Kiv Privacy Not Told" : "Privacy NO") : undefined}
        ticksByText
        e2eid="summary-privacy"
      >
        {t(isTold ? "Kiv Privacy Told" : "KIV Privacy Portal New Pre")}{" "}
        <button type="button" className="qv-summary__link" onClick={() => setOpen(true)}>
          {t("KIV Updated Privacy Policy")}
        </button>{" "}
        {clinic && `${t("Kiv Privacy Portal New Post")} ${clinic}`}
        {field.required && " *"}
      </UiCheckbox>
      <PrivacyPolicyDialog
        // Not every clinic has told the portal its own page; the portal's is better than none.
        url={own && `${own}&lang=${encodeURIComponent(privacyLanguage(KIV))}`}
        isExternal={own ? isExternalType(KIV, slot.generalPrivacyCommunicationType) : undefined}
        open={isOpen}
        onClose={() => setOpen(false)}
      />
    </div>
  );
}
