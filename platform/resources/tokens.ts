/*
 * Issues and redeems the tokens behind links, and handles sign-on through an identity provider. A
 * signed-in person gets a link token only for a record whose owner that person may manage. For a
 * new visitor, createIdentityRegistrationToken stores identity data in a token, a token endpoint
 * hands them out, and spid/users turns the same token into an account and a session. Tokens live
 * in a shared store, where findToken ignores those that have expired or were issued for another
 * reason.
 */
import { createPerson, mayManage, people } from "../demo/people.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { offersConvention } from "../kernel/conventions.ts";
import { type Endpoint, rest } from "../kernel/endpoint.ts";
import { toText } from "../kernel/fields.ts";
import { ok, refusal } from "../kernel/responses.ts";
import { findAppointmentDocumentOwnerId } from "./appointment-documents.ts";
import { appointments, findAppointmentByLocalId } from "./appointments-store.ts";
import { findHealthDocument } from "./episode-record.ts";
import { createSignInResponse } from "./sessions.ts";
import { openSession } from "./sessions-store.ts";
import { deleteToken, findToken, issueToken, tokenReasons } from "./tokens-store.ts";
import { deviceFieldNames, profileFields, updateProfile } from "./user-record.ts";

const {
  calendarFile: calendarFileReason,
  documentContent: documentContentReason,
  invoice,
  payReservation: payReservationReason,
  payDocument,
  customButton: customButtonReason,
  resourceCalendar: resourceCalendarReason,
} = tokenReasons;

type FindOwnerId = (clinic: Clinic, entity_id: string, reason: number) => string | undefined;

/**
 * Types of records for which links can be created. `findOwnerId` returns the id of the person to whom the record
 * belongs.
 */
const linkableRecordTypes: Record<string, { reasons: number[]; findOwnerId: FindOwnerId }> = {
  Reservation: {
    reasons: [calendarFileReason, invoice, payReservationReason, customButtonReason],
    // Calendar links carry the appointment's local id, the other reasons its key in the
    // appointments map.
    findOwnerId: (clinic, id, reason) =>
      (reason === calendarFileReason ? findAppointmentByLocalId(clinic, id) : appointments(clinic).get(id))?.userid,
  },
  Download: {
    reasons: [documentContentReason, payDocument],
    // Looks among the appointment documents first and tries the health documents only if no owner
    // is found there.
    findOwnerId: (clinic, id) =>
      findAppointmentDocumentOwnerId(clinic, id) ?? findHealthDocument(clinic, id)?.episode.userid,
  },
  Resource: { reasons: [resourceCalendarReason], findOwnerId: (_clinic, id) => id },
};

/**
 * Does not redirect by itself: it returns a description of the request, with its parameters as a
 * list of key and value pairs.
 */
const createIdentityRedirect = (clinic: Clinic, params: Record<string, string>) =>
  ok({
    method: "get",
    url: `http://${clinic.host}/demo/identity`,
    params: Object.entries(params).map(([key, value]) => ({ key, value })),
  });

export const tokenEndpoints: Endpoint[] = [
  rest(
    "POST",
    "token",
    "signedIn",
    { accepts: "entity entity_id reason force", convention: "accessTokens" },
    ({ clinic, person, data }) => {
      const entity = toText(data.entity);
      const entity_id = toText(data.entity_id);
      const reason = Number(data.reason);
      const entityType = linkableRecordTypes[entity];
      const owner = people(clinic).get(entityType?.findOwnerId(clinic, entity_id, reason) ?? "");
      // An unknown entity, a reason that its type does not allow, a missing owner and a lack of
      // permission all get the same refusal.
      if (!entityType?.reasons.includes(reason) || !owner || !mayManage(person, owner)) {
        throw refusal("We could not make this link for you.");
      }
      // The token records who asked for the link, which may be a different person from the
      // record's owner.
      const { token, expiration } = issueToken(clinic, { entity, entity_id, reason, userid: person.id });
      return ok({ token, expiration });
    },
  ),

  ...[tokenReasons.signOnSession, tokenReasons.newIdentity].map((reason) =>
    rest("GET", `token/${reason}/:id`, "unchecked", {}, ({ clinic, path }) => {
      const token = findToken(clinic, path.id ?? "", reason);
      if (!token || token.isDataSent) throw refusal("This link can no longer be used.");
      // Marks the stored token itself. Identity data are sent once unless the clinic offers the
      // convention, while data for signOnSession can be read until the token expires. The mark
      // does not block spid/users, which does not check it, so the registration can still follow.
      token.isDataSent = reason === tokenReasons.newIdentity && !offersConvention(clinic, "repeatedIdentityData");
      return ok({ entity_data: token.data });
    }),
  ),

  rest(
    "POST",
    "spid/users",
    "unchecked",
    { accepts: `tokenid ${profileFields} ${deviceFieldNames} password registration_src __utmz onetime_user` },
    (call) => {
      const { clinic, data } = call;
      const token = findToken(clinic, toText(data.tokenid), tokenReasons.newIdentity);
      if (!token) throw refusal("This sign-on has expired. Please start again.");
      // The password is a new secret, and one sent with the form is not used: updateProfile copies
      // only the names in profileFields, which also leaves out the page and route in the token's
      // data.
      const person = createPerson(clinic.newId(), {
        is_spid_user: 1,
        password: clinic.newSecret(),
        created: clinic.unixSeconds(),
        validated: clinic.unixSeconds(),
        privacy_modified: clinic.unixSeconds(),
      });
      // The identity provider's verified data override those in the form.
      updateProfile(clinic, person, { ...data, ...token.data });
      people(clinic).set(person.id, person);
      // Comes after the account is stored, so a failure before this leaves the token usable, while
      // a second registration with it is refused.
      deleteToken(clinic, token);
      return createSignInResponse(call, person, openSession(clinic, person));
    },
  ),

  rest("GET", "sso/service_provider/saml2", "unchecked", { accepts: "idp" }, ({ clinic, data }) =>
    createIdentityRedirect(clinic, { idp: toText(data.idp), kind: "saml" }),
  ),

  rest(
    "GET",
    "sso/service_provider/spid",
    "unchecked",
    {
      accepts: "idp spid_origin_querystring spid_redirect_success_page spid_redirect_success_route from_app",
    },
    ({ clinic, data }) =>
      createIdentityRedirect(clinic, {
        idp: toText(data.idp),
        kind: "spid",
        query: decodeURIComponent(toText(data.spid_origin_querystring)).replaceAll("{PERCENT}", "%"),
        page: toText(data.spid_redirect_success_page),
        route: toText(data.spid_redirect_success_route),
      }),
  ),
];

/**
 * Creates a token for a visitor who has signed in with the identity provider, but has no account at the clinic. The app
 * uses the token to complete the registration, and then shows the requested page.
 */
export const createIdentityRegistrationToken = (clinic: Clinic, { page = "", route = "" } = {}): string =>
  issueToken(clinic, {
    entity: "User",
    entity_id: "",
    reason: tokenReasons.newIdentity,
    userid: "",
    data: {
      fname: "Sara",
      lname: "Zanetti",
      gender: "F",
      birthday: clinic.date(Date.UTC(1988, 4, 21) / 1000),
      idtype: "1",
      idnumber: "ZNTSRA88E61L781R",
      force_page: page,
      force_route: route,
    },
  }).token;
