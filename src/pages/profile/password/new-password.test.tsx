import { act, renderHook } from "@testing-library/react";
import type { ReactNode } from "react";
import { expect, it, vi } from "vitest";
import { fakeKiv } from "../../../core/testing.ts";
import { KivProvider } from "../../../kit/kiv-context.ts";
import { useNewPassword } from "./use-new-password.ts";

it.each([
  [true, undefined],
  [false, "Kiv Password Missing"],
])(
  "treats blanks as no password, which is an error unless the password is optional (%s)",
  async (isOptional, expectedProblem) => {
    const ajaxRest = vi.fn().mockResolvedValue({ result: "ERROR", return: { min_length: 8 } });
    const KIV = fakeKiv({ config: { getInstanceConfig: () => ({ patient: { min_length: 8 } }) }, ajaxRest });
    const wrapper = ({ children }: { children: ReactNode }) => <KivProvider value={KIV}>{children}</KivProvider>;
    const { result } = renderHook(() => useNewPassword({ role: "patient", isOptional }), { wrapper });
    act(() => result.current.change(" "));
    expect(await act(() => result.current.getError())).toBe(expectedProblem);
  },
);
