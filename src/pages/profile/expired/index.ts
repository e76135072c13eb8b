import { createKitView } from "../../../kit/index.ts";
import type { CreateScreen } from "../open-screen.ts";
import { createExpiredPasswordPage } from "./expired-password-page.tsx";

/**
 * Asks signed-in users to replace their expired password. With `enableOtpForExpiredPassword`, they also need a
 * verification code.
 */
export const index: CreateScreen<{ enableOtpForExpiredPassword?: boolean }> = (
  KIV,
  { enableOtpForExpiredPassword = false },
) => [createKitView(KIV, createExpiredPasswordPage(enableOtpForExpiredPassword)), "never ages"];
