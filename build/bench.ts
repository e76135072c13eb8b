/** Runs all benchmarks, even if some fail, and lists the failed ones at the end. */
import { spawnSync } from "node:child_process";

const benchmarkFiles = {
  "free slots": "slots",
  "lists of services": "lists",
  "pages of the staff": "staff",
  "health records": "health-record",
  "a link to free slots": "link",
  "a booking": "booking",
};

const failedBenchmarks = Object.entries(benchmarkFiles).filter(([name, file]) => {
  console.log(`\n${name}`);
  return spawnSync("tsx", [`build/bench-${file}.ts`], { stdio: "inherit" }).status !== 0;
});
if (failedBenchmarks.length > 0) {
  console.error(`\nToo slow, or not measured: ${failedBenchmarks.map(([name]) => name).join(", ")}.`);
  process.exitCode = 1;
}
