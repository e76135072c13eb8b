/*
 * Puts a page into the main region whose sole content is the given id, wrapped as text of the kit.
 */
import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { kitView, UiText } from "../../../kit/index.ts";
import type { PatientsApp } from "../module.ts";

export interface PrintOptions {
  querystring: string;
  id: Id;
  userid?: Id | null;
}

export function showPrintPage(KIV: Kiv, _app: PatientsApp, { id }: PrintOptions): void {
  KIV.mainRegion.show(kitView(KIV, <UiText>{id}</UiText>));
}
