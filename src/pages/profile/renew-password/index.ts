import { kitView } from "../../../kit/index.ts";
import type { Screen } from "../screen.ts";
import { renewPasswordPage } from "./page.tsx";

/** For somebody who cannot sign in because the password has expired, and knows the old one. */
export const index: Screen<{ id: string }> = (KIV, { id }) => [kitView(KIV, renewPasswordPage(id)), "never ages"];
