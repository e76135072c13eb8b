import { createKitView } from "../../../kit/index.ts";
import type { CreateScreen } from "../open-screen.ts";
import { createExpiredPasswordPage } from "./expired-password-page.tsx";

/** With `enableOtpForExpiredPassword`, the user also needs a verification code. */
export const index: CreateScreen<{ enableOtpForExpiredPassword?: boolean }> = (
  KIV,
  { enableOtpForExpiredPassword = false },
) => [createKitView(KIV, createExpiredPasswordPage(enableOtpForExpiredPassword)), "never ages"];
