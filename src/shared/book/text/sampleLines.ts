/** The sample lines of new pages. One that the author has not replaced is left out of the book. */
export const TEMPLATE_PLACEHOLDERS: readonly string[] = [
  'For …',
  'Type the quotation here.',
  '— Its author, Source',
  'Cover design by …',
]
