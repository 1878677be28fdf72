import type { FileAsk } from '#builder/finished/files-on-request'
import type { BuildJob, PendingDelete } from '#builder/job/job-record'
import { askedLast } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { folded, isOf } from '#rules/asks/order-words'
import { behindYes, saysOnly, saysYes } from '#wishes/answers'

const lifetimeMs = 600_000

const aroundPick = isOf(
  'delete, remove, the, file, number, please, one, only, just, losche, die, datei, nummer, bitte, nur',
)

/** A question about the chat's files is the last thing that was said to the user. */
export function isLastSaid(chat: Pick<Chat, 'messages'>, at: number | undefined): boolean {
  return at !== undefined && askedLast(chat)?.ts === at
}

/**
 * Which file the user has picked to be deleted, or that none is. Once something else was said, a bare yes or number may
 * mean that, so only "yes" together with the file counts.
 */
export function pendingDeleteReply100(text: string, job: BuildJob, isLast: boolean = true): FileAsk | null {
  const pending = job.pendingDelete100
  if (!pending) return null
  if (Date.now() - pending.at > lifetimeMs) {
    job.pendingDelete100 = null
    return null
  }
  const path = pickedFile(text, pending, isLast)
  const names = [pending.path, ...(pending.candidates ?? [])].filter(Boolean)
  const answer = names.reduce<string>((rest, name) => rest.replace(name!, ''), text)
  const isCancelled = !path && isLast && saysOnly(answer, 'no', 'not')
  if (!path && !isCancelled) return null
  job.pendingDelete100 = null
  return path
    ? { type: 'delete', path, want: path }
    : { type: 'delete-cancel100', path: pending.path, want: pending.want }
}

function pickedFile(text: string, { path, candidates = [] }: PendingDelete, isLast: boolean): string | null {
  if (path && isLast && (saysYes(text) || saysOnly(text, 'take'))) return path
  const offered = path ? [path] : candidates
  const rest = behindYes(text)
  const pick = folded(rest ?? text)
    .split(/\s+/)
    .filter((word) => !aroundPick(word))
    .join(' ')
    .replace(/[.!。]+$/, '')
  const named = offered.find((one) => folded(one) === pick) ?? offered[Number(/^\d+$/.exec(pick)?.[0]) - 1]
  return named && (isLast || rest !== null) ? named : null
}
