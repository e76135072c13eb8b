import type { SignInParameters } from "../sign-in/sign-in-template-data.ts";

/** Returns the ids of the messages about a new password that are shown above the sign-in form. */
export function getSentPasswordMessageIds({ status, media, attempt }: SignInParameters): string[] {
  const attemptNumber = Number(attempt || 0);
  if (status === "duplicates") return [];
  if (status === "waiting") {
    if (attemptNumber <= 1) return ["forgot-first-waiting-attempt"];
    return attemptNumber === 2 ? ["forgot-second-waiting-attempt"] : [];
  }
  if (media === "email") return [attemptNumber === 3 ? "forgot-third-attempt" : "forgot-email-attempt"];
  if (media !== "sms") return [];
  if (attemptNumber === 1) {
    return status === "register"
      ? ["forgot-first-attempt-registration", "forgot-first-attempt"]
      : ["forgot-first-attempt"];
  }
  return attemptNumber === 2 ? ["forgot-second-attempt"] : [];
}
