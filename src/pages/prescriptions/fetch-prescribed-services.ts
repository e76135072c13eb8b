import type { Kiv } from "../../core/kiv.ts";
import { fetchPrescribedServices as requestPrescribedServices } from "../../records/prescription-requests.ts";
import type { PrescriptionSearch } from "../../records/prescription-search.ts";
import { awaitCheckedResponse } from "../../shell/form-request.ts";

/**
 * Fetches the services of an electronic prescription. Resolves without a value if the user has seen an error already.
 */
export const tryFetchPrescribedServices = (KIV: Kiv, search: PrescriptionSearch) =>
  awaitCheckedResponse(KIV, requestPrescribedServices(KIV, search));
