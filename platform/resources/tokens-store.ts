import { type Clinic, perClinic } from "../kernel/clinic.ts";

/** One-time keys in links: to a calendar file, a payment page, a sign-in that began elsewhere. */
export interface Token {
  token: string;
  entity: string;
  entity_id: string;
  reason: number;
  userid: string;
  expiration: number;
  data: Record<string, unknown>;
}

const tokens = perClinic(() => new Map<string, Token>());

export const issueToken = (clinic: Clinic, fields: Omit<Token, "token" | "expiration" | "data"> & Partial<Token>) => {
  const token: Token = { token: clinic.newSecret(), expiration: clinic.unix() + 3600, data: {}, ...fields };
  tokens(clinic).set(token.token, token);
  return token;
};

export const findToken = (clinic: Clinic, token: string, ...reasons: number[]): Token | undefined => {
  const known = tokens(clinic).get(token);
  return known && reasons.includes(known.reason) && known.expiration > clinic.unix() ? known : undefined;
};

export const spendToken = (clinic: Clinic, { token }: Token): void => {
  tokens(clinic).delete(token);
};

/** Reasons as numbered by the platform. */
export const tokenReason = {
  calendarFile: 3,
  resourceCalendar: 8,
  documentContent: 11,
  invoice: 12,
  payReservation: 21,
  payDocument: 22,
  customButton: 24,
  newIdentity: 27,
  signOnSession: 29,
  oneTimeSignIn: 30,
  secondaryContact: 31,
} as const;
