/** The clinics of the group. They have different database names, but share all data. */
export const centres = [
  { name: "Tre Tigli Verona", instance: "demo", index: 1, params: { dbName: "demo" } },
  { name: "Tre Tigli Padova", instance: "demo-padova", index: 2, params: { dbName: "demo-padova" } },
];

/** Database names of an insurer's portals, for which the app has another sign-in page. */
const insurerPortals = ["qv_portal_orvessa", "qv_portal_orvessa_test"];

export const isKnownDbName = (dbName: string): boolean =>
  insurerPortals.includes(dbName) || centres.some(({ instance }) => instance === dbName);
