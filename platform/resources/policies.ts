/*
 * Lets signed-in people list, add, change and delete insurance cards for themselves and for those
 * they may manage. Requests that name a person go through `managedUser`, and requests that name a
 * card go through `namedPolicy`; both throw before any card is read out or changed. The cards live
 * in the clinic's `policies` map, while the insurer's title and card requirements come from the
 * catalogue at each request.
 */
import { catalogue } from "../demo/catalogue.ts";
import { mayManage, people } from "../demo/people.ts";
import { found, ok, refusal } from "../kernel/answers.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, rest, type SignedInCall } from "../kernel/endpoint.ts";
import { type Fields, text } from "../kernel/fields.ts";
import { parseDate } from "../kernel/time.ts";
import { isExpired, type Policy, policies } from "./policies-store.ts";

const insurerOf = (clinic: Clinic, insuranceid: string) =>
  catalogue(clinic).insurances.find((one) => one.insuranceid === insuranceid);

/**
 * In a portal, `there` replaces the id and title in the response only; the filters below still
 * compare the stored `insuranceid`. The photos appear as file names, and their content comes from
 * the two image endpoints.
 */
const policyRecord = (clinic: Clinic, policy: Policy): Fields => {
  const insurer = insurerOf(clinic, policy.insuranceid);
  const { policy_subscriptionid, userid, insuranceid, there, holder, number } = policy;
  return {
    policy_subscriptionid,
    userid,
    insuranceid: there?.id ?? insuranceid,
    insurance_title: there?.title ?? insurer?.insurance_title ?? "",
    holder,
    number,
    expiration: policy.expires === undefined ? "" : clinic.date(policy.expires),
    is_expired: isExpired(clinic, policy) ? 1 : 0,
    card_auth_digit_number: insurer?.card?.digits ?? 0,
    card_auth_image_upload: insurer?.card?.photos ?? 0,
    front_img_filename: policy.front ? "front.png" : "",
    rear_img_filename: policy.rear ? "rear.png" : "",
  };
};

const managedUser = ({ clinic, person, data }: SignedInCall): string => {
  // Without a `userid`, the request is about the signed-in person.
  const holder = people(clinic).get(text(data.userid) || person.id);
  if (!holder || !mayManage(person, holder)) throw refusal("We could not find this person.");
  return holder.id;
};

const namedPolicy = ({ clinic, person, path }: SignedInCall): Policy => {
  const policy = policies(clinic).get(path.id ?? "");
  // The right to a card depends on its holder, so knowing the id is not enough. A missing card and
  // a card of somebody else give the same refusal, which does not reveal whether the id exists.
  const holder = policy && people(clinic).get(policy.userid);
  if (!policy || !holder || !mayManage(person, holder)) throw refusal("We could not find this card.");
  return policy;
};

/**
 * Both keys are always returned, with an empty text for a photo that was not sent. An update
 * therefore replaces both sides.
 */
const photos = (data: Fields) => {
  const [front, rear] = [text(data.front_img_content), text(data.rear_img_content)];
  if ([front, rear].some((one) => one && !one.startsWith("data:image/"))) {
    throw refusal("This photo could not be read.");
  }
  return { front, rear };
};

export const insurancePolicies: Endpoint[] = [
  rest("GET", "users_policy_subscriptions", "signedIn", { accepts: "userid" }, (call) => {
    const userid = managedUser(call);
    // Sorting comes after the mapping because the title exists only in the finished record.
    return found(
      [...policies(call.clinic).values()]
        .filter((one) => one.userid === userid)
        .map((one) => policyRecord(call.clinic, one))
        .sort((a, b) => text(a.insurance_title).localeCompare(text(b.insurance_title))),
    );
  }),

  rest(
    "POST",
    "users_policy_subscriptions",
    "signedIn",
    {
      accepts: "userid insuranceid insurance_title holder number expiration front_img_content rear_img_content",
    },
    (call) => {
      const { clinic, data } = call;
      const userid = managedUser(call);
      const [insuranceid, number] = [text(data.insuranceid), text(data.number).trim()];
      const card = insurerOf(clinic, insuranceid)?.card;
      // An insurer that is unknown or has no `card` entry is refused. The length is checked only
      // if `digits` is set: with 8, "40028831" passes and "4002883" does not.
      if (!card || !number || (card.digits && number.length !== card.digits)) {
        throw refusal("Please check insurance and card number.");
      }
      // The comparison uses the trimmed number and includes the holder, so two people may store
      // the same number with one insurer.
      const same = [...policies(clinic).values()].some(
        (one) => one.userid === userid && one.insuranceid === insuranceid && one.number === number,
      );
      if (same) throw refusal("This card is stored already.", "VELQUIN_USER_POLICY_SUBSCRIPTION_DUPLICATE");
      // This date has one form, whatever the clinic's own is.
      const expires = parseDate(text(data.expiration), "eu");
      // An empty date is accepted, but one that was entered and cannot be read is refused, so that
      // a typing error does not store a card that never ends.
      if (text(data.expiration) && expires === undefined) throw refusal("Please check the date.");
      const images = photos(data);
      if (card.photos === 2 && !(images.front && images.rear)) throw refusal("Please add both photos of the card.");
      // All checks are done by now, so a refused request leaves nothing in the map.
      const policy_subscriptionid = clinic.newId();
      policies(clinic).set(policy_subscriptionid, {
        policy_subscriptionid,
        userid,
        insuranceid,
        number,
        expires,
        holder: text(data.holder),
        ...images,
      });
      return ok(policy_subscriptionid);
    },
  ),

  rest(
    "PUT",
    "users_policy_subscriptions/:id",
    "signedIn",
    { accepts: "front_img_content rear_img_content" },
    (call) => {
      // `namedPolicy` returns the stored object, so the assignment changes the card in place.
      Object.assign(namedPolicy(call), photos(call.data));
      return ok();
    },
  ),

  rest("DELETE", "users_policy_subscriptions/:id", "signedIn", {}, (call) => {
    policies(call.clinic).delete(namedPolicy(call).policy_subscriptionid);
    return ok();
  }),

  rest("GET", "users_policy_subscriptions/:id/_img_front", "signedIn", {}, (call) =>
    ok({ body: namedPolicy(call).front }),
  ),

  rest("GET", "users_policy_subscriptions/:id/_img_rear", "signedIn", {}, (call) =>
    ok({ body: namedPolicy(call).rear }),
  ),
];
