/*
 * Builds the options for two text fields that suggest users and cities while somebody types. Both
 * factories come from `createOptionsFactory`, which joins the shared URL, headers and handlers
 * with each search's own request data and parser. For a search, `preDispatch` blocks the loading
 * and returns the data, then `preProcess` unblocks it, checks the response and turns it into
 * suggestions. Session and default parameters are read when a factory is called, but page, toggle
 * and search fields are read during each search.
 */
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import type { Kiv, UserFields } from "../kiv.ts";
import { getResponseItems, type Id, type ResponseEnvelope, type ResponseList } from "../platform-data.ts";
import { ApiV3Module } from "./api-urls.ts";

export interface Suggestion {
  id: Id;
  text: string;
}

/** Options for a text field that requests suggestions while the user types. */
export interface SuggestionFieldOptions {
  url: string;
  /** Milliseconds without typing before a request is sent. */
  timeout: number;
  triggerLength: number;
  method: "get";
  displayField: "text";
  valueField: "id";
  headers: Record<string, string>;
  loadingClass: string;
  /** Returns the request's data for the typed text. */
  preDispatch(typed: string): Record<string, unknown>;
  /** Returns undefined to leave the current suggestions as they are. */
  preProcess(response: ResponseEnvelope): Suggestion[] | undefined;
}

type SuggestionOptionsFactory = (
  extraFields?: Partial<SuggestionFieldOptions>,
  onResponse?: (response: ResponseEnvelope) => void,
) => SuggestionFieldOptions;

export interface SuggestionMembers {
  getSearchDynamicUsersAjaxObject: SuggestionOptionsFactory;
  getSearchDynamicCitiesAjaxObject: SuggestionOptionsFactory;
}

/**
 * These are left out of a suggestion's details, because its text already starts with the names and
 * its id holds `memberid`.
 */
const NAME_AND_ID_FIELDS = ["fname", "social_name", "memberid"];

/** Returns the names of the fields that the clinic shows for each patient in a search, in the clinic's order. */
export const getPatientSearchFieldNames = (KIV: Kiv): string[] =>
  String(KIV.config.getInstanceConfig("usersDynamicSearchFields") ?? "")
    .split(",")
    .map((name) => name.trim())
    .filter(Boolean);

export function createSuggestionMembers(KIV: Kiv): SuggestionMembers {
  const createOptionsFactory = (
    searchPath: string,
    getRequestData: (typed: string) => Record<string, unknown>,
    parseSuggestions: (response: ResponseEnvelope) => Suggestion[] | undefined,
  ): SuggestionOptionsFactory => {
    return (extraFields, onResponse) => {
      // The header keeps this session for as long as the options object is used, so a later
      // session needs newly created options.
      const sessionid = KIV.getSessionid();
      const defaults = KIV.config.getAjaxDefaultParams(KIV, true);
      // `extraFields` is spread last and can replace any default. A caller that passes its own
      // `preProcess` also replaces the unblocking, the check and the call of `onResponse`.
      return {
        url: ApiV3Module.getRestApi_AjaxUrl(KIV, { searchPath, querystring: {} }),
        timeout: 500,
        triggerLength: 3,
        method: "get",
        displayField: "text",
        valueField: "id",
        headers: sessionid ? { Authorization: `Bearer ${sessionid}` } : {},
        loadingClass: "loading-circle",
        preDispatch(typed) {
          KIV.TM.blockTypeheadLoading();
          return { ...defaults, ...getRequestData(typed) };
        },
        // Unblocks first, because `checkAjaxResponse` can throw, and the loading would then stay
        // blocked. After a throw, neither `onResponse` nor the parser runs.
        preProcess(response) {
          KIV.TM.unblockTypeheadLoading();
          KIV.checkAjaxResponse(response);
          onResponse?.(response);
          return parseSuggestions(response);
        },
        ...extraFields,
      };
    };
  };

  // True as long as the toggle has never been stored. Only a stored value that counts as empty
  // turns it off.
  const isFutureOnly = () => {
    const toggle = "kiv-admin-show-only-future-toggle";
    return !KIV.localStorage.has(toggle) || !empty(KIV.localStorage.get(toggle));
  };

  const createUserSuggestion = (user: UserFields): Suggestion => {
    const details = getPatientSearchFieldNames(KIV)
      .filter((name) => !NAME_AND_ID_FIELDS.includes(name))
      .map((name) => user[name as keyof UserFields])
      .filter((value) => !empty(value));
    // With `fname` "Ada", `social_name` "Addie" and one detail "Rome", the text becomes "Ada/Addie
    // Rome".
    const socialName = empty(user.social_name) ? " " : `/${user.social_name}`;
    return { id: user.memberid ?? "", text: `${user.fname ?? ""}${socialName} ${details.join(" ")}` };
  };

  return {
    getSearchDynamicUsersAjaxObject: createOptionsFactory(
      "users",
      (typed) => ({
        profile: KIV.constants.EXTERNAL_USER,
        textToSearch: typed,
        ...(KIV.isAdminLoggedIn() &&
          KIV.getCurrentPage() === "patients" && {
            with_future_reservations: isFutureOnly() ? 1 : 0,
            with_reservations: 0,
          }),
      }),
      (response) => {
        // Shows the error message as a row of the list, with the id "client" in place of a
        // `memberid`.
        if (response.result === "ERROR") return [{ id: "client", text: response.msg ?? "" }];
        // Leaves the current suggestions in place, whereas the city search clears them with an
        // empty list for any result but "OK".
        if (response.result !== "OK") return undefined;
        const users = getResponseItems(response.return as ResponseList<UserFields>).map(createUserSuggestion);
        return users.length > 0 ? users : [{ id: "client", text: t("No results") }];
      },
    ),
    getSearchDynamicCitiesAjaxObject: createOptionsFactory(
      "cities",
      (typed) => ({
        textToSearch: typed,
        country: KIV.config.getInstanceConfig("country"),
        dbName: KIV.config.get("dbName"),
      }),
      (response) =>
        response.result === "OK"
          ? getResponseItems(response.return as ResponseList<{ code: Id; description: string }>).map(
              ({ code, description }) => ({
                id: code,
                text: description,
              }),
            )
          : [],
    ),
  };
}
