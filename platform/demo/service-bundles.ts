/** Services that the search offers together as one entry. Each service gets its own appointment. */
export interface ServiceBundle {
  activityid: string;
  activityTitle: string;
  typologyid: string;
  notice: string;
  activityids: string[];
  /** Id of the only service for which patients can choose a doctor, or empty if there is none. */
  doctorChoiceActivityid: string;
  /** A service of the bundle that cannot be booked now, with the reason. */
  unavailableService?: { activityid: string; reason: string };
}

export const serviceBundles: ServiceBundle[] = [
  {
    activityid: "290",
    activityTitle: "Heart check in one morning",
    typologyid: "20",
    notice: "<p>Both examinations follow each other on the same day.</p>",
    activityids: ["201", "202"],
    doctorChoiceActivityid: "201",
  },
  {
    activityid: "390",
    activityTitle: "Skin check with laboratory",
    typologyid: "30",
    notice: "",
    activityids: ["301", "302"],
    doctorChoiceActivityid: "",
    unavailableService: {
      activityid: "302",
      reason: "This service cannot be booked together with the others at the moment.",
    },
  },
];

/** Ids of the prescribed services, by prescription code. */
export const prescriptions: Record<string, string[] | undefined> = {
  "050A00123456789": ["201", "202"],
  "050A00987654321": ["301"],
  "050A00246813579": ["102", "601", "201"],
};

/** Ids of the prescribed services that were booked before the demo starts, by prescription code. */
export const bookedServiceIdsByPrescription: Record<string, string[] | undefined> = { "050A00246813579": ["601"] };
