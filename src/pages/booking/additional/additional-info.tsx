import { t } from "../../../phrases/translator.ts";
import { serviceName } from "../../../utilities/service-name.ts";
import type { Availability } from "../../../visit/slot.ts";
import { setReservationNote, useAvailabilities, useAvailabilitiesDispatch } from "../../../visit/store/index.ts";
import { CustomFieldsSection } from "../custom-fields/custom-fields-section.tsx";
import { PrescriptionFields, prescriptionFieldNames } from "./prescription-fields.tsx";
import { TextRowField } from "./text-row-field.tsx";

/** What the clinic wants to know for each chosen slot; a patient who may only ask for an appointment writes a note. */
export function AdditionalInfo({ untrusted = false }: { untrusted?: boolean }) {
  const slots = useAvailabilities((state) => state.selectedAvailabilities);
  const bookingData = useAvailabilities((state) => state.bookingData);
  const asks = (["customFields", "summary", ...prescriptionFieldNames] as const).some((name) => bookingData[name]);
  if (!asks) return null;
  return slots.map((slot) => (
    <section key={slot.client_availabilityid} className="qv-summary__section">
      <h2 className="qv-summary__heading" data-e2eid={`summary-additional-info-${slot.activityid}`}>
        {t("Additional Info")} <span className="qv-summary__about">{serviceName(slot)}</span>
      </h2>
      {!untrusted && (
        <>
          <CustomFieldsSection slot={slot} />
          <PrescriptionFields />
        </>
      )}
      <ReservationNoteField slot={slot} />
    </section>
  ));
}

function ReservationNoteField({ slot: { client_availabilityid: id = "" } }: { slot: Availability }) {
  const dispatch = useAvailabilitiesDispatch();
  const field = useAvailabilities((state) => state.bookingData.summary?.[id]);
  if (!field) return null;
  return (
    <TextRowField
      key={field.id}
      field={field}
      title={t("KIV Write Note For")}
      prompt={t("KIV Note Button")}
      dialogTitle={t("Kiv Write Note")}
      openerClass={`qv-js-open-dialog-note-${id}`}
      onChange={(text) => dispatch(setReservationNote({ id, text }))}
    />
  );
}
