declare module "*.hbs" {
  const template: import("./screen/templates.ts").Template;
  export default template;
}
