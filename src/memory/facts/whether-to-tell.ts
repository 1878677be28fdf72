import type { FeedDraft } from '#core/records'
import { findFor, type ScaffoldContext } from '#memory/feed/suggestions'
import type { DeliveryFormat, DeliveryReason } from '#rules/records/life-records'

/** Whether something that comes by itself is told to the user, why, and in which form. */

export interface DeliveryInput {
  kind?: string
  /** What it is about is finished. */
  subjectDone?: boolean
  /** The user wants to hear nothing of it. */
  subjectMuted?: boolean
  /** What a suggestion was made for no longer holds. */
  signalGone?: boolean
  /** The chat into which it is to go exists. */
  hasTarget?: boolean
}

interface Decision {
  decision: 'send' | 'skip'
  reason: DeliveryReason
}

const skip = (reason: DeliveryReason): Decision => ({ decision: 'skip', reason })
const send = (reason: DeliveryReason): Decision => ({ decision: 'send', reason })

const always: Record<string, DeliveryReason> = {
  'job-result': 'ready_for_decision',
  'timeframe-end': 'time_sensitive',
}

export function decideDelivery149(given: DeliveryInput): Decision {
  const { kind = '', subjectDone, subjectMuted, signalGone, hasTarget } = given
  if (kind === 'draft' || kind === 'reminder') {
    if (subjectDone) return skip('already_handled')
    if (subjectMuted) return skip('preferences')
    if (kind === 'draft') return signalGone ? skip('moot') : send('changed')
  }
  if (kind === 'hook-post' && !hasTarget) return skip('unconfirmed')
  return send(Object.hasOwn(always, kind) ? always[kind]! : 'requested')
}

const longText = 600

export function pickFormat149({ kind, body = '' }: { kind?: string; body?: string }): DeliveryFormat {
  if (kind === 'timeframe-end') return 'options'
  if (kind === 'watch-alert') return 'widget'
  return kind === 'job-result' && body.length > longText ? 'letter' : 'text'
}

/** Why a suggestion no longer holds; null while it does. */
export function recheckDraft149(draft: FeedDraft, now: ScaffoldContext): DeliveryReason | null {
  if (findFor(draft.scaffold, now)?.subjectKey === draft.subjectKey) return null
  for (const id of draft.subjectKey.split('+')) {
    const goal = now.goals.find((one) => one.id === id)
    if (goal?.status === 'completed') return 'already_handled'
    if (goal?.muted) return 'preferences'
    if (now.tracked.find((one) => one.id === id)?.status === 'done') return 'already_handled'
  }
  return 'moot'
}
