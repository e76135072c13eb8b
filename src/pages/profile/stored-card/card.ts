import type { StoredPayment, UserFields } from "../../../records/user.ts";
import { empty } from "../../../utilities/emptiness.ts";

/** The platform writes "no card" in several ways, an empty list among them. */
export const storedCard = ({ user_payment }: UserFields): StoredPayment | undefined =>
  empty(user_payment) ? undefined : (user_payment ?? undefined);
