/**
 * What was typed into the fields that have a name. Card fields have none, or stand in frames of the provider, so that
 * their content can never get into a record.
 */
export function namedFields(form: HTMLElement): Record<string, string | boolean> {
  const record: Record<string, string | boolean> = {};
  for (const field of form.querySelectorAll<HTMLInputElement>("input[name], select[name], textarea[name]")) {
    if (field.type === "checkbox") record[field.name] = field.checked;
    else if (field.type !== "radio" || field.checked) record[field.name] = field.value;
  }
  return record;
}
