/**
 * Returns the values of all form fields that have a name. Card fields have no name or are frames of the provider, so
 * card data is never included.
 */
export function getNamedFieldValues(form: HTMLElement): Record<string, string | boolean> {
  const values: Record<string, string | boolean> = {};
  for (const field of form.querySelectorAll<HTMLInputElement>("input[name], select[name], textarea[name]")) {
    if (field.type === "checkbox") values[field.name] = field.checked;
    else if (field.type !== "radio" || field.checked) values[field.name] = field.value;
  }
  return values;
}
