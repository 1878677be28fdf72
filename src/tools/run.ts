import type { Source } from '#chats/messages/message-fields'
import { guard } from '#core/guard'
import { untilStopped } from '#relay/deadline'
import { redactSecrets } from '#rules/safety/redact'
import { withoutOneTimeCodes } from '#rules/safety/told-secrets'
import { guardArgs, guardResult } from '#tools/guard/calls'
import type { Fact } from '#tools/live/tell-fact'
import { type FoundPicture, type ToolAnswer, type ToolStatus, toolKinds } from '#tools/look-ups'
import type { ToolRequest } from '#tools/offers'
import { sectionStatus33 } from '#tools/what-was-found'

export interface ToolSection {
  /** The type of the request. */
  source: string
  status: ToolStatus
  content: string
  attempts: number
  images?: FoundPicture[]
  sources?: Source[]
  fact?: Fact
}

export interface ToolsRun {
  /** What a model is told: nothing of tools that have failed. */
  text: string
  sections: ToolSection[]
  /** Numbered through all sections, as the text cites them. */
  sources: Source[]
}

export interface RunOptions {
  signal?: AbortSignal
  chatId?: string
  /** So many sources have their numbers already. */
  after?: number
}

/** Together with all sources that a tool may ask. */
const patience = 30_000

/** Runs tools side by side, each within its own time. It never throws: how each has ended stands in its section. */
export async function runTools(
  requests: readonly ToolRequest[],
  { signal, chatId, after = 0 }: RunOptions = {},
): Promise<ToolsRun> {
  const sections = await Promise.all(requests.map((request) => runOne(request, signal, chatId)))
  const sources: Source[] = []
  for (const section of sections) {
    const before = after + sources.length
    for (const source of section.sources ?? []) sources.push({ ...source, n: after + sources.length + 1 })
    // Each tool counts its own from 1.
    if (section.sources && before > 0) {
      section.content = section.content.replace(/^(\d{1,2})\. /gm, (_, number) => `${Number(number) + before}. `)
    }
  }
  const text = sections.flatMap(({ content }) => content || []).join('\n\n')
  return { text: redactSecrets(text), sections, sources }
}

async function runOne(request: ToolRequest, stop?: AbortSignal, chatId?: string): Promise<ToolSection> {
  const { type, label: _, ...given } = request
  const inputs = given.q ? { ...given, q: withoutOneTimeCodes(given.q) } : given
  const ended = (status: ToolStatus): ToolSection => ({ source: type, status, content: '', attempts: 1 })
  const kind = Object.hasOwn(toolKinds, type) ? toolKinds[type] : undefined
  if (!kind) return ended('empty')
  if (!guardArgs({ type, ...inputs }).ok) return ended('blocked')
  const end = new AbortController()
  const signal = stop ? AbortSignal.any([stop, end.signal]) : end.signal
  const timer = setTimeout(() => end.abort(), patience)
  const run = () => untilStopped(kind.run(inputs, { signal, chatId }), signal)
  const answer = await guard<ToolAnswer | string | null>(`Running the tool ${type}`, run, null)
  clearTimeout(timer)
  if (answer === null) return ended('unavailable')
  const { text, status, attempts = 1, images, sources, fact } = typeof answer === 'string' ? { text: answer } : answer
  const found = status ?? sectionStatus33(text)
  const body = found === 'success' && kind.footer ? `${text}\n${kind.footer}` : text
  const { value } = text ? guardResult(`${kind.header}\n${body}`) : { value: '' }
  return {
    ...{ source: type, status: value ? found : 'empty', content: value ?? '', attempts },
    ...(images?.length && { images }),
    ...(sources?.length && { sources }),
    ...(fact && found === 'success' && { fact }),
  }
}
