import type { Kiv } from "../../../core/kiv.ts";
import type { View } from "../../../framework/index.ts";
import { createKitView } from "../../../kit/index.ts";
import { ProfileForm, SignOutButton } from "./profile-form.tsx";
import type { ProfileFormProps } from "./types.ts";

export { toUserRecord } from "./form-values.ts";
export * from "./types.ts";
export { ProfileForm, SignOutButton };

/** Creates a view for screens that consist only of the form. Other screens use `ProfileForm` in their own tree. */
export const createProfileFormView = (KIV: Kiv, props: ProfileFormProps): View =>
  createKitView(KIV, <ProfileForm {...props} />);
