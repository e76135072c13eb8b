/** The clinics of the group. Each opens under a name of its own; here they share everything but that. */
export const centres = [
  { name: "Tre Tigli Verona", instance: "demo", index: 1, params: { dbName: "demo" } },
  { name: "Tre Tigli Padova", instance: "demo-padova", index: 2, params: { dbName: "demo-padova" } },
];

/** The insurer's portals, on which the app has another sign-in page. */
const portals = ["qv_portal_orvessa", "qv_portal_orvessa_test"];

export const isInstance = (dbName: string): boolean =>
  portals.includes(dbName) || centres.some(({ instance }) => instance === dbName);
