import { basename } from "node:path";
import Handlebars from "handlebars";
import type { Plugin } from "vite";
import type { createTemplateConditions } from "../src/core/templates/template-conditions.ts";
import type { createValueHelpers, DATA_HELPERS } from "../src/core/templates/template-values.ts";

type TemplateHelperName =
  | keyof ReturnType<typeof createTemplateConditions>
  | keyof ReturnType<typeof createValueHelpers>
  | keyof typeof DATA_HELPERS
  | "uriPart";

/**
 * All helpers that the app adds to those of Handlebars. The compiler treats other names as data, which needs much less
 * code.
 */
const templateHelpers: Record<TemplateHelperName, true> = {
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
 * Matches parts of the compiled templates that the app never uses: positions in the source, the names of some helpers,
 * and a fallback for older versions of the Handlebars runtime.
 */
const UNUSED_TEMPLATE_CODE_PATTERN =
  /,"loc":\{"start":\{[^}]*\},"end":\{[^}]*\}\}|"name":"(?:if|unless|each|with|translate)",(?="hash":)|(?<=lookupProperty = container\.lookupProperty) \|\| function\([^}]*\}[^}]*\}/g;

/**
 * Compiles `*.hbs` files during the build, so that the browser needs only the small runtime and no `eval`. Importing a
 * template also registers it under its file name for the views.
 */
export function compileHandlebarsTemplates(): Plugin {
  return {
    name: "handlebars-templates",
    enforce: "pre",
    transform: {
      filter: { id: /\.hbs$/ },
      handler(source, id) {
        const name = basename(id, ".hbs");
        // Removes the indentation, which only helps readers of the template.
        const trimmedSource = source.replace(/\n +/g, "\n");
        const compiled = Handlebars.precompile(trimmedSource, {
          knownHelpers: templateHelpers,
          knownHelpersOnly: true,
        });
        return {
          code: [
            `import { registerPrecompiledTemplate } from "/src/framework/templates.ts";`,
            `export default registerPrecompiledTemplate(${JSON.stringify(name)}, ${String(compiled).replace(UNUSED_TEMPLATE_CODE_PATTERN, "")});`,
          ].join("\n"),
          map: { mappings: "" },
        };
      },
    },
  };
}
