import { t } from "../../phrases/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { type Id, itemsOf, type ListReturn, type ResponseEnvelope } from "../envelope.ts";
import type { Kiv, UserFields } from "../kiv.ts";
import { ApiV3Module } from "./api-address.ts";

export interface Suggestion {
  id: Id;
  text: string;
}

/** How a text input asks the platform for suggestions while the person types. */
export interface SuggestionRequest {
  url: string;
  /** Milliseconds without typing before a request goes out. */
  timeout: number;
  triggerLength: number;
  method: "get";
  displayField: "text";
  valueField: "id";
  headers: Record<string, string>;
  loadingClass: string;
  /** Gives the data of the request for the typed text. */
  preDispatch(typed: string): Record<string, unknown>;
  /** Undefined leaves the shown suggestions as they are. */
  preProcess(answer: ResponseEnvelope): Suggestion[] | undefined;
}

type SuggestionFactory = (
  extraFields?: Partial<SuggestionRequest>,
  onAnswer?: (answer: ResponseEnvelope) => void,
) => SuggestionRequest;

export interface SuggestionMembers {
  getSearchDynamicUsersAjaxObject: SuggestionFactory;
  getSearchDynamicCitiesAjaxObject: SuggestionFactory;
}

const NAMED_BY_ITSELF = ["fname", "social_name", "memberid"];

export function suggestionMembers(KIV: Kiv): SuggestionMembers {
  const createRequest = (
    searchPath: string,
    dataFor: (typed: string) => Record<string, unknown>,
    suggestionsOf: (answer: ResponseEnvelope) => Suggestion[] | undefined,
  ): SuggestionFactory => {
    return (extraFields, onAnswer) => {
      const sessionid = KIV.getSessionid();
      const defaults = KIV.config.getAjaxDefaultParams(KIV, true);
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
          return { ...defaults, ...dataFor(typed) };
        },
        preProcess(answer) {
          KIV.TM.unblockTypeheadLoading();
          KIV.checkAjaxResponse(answer);
          onAnswer?.(answer);
          return suggestionsOf(answer);
        },
        ...extraFields,
      };
    };
  };

  const futureOnly = () => {
    const toggle = "kiv-admin-show-only-future-toggle";
    return !KIV.localStorage.has(toggle) || !empty(KIV.localStorage.get(toggle));
  };

  const describeUser = (user: UserFields): Suggestion => {
    const shown = String(KIV.config.getInstanceConfig("usersDynamicSearchFields") ?? "").split(",");
    const details = shown
      .map((name) => name.trim())
      .filter((name) => !NAMED_BY_ITSELF.includes(name))
      .map((name) => user[name as keyof UserFields])
      .filter((value) => !empty(value));
    const preferred = empty(user.social_name) ? " " : `/${user.social_name}`;
    return { id: user.memberid ?? "", text: `${user.fname ?? ""}${preferred} ${details.join(" ")}` };
  };

  return {
    getSearchDynamicUsersAjaxObject: createRequest(
      "users",
      (typed) => ({
        profile: KIV.constants.EXTERNAL_USER,
        textToSearch: typed,
        ...(KIV.isAdminLoggedIn() &&
          KIV.getCurrentPage() === "patients" && {
            with_future_reservations: futureOnly() ? 1 : 0,
            with_reservations: 0,
          }),
      }),
      (answer) => {
        if (answer.result === "ERROR") return [{ id: "client", text: answer.msg ?? "" }];
        if (answer.result !== "OK") return undefined;
        const users = itemsOf(answer.return as ListReturn<UserFields>).map(describeUser);
        return users.length > 0 ? users : [{ id: "client", text: t("No results") }];
      },
    ),
    getSearchDynamicCitiesAjaxObject: createRequest(
      "cities",
      (typed) => ({
        textToSearch: typed,
        country: KIV.config.getInstanceConfig("country"),
        dbName: KIV.config.get("dbName"),
      }),
      (answer) =>
        answer.result === "OK"
          ? itemsOf(answer.return as ListReturn<{ code: Id; description: string }>).map(({ code, description }) => ({
              id: code,
              text: description,
            }))
          : [],
    ),
  };
}
