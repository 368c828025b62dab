export const JOURNAL_PRIVATE =
  'A journal is yours alone: it is never published, printed for publishing or sent to an editor. To publish what you wrote, make it into a book (Dashboard > Journals > Make It a Book).'
