/*
 * Connects the appointment summary to external prescription and health record services. For a
 * prescription it requests a token, checks that the doctor is still on the page, and passes the
 * token to the opener registered for the provider. For a health record it requests an address and
 * has it opened once it is known. Both read the reservation from the store and switch a loader
 * flag there around the request. Rejected requests are turned into undefined, so the code after
 * them still runs and clears the loader.
 */
import type { Id, ResponseEnvelope } from "../../../../core/platform-data.ts";
import { openUrlWhenReady } from "../../../../services/open-url-when-ready.ts";
import { t } from "../../../../translations/translator.ts";
import { isWebUrl } from "../../../../utilities/url-checks.ts";
import { deletePrescription, requestHealthRecordUrl, requestPrescriptionToken, savePrescription } from "../requests.ts";
import type { SummaryDependencies } from "../summary-operations.ts";
import { openMemed } from "./memed.ts";
import { openNexodata } from "./nexodata.ts";
import { openOsigu } from "./osigu.ts";

export interface ExternalServiceOperations {
  /** Opens the prescription service for the patient. */
  addPrescriptionScript(provider: string): Promise<void>;
  /** Opens the patient's health record on the website of the external service. */
  addEhrScript(provider: string): Promise<void>;
}

const returnUndefined = () => undefined;

export function createExternalServiceOperations({
  KIV,
  store,
  set,
  notify,
  getRequestContext,
  isPageLeft,
}: SummaryDependencies): ExternalServiceOperations {
  // Reads the store on each call, so a caller that needs the same patient across an await must
  // keep the result.
  const getReservation = () => store.getState().reservation.data;
  const notifyError = () => notify("danger", t("Something went wrong."));

  /**
   * Returns false after the doctor has left the page or signed out, so that the prescription does not open over another
   * patient's page.
   */
  const isStillNeeded = () => !isPageLeft() && KIV.isLoggedIn();

  /**
   * Adds a prescription that the doctor has printed to the appointment's documents, or deletes it there if the doctor
   * has deleted it at the service.
   */
  const syncMemedPrescription = async (
    { resourceid, resid }: ReturnType<typeof getReservation>,
    token: string,
    prescription: Id,
    kind: "memedAddPrescription" | "memedRemovePrescription",
  ) => {
    if (!KIV.config.isSettingOn("importPrescriptionsOnDossier")) return;
    const isAdded = kind === "memedAddPrescription";
    // Taken before the request is awaited, so the error message below belongs to the context in
    // which the request began.
    const requestContext = getRequestContext();
    const send: typeof savePrescription = isAdded ? savePrescription : deletePrescription;
    const response = await send(KIV, resourceid ?? "", prescription, { resid: resid ?? "", token }).catch(
      returnUndefined,
    );
    set("PRESCRIPTION_LOADER", false);
    // A deletion answered with VELQUIN_DOWNLOAD_NOT_FOUND stays silent, because the document is
    // already absent. The same exception on an addition is reported, and so is a rejected request
    // of either kind, whose response is undefined.
    if (response?.result === "OK") KIV.UploadDocument?.loadDocuments({ silent: true, id: "agenda" });
    else if (isAdded || response?.exception !== "VELQUIN_DOWNLOAD_NOT_FOUND") {
      requestContext.notify({ type: "danger", msg: t("Something went wrong.") });
    }
  };

  const openMemedWidget = async (token: string) => {
    // Kept for the whole life of the widget: a prescription printed later is filed under this
    // reservation, even if the store has since changed.
    const patient = getReservation();
    KIV.TM.blockLoading();
    const unblock = () => {
      KIV.TM.unblockLoading();
      set("PRESCRIPTION_LOADER", false);
    };
    try {
      await openMemed(KIV, {
        token,
        patient,
        isStillNeeded,
        onHide: unblock,
        onPrinted: (id) => void syncMemedPrescription(patient, token, id, "memedAddPrescription"),
        onDeleted: (id) => void syncMemedPrescription(patient, token, id, "memedRemovePrescription"),
      });
    } finally {
      // Runs when the widget has opened, when opening was abandoned and when it failed, so the
      // page does not stay blocked. The onHide callback unblocks again when the window closes.
      KIV.TM.unblockLoading();
    }
  };

  // The token means something different for each provider: an access token for memed, the doctor's
  // licence number for osigu and the page's address for nexodata.
  const widgetOpeners: Record<string, (token: string) => void | Promise<void>> = {
    memed: openMemedWidget,
    osigu: (licence) => openOsigu(KIV, licence, getReservation(), isStillNeeded),
    nexodata: (url) => openNexodata(KIV, url, getReservation()),
  };

  /** Returns the value of a successful response. Otherwise shows the error and returns undefined. */
  const getValueOrNotify = <Value>(response: ResponseEnvelope<Value> | undefined): Value | undefined => {
    if (response?.result === "OK") return response.return;
    if (response) notify("danger", response.msg);
    return undefined;
  };

  return {
    async addPrescriptionScript(provider) {
      const { resourceid, resid } = getReservation();
      set("PRESCRIPTION_LOADER", true);
      // Only nexodata's request names the appointment; for the others the argument is undefined.
      const reservationId = provider === "nexodata" ? (resid ?? undefined) : undefined;
      const response = await requestPrescriptionToken(KIV, resourceid ?? "", reservationId).catch(returnUndefined);
      set("PRESCRIPTION_LOADER", false);
      const token = getValueOrNotify(response)?.token;
      if (token === undefined || !isStillNeeded()) return;
      try {
        // A provider without an entry opens nothing and raises no error. Awaiting inside the try
        // catches both a synchronous throw, as from openNexodata, and a rejected promise.
        await widgetOpeners[provider]?.(token);
      } catch (error) {
        KIV.log(error);
        notify("danger", t("KIV Prescription Service Missing"));
      }
    },

    async addEhrScript(provider) {
      const { resourceid, memberid } = getReservation();
      set("EHR_LOADER", true);
      const fetchUrl = async () => {
        const response = await requestHealthRecordUrl(KIV, resourceid ?? "", memberid ?? "").catch(returnUndefined);
        set("EHR_LOADER", false);
        const url = getValueOrNotify(response)?.redirection_url;
        if (provider === "osigu" && isWebUrl(url)) return url;
        // Covers an OK answer that gives no usable address, or one for a provider other than
        // osigu. An answer with another result was already reported by getValueOrNotify, so it is
        // not reported twice.
        if (response?.result === "OK") notifyError();
        return undefined;
      };
      await openUrlWhenReady(KIV, fetchUrl, (url) => KIV.bridge.inAppBrowser.open(url, "_blank"));
    },
  };
}
