import type { Kiv } from "../../core/kiv.ts";
import type { PrescriptionSearch } from "../../records/prescription-search.ts";
import { askPrescribed } from "../../records/prescription-services.ts";
import { heard } from "../../shell/form-request.ts";

/** The services that an electronic prescription covers. Without a value the person has been told why. */
export const findPrescribed = (KIV: Kiv, search: PrescriptionSearch) => heard(KIV, askPrescribed(KIV, search));
