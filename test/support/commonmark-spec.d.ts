declare module 'commonmark-spec' {
  /** In `markdown` an arrow stands for a tab. */
  export const tests: { markdown: string }[]
}
