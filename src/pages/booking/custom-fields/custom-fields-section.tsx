import type { Id } from "../../../core/envelope.ts";
import { useKiv } from "../../../kit/index.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { getAreaConfiguration } from "../../../visit/area-configuration.ts";
import type { Availability } from "../../../visit/slot.ts";
import {
  type BookingField,
  setCustomFields,
  useAvailabilities,
  useAvailabilitiesDispatch,
} from "../../../visit/store/index.ts";
import { componentsByKind } from "./fields.tsx";

interface CustomFieldsProps {
  place: { areaid?: Id; member_name?: string };
  fields: Record<string, BookingField>;
  userid: Id | null | undefined;
  onChange: (name: string, data: unknown) => void;
}

/** The clinic's own questions, as this place words them. */
export function CustomFields({ place, fields, userid, onChange }: CustomFieldsProps) {
  const KIV = useKiv();
  const definitions =
    getAreaConfiguration(KIV, "customsReservationConfigurations", place.areaid, place.member_name) ?? {};
  return Object.entries(fields).map(([name, field]) => {
    const definition = definitions[name];
    const Field = componentsByKind[wholeNumber(definition?.properties?.type)];
    if (!definition || !Field) return null;
    return (
      <div key={field.id} id={field.id}>
        <Field definition={definition} field={field} userid={userid} onChange={(data) => onChange(name, data)} />
      </div>
    );
  });
}

/** The questions about one of the chosen slots. */
export function CustomFieldsSection({ slot }: { slot: Availability }) {
  const dispatch = useAvailabilitiesDispatch();
  const { client_availabilityid: id = "" } = slot;
  const fields = useAvailabilities((state) => state.bookingData.customFields?.[id]);
  const userid = useAvailabilities((state) => state.bookingData.userid);
  if (!fields) return null;
  const change = (name: string, data: unknown) => dispatch(setCustomFields({ id, name, data }));
  return <CustomFields place={slot} fields={fields} userid={userid} onChange={change} />;
}
