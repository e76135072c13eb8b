import { kitView } from "../../../kit/index.ts";
import type { Screen } from "../screen.ts";
import { expiredPasswordPage } from "./page.tsx";

/** With `enableOtpForExpiredPassword` the new password takes a code as well. */
export const index: Screen<{ enableOtpForExpiredPassword?: boolean }> = (
  KIV,
  { enableOtpForExpiredPassword = false },
) => [kitView(KIV, expiredPasswordPage(enableOtpForExpiredPassword)), "never ages"];
