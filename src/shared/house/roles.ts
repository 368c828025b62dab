/** The roles in which a project manager puts team members on a book. */
export const STAFF_ROLES = ['project_manager', 'developmental_editor', 'proofreader', 'graphic_designer'] as const
export const BOOK_ROLES = ['author', ...STAFF_ROLES] as const

export type BookRole = (typeof BOOK_ROLES)[number]
