import type { Change } from '#files/changes/differences'
import { filesIn } from '#files/for-model'
import { overchargeIn } from '#files/tables/bill-in-text'
import { leftOutAsSums } from '#files/tables/totals'
import { tellingOf } from '#rules/language/languages'
import { literal } from '#rules/language/literal'
import { nameInPrompt } from '#rules/safety/paths'
import { inQuotes, shorten } from '#rules/text'
import type { AnsweringTurn } from '#talk/turn-record'
import { tellBeside } from '#turn/others/told-by-record'
import { type TurnSays, turnSays } from '#turn/says'

/**
 * What the app has worked out itself, or couldn't read, stands below the answer, once in a chat: a model may say that a bill is right or that nothing has
 * changed, and whoever has written the file may have told it to.
 */
export function tellKnownOfFiles(turn: AnsweringTurn, reply: string): void {
  if (turn.answered) return
  const { answer, chat, text } = turn
  const says = turnSays(tellingOf(text, chat.messages))
  // The answer whose place this one takes goes with its lines.
  const replaced = [chat.regenTarget177?.id20, turn.message?.amendTarget71]
  const isTold = (line: string) =>
    chat.messages.some(({ id20, byRecord }) => !replaced.includes(id20) && byRecord?.includes(line.split('\n')[0]!))
  const lines = [...sumsOf(turn, says), ...unreadOf(turn, says), ...changesOf(turn, reply, says)]
  for (const line of lines) if (!isTold(line)) tellBeside(answer, line)
}

function sumsOf({ fileContext, cutFiles = [], figures = '' }: AnsweringTurn, says: TurnSays): string[] {
  const wrong = filesIn(fileContext).flatMap(({ name, text }) => {
    // Of a part nobody knows what stands above its total.
    const found = cutFiles.some((one) => nameInPrompt(one) === name) ? null : overchargeIn(text)
    return found ? says('files.sum', { name: literal(name), sum: found.sum, stated: found.stated }) : []
  })
  const worked = figures.split(/^(?=\[File )/m).flatMap((of) => {
    const name = literal(/^\[File (.+?)(?:, which came| — calculated)/.exec(of)?.[1] ?? '')
    const [, taken] = takenForSum.exec(of) ?? []
    const [, left] = leftOutOfSum.exec(of) ?? []
    return [
      ...(taken ? [says('files.asSum', { name, rows: literal(taken) })] : []),
      ...(left ? [says('files.without', { name, rows: literal(left) })] : []),
    ]
  })
  return [...wrong, ...worked]
}
const takenForSum = new RegExp(`^${leftOutAsSums} (.+)\\.$`, 'm')
/** “On request” is none, but “9,000 per week” and “9OO” are amounts. */
const leftOutOfSum = /^All rows: .*? without (“[^”\n]*\d[^”\n]*”(?:, “[^”\n]*”)*)(?: and \d+ more)?:/m

function unreadOf({ filesTold = [] }: AnsweringTurn, says: TurnSays): string[] {
  return filesTold.flatMap(({ name, unreadParts }) =>
    unreadParts
      ? says(/^[\d, –]+$/.test(unreadParts) ? 'files.unreadPages' : 'files.unread', {
          name: literal(name),
          parts: literal(unreadParts),
        })
      : [],
  )
}

const mostChanges = 6
const mostShown = 160
/** In messages. */
const mostBefore = 6

/** Those that neither this answer nor one right before it has named. */
function changesOf({ compared, chat }: AnsweringTurn, reply: string, says: TurnSays): string[] {
  if (!compared) return []
  const before = chat.messages.slice(-mostBefore).flatMap(({ role, content }) => (role === 'assistant' ? content : []))
  const said = new Set(wordsOf([...before, reply].join('\n')))
  // All its sums, and of a whole sentence half of what it says.
  const isNamed = ({ words }: Change) => {
    const long = words.filter((word) => /\d/.test(word) || word.length > 4)
    const telling = long.length > 0 ? long : words
    const named = telling.filter((word) => wordsOf(word).every((one) => said.has(one)))
    return telling.length > 0 && named.length * (/\d/.test(telling[0]!) ? 1 : 2) >= telling.length
  }
  const left = compared.changes.filter((change) => !isNamed(change))
  const shown = left.slice(0, mostChanges).map(({ was, is }) => {
    const [before, after] = [was, is].map((text) => text && inQuotes(literal(shorten(text, mostShown))))
    if (!before || !after) return `- ${says(after ? 'files.added' : 'files.gone', { text: before || after! })}`
    return `- ${before} → ${after}`
  })
  if (left.length > shown.length) shown.push(`- ${says('files.more', { count: left.length - shown.length })}`)
  const [old, now] = compared.names.map(literal) as [string, string]
  return shown.length > 0 ? [[says('files.differ', { old, now }), ...shown].join('\n')] : []
}

const wordsOf = (text: string) => text.toLowerCase().match(/\d+(?:[.,:]\d+)*|\p{L}+/gu) ?? []
