/** The page of the booking summary: its sections, for the chosen slots of the store. */
export const SummaryRoot = () => null;
