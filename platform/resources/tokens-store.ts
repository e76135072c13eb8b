import { type Clinic, defineClinicState } from "../kernel/clinic.ts";

/** A token in a link, for example to a calendar file, a payment page or a sign-in that began on another site. */
export interface Token {
  token: string;
  entity: string;
  entity_id: string;
  reason: number;
  userid: string;
  expiration: number;
  data: Record<string, unknown>;
  /** The data were sent, and this platform does not send them again. */
  isDataSent?: boolean;
}

const tokens = defineClinicState(() => new Map<string, Token>());

export const issueToken = (clinic: Clinic, fields: Omit<Token, "token" | "expiration" | "data"> & Partial<Token>) => {
  const token: Token = { token: clinic.newSecret(), expiration: clinic.unixSeconds() + 3600, data: {}, ...fields };
  tokens(clinic).set(token.token, token);
  return token;
};

export const findToken = (clinic: Clinic, token: string, ...reasons: number[]): Token | undefined => {
  const storedToken = tokens(clinic).get(token);
  return storedToken && reasons.includes(storedToken.reason) && storedToken.expiration > clinic.unixSeconds()
    ? storedToken
    : undefined;
};

export const deleteToken = (clinic: Clinic, { token }: Token): void => {
  tokens(clinic).delete(token);
};

/** The platform's numbers for the purposes of tokens. */
export const tokenReasons = {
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
