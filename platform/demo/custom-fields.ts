/** Additional questions in the booking form. `policy`: 0 hidden, 1 optional, 2 required. */
export const customReservationFields = {
  custom_0: {
    enabled: 1,
    policy: 2,
    specific: "First visit",
    properties: {
      type: 2,
      description_title: "Is this your first visit to this doctor?",
      placeholder: "Choose",
      options: "Yes,No,I don't know",
      editable: 1,
    },
  },
  custom_1: {
    enabled: 1,
    policy: 1,
    specific: "Medicines and allergies",
    properties: {
      type: 1,
      description_title: "Your medicines and allergies",
      placeholder: "Anything the doctor should know before the visit",
      chars_limit: 500,
      editable: 1,
    },
  },
  custom_2: {
    enabled: 1,
    policy: 2,
    specific: "Fasting confirmed",
    properties: {
      type: 6,
      description: "I will not eat or drink anything but water for 8 hours before the test.",
      placeholder: "Read why",
      policy_type: 2,
      policy_custom_text: "<p>Food changes sugar, fats and other values in your blood for several hours.</p>",
      editable: 1,
    },
  },
  custom_3: {
    enabled: 1,
    policy: 2,
    specific: "Referral",
    properties: {
      type: 4,
      description_title: "Your doctor's referral",
      description: "A photo is enough.",
      label: "Referral",
    },
  },
  custom_4: {
    enabled: 1,
    policy: 1,
    specific: "Pain questionnaire",
    properties: {
      type: 5,
      description_title: "Pain questionnaire",
      description: "Three questions that save time during your visit.",
    },
  },
};

/**
 * Questions about the patient's profile, in the same form as the booking questions above but with
 * a separate set of keys: `custom_0` here is the family doctor, while `custom_0` there asks about
 * a first visit. A key therefore identifies a question only together with the object it comes
 * from, and the keys in `questionnaireNames` below refer to the booking questions. With `policy`
 * 1, the patient may leave this field empty. `type` is the string "0" here, whereas the booking
 * questions have numbers, so code that handles both with a strict comparison such as `type === 0`
 * does not match this one.
 */
export const customProfileFields = {
  custom_0: {
    enabled: 1,
    policy: 1,
    specific: "Family doctor",
    properties: {
      type: "0",
      placeholder: "Name of your family doctor",
      description: "We send your reports there only when you ask us to.",
      chars_limit: 80,
      editable: 1,
    },
  },
};

/** Names of the questionnaires, by the key of the booking question that opens them. */
export const questionnaireNames: Record<string, string> = { custom_4: "pain" };
