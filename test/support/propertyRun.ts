/** The suite always runs the same cases. To hunt for new ones: PROPERTY_RUNS=20000 PROPERTY_SEED=7 npx vitest run … */
export const PROPERTY_RUN = {
  numRuns: Number(process.env.PROPERTY_RUNS ?? 250),
  seed: Number(process.env.PROPERTY_SEED ?? 1),
  includeErrorInReport: true,
}
export const PROPERTY_TIMEOUT = 120_000 + PROPERTY_RUN.numRuns * 100
