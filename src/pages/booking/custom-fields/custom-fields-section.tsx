/*
 * Draws the extra booking fields of a clinic from two sources: the settings of the location say
 * what a field looks like, and the store holds its value and error. CustomFieldsSection reads the
 * fields of one slot and passes them to CustomFields, which picks a component by the type in the
 * settings. A change travels back as a name and data, and is dispatched with the id of the slot,
 * so that each slot keeps its own values.
 */
import type { Id } from "../../../core/platform-data.ts";
import { useKiv } from "../../../kit/index.ts";
import { getAreaConfiguration } from "../../../scheduling/area-configuration.ts";
import type { Availability } from "../../../scheduling/slot.ts";
import {
  type BookingField,
  setCustomFields,
  useAvailabilities,
  useAvailabilitiesDispatch,
} from "../../../scheduling/store/index.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import { fieldComponentsByType } from "./fields.tsx";

interface CustomFieldsProps {
  clinicLocation: { areaid?: Id; member_name?: string };
  fields: Record<string, BookingField>;
  userid: Id | null | undefined;
  onChange: (name: string, data: unknown) => void;
}

/** Shows the clinic's own fields with the labels of this location. */
export function CustomFields({ clinicLocation, fields, userid, onChange }: CustomFieldsProps) {
  const KIV = useKiv();
  const definitions =
    getAreaConfiguration(KIV, "customsReservationConfigurations", clinicLocation.areaid, clinicLocation.member_name) ??
    {};
  return Object.entries(fields).map(([name, field]) => {
    const definition = definitions[name];
    // A type without an entry in the table gives no component, and the field is then left out of
    // the page.
    const Field = fieldComponentsByType[toInteger(definition?.properties?.type)];
    if (!definition || !Field) return null;
    return (
      <div key={field.id} id={field.id}>
        <Field definition={definition} field={field} userid={userid} onChange={(data) => onChange(name, data)} />
      </div>
    );
  });
}

/** Shows the clinic's own fields for one of the chosen slots. */
export function CustomFieldsSection({ slot }: { slot: Availability }) {
  const dispatch = useAvailabilitiesDispatch();
  const { client_availabilityid: id = "" } = slot;
  const fields = useAvailabilities((state) => state.bookingData.customFields?.[id]);
  const userid = useAvailabilities((state) => state.bookingData.userid);
  // This return must stay below the hooks, because React needs the same hooks in the same order on
  // every render.
  if (!fields) return null;
  const handleChange = (name: string, data: unknown) => dispatch(setCustomFields({ id, name, data }));
  return <CustomFields clinicLocation={slot} fields={fields} userid={userid} onChange={handleChange} />;
}
