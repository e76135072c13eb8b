const WORD = "[a-z0-9_-]+";
const TOP_LEVEL = "[a-z]{2,63}";

/** A "+" is allowed in the first run only, which is where mail services put their tags. */
const EMAIL = new RegExp(
  `^[a-z0-9_+-]+(?:\\.${WORD})*@(?:${WORD}\\.)*[a-z0-9_][a-z0-9_-]{0,66}\\.${TOP_LEVEL}(?:\\.[a-z]{2})?$`,
  "i",
);

export const isEmailAddress = (text: string): boolean => EMAIL.test(text);
