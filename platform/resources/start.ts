/*
 * Answers the app's start request with the clinic's configuration, texts, languages and links, and
 * adds the signed-in user when the session cookie still leads to a known person. That request also
 * changes state: it extends the session, may store the device's id on the person, and empties a
 * cookie that no longer works. Two smaller endpoints return the catalogue's stamp and check the
 * number of an app event without storing it.
 */
import { catalogue } from "../demo/catalogue.ts";
import { people } from "../demo/people.ts";
import { getClinicTranslations, getLanguages, getOpeningHoursHtml } from "../demo/settings.ts";
import { type Endpoint, fn, rest } from "../kernel/endpoint.ts";
import { isFlagOn, toText } from "../kernel/fields.ts";
import { appMistake, ok, refusal } from "../kernel/responses.ts";
import { getMapsScript, getPaymentScripts } from "../providers/scripts.ts";
import { createSessionRecord, extendSession, findSession } from "./sessions-store.ts";
import { createUserRecord, deviceFieldNames } from "./user-record.ts";

const getAccessPointUrls = (host: string) => {
  const createUrl = (path: string) => `http://${host}/${path}`;
  return {
    token: {
      download_document: createUrl("token.php?service=download&fn=document"),
      download_file: createUrl("token.php?service=download&fn=file"),
      ics: createUrl("token.php?service=reservation&fn=ics"),
      export_calendar: createUrl("token.php?service=resource&fn=exportCalendar"),
    },
    guest: {
      checkincode_image: createUrl("guest.php?service=CheckinCode"),
      privacy: createUrl("guest.php?service=Privacy"),
    },
    backoffice: { reports: createUrl("backoffice.php?service=reports") },
  };
};

const feedbackSurvey = {
  questions: {
    ava_kiv_choice_1: {
      content: "ava_feedback_question",
      options: ["ava_kiv_choice_1_1", "ava_kiv_choice_1_2", "ava_kiv_choice_1_3"],
    },
    ava_kiv_text_1: { content: "ava_feedback_reason" },
  },
};

export const appStartEndpoints: Endpoint[] = [
  fn(
    "GET",
    "start_new_kiv",
    "unchecked",
    { accepts: `isMobile member_name member_code css areaid ${deviceFieldNames}` },
    ({ clinic, data, lang, cookieSessionId, setSessionCookie }) => {
      // Session and person are looked up separately, because a session may be found whose user is
      // not among the clinic's people. Only both together count as signed in.
      const session = cookieSessionId ? findSession(clinic, cookieSessionId) : undefined;
      const person = session && people(clinic).get(session.userid);
      if (session) extendSession(clinic, session);
      if (session && person) {
        // An empty or absent value leaves the stored id as it is.
        if (data.device_uuid) person.device_uuid = toText(data.device_uuid);
      } else if (cookieSessionId) {
        // Reached when the cookie names no session, or a session without a person. A visitor
        // without a cookie skips this.
        setSessionCookie("");
      }
      const defaultLanguage = toText(clinic.settings.defaultLanguage);
      const languages = getLanguages(defaultLanguage);
      // The requested language wins, then the clinic's default, then English. With the languages
      // "it" and "en", the default "it" and a request for "fr", the result is "it".
      const language = [lang, defaultLanguage].find((candidate) => candidate in languages) ?? "en";
      // Later spreads win: the clinic's settings can replace the script entries, its text
      // overrides replace translations, and startResponseOverrides can replace any top-level
      // field, so it must stay last.
      return ok({
        ...(session && person
          ? {
              sessionid: session.sessionid,
              logged_user: {
                ...createUserRecord(clinic, person, session.auth_mode),
                session: createSessionRecord(clinic, session),
              },
            }
          : {}),
        lang: language,
        langs: languages,
        langSpecificVersion: "1",
        instance: {
          configs: {
            paymentScripts: getPaymentScripts(clinic.host),
            mapsScript: getMapsScript(clinic.host),
            ...clinic.settings,
          },
          schedule_info: getOpeningHoursHtml(language),
          members: {},
          show_default_area: 0,
          survey_availabilities_feedback: feedbackSurvey,
          search_by_prescription_code_enabled: isFlagOn(clinic.settings.search_by_prescription_code_enabled) ? 1 : 0,
          useWorldCities: 0,
          regions: ["Veneto"],
          spec_lang: { ...getClinicTranslations(language), ...clinic.textOverrides },
        },
        dossier: { integrated: 0 },
        payment: { lc: "IT", cbt: "Back to Tre Tigli Clinic", night_phone_a: "" },
        accesspoint: getAccessPointUrls(clinic.host),
        css: [],
        ...clinic.startResponseOverrides,
      });
    },
  ),

  fn("GET", "check_recache", "anyone", {}, ({ clinic }) => {
    if (!isFlagOn(clinic.settings.wantsRecache)) throw appMistake("This clinic does not use the cache.");
    return ok(catalogue(clinic).stamp);
  }),

  rest(
    "POST",
    "appevents",
    "anyone",
    { accepts: "eventType device_uuid memberid campaignid application resid extra_info" },
    ({ data }) => {
      // Text that is not a number becomes NaN, for which both comparisons are false. The negated
      // range therefore refuses it too, while a test for below 0 or above 11 would let it pass.
      const type = Number(data.eventType);
      if (!(type >= 0 && type <= 11)) throw refusal("There is no such event.");
      return ok();
    },
  ),
];
