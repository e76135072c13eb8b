import type { ProfileFormProps } from "./types.ts";

export const ProfileForm = ({ slots }: ProfileFormProps) => <form>{slots?.top}</form>;
