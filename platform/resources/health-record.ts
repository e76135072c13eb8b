import { type HealthEpisode, healthRecords } from "../demo/health-records.ts";
import { mayManage, people } from "../demo/people.ts";
import { found, ok, refusal } from "../kernel/answers.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, rest, type SignedInCall } from "../kernel/endpoint.ts";
import { flag, text } from "../kernel/fields.ts";
import { paymentFor, returnParameters } from "../providers/pay.ts";
import { documentRecord, episodeRecord, findHealthDocument } from "./health-store.ts";

/** The person whose record is asked for, when the caller may read it. */
const recordOwner = ({ clinic, person, data }: SignedInCall) => {
  const owner = people(clinic).get(text(data.userid) || person.id);
  if (!owner || !mayManage(person, owner) || flag(owner.results_privacy_denied)) {
    throw refusal("You cannot open this health record.");
  }
  return owner;
};

/** A document of that person; somebody else's is as good as none. */
export const namedDocument = (call: SignedInCall) => {
  const known = findHealthDocument(call.clinic, call.path.id ?? "");
  const owner = people(call.clinic).get(known?.episode.userid ?? "");
  const isAsked = !call.data.userid || text(call.data.userid) === owner?.id;
  if (!known || !owner || !isAsked || !mayManage(call.person, owner)) throw refusal("We could not find this document.");
  return known;
};

const isShown = (clinic: Clinic, { isAwaited, userid }: HealthEpisode) => {
  const asked = Number(people(clinic).get(userid)?.dossier_sync_asked ?? Number.NaN);
  return !isAwaited || asked + 15 <= clinic.unix();
};

/** Visits with their documents, and single documents. */
export const healthRecord: Endpoint[] = [
  rest("GET", "episodes", "signedIn", { accepts: "userid forceSync" }, (call) => {
    const { clinic, data, lang, session } = call;
    const owner = recordOwner(call);
    if (flag(clinic.settings.dossierOTPVerification) && !session.hasHealthCode) {
      throw refusal("Please enter the code that we send you.", "VELQUIN_DOSSIER_OTP_NOT_VERIFIED");
    }
    if (flag(data.forceSync)) owner.dossier_sync_asked ??= clinic.unix();
    const own = healthRecords(clinic).filter((episode) => episode.userid === owner.id && isShown(clinic, episode));
    return found(own.map((episode) => episodeRecord(clinic, episode, lang)));
  }),

  rest(
    "POST",
    "episodes/:episodeid/downloads/:id/_request",
    "signedIn",
    { query: "userid", accepts: "userid" },
    (call) => {
      const { document } = namedDocument(call);
      if (document.state !== "onRequest") throw refusal("This document cannot be asked for.");
      document.demanded ??= call.clinic.unix();
      return ok();
    },
  ),

  rest("GET", "downloads/:id", "signedIn", { accepts: `userid ${returnParameters}` }, (call) => {
    const { episode, document } = namedDocument(call);
    return ok({
      ...documentRecord(call.clinic, episode, document),
      ...(document.state === "toPay" && paymentFor(call, "downloads", document.downloadid)),
    });
  }),

  rest("POST", "downloads/:id/_retrieve", "signedIn", { query: "userid", accepts: "episodeid" }, (call) => {
    const { document } = namedDocument(call);
    document.fetchedSince ??= call.clinic.unix();
    return ok();
  }),
];
