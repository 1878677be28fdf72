/*
 * Turns the builds that are at work into entries that can be shown and stopped, read afresh from
 * the state at each call.
 */
import { isAtWork } from '#builder/job/lock'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import type { RunningWork } from '#core/running-work'
import { state } from '#core/state'
import { quoted } from '#rules/text'

/** Builds under way, also those of chats that aren't open. */
export function runningNow(): RunningWork[] {
  return Object.values(state.chats).filter(isAtWork).flatMap(building)
}

function building(chat: Chat): RunningWork[] {
  const { id, title, buildJob: job } = chat
  // `flatMap` makes a chat without a job vanish from the list.
  if (!job) return []
  const { status = 'idle', current, activity, startedAt = 0, updatedAt20 } = job
  const latest = activity?.at(-1)
  return [
    {
      id: `build:${id}`,
      kind: 'build',
      title: `Building in "${quoted(title || 'Chat')}"`,
      said: chat,
      about: current ? `Writing ${current}` : status === 'idle' ? 'about to begin' : status,
      ...(latest?.text && { detail: latest.text }),
      startedAt,
      lastActivityAt: latest?.t || updatedAt20 || startedAt,
      // Looked up only when someone stops it, so `buildStop` may be registered after this entry
      // was made.
      stop: () => late.buildStop?.(id),
      stopName: 'Stop build',
    },
  ]
}
