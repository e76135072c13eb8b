import type { Insurance } from "../demo/insurances.ts";
import { isPortal, type Named, ownName } from "../demo/members.ts";
import { type Clinic, perClinic } from "../kernel/clinic.ts";
import { DAY, startOfDay, type WallSeconds } from "../kernel/time.ts";

/** A patient's insurance card. */
export interface Policy {
  policy_subscriptionid: string;
  userid: string;
  insuranceid: string;
  /** How the clinic of a portal calls the insurance, where the card was once added for an appointment there. */
  there?: Named | undefined;
  holder: string;
  number: string;
  /** Last day on which it is good; missing when it never ends. */
  expires: WallSeconds | undefined;
  /** Data URLs, or empty. */
  front: string;
  rear: string;
}

const photo = (side: string) =>
  `data:image/svg+xml;base64,${Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" width="320" height="200"><rect width="320" height="200" rx="14" fill="#1f6f78"/><text x="24" y="48" fill="#fff" font-family="sans-serif" font-size="22">Cassa Veneta</text><text x="24" y="170" fill="#fff" font-family="sans-serif" font-size="18">${side}</text></svg>`,
  ).toString("base64")}`;

export const policies = perClinic((clinic) => {
  const today = startOfDay(clinic.wall());
  const seed: Policy[] = [
    {
      policy_subscriptionid: "P1",
      userid: "1001",
      insuranceid: "5",
      there: isPortal(clinic) ? ownName(clinic, "1", "insurances", "5") : undefined,
      holder: "Anna Rinaldi",
      number: "40028831",
      expires: today + 400 * DAY,
      front: photo("Front"),
      rear: photo("Back"),
    },
    {
      policy_subscriptionid: "P2",
      userid: "1001",
      insuranceid: "7",
      holder: "Anna Rinaldi",
      number: "AU-1188",
      expires: today - 30 * DAY,
      front: "",
      rear: "",
    },
    {
      policy_subscriptionid: "P3",
      userid: "1001",
      insuranceid: "7",
      holder: "Anna Rinaldi",
      number: "AU-2205",
      expires: today + 335 * DAY,
      front: "",
      rear: "",
    },
  ];
  return new Map(seed.map((one) => [one.policy_subscriptionid, one]));
});

export const isExpired = (clinic: Clinic, { expires }: Policy): boolean =>
  expires !== undefined && expires < startOfDay(clinic.wall());

/** A number that is typed by hand is believed; a stored card has to be good and complete. */
export const policyFits = (clinic: Clinic, userid: string, insurance: Insurance, number: string): boolean => {
  const stored = [...policies(clinic).values()].find(
    (one) => one.userid === userid && one.insuranceid === insurance.insuranceid && one.number === number,
  );
  return !stored || (!isExpired(clinic, stored) && (insurance.card?.photos !== 2 || stored.front !== ""));
};
