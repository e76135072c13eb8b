/*
 * Offers the summary page two actions, one for prescriptions and one for health records, built on
 * the store, loader setter and message function of the given context. Each action sets its loader,
 * asks the server, clears the loader and then hands the answer to a widget or to the in-app
 * browser. Failures end as messages to the doctor and not as rejections of the request.
 * Prescriptions printed or deleted in the memed widget are sent on to the server afterwards.
 */
import type { Id, ResponseEnvelope } from "../../../../core/envelope.ts";
import { t } from "../../../../phrases/translator.ts";
import { openWhenFound } from "../../../../services/late-window.ts";
import { isWebAddress } from "../../../../utilities/app-scheme.ts";
import type { SummaryContext } from "../operations.ts";
import {
  removePrescription,
  requestHealthRecordAddress,
  requestPrescriptionToken,
  storePrescription,
} from "../requests.ts";
import { openMemed } from "./memed.ts";
import { openNexodata } from "./nexodata.ts";
import { openOsigu } from "./osigu.ts";

/**
 * Holds the same names as the keys of openWidget below. A name added only here would open nothing
 * and show no message, so change both together.
 */
export const prescriptionProviders = ["memed", "osigu", "nexodata"];

export interface WidgetOperations {
  /** Opens the prescription service for the patient. */
  addPrescriptionScript(provider: string): Promise<void>;
  /** Opens the patient's health record at the service. */
  addEhrScript(provider: string): Promise<void>;
}

/**
 * Used as a catch handler: a rejected request becomes undefined, which the optional chaining after
 * it treats as not OK.
 */
const withoutAnswer = () => undefined;

export function widgetOperations({ KIV, store, set, tell, begin, isLeft }: SummaryContext): WidgetOperations {
  const reservation = () => store.getState().reservation.data;
  const wentWrong = () => tell("danger", t("Something went wrong."));

  /** Over another patient's page nobody would know whom the prescription is for. */
  const isWanted = () => !isLeft() && KIV.isLoggedIn();

  /** Keeps the appointment's files in step with what was printed and deleted at the service. */
  const syncMemedPrescription = async (
    { resourceid, resid }: ReturnType<typeof reservation>,
    token: string,
    prescription: Id,
    kind: "memedAddPrescription" | "memedRemovePrescription",
  ) => {
    // With this setting off, printing and deleting at the service leave the appointment's files
    // untouched.
    if (!KIV.config.isSettingOn("importPrescriptionsOnDossier")) return;
    const isAdded = kind === "memedAddPrescription";
    const outcome = begin();
    // Both functions are called with the same arguments, so the kind of event only decides which
    // one is sent.
    const send: typeof storePrescription = isAdded ? storePrescription : removePrescription;
    const answer = await send(KIV, resourceid ?? "", prescription, { resid: resid ?? "", token }).catch(withoutAnswer);
    set("PRESCRIPTION_LOADER", false);
    if (answer?.result === "OK") KIV.UploadDocument?.loadDocuments({ silent: true, id: "agenda" });
    else if (isAdded || answer?.exception !== "VELQUIN_DOWNLOAD_NOT_FOUND") {
      // Not reached when a deletion finds no stored file, since the wanted state already holds. A
      // failed addition always gets here, because the file would otherwise be missing unnoticed.
      outcome.tell({ type: "danger", msg: t("Something went wrong.") });
    }
  };

  const openMemedWidget = async (token: string) => {
    // Read once, before the widget opens, so that later print and delete events stay tied to the
    // patient it was opened for.
    const patient = reservation();
    KIV.TM.blockLoading();
    // Runs when the widget is hidden. It also clears the prescription loader, which the finally
    // block below leaves alone.
    const unblock = () => {
      KIV.TM.unblockLoading();
      set("PRESCRIPTION_LOADER", false);
    };
    try {
      await openMemed(KIV, {
        token,
        patient,
        isWanted,
        onHide: unblock,
        onPrinted: (id) => void syncMemedPrescription(patient, token, id, "memedAddPrescription"),
        onDeleted: (id) => void syncMemedPrescription(patient, token, id, "memedRemovePrescription"),
      });
    } finally {
      KIV.TM.unblockLoading();
    }
  };

  const openWidget: Record<string, (token: string) => void | Promise<void>> = {
    memed: openMemedWidget,
    osigu: (licence) => openOsigu(KIV, licence, reservation(), isWanted),
    nexodata: (address) => openNexodata(KIV, address, reservation()),
  };

  /** The answer's value; of anything else the person has been told. */
  const accepted = <Value>(answer: ResponseEnvelope<Value> | undefined): Value | undefined => {
    // For a result OK with a token, the caller receives the object holding that token. For another
    // result the server's own message is shown and the caller receives undefined.
    if (answer?.result === "OK") return answer.return;
    if (answer) tell("danger", answer.msg);
    return undefined;
  };

  return {
    async addPrescriptionScript(provider) {
      const { resourceid, resid } = reservation();
      set("PRESCRIPTION_LOADER", true);
      const named = provider === "nexodata" ? (resid ?? undefined) : undefined;
      const answer = await requestPrescriptionToken(KIV, resourceid ?? "", named).catch(withoutAnswer);
      set("PRESCRIPTION_LOADER", false);
      const token = accepted(answer)?.token;
      // The doctor may have left during the request, so this is tested after the await. A missing
      // token needs no message here.
      if (token === undefined || !isWanted()) return;
      try {
        await openWidget[provider]?.(token);
      } catch (failure) {
        KIV.log(failure);
        tell("danger", t("KIV Prescription Service Missing"));
      }
    },

    async addEhrScript(provider) {
      const { resourceid, memberid } = reservation();
      set("EHR_LOADER", true);
      const find = async () => {
        const answer = await requestHealthRecordAddress(KIV, resourceid ?? "", memberid ?? "").catch(withoutAnswer);
        set("EHR_LOADER", false);
        const address = accepted(answer)?.redirection_url;
        // Two conditions must hold: with osigu and a web address the address is returned, while an
        // OK answer for memed ends in the general error message.
        if (provider === "osigu" && isWebAddress(address)) return address;
        if (answer?.result === "OK") wentWrong();
        return undefined;
      };
      // The lookup is passed as a function and not awaited here, so openWhenFound controls when it
      // runs. Returning undefined means that there is no address to open.
      await openWhenFound(KIV, find, (address) => KIV.bridge.inAppBrowser.open(address, "_blank"));
    },
  };
}
