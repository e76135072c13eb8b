/** The centres that patients can choose from. They have different database names, but share all data. */
export const centres = [
  { name: "Tre Tigli Verona", instance: "demo", index: 1, params: { dbName: "demo" } },
  { name: "Tre Tigli Padova", instance: "demo-padova", index: 2, params: {} },
];

/** Database names of an insurer's portal. With these names, the app shows the insurer's own sign-in page. */
const insurerPortalDbNames = ["qv_portal_orvessa", "qv_portal_orvessa_test"];

export const isKnownDbName = (dbName: string): boolean =>
  insurerPortalDbNames.includes(dbName) || centres.some(({ instance }) => instance === dbName);
