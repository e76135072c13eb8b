import { createKitView } from "../../../kit/index.ts";
import type { CreateScreen } from "../open-screen.ts";
import { createRenewPasswordPage } from "./renew-password-page.tsx";

/** For users who cannot sign in because their password has expired, but who know the old one. */
export const index: CreateScreen<{ id: string }> = (KIV, { id }) => [
  createKitView(KIV, createRenewPasswordPage(id)),
  "never ages",
];
