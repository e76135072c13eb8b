import Handlebars from "handlebars/runtime";

/** Draws its data as markup; texts are escaped unless the template asks for markup. */
export type Template = (data?: unknown) => string;

/** The template engine with its helpers; page templates are compiled when the app is built. */
export const templateEngine = Handlebars;

const registry = new Map<string, Template>();

export function registerTemplate(name: string, template: Template): Template {
  registry.set(name, template);
  return template;
}

/** Registers a compiled template under its name, also as a partial: `{{> name}}` draws it inside another one. */
export function defineTemplate(name: string, specification: TemplateSpecification): Template {
  const draw = Handlebars.template(specification);
  Handlebars.registerPartial(name, draw);
  return registerTemplate(name, (data) => draw(data ?? {}, { allowProtoPropertiesByDefault: false }));
}

/** The template registry by name; a template is there once the code that imports it is loaded. */
export const templates = {
  has: (name: string) => registry.has(name),
  get: (name: string) => registry.get(name),
};

let wantsMobileVariant: () => boolean = () => false;

/** Tells the registry how to learn whether the phone layout is in use. */
export function chooseVariantsBy(isMobile: () => boolean): void {
  wantsMobileVariant = isMobile;
}

function getRightTemplate(name: string): string {
  return wantsMobileVariant() ? `${name}-mobile` : name;
}

/** The phone layout's variant of a template where there is one, else the template itself. */
export function loadRightTemplate(name: string): Template | undefined {
  return registry.get(getRightTemplate(name)) ?? registry.get(name);
}
