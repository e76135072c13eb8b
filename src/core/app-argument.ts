import type { Kiv } from "./kiv.ts";

/** Templates and configured scripts call these helpers untyped: a forgotten application object must not go unnoticed. */
export function requireApp(
  KIV: Kiv | undefined | null,
  message = "The KIV parameter is mandatory",
): asserts KIV is Kiv {
  if (!KIV) throw new ReferenceError(message);
}
