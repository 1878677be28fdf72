import { isRecord } from '#rules/record'
import { oneLine, safely, textOf } from '#rules/text'
import { DEFAULT_ZONE } from '#rules/time/calendar'
import { nextFire, type StoredRule } from '#rules/time/schedule'

/** A task that the user has taken on: nudges leave it open, only the user's own word closes it. */
export interface Commitment {
  kind: 'commitment'
  text: string
  timesDone: number
  lastDoneAt: number | null
  done: boolean
  createdAt: number
  /** When the next nudge is due. */
  nextTs: number | null
  rule: StoredRule | null
  tz: string
}

export interface CommitmentDetails {
  createdAt?: number | null
  nextTs?: number | string | null
  /** Counts where there is no `nextTs`. */
  dueTs?: number | string | null
  rule?: StoredRule | null
  tz?: string | null
}

export function commitmentRecord(
  text: string,
  details: CommitmentDetails | null | undefined,
  now: number,
  zone: string,
): Commitment {
  const words = oneLine(textOf(text))
  if (!words) throw new Error('a commitment needs some text')
  const next = details?.nextTs ?? details?.dueTs ?? null
  return {
    kind: 'commitment',
    text: words,
    timesDone: 0,
    lastDoneAt: null,
    done: false,
    createdAt: details?.createdAt ?? now,
    nextTs: next === null ? null : Number(next),
    rule: isRecord(details?.rule) ? details.rule : null,
    tz: textOf(details?.tz) || zone,
  }
}

export function isCommitment(task: { kind?: unknown } | null | undefined): boolean {
  return task?.kind === 'commitment'
}

export interface OpenCommitment extends Partial<Omit<Commitment, 'kind'>> {
  kind?: string
}

/** Counts one more time done. What repeats opens again for its next time, all else is closed. */
export function commitmentDone<Kept extends OpenCommitment>(record: Kept, now: number): Kept {
  if (!isRecord(record)) throw new Error('a commitment record is needed')
  if (!isCommitment(record)) throw new Error('only a commitment can be marked done')
  return timeDone(record, now)
}

/** The same for whatever has its time: who has taken a pill needs the next one too. */
export function timeDone<Kept extends OpenCommitment>(record: Kept, now: number): Kept {
  record.timesDone = (record.timesDone ?? 0) + 1
  record.lastDoneAt = now
  // A rule that cannot be read says nothing about the end: the record stays as it was.
  safely(() => {
    const { rule, tz } = record
    const repeats = Boolean(rule?.kind) && rule?.kind !== 'once'
    const next = repeats ? nextFire(rule, now, tz || DEFAULT_ZONE) : null
    record.done = next === null
    record.nextTs = next
  }, undefined)
  return record
}

/** How long a due item is held for the chat that it was served to. */
export const CLAIM_MS = 600_000

export interface ClaimableTask {
  delivery?: { claimed?: { chatId: string | null; at: number } | null }
}

export function claimDue<Task extends ClaimableTask | null | undefined>(
  task: Task,
  chatId: string | null | undefined,
  now: number,
): Task {
  if (isRecord(task)) task.delivery = { ...task.delivery, claimed: { chatId: textOf(chatId) || null, at: now } }
  return task
}

/** Whichever chat holds the claim. */
export function claimExpired(task: ClaimableTask | null | undefined, now: number): boolean {
  const at = task?.delivery?.claimed?.at
  return !at || now - at > CLAIM_MS
}
