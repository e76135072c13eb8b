import Handlebars from "handlebars/runtime";

/** Returns the markup for the data. Escapes texts, unless the template inserts a value as markup. */
export type Template = (data?: unknown) => string;

/** The template engine with its helpers. The build compiles the page templates. */
export const templateEngine = Handlebars;

const templatesByName = new Map<string, Template>();

export function registerTemplate(name: string, template: Template): Template {
  templatesByName.set(name, template);
  return template;
}

/** Registers a template that the build has compiled. Other templates can include it with `{{> name}}`. */
export function registerPrecompiledTemplate(name: string, specification: TemplateSpecification): Template {
  const renderTemplate = Handlebars.template(specification);
  Handlebars.registerPartial(name, renderTemplate);
  return registerTemplate(name, (data) => renderTemplate(data ?? {}, { allowProtoPropertiesByDefault: false }));
}

/** The registered templates. A template is registered when code that imports it is loaded. */
export const templates = {
  has: (name: string) => templatesByName.has(name),
  get: (name: string) => templatesByName.get(name),
};

let isMobileLayout: () => boolean = () => false;

/** Sets the function that returns whether the phone layout is in use. */
export function setMobileLayoutCheck(isMobile: () => boolean): void {
  isMobileLayout = isMobile;
}

function getRightTemplate(name: string): string {
  return isMobileLayout() ? `${name}-mobile` : name;
}

/** Returns the template with this name. In the phone layout, prefers the template `name-mobile` if there is one. */
export function loadRightTemplate(name: string): Template | undefined {
  return templatesByName.get(getRightTemplate(name)) ?? templatesByName.get(name);
}
