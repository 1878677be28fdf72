import type { Leg } from './leg'

/** `slides` is a list of {"title": …, "bullets": […]}. */
export const gslides = {
  auth: 'google',
  ops: {
    getDeck: ['r', 'View your presentations', 'id*'],
    createDeck: ['w', 'Create new presentations', 'title*', 'slides'],
    createDeckFromUpload: ['w', 'Create new presentations', 'title*', 'content*', 'mimeType', 'encoding'],
    /** Replaces a text wherever it stands, adds slides at the end, or both. */
    updateDeck: ['w', 'Edit presentations', 'id*', 'text', 'replaceText', 'slides'],
  },
} as const satisfies Leg
