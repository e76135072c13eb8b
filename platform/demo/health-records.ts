import { type Clinic, defineClinicState } from "../kernel/clinic.ts";
import { createPdf } from "../pages/pdf.ts";
import { createChestXrayPng } from "../pages/png.ts";

export interface HealthDocument {
  downloadid: string;
  type: string;
  filename: string;
  category: keyof typeof documentCategoryTextKeys;
  title: string;
  notes: string;
  /** Days since the clinic created the document. */
  ageInDays: number;
  downloads: number;
  /** A document with the state "toPay" has a bill with the same id in `providers/bills.ts`. */
  state: "ready" | "toPay" | "onRequest" | "withheld" | "expired";
  /**
   * Seconds between the patient's request and the delivery of the content by the clinic's own system. Infinity if the
   * content never arrives, undefined if it is available at once.
   */
  fetchSeconds?: number;
  /**
   * `fetchStarted`: when the patient requested the content from the clinic's own system. `demanded`: when the patient
   * asked the clinic to release a document with the state "onRequest". Both are Unix seconds.
   */
  fetchStarted?: number;
  demanded?: number;
  content(): Buffer;
}

export interface HealthEpisode {
  episodeid: string;
  userid: string;
  ageInDays: number;
  category: keyof typeof episodeCategoryTextKeys;
  tags: string[];
  title: string;
  typologyTitle: string;
  activityTitle: string;
  resourceName: string;
  areaTitle: string;
  price: string;
  duration: string;
  notes: string;
  /**
   * The episode appears in the list 15 seconds after the app has requested a synchronisation with the clinic's own
   * system.
   */
  arrivesWithSync?: boolean;
  /** The episode and its documents come from an older system without categories. */
  hasNoCategory?: boolean;
  documents: HealthDocument[];
}

/** The texts for these translation keys are in `settings.ts`. */
export const documentCategoryTextKeys = {
  0: "Medical report",
  1: "Invoice",
  2: "Diagnostic image",
  3: "Other document",
  4: "Prescription",
};
export const episodeCategoryTextKeys = {
  0: "Appointment",
  1: "Test result",
  2: "Examination",
  3: "Stay at the clinic",
  4: "Advice by email",
  5: "Video visit",
};

const document = (
  downloadid: string,
  category: HealthDocument["category"],
  title: string,
  ageInDays: number,
  pages: string[][],
  otherFields: Partial<HealthDocument> = {},
): HealthDocument => ({
  downloadid,
  category,
  title,
  ageInDays,
  type: "pdf",
  filename: `${title.toLowerCase().replaceAll(/[^a-z]+/g, "-")}.pdf`,
  notes: "",
  downloads: 1,
  state: "ready",
  content: () => createPdf(title, pages),
  ...otherFields,
});

const episode = (
  episodeid: string,
  userid: string,
  ageInDays: number,
  category: HealthEpisode["category"],
  [typologyTitle, activityTitle]: [string, string],
  documents: HealthDocument[],
  otherFields: Partial<HealthEpisode> = {},
): HealthEpisode => ({
  episodeid,
  userid,
  ageInDays,
  category,
  typologyTitle,
  activityTitle,
  title: activityTitle,
  tags: [typologyTitle],
  resourceName: "Dr. Elena Marchetti",
  areaTitle: "Tre Tigli Verona",
  price: "",
  duration: "",
  notes: "",
  documents,
  ...otherFields,
});

const minutes = Array.from({ length: 38 }, (_, minute) => minute);

/** Lines of text for a 24-hour heart recording, on 300 pages like a real one. */
const ecgPages = Array.from({ length: 300 }, (_, page) =>
  minutes.map((minute) => {
    const rate = 64 + Math.round(14 * Math.sin((page * 38 + minute) / 90) + ((page * 7 + minute * 3) % 5));
    const time = `${String(Math.floor(page / 12.5)).padStart(2, "0")}:${String(minute).padStart(2, "0")}`;
    return `${time}    ${rate} beats a minute    regular rhythm    no pauses`;
  }),
);

/**
 * Ids of printed results, by user id. These people have an empty health record, and activate it with the id on the
 * printed result.
 */
export const printedResultIdsByUser: Record<string, string> = { 1003: "9301", 1013: "9302" };

const FETCH_SECONDS = 20;

const seed = (): HealthEpisode[] => [
  episode(
    "8301",
    "1001",
    3,
    0,
    ["Cardiology", "Cardiology visit"],
    [
      document("9202", 0, "Visit report", 2, [["Blood pressure 120/80.", "The heart sounds are normal."]], {
        downloads: 0,
        notes: "Please bring this report to your next visit.",
      }),
      document("9203", 0, "Heart recording of 24 hours", 3, ecgPages, {
        notes: "Every minute of the day, on 300 pages.",
      }),
      document("9204", 1, "Invoice", 3, [["Cardiology visit", "Paid, thank you."]]),
    ],
    { price: "95.00" },
  ),
  episode(
    "8302",
    "1001",
    16,
    1,
    ["Laboratory", "Cholesterol test"],
    [
      document(
        "9201",
        0,
        "Cholesterol test result",
        14,
        [
          [
            "Anna Rinaldi",
            "Total cholesterol 182 mg/dl (below 200)",
            "HDL 61 mg/dl (above 45)",
            "All values are as they should be.",
          ],
        ],
        { notes: "All values are as they should be." },
      ),
    ],
  ),
  episode(
    "8303",
    "1001",
    45,
    2,
    ["Radiology", "Chest X-ray"],
    [
      document("9205", 2, "Chest X-ray picture", 44, [], {
        type: "png",
        filename: "chest-x-ray.png",
        content: createChestXrayPng,
      }),
      document("9206", 0, "Chest X-ray report", 44, [["Clear lungs.", "The heart is of normal size."]], {
        fetchSeconds: FETCH_SECONDS,
      }),
      document("9207", 0, "Earlier X-ray report", 44, [], { fetchSeconds: Number.POSITIVE_INFINITY }),
    ],
    { tags: ["Radiology", "Lungs"] },
  ),
  episode(
    "8304",
    "1001",
    120,
    0,
    ["Neurology", "Sleep consultation"],
    [
      document("9208", 0, "Sleep report", 118, [["Restful sleep, 7 hours 20 minutes."]], { state: "toPay" }),
      document("9209", 3, "Copy of your file", 118, [["Your file, as you asked for it."]], { state: "onRequest" }),
      document("9210", 3, "Doctor's working notes", 118, [], { state: "withheld" }),
      document("9211", 4, "Prescription for melatonin", 118, [], { state: "expired" }),
    ],
  ),
  episode("8305", "1001", 400, 5, ["Dermatology", "Video consultation"], [], { tags: [], duration: "20 min" }),
  episode(
    "8306",
    "1001",
    780,
    4,
    ["Dermatology", "Advice by email"],
    [document("9212", 3, "Skin care advice", 779, [["Sun cream every day, factor 30 or more."]])],
    { tags: [] },
  ),
  episode(
    "8307",
    "1001",
    0,
    1,
    ["Laboratory", "Blood count"],
    [document("9213", 0, "Blood count result", 0, [["All values are as they should be."]], { downloads: 0 })],
    { arrivesWithSync: true },
  ),
  episode(
    "8311",
    "1002",
    30,
    0,
    ["Paediatrics", "Vaccination"],
    [
      document("9221", 0, "Vaccination record", 30, [["Leo Rinaldi", "Tetanus, diphtheria, polio: done."]], {
        downloads: 0,
      }),
    ],
  ),
  episode(
    "8321",
    "1012",
    12,
    2,
    ["Orthopaedics", "Knee examination"],
    [document("9231", 0, "Knee report", 11, [["Jacopo Villa", "The ligaments are intact."]])],
  ),
  episode("8322", "1012", 900, 0, ["", "Plaster cast"], [], { tags: [], hasNoCategory: true }),
  episode(
    "8323",
    "1012",
    901,
    0,
    ["", ""],
    [document("9234", 0, "", 901, [["Jacopo Villa", "A broken arm."]], { filename: "scan-1.pdf" })],
    {
      tags: [],
      hasNoCategory: true,
    },
  ),
  episode(
    "8326",
    "1012",
    902,
    0,
    ["", ""],
    [document("9235", 0, "", 902, [["Jacopo Villa", "The arm is straight."]], { filename: "scan-2.pdf" })],
    {
      tags: [],
      hasNoCategory: true,
    },
  ),
  episode(
    "8331",
    "1010",
    25,
    1,
    ["Laboratory", "Vitamin D test"],
    [document("9241", 0, "Vitamin D result", 24, [["Hugo Bianchi", "32 ng/ml (above 30)"]])],
  ),
  episode(
    "8001",
    "1017",
    4,
    1,
    ["Laboratory", "Blood test"],
    [
      document("8201", 0, "Blood test report", 3, [["Petra Lenz", "All values are as they should be."]], {
        state: "toPay",
      }),
      document("8202", 0, "Second opinion", 3, [["Petra Lenz", "No operation is needed."]], { state: "toPay" }),
    ],
  ),
];

export const healthEpisodes: (clinic: Clinic) => HealthEpisode[] = defineClinicState(seed);

/** Adds a file that staff have uploaded for an appointment to the patient's health record. */
export const addFileToHealthRecord = (
  clinic: Clinic,
  { resid, userid }: { resid: string; userid: string },
  service: [typologyTitle: string, activityTitle: string],
  { downloadid, filename, content }: { downloadid: string; filename: string; content: string },
): void => {
  const id = `visit-${resid}`;
  const allEpisodes = healthEpisodes(clinic);
  const appointmentEpisode =
    allEpisodes.find(({ episodeid }) => episodeid === id) ?? episode(id, userid, 0, 0, service, []);
  if (!allEpisodes.includes(appointmentEpisode)) allEpisodes.push(appointmentEpisode);
  appointmentEpisode.documents.push(
    document(downloadid, 3, filename, 0, [], {
      type: filename.split(".").pop()?.toLowerCase() ?? "",
      filename,
      content: () => Buffer.from(content.replace(/^[^,]*,/, ""), "base64"),
    }),
  );
};

export const removeFileFromHealthRecord = (clinic: Clinic, downloadid: string): void => {
  for (const { documents } of healthEpisodes(clinic)) {
    const position = documents.findIndex((document) => document.downloadid === downloadid);
    if (position >= 0) documents.splice(position, 1);
  }
};

/**
 * Sets how many generated documents Anna's health record contains besides its normal ones. Each generated episode has
 * two documents, and the episodes are spread over ten years.
 */
export const setGeneratedDocumentCount = (clinic: Clinic, documentCount: number): void => {
  const allEpisodes = healthEpisodes(clinic);
  const originalEpisodes = allEpisodes.filter(({ episodeid }) => !episodeid.startsWith("many-"));
  const generatedEpisodes = Array.from({ length: Math.ceil(documentCount / 2) }, (_, position) => {
    const id = `many-${position + 1}`;
    const age = 30 + Math.floor((position * 3650) / (documentCount / 2));
    const files = ["a", "b"].map((letter) =>
      document(`${id}${letter}`, 0, `Report ${position + 1}${letter}`, age, [["Nothing new."]]),
    );
    return episode(id, "1001", age, 0, ["Internal medicine", `Check-up ${position + 1}`], files);
  });
  allEpisodes.splice(0, allEpisodes.length, ...originalEpisodes, ...generatedEpisodes);
};
