import { answerText } from '#chats/messages/answer-text'
import { isAnswer, isOfApp } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'

// Which part of an answer a model has written down once more.

/** So many answers back the draft may stand: "Is that polite enough?" – "Yes." – "Then send it". */
const mostBefore = 4
/** More of its words are another text: a shorter one, or a translation. */
export const leastShared = 0.6

/**
 * What of an answer such a text has been made of. Of letters the latest is meant, and all of it: whatever a model leaves out, as its “only if”, or takes from
 * one that the user has turned down. `isBare`: the order names nothing else, so that it is no other text than that one.
 */
export function draftOf(text: string, { messages }: Chat, isBare = false): string {
  const written = wordsIn(text)
  const answers = messages
    .filter((one) => isAnswer(one) && !isOfApp(one))
    .slice(-mostBefore)
    .reverse()
    .map((one) => plain(answerText(one)))
  const parts = answers.map((answer) => {
    const draft = partLike(written, pointLike(written, answer) ?? answer)
    const there = wordsIn(draft)
    return shareOf(written, there) >= leastShared && shareOf(there, written) >= leastShared ? draft : ''
  })
  const at = parts.findIndex(Boolean)
  const letters = answers.map((answer) => lettersIn(answer, written))
  const latest = letters.findIndex(({ length }) => length > 0)
  const isLetter = latest >= 0 && (at < 0 ? isBare && latest === 0 : latest <= at)
  const alike = (letter: string) => shareOf(written, wordsIn(letter))
  if (isLetter) return letters[latest]!.toSorted((one, other) => alike(other) - alike(one))[0]!
  return parts[at] ?? (isBare ? behindLead(answers[0] ?? '') : '')
}

/** “You could write:”, and below it a text without a greeting. “Shall I send it?” is said to the user. */
const behindLead = (answer: string): string =>
  /[:：][^\S\n]*\n([^:：]+)$/
    .exec(answer)?.[1]
    ?.trim()
    .replace(/\n\s*\n[^\n]*[?？]$/, '') ?? ''

/** Each from its greeting to the name below it. */
function lettersIn(answer: string, written: readonly Word[]): string[] {
  const lines = answer.split('\n')
  const isSaid = (line: string) => /[.?!…。？！]["”»]?$/.test(line.trim())
  const heads = lines.flatMap((line, at) =>
    greeting.test(line.trim()) && isSaid(lines.slice(at + 1).find((one) => one.trim()) ?? '') ? at : [],
  )
  return heads.flatMap((head, place) => {
    const own = lines.slice(head, heads[place + 1])
    const names = own.flatMap((line, at) => (at > 1 && aName.test(line.trim()) ? at : []))
    // Behind it, “Another version” is the next one's.
    const end = names.findLast((at) => shareOf(wordsIn(own[at]!), written) === 1) ?? names.at(-1)
    return end === undefined ? [] : own.slice(0, end + 1).join('\n')
  })
}
/** “Dear Ben,” and “Estimado Ben:”, while “Here is a draft:” leads to it */
const greeting = /^[^.?!:：]{2,40}[,，!！]$|^[^.?!:：]{2,40} \p{Lu}\p{L}+:$/u
/** “Yours, Sam” */
const aName = /^(?=.*\p{L})[^\s\d.?!:：…]+(?: [^\s\d.?!:：…]+){0,3}(?<![,，])$/u

/** "Mail that table to Ben": a model leaves out its head, and the mark of the first point. */
export function withHead(draft: string, { messages }: Chat): string {
  const answer = messages
    .filter(isAnswer)
    .map((one) => plain(answerText(one)))
    .findLast((one) => one.includes(draft))
  if (!answer || !draft.includes('\n')) return draft
  const lines = answer.split('\n')
  const from = answer.slice(0, answer.indexOf(draft)).split('\n').length - 1
  const [first = ''] = draft.split('\n')
  const mark = lines[from]!.slice(0, lines[from]!.indexOf(first))
  if (!/^\s*(?:[-*•|]|\d+[.)])\s*$/.test(mark)) return draft
  if (!mark.includes('|')) return mark.trimStart() + draft
  const isRow = (line = '') => line.trimStart().startsWith('|')
  const above = lines.slice(0, from).findLastIndex((line) => !isRow(line))
  const to = from + draft.split('\n').length
  return lines.slice(above + 1, to).join('\n')
}

interface Word {
  word: string
  start: number
  end: number
}

/** Where no blanks part them, each sign is one: else “2000ユーロお支払いします” would be a single word. */
export const wordsIn = (text: string): Word[] =>
  Array.from(text.matchAll(eachWord), ({ 0: word, index }) => ({
    word: word.toLowerCase(),
    start: index,
    end: index + word.length,
  }))

const eachWord =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]|(?:(?![\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}])[\p{L}\p{N}])+/gu

/** Without the signs that only show it as a draft. */
const plain = (text: string): string => text.replace(/^> ?/gm, '').replaceAll('**', '')

export function shareOf(words: readonly Word[], others: readonly Word[]): number {
  const there = new Set(others.map(({ word }) => word))
  return words.filter(({ word }) => there.has(word)).length / Math.max(1, words.length)
}

/** “1. Dear Ben, I take it. 2. Dear Ben, thank you, but no.”: of two drafts that begin and end alike, the one that is most like it. */
function pointLike(written: readonly Word[], answer: string): string | undefined {
  const fitOf = (point: string) => shareOf(written, wordsIn(point)) + shareOf(wordsIn(point), written)
  const [, ...points] = answer.split(/^\s*\d+[.)]\s+/m)
  const [best] = points.map((point) => point.split(/\n\s*\n/)[0]!).toSorted((one, other) => fitOf(other) - fitOf(one))
  return points.length > 1 && best && fitOf(best) > fitOf(answer) ? best : undefined
}

/** From where it begins to where it ends there. "Here is a draft:" before it, and "Shall I send it?" behind, are no part of it. */
function partLike(written: readonly Word[], answer: string): string {
  const words = wordsIn(answer)
  const pairAt = (all: readonly Word[], at: number) => `${all[at]!.word} ${all[at + 1]!.word}`
  const places = new Map<string, { first: number; last: number }>()
  for (let last = 0; last < words.length - 1; last += 1) {
    const pair = pairAt(words, last)
    places.set(pair, { first: places.get(pair)?.first ?? last, last })
  }
  const pairs = written.slice(1).flatMap((_, at) => {
    const found = places.get(pairAt(written, at))
    return found ? [{ at, ...found }] : []
  })
  const [begin, end] = [pairs[0], pairs.at(-1)]
  if (!begin || !end || end.last < begin.first) return ''
  const from = words[begin.first]!.start
  const to = words[end.last + 1]!.end
  // A word that was exchanged at one of its ends is on the same line.
  const start = begin.at === 0 ? from : answer.lastIndexOf('\n', from) + 1
  const rest = answer.slice(to)
  const isWhole = end.at === written.length - 2
  return answer.slice(start, to + (isWhole ? /^[.!?…。！？)]*/ : /^.*/).exec(rest)![0].length).trim()
}
