/*
 * Handles wishes about tracked items, with a reply in the user's own language where
 * recordRepliesTo has one and mostly an English sentence where it doesn't. tendTracked lets
 * refuseInTemporary decide first, then answers create, list and review directly. Other actions
 * need one record, which theOne finds or asks about, and then go to the actions table. Handlers
 * that change an item prepare the notice and the reply first and hand the change itself to keep as
 * a closure.
 */
import { answeredNow } from '#chats/message'
import { late } from '#core/late'
import type { TrackedItem } from '#core/records'
import { state } from '#core/state'
import { dayInWords, todayKey104, validDay } from '#memory/days'
import { findRecords } from '#memory/find-record'
import { dayFor, type RecordReplies, recordRepliesTo, sentence } from '#memory/record-replies'
import { memorySays } from '#memory/says'
import {
  completeTracked104,
  createTracked104,
  deleteTracked104,
  findSimilarTracked104,
  isOpen,
  logProgress104,
  planTracked,
  reopenTracked104,
  reviewTracked104,
  setBlocked104,
  suggestions104,
  trackedSummary104,
} from '#memory/tracked'
import type { Asked } from '#talk/asked'
import type { Dispatch } from '#talk/context'
import { say } from '#talk/say'
import { createRecord, inOwnWords, listAll } from '#understand/branches/dated-records'
import { askWhatToLog, isSure, keep, quoted, refuseInTemporary, theOne, trueTo } from '#understand/branches/records'
import { dayAheadIn } from '#understand/days-ahead'
import type { Understanding } from '#wishes/intents'
import type { Order } from '#wishes/wish'

type Wish = NonNullable<Understanding['tracked104']>

const items = ['tracked104'] as const
/**
 * The English texts theOne is given for its question about which item is meant and for an empty
 * list.
 */
const words = { which: 'Which one do you mean?', are: 'You are tracking:', none: 'Nothing is tracked right now.' }

export async function tendTracked(asked: Asked): Promise<Dispatch> {
  const { understanding } = asked
  // With no wish at all, action falls back to "list", so the turn ends in a plain listing.
  const wish: Wish = understanding.tracked104 ?? {}
  const { action = 'list', item: name = '' } = wish
  const refused = await refuseInTemporary(asked, action, ['list', 'review', 'show'])
  if (refused) return refused
  if (action === 'create') return create(asked, wish)
  if (action === 'list') return list(asked)
  if (action === 'review') return review(asked)
  // A sorted copy, latest change first. The list in the state isn't reordered.
  const all = state.tracked104.list.toSorted((one, other) => other.updatedAt - one.updatedAt)
  const open = all.filter(isOpen)
  // What is done is meant only where nothing open is.
  const isAboutDone = action === 'reopen' || (findRecords(open, name).length === 0 && findRecords(all, name).length > 0)
  // Finished items join the candidates for "reopen", or when the name fits no open item but does
  // fit some item in the whole list.
  const found = await theOne(asked, isAboutDone ? all : open, name, words)
  if ('asked' in found) return found.asked
  // A missing entry becomes an empty string, which log answers with a question while complete and
  // blocked pass it on.
  return actions[action](found.record, trueTo(asked, wish.entry ?? ''), asked)
}

function list({ chat, said }: Asked): Promise<Dispatch> {
  // Finished items are left out, and the rest stay in their stored order.
  const lines = state.tracked104.list.filter(isOpen).map((item) => summaryOf(item, said))
  const says = memorySays(said)
  return listAll(chat, said, lines, { head: says('tasks'), none: says('noTasks'), place: 'Settings under Tasks' })
}

function summaryOf(item: TrackedItem, said: string): string {
  const { title, status, due } = item
  // Only done and blocked have a word of their own. Any other status gives false.
  const stateIn = (own: RecordReplies) =>
    status === 'done' ? own.done : status === 'blocked' && own.waiting.toLowerCase()
  // trackedSummary104 steps in only when inOwnWords gives null or undefined.
  return inOwnWords(said, title, stateIn, due) ?? trackedSummary104(item)
}

/** "My parcel, due on Monday" has its day beside it. */
const dueWords = /[,;]?\s+(?:(?:is|which is|ist) )?(?:due|fällig)(?:\s[^,;]*)?$/i

function create(asked: Asked, wish: Wish): Promise<Dispatch> {
  const { chat, said } = asked
  const title = wish.item ?? ''
  const order = (tracked104: Wish): Order => ({ intent: 'tracked_action', tracked104 })
  // The look-alike found first is offered in place of a second item. With force the search is
  // skipped, which is what lets the order under again go through.
  return createRecord(asked, items, {
    title,
    whatName: 'What should I track?',
    similar: wish.force ? undefined : findSimilarTracked104(state.tracked104, title)[0],
    again: order({ ...wish, action: 'create', item: title, force: true }),
    existing: (found) => order({ action: 'show', item: found.title }),
    second: (found) => ({
      line: `You are already tracking "${found.title}" (${found.type}, ${found.status}). Say "track it anyway" if you want a second one.`,
      again: { label: 'Track it anyway', text: `Track "${title}" anyway` },
      existing: `What is the state of "${found.title}" that you track?`,
    }),
    due: wish.due,
    dueAsk: { kind: 'task-due191', thing: 'due date' },
    make(due) {
      // The item remembers the message it came from. Where answeredNow finds none, source is null,
      // and a message without either id leaves msgId empty.
      const message = answeredNow(chat)
      const source = message ? { chatId: chat.id, msgId: message.id20 ?? message.id ?? '' } : null
      // "My parcel, due on Monday" is stored as "My parcel" once a day is known. With no day the
      // title is left alone, and so it is when cutting would leave nothing.
      const name = due ? title.replace(dueWords, '') || title : title
      return createTracked104(state.tracked104, { title: name, type: wish.type, due, source }, Date.now())
    },
    notice: 'Tracked',
    failed: 'That could not be tracked just now.',
    // Told from the item as it was made, so the shortened title and the stored day are what the
    // user sees.
    told: (item) =>
      memorySays(said)('tracking', { title: item.title, day: dayFor(said, item.due ?? ''), type: item.type }),
  })
}

type Act = (item: TrackedItem, entry: string, asked: Asked) => Promise<Dispatch>

/**
 * Typed by the actions that are left after tendTracked's early returns, so a new one without a
 * handler is a type error.
 */
const actions: Record<Exclude<NonNullable<Wish['action']>, 'create' | 'list' | 'review'>, Act> = {
  show(item, _, { chat, said }) {
    // Shows at most five entries, those at the end of the list, each with its day.
    const lines = item.entries.slice(-5).map(({ at, text }) => `- ${dayFor(said, todayKey104(at))}: ${text}`)
    return say(chat, [summaryOf(item, said), ...lines].join('\n'))
  },
  log(item, entry, asked) {
    // Nothing is logged without words. The turn ends with a question.
    if (!entry) return askWhatToLog(asked, item.title)
    return done(asked, item, 'Progress logged', memorySays(asked.said)('progress', { title: item.title }), () =>
      logProgress104(item, entry, Date.now()),
    )
  },
  complete(item, entry, asked) {
    const line = memorySays(asked.said)('closed', { title: item.title })
    // The function that ends the check-ins travels beside the change as keep's last argument and
    // isn't called here.
    return done(asked, item, 'Closed', line, () => completeTracked104(item, entry, Date.now()), endCheckIns(item))
  },
  reopen(item, _, asked) {
    const line = recordRepliesTo(asked.said)?.open(item.title) ?? `Done — "${item.title}" is open again.`
    return done(asked, item, 'Opened again', line, () => reopenTracked104(item, Date.now()))
  },
  blocked(item, entry, asked) {
    const line =
      recordRepliesTo(asked.said)?.blocked(item.title) ?? `Noted — "${item.title}" is blocked${entry && `: ${entry}`}.`
    // The English line leaves out the colon when there is no reason: "is blocked." or "is blocked:
    // waiting for Eve." The reply from recordRepliesTo is given the title alone, but the reason
    // still goes to setBlocked104.
    return done(asked, item, 'Marked as blocked', line, () => setBlocked104(item, entry, Date.now()))
  },
  reschedule(item, _, asked) {
    const { chat, text, said, understanding } = asked
    const own = recordRepliesTo(said)
    // Read from the text without the title, or the day in an item called "Call on Monday" would
    // count as the new date.
    const { date, ambiguous } = dayAheadIn(text.replace(item.title, ' '))
    // The order is a rule: a clear day in the user's text wins, then the candidate of an ambiguous
    // one, and only then the day in the understood wish, after validDay has checked it.
    const due = date || ambiguous?.candidate || validDay(understanding.tracked104?.due ?? '')
    // Ends the turn before planTracked, so the old day stays until a new one is known.
    if (!due) return say(chat, own?.newDay(item.title) ?? `When is "${item.title}" due now?`)
    const line = own?.due(item.title, dayFor(said, due)) ?? `Done — "${item.title}" is now due ${dayInWords(due)}.`
    return done(asked, item, 'Date changed', line, () => planTracked(item, { due }, Date.now()))
  },
  async delete(item, _, asked) {
    const { chat, said } = asked
    const own = recordRepliesTo(said)
    const says = memorySays(said)
    const { title } = item
    const question = own?.delete(title) ?? `Stop tracking "${title}"?`
    // Any answer but a yes returns here, before the deletion is even prepared.
    if (!(await isSure(chat, 'tracked-delete', question, own?.yesDelete ?? 'Yes, delete it', says('keepIt'))))
      return say(chat, own ? says('kept') : `Kept — "${title}" is still tracked.`)
    const notice = own?.deleted(title) ?? `“${title}” is no longer tracked`
    const line = own ? sentence(notice) : `Done — "${title}" is no longer tracked.`
    const work = () => deleteTracked104(state.tracked104, item.id)
    // Calls keep itself instead of going through done, which would put the general notice for a
    // change in place of the one for a deletion.
    return keep(asked, items, notice, line, work, endCheckIns(item))
  },
}

const endCheckIns =
  ({ id }: TrackedItem) =>
  () =>
    late.cancelTrackedJobs104?.(id)

/**
 * Passes the change on unrun. The English notice counts only where there is no reply in the user's
 * language.
 */
const done = (
  asked: Asked,
  { title }: TrackedItem,
  notice: string,
  line: string,
  work: () => unknown,
  also?: Parameters<typeof keep>[5],
): Promise<Dispatch> => keep(asked, items, recordRepliesTo(asked.said)?.changed(title) ?? notice, line, work, also)

function review({ chat, said }: Asked): Promise<Dispatch> {
  const own = recordRepliesTo(said)
  const now = Date.now()
  const { overdue, dueSoon, blocked, noNextStep } = reviewTracked104(state.tracked104, now)
  // Each pair is a heading and its text, with at most five items to a group. Suggestions are left
  // empty when the replies aren't the English ones, so that group then disappears below.
  const parts = [
    [own?.overdue ?? 'Overdue', quoted(overdue.slice(0, 5))],
    [
      own?.soon ?? 'Due soon',
      dueSoon
        .slice(0, 5)
        .map(({ title, due }) => `"${title}" (${dayFor(said, due)})`)
        .join(', '),
    ],
    [own?.waiting ?? 'Blocked', quoted(blocked.slice(0, 5))],
    [own?.noNextStep ?? 'No next step yet', quoted(noNextStep.slice(0, 5))],
    ['Suggestions', own ? '' : suggestions104(state.tracked104, now, 3).join(' ')],
  ]
  // Joins heading and text as "Overdue: ..." after dropping the pairs with empty text. With all of
  // them dropped, the reply says that all is well.
  const lines = parts.filter(([, text]) => text).map((part) => part.join(': '))
  const fine = own?.onTrack ?? 'Nothing overdue, due soon or blocked — everything tracked is on track.'
  return say(chat, lines.join('\n') || fine)
}
