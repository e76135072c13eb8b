/*
 * Lets signed-in people list, add, change and remove the insurance cards of those they may manage.
 * Each handler first resolves the person or the card through requireManagedUserid or
 * requireInsurancePolicy, which throw a refusal, so that nothing is read out or changed before
 * that check. The cards are in the map of insurancePolicies, which belongs to the clinic and is
 * keyed by policy_subscriptionid. Records are derived from it on each request, together with the
 * rules of the insurance from the catalogue.
 */
import { catalogue } from "../demo/catalogue.ts";
import { mayManage, people } from "../demo/people.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, rest, type SignedInCall } from "../kernel/endpoint.ts";
import { type Fields, toText } from "../kernel/fields.ts";
import { ok, okList, refusal } from "../kernel/responses.ts";
import { parseDate } from "../kernel/time.ts";
import { type InsurancePolicy, insurancePolicies, isExpired } from "./insurance-policies-store.ts";

const findInsurance = (clinic: Clinic, insuranceid: string) =>
  catalogue(clinic).insurances.find((insurance) => insurance.insuranceid === insuranceid);

/**
 * The id and title of clinicCatalogueEntry take precedence over those of the catalogue, but the
 * rules for digits and photos still come from the insurance found by the card's own insuranceid.
 * If that insurance is not in the catalogue, the title falls back to an empty text and both rules
 * to 0.
 */
const createInsurancePolicyRecord = (clinic: Clinic, policy: InsurancePolicy): Fields => {
  const insurance = findInsurance(clinic, policy.insuranceid);
  const { policy_subscriptionid, userid, insuranceid, clinicCatalogueEntry, holder, number } = policy;
  return {
    policy_subscriptionid,
    userid,
    insuranceid: clinicCatalogueEntry?.id ?? insuranceid,
    insurance_title: clinicCatalogueEntry?.title ?? insurance?.insurance_title ?? "",
    holder,
    number,
    expiration: policy.expires === undefined ? "" : clinic.date(policy.expires),
    is_expired: isExpired(clinic, policy) ? 1 : 0,
    card_auth_digit_number: insurance?.card?.digits ?? 0,
    card_auth_image_upload: insurance?.card?.photos ?? 0,
    front_img_filename: policy.front ? "front.png" : "",
    rear_img_filename: policy.rear ? "rear.png" : "",
  };
};

/**
 * Without a userid in the data, the signed-in person is meant. An unknown id and a person whom the
 * caller may not manage get the same refusal, so the answer does not tell them apart.
 */
const requireManagedUserid = ({ clinic, person, data }: SignedInCall): string => {
  const holder = people(clinic).get(toText(data.userid) || person.id);
  if (!holder || !mayManage(person, holder)) throw refusal("We could not find this person.");
  return holder.id;
};

const requireInsurancePolicy = ({ clinic, person, path }: SignedInCall): InsurancePolicy => {
  const policy = insurancePolicies(clinic).get(path.id ?? "");
  const holder = policy && people(clinic).get(policy.userid);
  if (!policy || !holder || !mayManage(person, holder)) throw refusal("We could not find this card.");
  return policy;
};

/**
 * A missing photo is accepted here, because only some insurances need photos. The POST handler
 * checks that separately.
 */
const parseCardPhotos = (data: Fields) => {
  const [front, rear] = [toText(data.front_img_content), toText(data.rear_img_content)];
  if ([front, rear].some((photo) => photo && !photo.startsWith("data:image/"))) {
    throw refusal("This photo could not be read.");
  }
  return { front, rear };
};

export const insurancePolicyEndpoints: Endpoint[] = [
  rest("GET", "users_policy_subscriptions", "signedIn", { accepts: "userid" }, (call) => {
    const userid = requireManagedUserid(call);
    return okList(
      [...insurancePolicies(call.clinic).values()]
        .filter((policy) => policy.userid === userid)
        .map((policy) => createInsurancePolicyRecord(call.clinic, policy))
        .sort((a, b) => toText(a.insurance_title).localeCompare(toText(b.insurance_title))),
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
      const userid = requireManagedUserid(call);
      const [insuranceid, number] = [toText(data.insuranceid), toText(data.number).trim()];
      const card = findInsurance(clinic, insuranceid)?.card;
      // The length is compared only if the insurance sets a number of digits. With 8 digits,
      // "40028831" passes and "4002883" is refused.
      if (!card || !number || (card.digits && number.length !== card.digits)) {
        throw refusal("Please check insurance and card number.");
      }
      // The number was trimmed before, so spaces around it do not hide a duplicate. Expired cards
      // count too, while another person may store the same number.
      const isDuplicate = [...insurancePolicies(clinic).values()].some(
        (policy) => policy.userid === userid && policy.insuranceid === insuranceid && policy.number === number,
      );
      if (isDuplicate) throw refusal("This card is stored already.", "VELQUIN_USER_POLICY_SUBSCRIPTION_DUPLICATE");
      // The app always sends this date in the European format, whatever the clinic's date format is.
      const expires = parseDate(toText(data.expiration), "eu");
      // An empty date is allowed and stands for a card that does not expire. Only a text that
      // cannot be parsed is refused.
      if (toText(data.expiration) && expires === undefined) throw refusal("Please check the date.");
      const cardPhotos = parseCardPhotos(data);
      if (card.photos === 2 && !(cardPhotos.front && cardPhotos.rear))
        throw refusal("Please add both photos of the card.");
      // All checks are done by now, so a refused card leaves no entry behind.
      const policy_subscriptionid = clinic.newId();
      insurancePolicies(clinic).set(policy_subscriptionid, {
        policy_subscriptionid,
        userid,
        insuranceid,
        number,
        expires,
        holder: toText(data.holder),
        ...cardPhotos,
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
      // This changes the stored object itself, so the map needs no new entry. The arguments are
      // evaluated first, so a refusal leaves the card as it was. Both photos are written together,
      // not just the one that was sent.
      Object.assign(requireInsurancePolicy(call), parseCardPhotos(call.data));
      return ok();
    },
  ),

  rest("DELETE", "users_policy_subscriptions/:id", "signedIn", {}, (call) => {
    insurancePolicies(call.clinic).delete(requireInsurancePolicy(call).policy_subscriptionid);
    return ok();
  }),

  rest("GET", "users_policy_subscriptions/:id/_img_front", "signedIn", {}, (call) =>
    ok({ body: requireInsurancePolicy(call).front }),
  ),

  rest("GET", "users_policy_subscriptions/:id/_img_rear", "signedIn", {}, (call) =>
    ok({ body: requireInsurancePolicy(call).rear }),
  ),
];
