/*
 * Holds four demo results of one person that cover the three states, with a password and an expiry
 * date that stand apart from the entries. The entries are fixed, while the expiry date is worked
 * out from the clinic's clock at each call.
 */
import type { Clinic } from "../kernel/clinic.ts";
import { DAY_SECONDS } from "../kernel/time.ts";

/** A test result that a visitor downloads with the code on a printed slip. */
export interface ResultWithAccessCode {
  code: string;
  idnumber: string;
  state: "ready" | "inPreparation" | "expired";
  /**
   * Filled only for "ready" entries. The other two states have an empty list, not a missing one.
   */
  files: { downloadid: string; description: string; filename: string; lines: string[] }[];
}

const idnumber = "RNLNNA84D52L781X";

export const resultsWithAccessCode: ResultWithAccessCode[] = [
  {
    code: "TT-4821",
    idnumber,
    state: "ready",
    files: [
      {
        downloadid: "9101",
        description: "Blood test",
        filename: "blood-test.pdf",
        lines: [
          "Haemoglobin 13.8 g/dl (12.0 - 16.0)",
          "Glucose 88 mg/dl (70 - 99)",
          "All values are as they should be.",
        ],
      },
    ],
  },
  {
    code: "TT-4822",
    idnumber,
    state: "ready",
    files: [
      {
        downloadid: "9102",
        description: "Electrocardiogram",
        filename: "electrocardiogram.pdf",
        lines: ["Sinus rhythm, 68 beats a minute.", "No changes since the last recording."],
      },
      {
        downloadid: "9103",
        description: "Letter to your family doctor",
        filename: "letter.pdf",
        lines: ["Next check in twelve months."],
      },
    ],
  },
  { code: "TT-4830", idnumber, state: "inPreparation", files: [] },
  { code: "TT-4700", idnumber, state: "expired", files: [] },
];

export const resultPassword = "quercia-27";

/**
 * Adds thirty days in seconds before formatting, so the date moves with the clinic's clock: 6
 * February 2026 gives 8 March.
 */
export const getResultExpiryDate = (clinic: Clinic): string => clinic.date(clinic.wallSeconds() + 30 * DAY_SECONDS);
