import type { Chat, Message } from '#core/records'
import { soon } from '#core/soon'
import { latestTongue, tongueOf } from '#rules/language/languages'
import type { PhraseBook } from '#rules/language/phrase-book'

/** What stands in a chat while a picture or video is made, or in its place. */
const english = {
  picture: 'Making the picture…',
  video: 'Making the video…',
  waits: 'Waiting for the connection',
  cancel: 'Cancel',
  stopped: 'You have stopped this.',
  failed: 'It could not be made.',
  connect: 'Connect one',
  again: 'Try again',
}
export type MakingWords = typeof english

const elsewhere = soon(() => import('#studio/making-words.soon'))

/**
 * The language of an order. "Mach ein Bild von einem Fuchs" tells it, and "einem Fuchs", which is left to be made, doesn't.
 */
export function tongueOfOrder(prompt: string, chat?: Pick<Chat, 'messages'> | null, message?: Message): string {
  const messages = chat?.messages ?? []
  const place = message ? messages.indexOf(message) : -1
  return latestTongue(place < 0 ? messages : messages.slice(0, place)) ?? tongueOf(prompt)
}

export const makingWords = (tongue: string): MakingWords => elsewhere.now?.words[tongue] ?? english

/**
 * Why nothing was made. What a server itself has said stays as it is. The time at its end is for the studio: in a chat,
 * the message has its own.
 */
export function whyInWords(tongue: string, reason: string): string {
  const text = reason.replace(/ \(\d\d:\d\d\)$/, '')
  return lineIn(tongue, text).replace(whoMakes, (name) => lineIn(tongue, name))
}

const whoMakes = /^(?:Your (?:picture|video) server|The (?:image|video) provider)/

/** The lines about a picture or video that have something to say of it. */
export const lineIn: PhraseBook = (tongue, line) => elsewhere.now?.book(tongue, line) ?? line
