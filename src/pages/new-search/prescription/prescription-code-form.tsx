/*
 * Collects a prescription code and an identity number, fetches the details for them and either
 * starts a search or shows an error alert. Edits go to the component's state and to the draft
 * storage, whose content fills the fields when the form is mounted. Because fetching takes time,
 * the result is used only if the form is still mounted and the search has not changed since the
 * request. On mobile pages the camera form comes first unless a draft has a value; elsewhere the
 * fields are shown directly.
 */
import { faIdCard } from "@fortawesome/free-regular-svg-icons";
import { useEffect, useRef, useState } from "react";
import { UiButton, UiDivider, UiTextInput, useIsMobilePage } from "../../../kit/index.ts";
import { createPrescriptionDraftStorage, type PrescriptionDraft } from "../../../records/prescription-draft.ts";
import { findEnteredPrescription, isPrescribedServiceBooked } from "../../../records/prescription-search.ts";
import { t } from "../../../translations/translator.ts";
import { normalizeCode } from "../../../utilities/text.ts";
import type { PrescriptionFlow } from "../criteria/wizard-state.ts";
import { useSearch } from "../store/search-context.ts";
import { serializeSearchToJson } from "../store/search-route.ts";
import { PrescriptionInfoDialog } from "./prescription-info-dialog.tsx";
import { PrescriptionScanForm } from "./prescription-scan-form.tsx";
import {
  fetchPrescriptionDetails,
  openPrescriptionsPage,
  startPrescriptionSearch,
} from "./start-prescription-search.ts";
import "./prescription.css";

/** Asks for the prescription's code and the patient's identity number. Phones can also read them with the camera. */
export function PrescriptionCodeForm({ prescriptionFlow }: { prescriptionFlow: PrescriptionFlow }) {
  const search = useSearch();
  const isMobile = useIsMobilePage();
  const draft = createPrescriptionDraftStorage(search.KIV, search.searchObject.get("userid"));
  const [values, setValues] = useState(draft.load);
  const { code, idnumber } = values;
  // A draft with either value skips the camera choice: an empty code and a saved number start as
  // true. Nothing sets this back to false, so clearing the fields keeps them on screen.
  const [isTyping, setTyping] = useState(code !== "" || idnumber !== "");
  const [isVerifying, setVerifying] = useState(false);
  const isComplete = code.trim() !== "" && idnumber.trim() !== "";

  // Kept in a ref so that a running verify call reads the current value; a state variable would
  // stay as it was when that call began.
  const isUnmounted = useRef(false);
  // The empty dependency list makes React run the cleanup on unmount and not between renders.
  useEffect(
    () => () => {
      isUnmounted.current = true;
    },
    [],
  );

  // Merges the change into the state for display, but passes the draft storage just the edited
  // field.
  const updateValues = (change: Partial<PrescriptionDraft>) => {
    setValues({ ...values, ...change });
    draft.save(change);
  };

  const verify = async () => {
    // Needed besides the disabled button, because the inputs call verify directly through
    // keySubmit.
    if (isVerifying || !isComplete) return;
    const searchAtStart = serializeSearchToJson(search);
    // The normalized values go to both the request and the search, while the fields keep the text
    // as entered.
    const [typedCode, typedNumber] = [normalizeCode(code), normalizeCode(idnumber)];
    setVerifying(true);
    // Closes the message about the previous code.
    search.KIV.execute("KIV:clearAlert");
    const details = await fetchPrescriptionDetails(search, typedCode, typedNumber);
    // Runs before the result may be ignored, so the inputs are enabled again in that case too.
    setVerifying(false);
    // Ignores the result if the user has left the page or changed the search.
    if (isUnmounted.current || search.isClosed || serializeSearchToJson(search) !== searchAtStart) return;
    if (details.services.length > 0) startPrescriptionSearch(search, details, typedCode, typedNumber, prescriptionFlow);
    else search.KIV.execute("KIV:alert", { type: "danger", msg: details.errorMessage });
  };

  const { prescription_code, activities = [] } = findEnteredPrescription(search.KIV) ?? {};
  // False for a lone service, booked or not, and when no prescription is found, since activities
  // then defaults to an empty list.
  const hasUnbookedServices = activities.length > 1 && !activities.every(isPrescribedServiceBooked);
  const showsFields = !isMobile || isTyping;
  return (
    <section className="prescription-form">
      {hasUnbookedServices && (
        <>
          <UiButton width="100%" onClick={() => openPrescriptionsPage(search)} e2eid="prescription-more">
            {t("KIV Prescription More", [prescription_code])}
          </UiButton>
          <UiDivider>{t("KIV Or")}</UiDivider>
        </>
      )}
      <p>{t("KIV Prescription Insert Code And Document Number")}</p>
      <PrescriptionInfoDialog />
      {showsFields ? (
        <>
          <UiTextInput
            icon="FilePrescriptionLight"
            placeholder={t("KIV Prescription Code")}
            value={code}
            onChange={(value) => updateValues({ code: value })}
            keySubmit={() => void verify()}
            disabled={isVerifying}
            e2eid="prescription-code"
          />
          <UiTextInput
            icon={faIdCard}
            placeholder={t("Idnumber_it")}
            value={idnumber}
            onChange={(value) => updateValues({ idnumber: value })}
            keySubmit={() => void verify()}
            disabled={isVerifying}
            e2eid="prescription-idnumber"
          />
          <UiButton
            width="100%"
            loading={isVerifying}
            disabled={!isComplete}
            onClick={() => void verify()}
            e2eid="prescription-verify"
          >
            {t("KIV Verify Prescription Button")}
          </UiButton>
          {isMobile && (
            <>
              <UiDivider>{t("KIV Or")}</UiDivider>
              <PrescriptionScanForm prescriptionInputManual prescriptionFlow={prescriptionFlow} />
            </>
          )}
        </>
      ) : (
        <>
          <PrescriptionScanForm prescriptionFlow={prescriptionFlow} />
          <UiDivider>{t("KIV Or")}</UiDivider>
          <button type="button" className="prescription-link" onClick={() => setTyping(true)}>
            {t("KIV Prescription Insert Manually")}
          </button>
        </>
      )}
    </section>
  );
}
