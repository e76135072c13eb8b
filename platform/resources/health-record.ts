/*
 * Serves health episodes and single documents to signed-in users, and notes when a sync, a
 * document or a file transfer was asked for. The list checks the requested person, while the
 * document routes start from the document and check its owner. The times of these requests are
 * stored with `??=` and later compared with the clinic's clock, so syncs and transfers finish
 * without a background job.
 */
import { type HealthEpisode, healthEpisodes } from "../demo/health-records.ts";
import { mayManage, people } from "../demo/people.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, rest, type SignedInCall } from "../kernel/endpoint.ts";
import { isFlagOn, toText } from "../kernel/fields.ts";
import { ok, okList, refusal } from "../kernel/responses.ts";
import { returnUrlParameterNames, startPayment } from "../providers/payment-endpoints.ts";
import { createDocumentRecord, createEpisodeRecord, findHealthDocument } from "./episode-record.ts";

/** Returns the person whose health record is requested. Throws a refusal if the user may not read it. */
const requireHealthRecordOwner = ({ clinic, person, data }: SignedInCall) => {
  const owner = people(clinic).get(toText(data.userid) || person.id);
  // The owner's own denial of consent closes the record even to people who may manage the owner.
  if (!owner || !mayManage(person, owner) || isFlagOn(owner.results_privacy_denied)) {
    throw refusal("You cannot open this health record.");
  }
  return owner;
};

/**
 * Returns the document whose id is in the path, with its episode. Throws a refusal if the user may not see the
 * document, or if it does not belong to the person in the request's `userid`.
 */
export const requireHealthDocument = (call: SignedInCall) => {
  const match = findHealthDocument(call.clinic, call.path.id ?? "");
  const owner = people(call.clinic).get(match?.episode.userid ?? "");
  // `userid` is optional, but if it is sent, it must name the document's owner.
  const isRequestedPerson = !call.data.userid || toText(call.data.userid) === owner?.id;
  if (!match || !owner || !isRequestedPerson || !mayManage(call.person, owner))
    throw refusal("We could not find this document.");
  return match;
};

/**
 * Episodes without `arrivesWithSync` are visible at once. The others appear 15 seconds after the
 * sync request, so a request at second 1000 shows them from 1015. Without a request the sum is
 * `NaN`, the comparison fails and they stay hidden.
 */
const isEpisodeSynchronised = (clinic: Clinic, { arrivesWithSync, userid }: HealthEpisode) => {
  const syncRequestedAt = Number(people(clinic).get(userid)?.dossier_sync_asked ?? Number.NaN);
  return !arrivesWithSync || syncRequestedAt + 15 <= clinic.unixSeconds();
};

/** Endpoints for episodes, which contain documents, and for single documents. */
export const healthRecordEndpoints: Endpoint[] = [
  rest("GET", "episodes", "signedIn", { accepts: "userid forceSync" }, (call) => {
    const { clinic, data, lang, session } = call;
    const owner = requireHealthRecordOwner(call);
    if (isFlagOn(clinic.settings.dossierOTPVerification) && !session.isHealthRecordUnlocked) {
      throw refusal("Please enter the code that we send you.", "VELQUIN_DOSSIER_OTP_NOT_VERIFIED");
    }
    // Keeps the first request's time. If each poll with `forceSync` set it anew, the 15 seconds
    // would never pass.
    if (isFlagOn(data.forceSync)) owner.dossier_sync_asked ??= clinic.unixSeconds();
    const episodes = healthEpisodes(clinic).filter(
      (episode) => episode.userid === owner.id && isEpisodeSynchronised(clinic, episode),
    );
    return okList(episodes.map((episode) => createEpisodeRecord(clinic, episode, lang)));
  }),

  rest(
    "POST",
    "episodes/:episodeid/downloads/:id/_request",
    "signedIn",
    { query: "userid", accepts: "userid" },
    (call) => {
      const { document } = requireHealthDocument(call);
      if (document.state !== "onRequest") throw refusal("This document cannot be asked for.");
      document.demanded ??= call.clinic.unixSeconds();
      return ok();
    },
  ),

  rest("GET", "downloads/:id", "signedIn", { accepts: `userid ${returnUrlParameterNames}` }, (call) => {
    const { episode, document } = requireHealthDocument(call);
    // Starts a payment only for documents in the state `toPay`; otherwise `false` is spread, which
    // adds nothing. The payment's fields come last and replace fields of the same name.
    return ok({
      ...createDocumentRecord(call.clinic, episode, document),
      ...(document.state === "toPay" && startPayment(call, "downloads", document.downloadid)),
    });
  }),

  rest("POST", "downloads/:id/_retrieve", "signedIn", { query: "userid", accepts: "episodeid" }, (call) => {
    const { document } = requireHealthDocument(call);
    // Starts the transfer clock. The document's `url` stays empty until `fetchSeconds` have
    // passed, and a repeated call does not restart the wait.
    document.fetchStarted ??= call.clinic.unixSeconds();
    return ok();
  }),
];
