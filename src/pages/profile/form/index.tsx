import type { Kiv } from "../../../core/kiv.ts";
import { kitView } from "../../../kit/index.ts";
import type { View } from "../../../screen/index.ts";
import { ProfileForm, SignOutButton } from "./profile-form.tsx";
import type { ProfileFormProps } from "./types.ts";

export * from "./types.ts";
export { asRecord } from "./values.ts";
export { ProfileForm, SignOutButton };

/** A screen that is the form and nothing else. Others put `ProfileForm` into a tree of their own. */
export const profileFormView = (KIV: Kiv, props: ProfileFormProps): View => kitView(KIV, <ProfileForm {...props} />);
