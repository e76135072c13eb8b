import type { ReactNode } from "react";

interface ExampleProps {
  name: string;
  /** Puts the pieces beside each other instead of below. */
  row?: boolean;
  children: ReactNode;
}

/** One component of the kit with its states. */
export const Example = ({ name, row, children }: ExampleProps) => (
  <article className="gallery-example">
    <h3>{name}</h3>
    <div className={row ? "gallery-row" : "gallery-column"}>{children}</div>
  </article>
);
