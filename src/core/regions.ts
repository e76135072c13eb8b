/*
 * Declares how the app's regions are made from its `Kiv`.
 */
import type { Kiv, Regions } from "./kiv.ts";

export declare function createRegions(KIV: Kiv): Regions;
