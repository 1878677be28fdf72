import { markChatNew76 } from '#chats/lists/unseen'
import type { Chat, TaskRun } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { userZone } from '#core/zone'
import { decideDelivery149 } from '#memory/facts/whether-to-tell'
import { type Level, permFor105 } from '#rules/records/item-rules'
import type { DeliveryReason } from '#rules/records/life-records'
import { cut, quoted, safely } from '#rules/text'
import { inQuietHours } from '#rules/time/schedule'
import { claimFiring } from '#schedule/ask-relay'
import { showWaiting } from '#schedule/due-banner'
import { isWork, type Reminder, schedulerMirrorUpdate20 } from '#schedule/reminders-here'
import { type Firing, isNewsElsewhere, isOvertaken, isTold, noteRun, sayReminder } from '#schedule/what-is-due'
import { recordApproval105 } from '#settings/status/records'

/** What becomes of a firing that isn't told now: it waits, or it is over and the relay hears so. */
export type Verdict = 'waits' | 'over'

interface Gate {
  name: string
  stops(firing: Firing, chat: Chat): Verdict | null | Promise<Verdict | null>
}

/**
 * What can keep a firing from being told in the open chat, in this order. Whoever tells what is due asks all of them,
 * whether the relay has noticed it or this device.
 */
export const gates: readonly Gate[] = [
  { name: 'told already', stops: (firing, chat) => (isTold(firing, chat) ? 'over' : null) },
  { name: 'a later time of it', stops: (firing) => (isOvertaken(firing) ? 'over' : null) },
  {
    name: 'what it is about',
    stops(firing) {
      const { decision, reason } = decideDelivery149({ kind: 'reminder', ...subjectState149(firing.entry) })
      if (decision === 'send') return null
      noteRun(firing, 'skipped', skipped[reason] ?? skipped.already_handled!)
      const decided = { decision149: decision, decisionReason149: reason }
      if (firing.entry) schedulerMirrorUpdate20(firing.entry.localId, decided)
      return 'over'
    },
  },
  {
    name: 'another chat',
    stops(firing, chat) {
      const other = state.chats[firing.chatId]
      if (!other || other.id === chat.id) return null
      if (isOvertaken(firing, true)) return 'over'
      const isOnlyNews = markChatNew76(other.id, 'success')
      showWaiting(firing, isOnlyNews)
      if (isNewsElsewhere(firing) && !isWork(firing)) sayReminder(firing)
      return 'waits'
    },
  },
  {
    name: 'a build',
    stops(firing, chat) {
      if (!['building', 'planning', 'verifying'].includes(chat.buildJob?.status ?? '')) return null
      if (firing.entry) schedulerMirrorUpdate20(firing.entry.localId, { deferredAt: Date.now() })
      return holds(firing, 'deferred', 'a build is running')
    },
  },
  {
    name: 'quiet hours',
    stops(firing) {
      const hours = firing.entry?.extra?.quietHours ?? ''
      const [start = '', end = ''] = hours.split('-')
      const isQuiet = safely(() => inQuietHours(Date.now(), { start, end }, userZone()), false)
      return isQuiet ? holds(firing, 'deferred', `held back by quiet hours (${hours})`) : null
    },
  },
  {
    name: 'permission',
    // A post is out by then, and whoever has turned it off since has to know.
    stops: (firing, chat) =>
      firing.kind === 'publish' ? null : permissions[permFor105(state.perms105, firing.id)](firing, chat),
  },
  {
    name: 'another device',
    async stops({ id, entry, firedAt, isRelayThere }) {
      if (!isRelayThere || (entry && !entry.workerId)) return null
      const claim = await claimFiring(id, firedAt)
      if (claim === 'yours' || claim === 'unknown') return null
      return claim === 'told' ? 'over' : 'waits'
    },
  },
]

function holds(firing: Firing, outcome: TaskRun['outcome'], why: string): Verdict {
  noteRun(firing, outcome, why)
  return 'waits'
}

/** Why something is never told, as the history says it. */
const skipped: Partial<Record<DeliveryReason, string>> = {
  already_handled: 'already done — nothing left to remind you about',
  preferences: 'muted — you asked for quiet on this',
  moot: 'no longer true',
  unconfirmed: 'could not be verified just now',
}

/** Whether the user is through with what it is about, or wants to hear nothing of it. */
export function subjectState149(entry: Reminder | null | undefined): { subjectDone: boolean; subjectMuted: boolean } {
  const goal = entry?.goalId ? state.goals104.list.find(({ id }) => id === entry.goalId) : null
  const item = entry?.trackedId104 ? state.tracked104.list.find(({ id }) => id === entry.trackedId104) : null
  return {
    subjectDone: Boolean(entry?.done) || goal?.status === 'completed' || item?.status === 'done',
    subjectMuted: Boolean(goal?.muted),
  }
}

const isTurn = ({ kind, entry }: Firing) => kind === 'task' && entry !== null

const permissions: Record<Level, Gate['stops']> = {
  allow: () => null,
  deny: (firing) => holds(firing, 'skipped', 'blocked by a permission you set'),
  ask(firing, chat) {
    const detail = `task ${firing.id} — waiting on your go-ahead.`
    // One question at a time for each task. Its answer settles all times that have passed by then.
    const asked = state.approvals105.list.find(
      ({ kind, detail: about, status, at, decidedAt }) =>
        kind === 'schedule-run' &&
        about === detail &&
        (status === 'pending' || Math.max(at, decidedAt) >= firing.firedAt),
    )
    if (asked?.status === 'denied') noteRun(firing, 'skipped', 'you said no')
    // Work has begun with the yes. Everything else is still to be told.
    if (asked?.status === 'allowed' && !isTurn(firing)) return null
    if (asked && asked.status !== 'pending') return 'over'
    if (!asked) {
      const title = `Run scheduled task "${quoted(cut(firing.text, 80))}"`
      // The clock of this device may be behind that of the relay.
      const at = Math.max(Date.now(), firing.firedAt)
      recordApproval105(state.approvals105, { kind: 'schedule-run', chatId: chat.id, title, detail, at })
      save()
    }
    return holds(firing, 'deferred', 'waiting on your go-ahead')
  },
}
