import type { Leg } from './leg'

export const gmail = {
  auth: 'google',
  ops: {
    /** In Gmail's own words for searching, such as "from:anna is:unread". Without any, the latest of the inbox. */
    searchMessages: ['r', 'Search and read your mail', 'q', 'per_page'],
    listThreads: ['r', 'Search and read your mail', 'q', 'per_page'],
    /** By its id, or by words that find it. */
    getThread: ['r', 'Search and read your mail', 'id*'],
    countUnread: ['r', 'Search and read your mail'],
    send: ['w', 'Send mail', 'to*', 'subject', 'body*', 'cc', 'bcc', 'from'],
    unsubscribe: ['w', 'Unsubscribe from newsletters', 'id*'],
  },
} as const satisfies Leg
