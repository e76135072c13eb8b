import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { kitView, UiText } from "../../../kit/index.ts";

export function showSummary(KIV: Kiv, resid: Id): void {
  KIV.mainRegion.show(kitView(KIV, <UiText>{resid}</UiText>));
}
