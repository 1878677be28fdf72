import { vexoChatOfMsg70 } from '#chats/message'
import { guard } from '#core/guard'
import { isRecord } from '#core/readers'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { fmtDur } from '#rules/time/durations'

export interface FeedRow {
  icon: string
  text: string
}

export interface Feed {
  rows: FeedRow[]
  /** How many of the rows count as steps. */
  steps: number
  /** Nothing but what every answer takes: the message was read, and the first model asked has answered. */
  isUsual: boolean
}

/**
 * What a turn did, from fields that may be seen: titles, outcomes, times. Never prompts, what is remembered, or the
 * words in which a service refused.
 */
export function feedRowsFor83(message: Message, inWords: (english: string) => string = (text) => text): Feed {
  const feed: Feed = { rows: [], steps: 0, isUsual: true }
  const shown = new Set<string>()
  const add = (title: string, isUsual = false, took = '') => {
    shown.add(title)
    feed.rows.push({ icon: stepIcon(title), text: inWords(title) + took })
    feed.steps += 1
    feed.isUsual &&= isUsual
  }
  const log = guard('Reading a turn’s log', () => state.chats[vexoChatOfMsg70(message) ?? '']?.eventLog20, undefined)
  for (const { type, data } of log?.records ?? []) {
    if (!message.runId83 || !isRecord(data) || data.runId !== message.runId83) continue
    const { title, dur } = data
    if (type === 'understanding') add('Read your message', true)
    else if (typeof title !== 'string') continue
    // A badge tells of it too.
    else if (type === 'memory') add(title, true)
    else if (type === 'tool-result' || type === 'message.part.delta') {
      add(title, false, typeof dur === 'number' && dur >= 0 ? ` · ${fmtDurShort83(dur)}` : '')
    }
  }
  // That an answer was broken off stands below it.
  for (const step of message.steps ?? []) if (step && !shown.has(step)) add(step, step.startsWith('⏸'))
  for (const { provider, outcome } of message.attempts72 ?? []) {
    if (outcome === 'discarded') continue
    const leg = feedLegLabel83(provider)
    const isOk = outcome === 'ok'
    add(isOk ? `${leg} answered` : `Tried ${leg} — no answer`, isOk || message.stopped)
  }
  const dropped = log?.dropped ?? 0
  if (dropped > 0) feed.rows.push({ icon: '›', text: inWords(`Some earlier activity was dropped (${dropped} rows).`) })
  return feed
}

/** A step's own mark says how it ended. */
export function stepIcon(step: string): string {
  return /^[✓✕]/.exec(step)?.[0] ?? '›'
}

const legs: Record<string, string> = {
  unified: 'The model',
  'unified-stream': 'The model',
  pollinations: 'Pollinations',
  gemini: 'Gemini',
  groq: 'Groq',
  toptools: 'Top Tools',
  tokenharbor: 'Token Harbor',
  zai: 'Z.ai',
  workersai: 'Workers AI',
  openrouter: 'OpenRouter',
  opencode: 'OpenCode',
  coarena: 'Coarena',
  nvidia: 'NVIDIA',
  deepseek: 'DeepSeek',
}

export function feedLegLabel83(id?: string): string {
  const name = (id ?? '').toLowerCase()
  if (!name) return 'A service'
  return Object.hasOwn(legs, name) ? legs[name]! : name.charAt(0).toUpperCase() + name.slice(1)
}

export function fmtDurShort83(ms: number): string {
  return ms < 1000 ? `${Math.max(0, Math.round(ms))}ms` : fmtDur(ms)
}
