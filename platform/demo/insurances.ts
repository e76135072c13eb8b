export interface Insurance {
  insuranceid: string;
  insurance_title: string;
  tags: string;
  notice: string;
  /** Share of the price that the patient pays. */
  share: number;
  /** Typologies that it does not pay for. */
  without: string[];
  /** Appointments only by request to the clinic. */
  byRequest: boolean;
  /** Whether patients see such a request, and say for whom it is, before it goes out. */
  hasSummary: boolean;
  hidesDoctor: boolean;
  hidesPrice: boolean;
  /** Asks for the number of the patient's card: its length (0 is any) and its photos (0 none, 1 optional, 2 required). */
  card: { digits: number; photos: 0 | 1 | 2 } | null;
  /** Bookings carry the prescription that the search started from. */
  prescription: boolean;
  /** Its first free time is at least so many days away. */
  waitDays: number;
  /** Another insurance that patients are shown beside it. */
  comparedWith: string;
}

const insurance = (
  insuranceid: string,
  insurance_title: string,
  share: number,
  more: Partial<Insurance> = {},
): Insurance => ({
  insuranceid,
  insurance_title,
  tags: "Insurance",
  notice: "",
  share,
  without: [],
  byRequest: false,
  hasSummary: true,
  hidesDoctor: false,
  hidesPrice: false,
  card: null,
  prescription: false,
  waitDays: 0,
  comparedWith: "",
  ...more,
});

/** Who pays when nobody was chosen. */
export const selfPayer = "1";

export const insurances = [
  insurance(selfPayer, "I pay myself", 1, { tags: "Private" }),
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
    waitDays: 14,
    comparedWith: selfPayer,
  }),
  insurance("7", "Aurora Assistance", 0.5, { card: { digits: 0, photos: 2 }, comparedWith: "4" }),
];
