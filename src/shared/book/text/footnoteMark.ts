/** Where a Markdown page refers to a footnote: [^1]. */
export const FOOTNOTE_MARK = /\[\^[^\s[\]]+\]/
