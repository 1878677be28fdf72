/*
 * Draws the Approvals tab and carries out what is pressed there. Records come from
 * `state.approvals105`, which is kept newest first, and are split into those that can still be
 * answered and those already decided. The buttons carry a press name and an id. `decide` and
 * `removeApproval` change the shared state and then save it, so the next drawing shows the result.
 */
import { hasPicture } from '#chats/ask-once'
import type { Approval } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { html, type Markup } from '#kit/markup'
import { settingGroup } from '#kit/setting-rows'
import { dateAndTime, emptyLine, entryButton, entryRow } from '#settings/status/entries'
import { decideApproval105, pendingApprovals105 } from '#settings/status/records'

/**
 * Limits the rows drawn, not the records kept.
 */
const mostDecided = 20
const none =
  'No approval requests — when Vexora needs your go-ahead for something, it shows up here as well as in the chat.'

export function drawApprovals(): Markup {
  // A pending record that can no longer be answered lands in neither list, so it isn't drawn at
  // all.
  const pending = pendingApprovals105(state.approvals105)
  const decided = state.approvals105.list.filter(({ status }) => status !== 'pending').slice(0, mostDecided)
  if (pending.length + decided.length === 0) return emptyLine(none)
  return html`${settingGroup('Waiting for you', pending.map(waitingRow))}${settingGroup('Answered', decided.map(decidedRow))}`
}

function waitingRow(approval: Approval): Markup {
  const { id, title, chatId, at, isCut } = approval
  // Nobody allows what they can't read to its end, or see.
  const [word, press, of] =
    isCut || hasPicture(id) ? (['Read it all', 'openChat', chatId] as const) : (['Allow', 'allow', id] as const)
  const buttons = [entryButton(word, press, of, 'primary'), entryButton('Deny', 'deny', id)]
  return entryRow({
    key: id,
    title,
    lines: [`${chatTitle105(chatId)} · ${dateAndTime(at)}`, ...linesOf(approval)],
    buttons,
  })
}

function decidedRow(approval: Approval): Markup {
  // `late` is set together with the status `allowed`, so the outcome has to test it first. Such a
  // row says "Allowed" above and "Allowed too late" below.
  const { id, title, chatId, at, decidedAt, status, late: wasLate } = approval
  const isAllowed = status === 'allowed'
  const about = [isAllowed ? 'Allowed' : 'Denied', chatTitle105(chatId), decidedTime(decidedAt || at)]
  const outcome = wasLate
    ? 'Allowed too late — nothing went ahead.'
    : isAllowed
      ? 'Allowed — the action already happened. Removing this record does not undo it.'
      : 'Denied — nothing went ahead.'
  return entryRow({
    key: id,
    title,
    lines: [about.filter(Boolean).join(' · '), ...linesOf(approval), outcome],
    buttons: [entryButton('Remove record', 'removeApproval', id)],
  })
}

/** What stands on lines of its own in the chat does so here. */
const linesOf = ({ detail }: Approval) =>
  detail
    .replaceAll('**', '')
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)

const chatTitle105 = (id: string) => state.chats[id]?.title || 'Chat'

const day = new Intl.DateTimeFormat('en-GB', {
  day: 'numeric',
  month: 'short',
  year: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
})

/**
 * `format` throws a RangeError on an invalid date. The empty string returned instead is dropped by
 * `filter(Boolean)` in `decidedRow`.
 */
function decidedTime(at: number): string {
  return Number.isNaN(new Date(at).getTime()) ? '' : day.format(at)
}

/** A card in the chat that still waits gets the same answer. */
export function decide(id: string, decision: 'allowed' | 'denied'): void {
  // Sets status, time and lateness on the record itself, so saving has to come after it.
  decideApproval105(state.approvals105, id, decision)
  save()
}

export function removeApproval(id: string): void {
  state.approvals105.list = state.approvals105.list.filter((one) => one.id !== id)
  save()
}
