import type { Chat } from '#core/records'
import { state } from '#core/state'
import { holdsSecret } from '#memory/facts/compare-facts'
import { languageFact } from '#memory/facts/facts'
import { coreMemory } from '#memory/memory'
import { isOfOthers } from '#memory/of-others'
import { langName76, latestTongue } from '#rules/language/languages'
import { cut, oneLine } from '#rules/text'
import { says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'

/** What a model is told of the user, all of it: which fact a question needs can't be seen from its words. */
export interface Told {
  known: string[]
  /** Learnt since the chat was first told, and what was said in other chats that is still to be learnt. */
  since: string[]
}

const firstTold = new WeakMap<Chat, string[]>()
const mostSince = 10
const mostOwed = 5

/**
 * A model on the user's machine keeps what it has read, and reads the whole talk anew when something before it changes.
 * So a chat goes on with what it was told first, and what was learnt meanwhile goes with the question. What is no longer
 * true or was to be forgotten is gone at once.
 */
export function toldOf(chat: Chat | null): Told {
  const tongue = latestTongue(chat?.messages ?? [])
  // That was taken from the browser, and many a browser is in English. Whoever writes Italian wants no English answer.
  const isOfOtherTongue = (line: string) =>
    tongue !== null && line.startsWith(languageFact) && line !== `${languageFact} ${langName76(tongue)}`
  // What a mail or a page has told is looked up where a question speaks of it.
  const now = [...coreMemory().split('\n').slice(1), ...state.facts].filter(
    (line) => !holdsSecret(line) && !isOfOthers(line) && !isOfOtherTongue(line),
  )
  const known = chat && firstTold.get(chat)
  if (known?.every((line) => now.includes(line)) && now.length - known.length <= mostSince) {
    return { known, since: [...now.filter((line) => !known.includes(line)), ...owedBy(chat)] }
  }
  if (chat) firstTold.set(chat, now)
  return { known: now, since: owedBy(chat) }
}

/** "Do that again, but in French" is said to its own chat, and would be obeyed in any other. */
const tellsOfUser = (text: string) => says(text, 'own') && !isToldAsOrder(text) && !/[?？]\s*$/.test(text)

/** A slow model may take minutes to learn what was said, and the user's next question stands in a new chat by then. */
function owedBy(chat: Chat | null): string[] {
  const others = state.pendingFacts87.filter(({ t, c }) => c !== chat?.id && tellsOfUser(t) && !holdsSecret(t))
  return others.slice(-mostOwed).map(({ t }) => `The user has just said: “${cut(oneLine(t), 200)}”`)
}
