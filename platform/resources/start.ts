import { catalogue } from "../demo/catalogue.ts";
import { people } from "../demo/people.ts";
import { languagesOf, ownPhrases, scheduleInfo } from "../demo/settings.ts";
import { ok, refusal } from "../kernel/answers.ts";
import { type Endpoint, fn, rest } from "../kernel/endpoint.ts";
import { flag, text } from "../kernel/fields.ts";
import { mapsScript, paymentScripts, prescriptionScripts, voiceCallScript } from "../providers/scripts.ts";
import { extendSession, findSession, sessionRecord } from "./sessions-store.ts";
import { deviceFields, userRecord } from "./user-record.ts";

const accessPoints = (host: string) => {
  const address = (path: string) => `http://${host}/${path}`;
  return {
    token: {
      download_document: address("token.php?service=download&fn=document"),
      download_file: address("token.php?service=download&fn=file"),
      ics: address("token.php?service=reservation&fn=ics"),
      export_calendar: address("token.php?service=resource&fn=exportCalendar"),
    },
    guest: {
      checkincode_image: address("guest.php?service=CheckinCode"),
      privacy: address("guest.php?service=Privacy"),
    },
    backoffice: { reports: address("backoffice.php?service=reports") },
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

export const start: Endpoint[] = [
  fn(
    "GET",
    "start_new_kiv",
    "unchecked",
    { accepts: `isMobile member_name member_code css areaid ${deviceFields}` },
    ({ clinic, data, lang, cookieSessionId, setSessionCookie }) => {
      const session = cookieSessionId ? findSession(clinic, cookieSessionId) : undefined;
      const person = session && people(clinic).get(session.userid);
      if (session) extendSession(clinic, session);
      if (session && person) {
        if (data.device_uuid) person.device_uuid = text(data.device_uuid);
      } else if (cookieSessionId) {
        setSessionCookie("");
      }
      const standard = text(clinic.settings.defaultLanguage);
      const languages = languagesOf(standard);
      const inForce = [lang, standard].find((one) => one in languages) ?? "en";
      return ok({
        ...(session && person
          ? {
              sessionid: session.sessionid,
              logged_user: {
                ...userRecord(clinic, person, session.auth_mode),
                session: sessionRecord(clinic, session),
              },
            }
          : {}),
        lang: inForce,
        langs: languages,
        langSpecificVersion: "1",
        instance: {
          configs: {
            paymentScripts: paymentScripts(clinic.host),
            prescriptionScripts: prescriptionScripts(clinic.host),
            mapsScript: mapsScript(clinic.host),
            voiceCallScript: voiceCallScript(clinic.host),
            ...clinic.settings,
          },
          schedule_info: scheduleInfo(inForce),
          members: {},
          show_default_area: 0,
          survey_availabilities_feedback: feedbackSurvey,
          search_by_prescription_code_enabled: flag(clinic.settings.search_by_prescription_code_enabled) ? 1 : 0,
          useWorldCities: 0,
          regions: ["Veneto"],
          spec_lang: { ...ownPhrases(inForce), ...clinic.wording },
        },
        dossier: { integrated: 0 },
        payment: { lc: "IT", cbt: "Back to Tre Tigli Clinic", night_phone_a: "" },
        accesspoint: accessPoints(clinic.host),
        css: [],
        ...clinic.startAnswer,
      });
    },
  ),

  fn("GET", "check_recache", "anyone", {}, ({ clinic }) => ok(catalogue(clinic).stamp)),

  rest(
    "POST",
    "appevents",
    "anyone",
    { accepts: "eventType device_uuid memberid campaignid application resid extra_info" },
    ({ data }) => {
      const type = Number(data.eventType);
      if (!(type >= 0 && type <= 11)) throw refusal("There is no such event.");
      return ok();
    },
  ),
];
