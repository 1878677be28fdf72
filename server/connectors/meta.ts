import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { listed } from './entries'
import { rowsOf } from './values'

/** What Facebook, Instagram and Threads mean with a refusal: their status is 400 for nearly all of them. */
export function metaCode(said: Record<string, unknown>): string | undefined {
  const { code, error_subcode: part } = recordOf(said.error)
  if (code === 100 && part === 33) return 'not_found'
  return codes.find(([numbers]) => numbers.includes(Number(code)))?.[1]
}

const codes: readonly [number[], string][] = [
  [[102, 190], 'token_invalid'],
  [[3, 10, 200, 210, 299], 'scope_missing'],
  [[4, 17, 32, 613], 'provider_rate_limited'],
]

const mostMessages = 10
export const mostTalks = 25

/** Of each talk, with whom it is and the latest that was said. */
export const ofTalk = `id,updated_time,participants,messages.limit(${mostMessages}){id,message,from,created_time}`

interface Talks {
  data: object[]
  /** Where words were looked for, if that isn't all there is. */
  searched?: string
}

/**
 * The talks in which others have written something, and what that was, the latest first. By the id of a line one writes
 * to whoever it is with.
 */
export function talksIn(answer: unknown, own: string, words: unknown = '', place: object = {}): Talks {
  const isOwn = ({ id, username }: Record<string, unknown>) => [id, username].includes(own)
  const wanted = textOf(words).toLowerCase().split(/\s+/).filter(Boolean)
  const found = rowsOf(recordOf(answer).data)
  const isFull = ({ messages }: Record<string, unknown>) => rowsOf(recordOf(messages).data).length >= mostMessages
  const isCut = wanted.length > 0 && (found.length >= mostTalks || found.some(isFull))
  const talks = found.map(({ participants, messages }) => {
    const other = rowsOf(recordOf(participants).data).find((person) => !isOwn(person)) ?? {}
    const said = rowsOf(recordOf(messages).data).flatMap(({ id, message: text, from, created_time: at }) => {
      const { name, username, ...sender } = recordOf(from)
      // Who asks what Ben has written names him, and not his words.
      const known = [text, name, username].map(textOf).join(' ').toLowerCase()
      const isMeant = wanted.every((word) => known.includes(word))
      return text && isMeant && !isOwn({ username, ...sender }) ? [{ id, text, at, from: name || username }] : []
    })
    const [latest] = rowsOf(recordOf(messages).data)
    return {
      ...{ id: other.id, who: other.name || other.username, messages: said },
      ...(latest && { isAnswered: isOwn(recordOf(latest.from)) }),
      ...place,
    }
  })
  const list = listed(
    talks.filter(({ messages }) => messages.length > 0),
    ({ who, messages }) => {
      const [{ text, at }] = messages as [Record<string, unknown>]
      return { name: who, subject: text, summary: textOf(at).slice(0, 16).replace('T', ' ') }
    },
  )
  return { ...list, ...(isCut && { searched: `the latest ${mostMessages} messages of the latest ${mostTalks} talks` }) }
}
