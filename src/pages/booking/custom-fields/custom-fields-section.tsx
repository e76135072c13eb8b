import { useKiv } from "../../../kit/index.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { getAreaConfiguration } from "../../../visit/area-configuration.ts";
import type { Availability } from "../../../visit/slot.ts";
import { setCustomFields, useAvailabilities, useAvailabilitiesDispatch } from "../../../visit/store/index.ts";
import { componentsByKind } from "./fields.tsx";

/** The clinic's own questions about one of the chosen slots. */
export function CustomFieldsSection({ slot }: { slot: Availability }) {
  const KIV = useKiv();
  const dispatch = useAvailabilitiesDispatch();
  const { client_availabilityid: id = "", areaid, member_name } = slot;
  const fields = useAvailabilities((state) => state.bookingData.customFields?.[id]);
  const userid = useAvailabilities((state) => state.bookingData.userid);
  if (!fields) return null;
  const definitions = getAreaConfiguration(KIV, "customsReservationConfigurations", areaid, member_name) ?? {};
  return Object.entries(fields).map(([name, field]) => {
    const definition = definitions[name];
    const Field = componentsByKind[wholeNumber(definition?.properties?.type)];
    if (!definition || !Field) return null;
    return (
      <div key={field.id} id={field.id}>
        <Field
          definition={definition}
          field={field}
          userid={userid}
          onChange={(data) => dispatch(setCustomFields({ id, name, data }))}
        />
      </div>
    );
  });
}
