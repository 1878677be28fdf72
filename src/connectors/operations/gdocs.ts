import type { Leg } from './leg'

export const gdocs = {
  auth: 'google',
  ops: {
    getDoc: ['r', 'View your documents', 'id*'],
    createDoc: ['w', 'Create new documents', 'title*', 'text'],
    /** Makes a document of Google's out of a file, such as one of Word. */
    createDocFromUpload: ['w', 'Create new documents', 'title*', 'content*', 'mimeType', 'encoding'],
    appendText: ['w', 'Edit documents you open', 'id*', 'text*'],
    insertText: ['w', 'Edit documents you open', 'id*', 'index*', 'text*'],
    replaceText: ['w', 'Edit documents you open', 'id*', 'text*', 'replaceText*', 'matchCase'],
    /** All that it says is replaced. */
    reviseDoc: ['w', 'Edit documents you open', 'id*', 'text*'],
  },
} as const satisfies Leg
