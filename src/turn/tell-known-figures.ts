import { noteNames } from '#chats/others-words'
import type { Chat } from '#core/records'
import { listener } from '#core/when'
import { constraints85 } from '#rules/answers/wanted-form'
import { tellingOf, tongueOf } from '#rules/language/languages'
import { oneLine } from '#rules/text'
import type { AnsweringTurn } from '#talk/turn-record'
import { agreementOf } from '#tools/live/agreement'
import { isAnswer, longestDenial } from '#tools/live/denied-results'
import { namesCurrencies } from '#tools/live/prices-asked'
import { type Fact, namesDay, type Reader, tellFact, tellMiss } from '#tools/live/tell-fact'
import type { ToolRequest } from '#tools/offers'
import type { ToolSection } from '#tools/run'
import { withoutHeader } from '#tools/what-was-found'
import { isQuestion } from '#wishes/answers'
import { clausesOf } from '#wishes/clauses'
import { read } from '#wishes/read'
import { folded, is, type Piece, said, says } from '#wishes/said'

/**
 * One rate, one price, one hour, one temperature: the app has the whole answer, and writes it itself. A model only goes on
 * from it where the question wants more than that.
 */
export function tellKnown(turn: AnsweringTurn, sections: readonly ToolSection[], asks: readonly ToolRequest[]): void {
  const { text, chat, answer, dispatch } = turn
  if (!asks.every(({ type }) => speaksOf(text, chat, kindOf(type)))) return
  const reader = readerOf(turn)
  const lines = sections.map(({ fact, status, content }) => {
    if (fact) return tellFact(fact, reader)
    return status === 'success' ? '' : tellMiss(withoutHeader(content), reader.tongue)
  })
  if (!lines.every(Boolean)) return
  const line = lines.join('\n\n')
  const facts = sections.flatMap(({ fact }) => fact ?? [])
  noteNames(chat, ...facts.flatMap(placeIn))
  // "And what do I have on?", beside it, is still to be answered where nothing is planned.
  const isOther = (clause: string) => !asks.some(({ type }) => speaksOf(clause, chat, kindOf(type)))
  const rest = clausesOf(text).filter((clause) => isQuestion(clause) && isOther(clause))
  if (!constraints85(text) && !dispatch.otherwise && rest.length === 0 && !asksMore(text, asks, chat)) {
    answer.content = line
    turn.answered = true
  } else if (facts.length === lines.length) turn.known = { line, facts, isFirst: true, rest: rest.join(' ') }
}

/** A land that has a code is called as the app calls it. */
function placeIn(fact: Fact): string[] {
  const { name = '', region = '', country = '', countryCode } = (fact.kind !== 'price' && fact.located.place) || {}
  return [name, region, countryCode ? '' : country]
}

/** The same for what a model has looked up with a tool: it may need that for much else, so its own words go first. */
export function noteKnown(turn: AnsweringTurn, found: readonly Fact[]): void {
  if (turn.known?.isFirst) return
  const facts = [...(turn.known?.facts ?? []), ...found.filter(({ kind }) => speaksOf(turn.text, turn.chat, kind))]
  const reader = readerOf(turn)
  const line = facts.map((fact) => tellFact(fact, reader)).join('\n\n')
  if (line) turn.known = { line, facts }
}

/** "And in Vienna" goes on from "Will it rain tomorrow", with its day. */
function readerOf({ text, chat, answer }: AnsweringTurn): Reader {
  const heard = tellingOf(text, chat.messages)
  const before = chat.messages.filter((one) => one !== answer && one.role === 'user').slice(-recent)
  const asked = [text, ...before.toReversed().map(({ content = '' }) => content)]
  const question = says(text, 'sky', 'wear') ? text : (asked.find(namesDay) ?? text)
  return { ...listener(heard), tongue: tongueOf(heard), question }
}
const recent = 3

export const besideKnown = ({ line }: Known): string =>
  `[The user already reads this above your answer: “${oneLine(line)}”. Don’t repeat it: answer only what the question wants beyond it.]`

type Known = NonNullable<AnsweringTurn['known']>

const asksWhen = /^\P{L}*(?:when|until when|how long|wann|bis wann|wie lange|cuándo|quand|quando)(?!\p{L})|什么时候/iu
const longest = 100
/** "Rn", "atm" and "lol" ask for nothing. */
const shortest = 4

/** "Tell me something nice" does not, though a small model may look up the weather for it. */
function speaksOf(text: string, chat: Chat, kind: Fact['kind']): boolean {
  if (read(text, chat).sure.some(({ wish }) => wish.reads)) return true
  if (kind === 'weather') return says(text, 'sky', 'wear')
  return kind === 'clock'
    ? says(text, 'clock', 'time')
    : says(text, 'price', 'share', 'amount') || namesCurrencies(text)
}

const kindOf = (type: string): Fact['kind'] =>
  type.startsWith('weather') ? 'weather' : type === 'clock' ? 'clock' : 'price'

/** "Is Tesla a good buy right now", "do i need an umbrella" and "when will it stop raining" want more than a number. */
function asksMore(text: string, asks: readonly ToolRequest[], chat: Chat): boolean {
  if (says(text, 'wear') || (says(text, 'sky') && asksWhen.test(text))) return true
  if (read(text, chat).sure.length > 0) return false
  const named = folded(asks.flatMap((ask) => Object.values(ask)).join(' '))
  const isMore = (piece: Piece) =>
    (piece.marks.size === 0 && piece.text.length >= shortest && !named.includes(folded(piece.text))) ||
    is(piece, 'beyond', 'flight')
  return text.length > longest || said(text).pieces.some(isMore)
}

/** What can be shown of a reply while it is written. */
export function besideLine({ line, facts }: Known, reply: string, question: string): string {
  const isFit = facts.length === 0 || (reply.length > longestDenial && agreementOf(reply, facts, question) !== 'other')
  return isFit ? `${line}\n\n${reply}` : line
}

/** The line stands first, whatever a model has made of it. Its own words follow where they go together with it. */
export async function leadWithKnown(turn: AnsweringTurn): Promise<void> {
  const { known, answer, text, chat, generation } = turn
  if (!known || generation.stopped) return
  const reply = answer.content.trim()
  const agreement = agreementOf(reply, known.facts, text)
  if (!known.isFirst && agreement !== 'other') return
  const isOpen = known.facts.length === 0 || reply.length > 2 * longestDenial
  const isFit =
    isOpen ||
    agreement === 'same' ||
    (agreement === 'silent' && (await isAnswer(chat, known.rest || text, reply, generation.controller.signal)) === true)
  // "In one sentence" leaves no room for two.
  if (constraints85(text) && known.facts.length > 0) answer.content = isFit ? reply : known.line
  else answer.content = [known.line, isFit && reply].filter(Boolean).join('\n\n')
}
