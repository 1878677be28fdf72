import { shown } from '#builder/delivery/names-in-text'
import type { BuildJob, Work } from '#builder/job/job-record'
import { type BuilderSays, builderSays } from '#builder/says'
import type { Chat, Message } from '#core/records'
import { fmtDur } from '#rules/time/durations'

const mostNamed = 8

/** "Writing files: index.html, app.js" */
export function workLine({ kind, on }: Work, words: BuilderSays): string {
  const more = on.length - mostNamed
  const names = on.slice(0, mostNamed).join(', ') + (more > 0 ? ` +${more}` : '')
  return names ? `${words(`card.works.${kind}`)}: ${names}` : words(`card.works.${kind}`)
}

/** How an order went, from its beginning to its end. It is folded below the message that tells of it. */
export function storyOf(
  chat: Chat,
  job: BuildJob,
  ending: 'done' | 'stopped' | 'failed',
  more: string = '',
): Pick<Message, 'details'> {
  const { works = [], modelCalls = 0, startedAt = 0, finishedAt } = job
  if (works.length === 0) return {}
  const words = builderSays(chat)
  const steps = works.map((work, place) => `${place + 1}. ${shown(workLine(work, words))}`).join('\n')
  const facts = [more, modelCalls > 0 && `- ${words('card.calls', { count: modelCalls })}`].filter(Boolean).join('\n')
  const time = fmtDur((finishedAt || Date.now()) - startedAt)
  return {
    details: { title: words(`card.took.${ending}`, { time }), text: [steps, facts].filter(Boolean).join('\n\n') },
  }
}

/**
 * A build that was stopped has no message of its own: as long as it can go on, its card tells of it. When another takes its
 * place, its story stays where it was ordered.
 */
export function keepStory(chat: Chat): void {
  const { buildJob: job } = chat
  if (!job?.works?.length || job.status !== 'paused') return
  const { finishedAt = 0 } = job
  const order = chat.messages.findLast(({ role, ts, details }) => role === 'assistant' && !details && ts <= finishedAt)
  if (order) Object.assign(order, storyOf(chat, job, 'stopped'))
}
