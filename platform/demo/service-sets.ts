/** Services that the clinic books as one. */
export interface ServiceSet {
  activityid: string;
  activityTitle: string;
  typologyid: string;
  notice: string;
  activityids: string[];
  /** The one service for which a doctor may be chosen. */
  nominal: string;
  /** A service that cannot be booked at the moment, with the reason. */
  closed?: { activityid: string; reason: string };
}

export const serviceSets: ServiceSet[] = [
  {
    activityid: "290",
    activityTitle: "Heart check in one morning",
    typologyid: "20",
    notice: "<p>Both examinations follow each other on the same day.</p>",
    activityids: ["201", "202"],
    nominal: "201",
  },
  {
    activityid: "390",
    activityTitle: "Skin check with laboratory",
    typologyid: "30",
    notice: "",
    activityids: ["301", "302"],
    nominal: "",
    closed: { activityid: "302", reason: "This service cannot be booked together with the others at the moment." },
  },
];

/** What a prescription's code stands for. */
export const prescriptions: Record<string, string[] | undefined> = {
  "050A00123456789": ["201", "202"],
  "050A00987654321": ["301"],
  "050A00246813579": ["102", "601", "201"],
};

/** What has been booked with them before the app was opened. */
export const bookedWithPrescription: Record<string, string[] | undefined> = { "050A00246813579": ["601"] };
