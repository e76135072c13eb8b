/*
 * Builds the section with additional information in the booking summary, once for each selected
 * slot. Custom fields and notes belong to a slot, while the prescription fields receive no slot
 * and read values shared by the whole booking. All values live in `bookingData` in the store.
 */
import type { Availability } from "../../../scheduling/slot.ts";
import { setReservationNote, useAvailabilities, useAvailabilitiesDispatch } from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";
import { getServiceName } from "../../../utilities/service-name.ts";
import { CustomFieldsSection } from "../custom-fields/custom-fields-section.tsx";
import { PrescriptionFields, prescriptionFieldNames } from "./prescription-fields.tsx";
import { TextDialogField } from "./text-dialog-field.tsx";

/**
 * Shows the clinic's own fields, the prescription fields and a note for each chosen slot. Patients who may only request
 * an appointment (`untrusted`) just get the note.
 */
export function AdditionalInfo({ untrusted = false }: { untrusted?: boolean }) {
  const slots = useAvailabilities((state) => state.selectedAvailabilities);
  const bookingData = useAvailabilities((state) => state.bookingData);
  // One field is enough to show the sections: a booking with just `prescription_code` passes. The
  // prescription names come from the component table, so a field added there counts here too.
  const hasFields = (["customFields", "summary", ...prescriptionFieldNames] as const).some((name) => bookingData[name]);
  if (!hasFields) return null;
  return slots.map((slot) => (
    <section key={slot.client_availabilityid} className="qv-summary__section">
      <h2 className="qv-summary__heading" data-e2eid={`summary-additional-info-${slot.activityid}`}>
        {t("Additional Info")} <span className="qv-summary__about">{getServiceName(slot)}</span>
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

/**
 * Reads and writes the note under the slot's `client_availabilityid`, so that two slots in one
 * booking keep separate notes. The id is also part of `rowClass`, which tells the rows apart.
 */
function ReservationNoteField({ slot: { client_availabilityid: id = "" } }: { slot: Availability }) {
  const dispatch = useAvailabilitiesDispatch();
  const field = useAvailabilities((state) => state.bookingData.summary?.[id]);
  // No entry for this slot means that no note is offered. An entry without text still shows the
  // field with its prompt.
  if (!field) return null;
  return (
    <TextDialogField
      key={field.id}
      field={field}
      title={t("KIV Write Note For")}
      emptyText={t("KIV Note Button")}
      dialogTitle={t("Kiv Write Note")}
      rowClass={`qv-js-open-dialog-note-${id}`}
      onChange={(text) => dispatch(setReservationNote({ id, text }))}
    />
  );
}
