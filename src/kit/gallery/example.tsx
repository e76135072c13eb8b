import type { ReactNode } from "react";

interface ExampleProps {
  name: string;
  /** Places the children next to each other instead of below each other. */
  row?: boolean;
  children: ReactNode;
}

/** Shows one component of the kit in its different states. */
export const Example = ({ name, row, children }: ExampleProps) => (
  <article className="gallery-example">
    <h3>{name}</h3>
    <div className={row ? "gallery-row" : "gallery-column"}>{children}</div>
  </article>
);
