export interface Insurance {
  insuranceid: string;
  insurance_title: string;
  tags: string;
  notice: string;
  /** Share of the price that the patient pays. */
  share: number;
  /** Ids of the service groups that the insurance does not cover. */
  without: string[];
  /** Patients send a request to the clinic instead of booking a slot. */
  byRequest: boolean;
  /**
   * For insurances with `byRequest`: shows a summary page before the request is sent. There the user chooses the person
   * whom the request is for.
   */
  showsRequestSummary: boolean;
  hidesDoctor: boolean;
  hidesPrice: boolean;
  /** The insurance card: number of digits (0 for any) and photos of the card (0 none, 1 optional, 2 required). */
  card: { digits: number; photos: 0 | 1 | 2 } | null;
  /** Whether the insurance accepts prescription codes. */
  prescription: boolean;
  /** Number of days from today until the first slot for patients with this insurance. */
  minDaysAhead: number;
  /** Id of another insurance that the app shows for comparison. */
  comparisonInsuranceid: string;
}

const insurance = (
  insuranceid: string,
  insurance_title: string,
  share: number,
  otherFields: Partial<Insurance> = {},
): Insurance => ({
  insuranceid,
  insurance_title,
  tags: "Insurance",
  notice: "",
  share,
  without: [],
  byRequest: false,
  showsRequestSummary: true,
  hidesDoctor: false,
  hidesPrice: false,
  card: null,
  prescription: false,
  minDaysAhead: 0,
  comparisonInsuranceid: "",
  ...otherFields,
});

/** Id of the insurance for patients who pay themselves. The platform uses it if the patient has chosen no insurance. */
export const selfPayInsuranceid = "1";

export const insurances = [
  insurance(selfPayInsuranceid, "I pay myself", 1, { tags: "Private" }),
  insurance("2", "Salus Mutua", 0.3),
  insurance("3", "Fondo Adige", 0.5, { without: ["60", "70"] }),
  insurance("4", "Previdenza Nord", 0, {
    byRequest: true,
    notice: "<p>Previdenza Nord confirms each visit first. Send us a request and we will call you back.</p>",
  }),
  insurance("5", "Cassa Veneta", 0.4, { card: { digits: 8, photos: 1 } }),
  insurance("6", "Regional health service", 0.2, {
    tags: "Public",
    hidesDoctor: true,
    hidesPrice: true,
    prescription: true,
    minDaysAhead: 14,
    comparisonInsuranceid: selfPayInsuranceid,
  }),
  insurance("7", "Aurora Assistance", 0.5, { card: { digits: 0, photos: 2 }, comparisonInsuranceid: "4" }),
];
