/*
 * Names the page store type that the patients app holds.
 */
import type { PageStore } from "../../../core/session/store-factory.ts";

export type ConsoleStore = PageStore<object>;
