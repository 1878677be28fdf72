import type { Leg } from './leg'

/** A form is named by its link, its id or its title. */
export const gforms = {
  auth: 'google',
  ops: {
    listForms: ['r', 'View your forms'],
    getForm: ['r', 'View your forms', 'id*'],
    /** Question by question: how often each answer was given, or the latest ones in full. */
    listResponses: ['r', 'View the answers to your forms', 'id*'],
  },
} as const satisfies Leg
