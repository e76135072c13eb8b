import { useState } from "react";
import { UiCheckbox, useKiv } from "../../../kit/index.ts";
import { setPrivacy, useAvailabilities, useAvailabilitiesDispatch } from "../../../scheduling/store/index.ts";
import { getPrivacyLanguage, isExternalPrivacyType, PrivacyPolicyDialog } from "../../../shell/privacy/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";

/** On a portal, patients accept the privacy policy of the clinic where they book. */
export function PrivacyConsent() {
  const KIV = useKiv();
  const dispatch = useAvailabilitiesDispatch();
  const field = useAvailabilities((state) => state.bookingData.privacy);
  const slots = useAvailabilities((state) => state.selectedAvailabilities);
  const [isOpen, setOpen] = useState(false);
  const [slot] = slots;
  if (!field || !slot) return null;
  const clinicName =
    slots.find(({ areaTitle }) => !empty(areaTitle))?.areaTitle ?? KIV.config.getInstanceConfig("title");
  const { privacy_url: clinicUrl } = slot;
  const isAccepted = !empty(field.data);
  // Staff cannot agree for a patient. They confirm that the patient was informed.
  const isConfirmedByStaff = KIV.isAdminLoggedIn();
  return (
    <div id={field.id} className="qv-summary__section">
      <UiCheckbox
        checked={isAccepted}
        onClick={() => dispatch(setPrivacy(!isAccepted))}
        error={field.error ? t(isConfirmedByStaff ? "Kiv Privacy Not Told" : "Privacy NO") : undefined}
        isTextClickable
        e2eid="summary-privacy"
      >
        {t(isConfirmedByStaff ? "Kiv Privacy Told" : "KIV Privacy Portal New Pre")}{" "}
        <button type="button" className="qv-summary__link" onClick={() => setOpen(true)}>
          {t("KIV Updated Privacy Policy")}
        </button>{" "}
        {clinicName && `${t("Kiv Privacy Portal New Post")} ${clinicName}`}
        {field.required && " *"}
      </UiCheckbox>
      <PrivacyPolicyDialog
        // Some clinics have no URL of their own in the portal. The dialog then shows the portal's policy.
        url={clinicUrl && `${clinicUrl}&lang=${encodeURIComponent(getPrivacyLanguage(KIV))}`}
        isExternal={clinicUrl ? isExternalPrivacyType(KIV, slot.generalPrivacyCommunicationType) : undefined}
        open={isOpen}
        onClose={() => setOpen(false)}
      />
    </div>
  );
}
