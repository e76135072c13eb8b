/** Runs every measurement, whatever the others say, and names at the end what is too slow. */
import { spawnSync } from "node:child_process";

const parts = {
  "free times": "slots",
  "lists of services": "lists",
  "pages of the staff": "staff",
  "health records": "record",
  "a link to free times": "link",
  "a booking": "booking",
};

const slow = Object.entries(parts).filter(([name, file]) => {
  console.log(`\n${name}`);
  return spawnSync("tsx", [`build/bench-${file}.ts`], { stdio: "inherit" }).status !== 0;
});
if (slow.length > 0) {
  console.error(`\nToo slow, or not measured: ${slow.map(([name]) => name).join(", ")}.`);
  process.exitCode = 1;
}
