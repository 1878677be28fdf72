/*
 * Lists the Readwise operations as constant data, each with a letter, a permission text and its
 * parameter names. Changing and deleting a highlight take its `id*`, and the deletion stands under
 * `destructive` as well.
 */
import type { Leg } from './leg'

export const readwise = {
  auth: 'apikey',
  keyHint: 'Your access token from readwise.io/access_token.',
  ops: {
    listHighlights: ['r', 'View your highlights', 'bookId', 'updatedAfter', 'pageSize'],
    listBooks: ['r', 'View your highlights', 'category', 'pageSize'],
    dailyReview: ['r', 'View your highlights'],
    createHighlight: ['w', 'Add and change highlights', 'text*', 'title', 'author', 'note', 'url'],
    updateHighlight: ['w', 'Add and change highlights', 'id*', 'text', 'note'],
    deleteHighlight: ['w', 'Delete highlights', 'id*'],
  },
  destructive: ['deleteHighlight'],
} as const satisfies Leg
