/*
 * Describes the wish for an office file: when a clause is sure to mean one, and which order is
 * made from it.
 */
import { answeredNow } from '#chats/message'
import type { Chat } from '#core/records'
import { isOfThis, kindOf, namesContent, paperIn } from '#documents/ordered-document'
import { says } from '#wishes/said'
import type { Wish } from '#wishes/wish'

export const wishes: Wish[] = [
  {
    name: 'document',
    brief: '',
    told: {
      kind: 'word, slides, sheet or pdf',
      what: 'what about, or “this” for a file or text that is there already and stays as it is',
    },
    takesFiles: true,
    quotes: () => ['what'],
    signs: ['make office', 'office'],
    sure: ['*'],
    // The clause must point at something already there. Without text in the chat, or without a
    // chat, only a PDF clause with one of these words is sure.
    isSure: (_, clause, chat) =>
      isOfThis(clause) && (holdsText(chat) || (paperIn(clause) === 'pdf' && says(clause, 'it', 'convert', 'turn'))),
    // Each of its words is known by then.
    needsNoOrder: () => true,
    makes: () => true,
    isHarmless: () => true,
    offer: 'Write the file',
    // A given `kind` wins over the form in the clause, and Word is the last resort. Only without a
    // `kind`, and with no content named, is the text marked to stay as it stands.
    order: ({ kind, what = '' }, clause) => ({
      intent: 'office_file',
      office: kind ? kindOf(kind) : (paperIn(clause) ?? 'word'),
      what_user_wants: what || clause,
      ...(!kind && !namesContent(clause) && { isAsItStands: true }),
    }),
  },
]

/** There is an answer, or a file came along. */
const holdsText = (chat?: Chat): boolean =>
  chat !== undefined && Boolean(answeredNow(chat)?.files || chat.messages.some(({ role }) => role === 'assistant'))
