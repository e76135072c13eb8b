/** The clinics of the group. Each opens under a name of its own; here they share everything but that. */
export const centres = [
  { name: "Tre Tigli Verona", instance: "demo", index: 1, params: { dbName: "demo" } },
  { name: "Tre Tigli Padova", instance: "demo-padova", index: 2, params: { dbName: "demo-padova" } },
];

export const isCentre = (dbName: string): boolean => centres.some(({ instance }) => instance === dbName);
