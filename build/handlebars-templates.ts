import { basename } from "node:path";
import Handlebars from "handlebars";
import type { Plugin } from "vite";
import type { templateConditions } from "../src/core/templates/template-conditions.ts";
import type { dataValues, templateValues } from "../src/core/templates/template-values.ts";

type HelperName =
  | keyof ReturnType<typeof templateConditions>
  | keyof ReturnType<typeof templateValues>
  | keyof typeof dataValues
  | "uriPart";

/** Whatever else a template names can only be a value of its data, which takes far less code. */
const helpers: Record<HelperName, true> = {
  arrayToStringWithJoiner: true,
  checkConfig: true,
  configValue: true,
  convertBR: true,
  creditCardStars: true,
  currencySymbol: true,
  dbName: true,
  existTagWithImg: true,
  formatDate: true,
  formatFaceImg: true,
  formatLocationImg: true,
  formattedAreaTitle: true,
  formattedAreaTitleWidget: true,
  getActivityTitle: true,
  getConfigConstant: true,
  getCreditCardIcon: true,
  getImgFromTagImg: true,
  getImgPath: true,
  getLongDateFromTimestamp: true,
  getMenuPageCustomValue: true,
  getMenuPageTitle: true,
  getMenuPageUrl: true,
  getTagFromTagImg: true,
  greater: true,
  hasParents: true,
  hostname: true,
  humanDateLongFormat: true,
  humanDateToDateObjDate: true,
  humanDateToDateObjYear: true,
  ifCond: true,
  ifFalse: true,
  indexOf: true,
  isAdminLoggedIn: true,
  isAdvancedResourceLoggedIn: true,
  isAppleDevice: true,
  isArrayorObjectNotEmpty: true,
  isBaseResourceLoggedIn: true,
  isConfigTrue: true,
  isDesktop: true,
  isEmpty: true,
  isKioskKiv: true,
  isLoggedIn: true,
  isMenuPageKeySet: true,
  isMenuPageVisibile: true,
  isMenuVisible: true,
  isMobile: true,
  isMobileApp: true,
  isNotAdminLoggedIn: true,
  isNotEmpty: true,
  isNotFromKEZ111: true,
  isNotLoggedIn: true,
  isNotMobile: true,
  isNotMobileApp: true,
  isNotOneTimeUser: true,
  isOneTimeUser: true,
  isOperatorOrAdvancedResource: true,
  isResourceLoggedIn: true,
  isStringNotEmpty: true,
  KIVFunction: true,
  kivLocalStorageKeyIsTrue: true,
  kivLocalStorageKeyNotExistOrTrue: true,
  lang: true,
  math: true,
  mathCondition: true,
  onlyNumberInput: true,
  protocol: true,
  rightProtocol: true,
  showResources: true,
  showSelectInstance: true,
  splitTagFromImgToHTML: true,
  start_date_day: true,
  start_date_year: true,
  start_date_year_abbr: true,
  translate: true,
  translateIDType: true,
  ucFirst: true,
  unixToHumanDate: true,
  unixToHumanDateTime: true,
  uriPart: true,
};

/**
 * What the compiler writes for each tag, but a release never reads: places in the source, the names of helpers that are
 * always there, and a stand-in for old engines.
 */
const LEFT_OUT =
  /,"loc":\{"start":\{[^}]*\},"end":\{[^}]*\}\}|"name":"(?:if|unless|each|with|translate)",(?="hash":)|(?<=lookupProperty = container\.lookupProperty) \|\| function\([^}]*\}[^}]*\}/g;

/**
 * Compiles `*.hbs` files while building, so that the browser gets the small runtime only and needs no eval.
 * Importing a template also registers it under its file name, where views look it up.
 */
export function handlebarsTemplates(): Plugin {
  return {
    name: "handlebars-templates",
    enforce: "pre",
    transform: {
      filter: { id: /\.hbs$/ },
      handler(source, id) {
        const name = basename(id, ".hbs");
        // How deep a line stands is for readers of the template.
        const lines = source.replace(/\n +/g, "\n");
        const compiled = Handlebars.precompile(lines, { knownHelpers: helpers, knownHelpersOnly: true });
        return {
          code: [
            `import { defineTemplate } from "/src/screen/templates.ts";`,
            `export default defineTemplate(${JSON.stringify(name)}, ${String(compiled).replace(LEFT_OUT, "")});`,
          ].join("\n"),
          map: { mappings: "" },
        };
      },
    },
  };
}
