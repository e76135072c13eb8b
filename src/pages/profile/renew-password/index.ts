import { createKitView } from "../../../kit/index.ts";
import type { CreateScreen } from "../open-screen.ts";
import { createRenewPasswordPage } from "./renew-password-page.tsx";

/** Lets users replace an expired password without signing in. They have to type the old one. */
export const index: CreateScreen<{ id: string }> = (KIV, { id }) => [
  createKitView(KIV, createRenewPasswordPage(id)),
  "never ages",
];
