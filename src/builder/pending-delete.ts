import type { FileAsk } from '#builder/file-services'
import type { BuildJob, PendingDelete } from '#builder/job-record'
import type { Chat } from '#core/records'
import { changeAsk } from '#rules/asks/change-asks'
import { folded, isOf } from '#rules/asks/order-words'

const lifetimeMs = 600_000

const yes =
  /^(?:(?:yes|yeah|yep|yup|confirm|ja|jawohl|si|oui|sim)(?![\p{L}\d])|是的?|对|對|确认|確認|好的?|はい|네)[\s,.!:，。]*/u
const no =
  /^(?:(?:no|nope|nah|not|nothing|none|never|cancel|stop|keep|don't|dont|nein|nicht|nichts|keine?|behalte?|non|nao|ninguno|nada)(?![\p{L}\d])|不|别|別|取消|算了|いいえ|아니)/u
const deletes = /^(?:delete|remove|losch\w*|entfern\w*|borral[oa]|eliminal[oa]|supprime) (?:it|that|this|es|sie|das)\b/
/** Behind a yes, these take it back or put something else first. */
const hesitates =
  /[?？]|(?<!\p{L})(?:but|wait|not|don't|keep|first|before|aber|nicht|erst|pero|espera|mais|但)(?!\p{L})/u
const aroundPick = isOf(
  'delete, remove, the, file, number, please, one, only, just, losche, die, datei, nummer, bitte, nur',
)

/** A question about the chat's files is the last thing that was said to the user. */
export function isLastSaid({ messages }: Pick<Chat, 'messages'>, at: number | undefined): boolean {
  return at !== undefined && messages.findLast(({ role }) => role === 'assistant')?.ts === at
}

export function saysYes(text: string): boolean {
  const said = folded(text.trim())
  return yes.test(said) && !hesitates.test(said)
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
  const said = folded(text.trim())
  const path = pickedFile(said, pending, isLast)
  const isCancelled = !path && isLast && no.test(said) && !/[?？]$/.test(said)
  if (!path && !isCancelled) return null
  job.pendingDelete100 = null
  // "No, make the title blue" orders something else.
  if (isCancelled && changeAsk(said.replace(no, '').replace(/^[\s,.!]+/, ''))) return null
  return path
    ? { type: 'delete', path, want: path }
    : { type: 'delete-cancel100', path: pending.path, want: pending.want }
}

function pickedFile(said: string, { path, candidates = [] }: PendingDelete, isLast: boolean): string | null {
  const offered = path ? [path] : candidates
  const isYes = yes.test(said)
  const pick = said
    .replace(yes, '')
    .split(/\s+/)
    .filter((word) => !aroundPick(word))
    .join(' ')
    .replace(/[.!。]+$/, '')
  const named =
    offered.find((one) => folded(one) === pick) ?? (/^\d+$/.test(pick) ? offered[Number(pick) - 1] : undefined)
  if (named) return isYes || isLast ? named : null
  if (!isLast || hesitates.test(said)) return null
  if (path) return isYes || deletes.test(said) ? path : null
  return (isYes && offered.find((one) => said.includes(folded(one)))) || null
}
