import { mayManage, newPerson, people } from "../demo/people.ts";
import { ok, refusal } from "../kernel/answers.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, rest } from "../kernel/endpoint.ts";
import { text } from "../kernel/fields.ts";
import { documentOwner } from "./appointment-documents.ts";
import { appointments, numbered } from "./appointments-store.ts";
import { findHealthDocument } from "./health-store.ts";
import { signInAnswer } from "./sessions.ts";
import { openSession } from "./sessions-store.ts";
import { findToken, issueToken, spendToken, tokenReason } from "./tokens-store.ts";
import { deviceFields, profileFields, storeProfile } from "./user-record.ts";

const { calendarFile, documentContent, invoice, payReservation, payDocument, customButton, resourceCalendar } =
  tokenReason;

type Owner = (clinic: Clinic, entity_id: string, reason: number) => string | undefined;

/** Links can be made for these; a new kind of record adds itself with the way to find whose it is. */
const tokenEntities: Record<string, { reasons: number[]; owner: Owner }> = {
  Reservation: {
    reasons: [calendarFile, invoice, payReservation, customButton],
    owner: (clinic, id, reason) =>
      (reason === calendarFile ? numbered(clinic, id) : appointments(clinic).get(id))?.userid,
  },
  Download: {
    reasons: [documentContent, payDocument],
    owner: (clinic, id) => documentOwner(clinic, id) ?? findHealthDocument(clinic, id)?.episode.userid,
  },
  Resource: { reasons: [resourceCalendar], owner: (_clinic, id) => id },
};

const identityPage = (clinic: Clinic, params: Record<string, string>) =>
  ok({
    method: "get",
    url: `http://${clinic.host}/demo/identity`,
    params: Object.entries(params).map(([key, value]) => ({ key, value })),
  });

export const tokens: Endpoint[] = [
  rest("POST", "token", "signedIn", { accepts: "entity entity_id reason force" }, ({ clinic, person, data }) => {
    const entity = text(data.entity);
    const entity_id = text(data.entity_id);
    const reason = Number(data.reason);
    const kind = tokenEntities[entity];
    const owner = people(clinic).get(kind?.owner(clinic, entity_id, reason) ?? "");
    if (!kind?.reasons.includes(reason) || !owner || !mayManage(person, owner)) {
      throw refusal("We could not make this link for you.");
    }
    const { token, expiration } = issueToken(clinic, { entity, entity_id, reason, userid: person.id });
    return ok({ token, expiration });
  }),

  ...[tokenReason.signOnSession, tokenReason.newIdentity].map((reason) =>
    rest("GET", `token/${reason}/:id`, "unchecked", {}, ({ clinic, path }) => {
      const token = findToken(clinic, path.id ?? "", reason);
      if (!token) throw refusal("This link can no longer be used.");
      return ok({ entity_data: token.data });
    }),
  ),

  rest(
    "POST",
    "spid/users",
    "unchecked",
    { accepts: `tokenid ${profileFields} ${deviceFields} password registration_src __utmz onetime_user` },
    (call) => {
      const { clinic, data } = call;
      const token = findToken(clinic, text(data.tokenid), tokenReason.newIdentity);
      if (!token) throw refusal("This sign-on has expired. Please start again.");
      const person = newPerson(clinic.newId(), {
        is_spid_user: 1,
        password: clinic.newSecret(),
        created: clinic.unix(),
        validated: clinic.unix(),
        privacy_modified: clinic.unix(),
      });
      // What the identity provider vouches for wins over the form.
      storeProfile(clinic, person, { ...data, ...token.data });
      people(clinic).set(person.id, person);
      spendToken(clinic, token);
      return signInAnswer(call, person, openSession(clinic, person));
    },
  ),

  rest("GET", "sso/service_provider/saml2", "unchecked", { accepts: "idp" }, ({ clinic, data }) =>
    identityPage(clinic, { idp: text(data.idp), kind: "saml" }),
  ),

  rest(
    "GET",
    "sso/service_provider/spid",
    "unchecked",
    {
      accepts: "idp spid_origin_querystring spid_redirect_success_page spid_redirect_success_route from_app",
    },
    ({ clinic, data }) =>
      identityPage(clinic, {
        idp: text(data.idp),
        kind: "spid",
        query: decodeURIComponent(text(data.spid_origin_querystring)).replaceAll("{PERCENT}", "%"),
        page: text(data.spid_redirect_success_page),
        route: text(data.spid_redirect_success_route),
      }),
  ),
];

/** A key to finish the registration of somebody whom only the identity provider knows, and then to go on as asked. */
export const newIdentityToken = (clinic: Clinic, { page = "", route = "" } = {}): string =>
  issueToken(clinic, {
    entity: "User",
    entity_id: "",
    reason: tokenReason.newIdentity,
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
