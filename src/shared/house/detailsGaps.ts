/** Something that a store would miss or turn down in the Book Details. */
export interface DetailsGap {
  field: 'title' | 'author' | 'description' | 'categories' | 'keywords' | 'subtitle'
  said: string
  /** It keeps the details from being marked done. */
  required: boolean
}
