import type { Insurance } from "../demo/insurances.ts";
import { getClinicCatalogueEntry, type IdAndTitle, isPortal } from "../demo/portal-clinics.ts";
import { type Clinic, defineClinicState } from "../kernel/clinic.ts";
import { DAY_SECONDS, getStartOfDay, type WallSeconds } from "../kernel/time.ts";

/** An insurance card that a patient has stored in the profile. */
export interface InsurancePolicy {
  policy_subscriptionid: string;
  userid: string;
  insuranceid: string;
  /**
   * Id and title that one clinic of a portal uses for this insurance. Only a demo card has them, as if the patient had
   * added it for an appointment at that clinic.
   */
  clinicCatalogueEntry?: IdAndTitle | undefined;
  holder: string;
  number: string;
  /** Last valid day. Undefined if the card does not expire. */
  expires: WallSeconds | undefined;
  /** Photos of the card as data URLs, or empty. */
  front: string;
  rear: string;
}

const createCardPhotoUrl = (side: string) =>
  `data:image/svg+xml;base64,${Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" width="320" height="200"><rect width="320" height="200" rx="14" fill="#1f6f78"/><text x="24" y="48" fill="#fff" font-family="sans-serif" font-size="22">Cassa Veneta</text><text x="24" y="170" fill="#fff" font-family="sans-serif" font-size="18">${side}</text></svg>`,
  ).toString("base64")}`;

export const insurancePolicies = defineClinicState((clinic) => {
  const today = getStartOfDay(clinic.wallSeconds());
  const demoPolicies: InsurancePolicy[] = [
    {
      policy_subscriptionid: "P1",
      userid: "1001",
      insuranceid: "5",
      clinicCatalogueEntry: isPortal(clinic) ? getClinicCatalogueEntry(clinic, "1", "insurances", "5") : undefined,
      holder: "Anna Rinaldi",
      number: "40028831",
      expires: today + 400 * DAY_SECONDS,
      front: createCardPhotoUrl("Front"),
      rear: createCardPhotoUrl("Back"),
    },
    {
      policy_subscriptionid: "P2",
      userid: "1001",
      insuranceid: "7",
      holder: "Anna Rinaldi",
      number: "AU-1188",
      expires: today - 30 * DAY_SECONDS,
      front: "",
      rear: "",
    },
    {
      policy_subscriptionid: "P3",
      userid: "1001",
      insuranceid: "7",
      holder: "Anna Rinaldi",
      number: "AU-2205",
      expires: today + 335 * DAY_SECONDS,
      front: "",
      rear: "",
    },
  ];
  return new Map(demoPolicies.map((policy) => [policy.policy_subscriptionid, policy]));
});

export const isExpired = (clinic: Clinic, { expires }: InsurancePolicy): boolean =>
  expires !== undefined && expires < getStartOfDay(clinic.wallSeconds());

/**
 * Returns false if the patient has stored this card, and it has expired or lacks photos that the insurance requires.
 * Accepts all cards that are not stored.
 */
export const isInsurancePolicyUsable = (
  clinic: Clinic,
  userid: string,
  insurance: Insurance,
  number: string,
): boolean => {
  const storedPolicy = [...insurancePolicies(clinic).values()].find(
    (policy) => policy.userid === userid && policy.insuranceid === insurance.insuranceid && policy.number === number,
  );
  return (
    !storedPolicy || (!isExpired(clinic, storedPolicy) && (insurance.card?.photos !== 2 || storedPolicy.front !== ""))
  );
};
