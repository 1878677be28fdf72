import { buildSpecFromLedger20 } from '#builder/plan/requirements'
import type { Chat } from '#core/records'

/** What is to be built, in the words of whoever settled it last. Never the raw text of the chat. */
export function buildSpecOf(chat: Chat): string {
  const { convertSpec, zipSpec } = chat.buildJob ?? {}
  return convertSpec || zipSpec || buildSpecFromLedger20(chat)?.specText || ''
}

const mostForWriter = 8000
const end = 3000
const fileName = /^.*\.(?:js|mjs|json|html|css|py|md|ts|tsx|jsx)\b/i

/** A file writer's prompt for services that take little: what is left out is at least named. */
export function writerPrompt54(promptText: string): string {
  if (promptText.length <= mostForWriter) return promptText
  const middle = promptText.slice(end, -end)
  const names = distinct(middle.toLowerCase(), /\.[a-z][a-z0-9]{1,30}\b/g)
  // No name is as long as a run of encoded data, in which the search would take its time.
  const runs = (middle.match(/[\w./-]+/g) ?? []).filter((run) => run.length <= 100)
  const files = [...new Set(runs.flatMap((run) => fileName.exec(run) ?? []))].slice(0, 20)
  const named = [
    names.length > 0 && `Commands/features named in the omitted middle: ${names.join(', ')}`,
    files.length > 0 && `Files named in the omitted middle: ${files.join(', ')}`,
  ].filter(Boolean)
  const marker = '[…middle of the prompt omitted — the compressed tail below keeps what it named…]'
  return headAndTail(
    promptText,
    end,
    `${marker}\n\n${named.join('\n') || '(nothing named in the omitted middle)'}`,
    end,
  )
}

function headAndTail(text: string, head: number, marker: string, tail: number): string {
  return `${text.slice(0, head)}\n\n${marker}\n\n${text.slice(-tail)}`
}

function distinct(text: string, pattern: RegExp): string[] {
  return [...new Set(text.match(pattern))].slice(0, 40)
}
