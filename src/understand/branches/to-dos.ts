/*
 * Turns an understood wish about a tracked item into a change or a reply. tendTracked asks
 * refuseInTemporary first, then sends create, list and review on their own ways, since these need
 * no existing record to be picked. The other actions have theOne pick one record from
 * state.tracked104 and then run their entry in the actions table. A change to a picked record is
 * handed on as a closure, to keep or for a deletion to deleteOnYes, so the handlers themselves
 * write nothing.
 */
import { answeredNow } from '#chats/message'
import { late } from '#core/late'
import type { TrackedItem } from '#core/records'
import { state } from '#core/state'
import { findRecords } from '#memory/find-record'
import {
  completeTracked104,
  createTracked104,
  deleteTracked104,
  findSimilarTracked104,
  isOpen,
  logProgress104,
  planTracked,
  renameTracked,
  reopenTracked104,
  reviewTracked104,
  setBlocked104,
  suggestions104,
} from '#memory/lists/to-dos'
import { dayFor, todayKey104 } from '#memory/log/days'
import { memorySays } from '#memory/says'
import { inQuotes } from '#rules/language/quotation-marks'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { createRecord } from '#understand/branches/dated-records'
import {
  askWhatToLog,
  deleteOnYes,
  keep,
  listAll,
  ownWords,
  quoted,
  refuseInTemporary,
  theOne,
} from '#understand/branches/which-record'
import { askFor } from '#understand/lacks'
import { laterDay } from '#understand/later-day'
import type { Understanding } from '#wishes/intents'
import type { Order } from '#wishes/wish'

type Wish = NonNullable<Understanding['tracked104']>

const items = ['tracked104'] as const

export async function tendTracked(asked: Asked): Promise<Dispatch> {
  const { understanding } = asked
  const wish: Wish = understanding.tracked104 ?? {}
  const { action = 'list', item: name = '' } = wish
  // Asked before any branch, so that a refused turn ends with nothing read or changed. The three
  // actions passed here are those that only read.
  const refused = await refuseInTemporary(asked, action, ['list', 'review', 'show'])
  if (refused) return refused
  if (action === 'create') return create(asked, wish)
  if (action === 'list') return list(asked)
  if (action === 'review') return review(asked)
  // toSorted copies, so the stored order stays as it is while the candidates run from the latest
  // change to the oldest.
  const all = state.tracked104.list.toSorted((one, other) => other.updatedAt - one.updatedAt)
  const open = all.filter(isOpen)
  // What is done is meant only where nothing open is.
  const isAboutDone = action === 'reopen' || (findRecords(open, name).length === 0 && findRecords(all, name).length > 0)
  // With one open and one finished "Parcel", only the open one is a candidate. For "reopen" the
  // whole list is, open items included.
  const found = await theOne(asked, isAboutDone ? all : open, name, 'task')
  // theOne gives either a record or, under asked, a finished turn that is passed on as it is.
  if ('asked' in found) return found.asked
  return actions[action](found.record, wish.entry ? ownWords(asked, wish.entry) : '', asked)
}

/**
 * Keeps the stored order, not the order by last change that tendTracked uses for its search.
 */
function list(asked: Asked): Promise<Dispatch> {
  const items = state.tracked104.list.filter(isOpen)
  return listAll(
    asked,
    'task',
    items.map((item) => lineOf(item, asked.said)),
  )
}

function lineOf({ title, type, status, due, nextAction }: TrackedItem, said: string): string {
  // A next step that merely repeats the title is blanked, or the line would say the same thing
  // twice.
  const next = nextAction === title ? '' : nextAction
  return memorySays(said)('taskLine', { title, type, status, day: dayFor(said, due), next })
}

/** "My parcel, due on Monday" has its day beside it. */
const dueWords =
  /[,;]?\s+(?:(?:(?:is|which is|ist) )?(?:due|fällig)(?:\s[^,;]*)?|(?:(?:com(?:es|ing)|arriv(?:es|ing)|expected|kommt|llega|arrive|arriva|chega)(?: (?:on|am|el|le|il|em))? )?\d{4}-\d\d-\d\d)$/i

function create(asked: Asked, wish: Wish): Promise<Dispatch> {
  const { chat, said } = asked
  const title = wish.item ?? ''
  const order = (tracked104: Wish): Order => ({ intent: 'tracked_action', tracked104 })
  // A look-alike stops the creation unless force is set. The order under again carries force:
  // true, so running it skips the search for look-alikes and can't end in the same question.
  return createRecord(asked, items, {
    kind: 'task',
    title,
    similar: wish.force ? undefined : findSimilarTracked104(state.tracked104, title)[0],
    again: order({ ...wish, action: 'create', item: title, force: true }),
    existing: (found) => order({ action: 'show', item: found.title }),
    due: wish.due,
    make(due) {
      const message = answeredNow(chat)
      const source = message ? { chatId: chat.id, msgId: message.id20 ?? message.id ?? '' } : null
      // The words about the day are cut only when a day is stored beside the title: "Parcel
      // arrives on 2031-03-04" becomes "Parcel". Without a day they stay, being the only trace of
      // it, and a title that would end up empty is kept whole.
      const name = due ? title.replace(dueWords, '') || title : title
      return createTracked104(state.tracked104, { title: name, type: wish.type, due, source }, Date.now())
    },
    told: (item) =>
      memorySays(said)('tracking', { title: item.title, day: dayFor(said, item.due ?? ''), type: item.type }),
  })
}

type Act = (item: TrackedItem, entry: string, asked: Asked) => Promise<Dispatch>

/**
 * The three excluded actions have returned before the table is reached. Any other action added to
 * the wish fails to compile until it has an entry here.
 */
const actions: Record<Exclude<NonNullable<Wish['action']>, 'create' | 'list' | 'review'>, Act> = {
  show(item, _, { chat, said }) {
    // The last five entries, in the order in which they are stored.
    const lines = item.entries.slice(-5).map(({ at, text }) => `- ${dayFor(said, todayKey104(at))}: ${text}`)
    return say(chat, [lineOf(item, said), ...lines].join('\n'))
  },
  rename(item, _, asked) {
    const says = memorySays(asked.said)
    const [before, now] = [item.title, asked.understanding.tracked104?.title?.trim() ?? '']
    // A new name of nothing but spaces is trimmed to nothing and asked for like a missing one.
    if (!now) return askFor(asked, says('newName', { title: before }), 'tracked104.title')
    return done(asked, item, 'renamed', says('renamed', { before, now }), () => renameTracked(item, now, Date.now()))
  },
  log(item, entry, asked) {
    if (!entry) return askWhatToLog(asked, item.title, 'tracked104.entry')
    return done(asked, item, 'progress', memorySays(asked.said)('progress', { title: item.title, isOver: false }), () =>
      logProgress104(item, entry, Date.now()),
    )
  },
  complete(item, entry, asked) {
    const line = memorySays(asked.said)('closed', { title: item.title })
    return done(asked, item, 'closed', line, () => completeTracked104(item, entry, Date.now()), endCheckIns(item))
  },
  reopen(item, _, asked) {
    const line = memorySays(asked.said)('isOpen', { title: item.title })
    return done(asked, item, 'reopened', line, () => reopenTracked104(item, Date.now()))
  },
  blocked(item, entry, asked) {
    // An empty reason is accepted here, unlike in log, where an empty entry leads to a question.
    const line = memorySays(asked.said)('isBlocked', { title: item.title, why: entry })
    return done(asked, item, 'blocked', line, () => setBlocked104(item, entry, Date.now()))
  },
  reschedule(item, _, asked) {
    const { chat, text, said, understanding } = asked
    const says = memorySays(said)
    // The title is taken out first, so that the day in "Call on Monday" isn't read as the new one.
    // A space takes its place to keep the words on both sides apart.
    const due = laterDay(text.replace(item.title, ' '), understanding.tracked104?.due ?? '', item.due)
    // Without a day the item keeps its old one, and the user is asked.
    if (!due) return say(chat, says('newDay', { title: item.title }))
    const line = says('isDue', { kind: 'task', title: item.title, day: dayFor(said, due) })
    return done(asked, item, 'moved', line, () => planTracked(item, { due }, Date.now()))
  },
  delete(item, _, asked) {
    const remove = () => deleteTracked104(state.tracked104, item.id)
    const about = { kind: 'task', title: item.title } as const
    return deleteOnYes(asked, 'tracked-delete', items, about, remove, endCheckIns(item))
  },
}

/**
 * Gives back a function that holds only the id, so it can still run once the item is gone. Where
 * late has no such function set, it does nothing.
 */
const endCheckIns =
  ({ id }: TrackedItem) =>
  () =>
    late.cancelTrackedJobs104?.(id)

const done = (
  asked: Asked,
  { title }: TrackedItem,
  how: string,
  line: string,
  work: () => unknown,
  also?: Parameters<typeof keep>[5],
): Promise<Dispatch> => keep(asked, items, memorySays(asked.said)('taskChanged', { how, title }), line, work, also)

function review({ chat, said }: Asked): Promise<Dispatch> {
  const says = memorySays(said)
  const now = Date.now()
  const { overdue, dueSoon, blocked, noNextStep } = reviewTracked104(state.tracked104, now)
  const parts = [
    [says('overdue'), quoted(overdue.slice(0, 5), says)],
    [
      says('soon'),
      dueSoon
        .slice(0, 5)
        .map(({ title, due }) => `${inQuotes(title, says.tongue)} (${dayFor(said, due)})`)
        .join(', '),
    ],
    [says('waiting'), quoted(blocked.slice(0, 5), says)],
    [says('noNextStep'), quoted(noNextStep.slice(0, 5), says)],
    [says('suggestions'), suggestions104(state.tracked104, now, 3, said).join(' ')],
  ]
  // Groups without text fall out, so a single overdue item gives one line and no empty headings.
  // If none is left, the reply is the one for onTrack.
  const lines = parts.filter(([, text]) => text).map((part) => part.join(': '))
  return say(chat, lines.join('\n') || says('onTrack'))
}
