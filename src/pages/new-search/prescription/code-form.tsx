/*
 * Takes a prescription's code and an identity number, has both checked and, if the answer holds
 * services, starts a search with it. What is typed goes into the component's state and into the
 * kept record, which also fills the fields on the first render. Checking is asynchronous, so the
 * answer counts only while the form is still mounted and the search is as it was when asked. With
 * isMobile set and nothing kept, scanning is offered first and the fields follow on request.
 */
import { useEffect, useRef, useState } from "react";
import { UiButton, UiDivider, UiTextInput, useWindowForm } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { isBooked, keptPrescription } from "../../../records/prescription-search.ts";
import { type TypedPrescription, typedPrescription } from "../../../records/typed-prescription.ts";
import { plainCode } from "../../../utilities/text.ts";
import type { PrescriptionFlow } from "../criteria/wizard.ts";
import { useSearch } from "../store/context.ts";
import { snapshot } from "../store/route.ts";
import { PrescriptionInfoDialog } from "./guide.tsx";
import { PrescriptionScanForm } from "./scan-form.tsx";
import { showRest, startPrescriptionSearch, verifyPrescription } from "./verification.ts";
import "./prescription.css";

/** Takes a prescription's code and the patient's identity number: typed, or on a phone read by its camera. */
export function PrescriptionCodeForm({ prescriptionFlow }: { prescriptionFlow: PrescriptionFlow }) {
  const search = useSearch();
  const isMobile = useWindowForm();
  const kept = typedPrescription(search.KIV, search.searchObject.get("userid"));
  const [typed, setTyped] = useState(kept.read);
  const { code, idnumber } = typed;
  // Anything kept opens the fields at once, even on a phone: an empty code with a kept number
  // gives true. Only the first render uses this test, so emptying both fields later does not hide
  // them.
  const [isTyping, setTyping] = useState(code !== "" || idnumber !== "");
  const [isWaiting, setWaiting] = useState(false);
  const isComplete = code.trim() !== "" && idnumber.trim() !== "";

  // A ref, because a verify that is still waiting holds the values of its own render and would not
  // see a later state.
  const isGone = useRef(false);
  useEffect(
    () => () => {
      isGone.current = true;
    },
    [],
  );

  // The state gets the merged pair, the kept record just the changed field.
  const type = (change: Partial<TypedPrescription>) => {
    setTyped({ ...typed, ...change });
    kept.keep(change);
  };

  const verify = async () => {
    // The text fields reach verify through keySubmit, so the button's disabled and loading props
    // do not cover this.
    if (isWaiting || !isComplete) return;
    // Taken before the wait, so that the comparison afterwards reveals a search changed in
    // between.
    const asked = snapshot(search);
    const [typedCode, typedNumber] = [plainCode(code), plainCode(idnumber)];
    setWaiting(true);
    // What was wrong with the last code says nothing about this one.
    search.KIV.execute("KIV:clearAlert");
    const answer = await verifyPrescription(search, typedCode, typedNumber);
    // Comes before the check below, so the fields unlock even when the answer is dropped.
    setWaiting(false);
    // The person has gone elsewhere meanwhile, or has chosen something else.
    if (isGone.current || search.isClosed || snapshot(search) !== asked) return;
    if (answer.services.length > 0) startPrescriptionSearch(search, answer, typedCode, typedNumber, prescriptionFlow);
    else search.KIV.execute("KIV:alert", { type: "danger", msg: answer.refusal });
  };

  const { prescription_code, activities = [] } = keptPrescription(search.KIV) ?? {};
  // With two services of which one is booked this is true; with both booked, or with a single
  // service, it is false.
  const hasMore = activities.length > 1 && !activities.every(isBooked);
  const showsFields = !isMobile || isTyping;
  return (
    <section className="prescription-form">
      {hasMore && (
        <>
          <UiButton width="100%" onClick={() => showRest(search)} e2eid="prescription-more">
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
            onChange={(value) => type({ code: value })}
            keySubmit={() => void verify()}
            disabled={isWaiting}
            e2eid="prescription-code"
          />
          <UiTextInput
            icon="IdCardLight"
            placeholder={t("Idnumber")}
            value={idnumber}
            onChange={(value) => type({ idnumber: value })}
            keySubmit={() => void verify()}
            disabled={isWaiting}
            e2eid="prescription-idnumber"
          />
          <UiButton
            width="100%"
            loading={isWaiting}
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
