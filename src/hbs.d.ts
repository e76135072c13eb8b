/**
 * Types the default export of every `.hbs` import as a `Template`.
 */
declare module "*.hbs" {
  const template: import("./framework/templates.ts").Template;
  export default template;
}
