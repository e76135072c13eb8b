/*
 * Renders the password hook with a fake platform and tests what it reports for a text that
 * consists only of blanks.
 */
import { act, renderHook } from "@testing-library/react";
import type { ReactNode } from "react";
import { expect, it, vi } from "vitest";
import { fakeKiv } from "../../../core/testing.ts";
import { KivProvider } from "../../../kit/kiv-context.ts";
import { useNewPassword } from "./use-new-password.ts";

it.each([
  ["accepted if the password is optional", true, undefined],
  ["an error if the password is required", false, "Kiv Password Missing"],
])("blanks count as a missing password, which is %s", async (_, isOptional, expectedProblem) => {
  // The platform would refuse the text, so the optional case cannot pass merely because the
  // password was found strong.
  const ajaxRest = vi.fn().mockResolvedValue({ result: "ERROR", return: { min_length: 8 } });
  const KIV = fakeKiv({ config: { getInstanceConfig: () => ({ patient: { min_length: 8 } }) }, ajaxRest });
  const wrapper = ({ children }: { children: ReactNode }) => <KivProvider value={KIV}>{children}</KivProvider>;
  const { result } = renderHook(() => useNewPassword({ role: "patient", isOptional }), { wrapper });
  act(() => result.current.change(" "));
  // The asynchronous `act` applies state updates that happen while the error is determined.
  expect(await act(() => result.current.getError())).toBe(expectedProblem);
});
