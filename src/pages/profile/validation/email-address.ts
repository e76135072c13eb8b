const WORD_PATTERN = "[a-z0-9_-]+";
const TOP_LEVEL_DOMAIN_PATTERN = "[a-z]{2,63}";

/** Allows "+" only before the first dot, as in "anna+news@clinic.example". */
const EMAIL_PATTERN = new RegExp(
  `^[a-z0-9_+-]+(?:\\.${WORD_PATTERN})*@(?:${WORD_PATTERN}\\.)*[a-z0-9_][a-z0-9_-]{0,66}\\.${TOP_LEVEL_DOMAIN_PATTERN}(?:\\.[a-z]{2})?$`,
  "i",
);

export const isEmailAddress = (text: string): boolean => EMAIL_PATTERN.test(text);
