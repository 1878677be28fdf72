import { late } from '#core/late'
import type { TrackedItem } from '#core/records'
import { state } from '#core/state'
import { change } from '#memory/changes'
import { dayInWords, todayKey104, validDay } from '#memory/days'
import { findRecords } from '#memory/find-record'
import { repliesTo } from '#memory/replies'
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
import { dueIn } from '#understand/branches/due'
import { isSure, keep, listing, offer, quoted, refuseInTemporary, theOne, trueTo } from '#understand/branches/records'
import { dayAheadIn } from '#understand/days-ahead'
import type { Understanding } from '#wishes/intents'

type Wish = NonNullable<Understanding['tracked104']>

const items = ['tracked104'] as const
const words = { which: 'Which one do you mean?', are: 'You are tracking:', none: 'Nothing is tracked right now.' }

export async function tendTracked(asked: Asked): Promise<Dispatch> {
  const { chat, understanding } = asked
  const wish: Wish = understanding.tracked104 ?? {}
  const { action = 'list', item: name = '' } = wish
  const refused = await refuseInTemporary(asked, action, ['list', 'review', 'show'])
  if (refused) return refused
  if (action === 'create') return create(asked, wish)
  if (action === 'list') return list(asked)
  if (action === 'review') return review(asked)
  const all = state.tracked104.list.toSorted((one, other) => other.updatedAt - one.updatedAt)
  const open = all.filter(isOpen)
  // What is done is meant only where nothing open is.
  const isAboutDone = action === 'reopen' || (findRecords(open, name).length === 0 && findRecords(all, name).length > 0)
  const found = await theOne(asked, isAboutDone ? all : open, name, words)
  if ('asked' in found) return found.asked
  return actions[action](found.record, trueTo(asked, wish.entry ?? ''), chat, asked)
}

function list({ chat, text }: Asked): Promise<Dispatch> {
  const lines = state.tracked104.list.filter(isOpen).map(trackedSummary104)
  if (lines.length === 0) return say(chat, repliesTo(text).noTasks)
  return say(chat, listing(repliesTo(text).tasks, lines, 'Settings under Tasks'))
}

/** "My parcel, due on Monday" has its day beside it. */
const dueWords = /[,;]?\s+(?:(?:is|which is|ist) )?(?:due|fällig)(?:\s[^,;]*)?$/i

async function create({ chat, text }: Asked, wish: Wish): Promise<Dispatch> {
  const title = wish.item ?? ''
  if (!title) return say(chat, 'What should I track?')
  const [similar] = wish.force ? [] : findSimilarTracked104(state.tracked104, title)
  if (similar) {
    return offer(
      chat,
      `You are already tracking "${similar.title}" (${similar.type}, ${similar.status}). Say "track it anyway" if you want a second one.`,
      [
        { label: 'Track it anyway', text: `Track "${title}" anyway` },
        { label: 'Use the existing one', text: `What is the state of "${similar.title}" that you track?` },
      ],
    )
  }
  const due = await dueIn(chat, text, title, wish.due, { kind: 'task-due191', thing: 'due date' })
  const message = chat.messages.findLast(({ role }) => role === 'user')
  const source = message ? { chatId: chat.id, msgId: message.id20 ?? message.id ?? '' } : null
  let made: TrackedItem | null = null
  const isKept = change(
    items,
    () => (made ? 'Tracked' : ''),
    () => {
      const name = due ? title.replace(dueWords, '') || title : title
      made = createTracked104(state.tracked104, { title: name, type: wish.type, due, source }, Date.now())
    },
  )
  if (!made || !isKept) return say(chat, 'That could not be tracked just now.')
  const saved: TrackedItem = made
  return say(chat, repliesTo(text).tracking(saved.title, dayInWords(saved.due ?? ''), saved.type))
}

type Act = (item: TrackedItem, entry: string, chat: Asked['chat'], asked: Asked) => Promise<Dispatch>

const actions: Record<Exclude<NonNullable<Wish['action']>, 'create' | 'list' | 'review'>, Act> = {
  show(item, _, chat) {
    const lines = item.entries.slice(-5).map(({ at, text }) => `- ${dayInWords(todayKey104(at))}: ${text}`)
    return say(chat, [trackedSummary104(item), ...lines].join('\n'))
  },
  log(item, entry, chat, { text }) {
    if (!entry) return say(chat, `What should I log for "${item.title}"?`)
    return done(chat, 'Progress logged', repliesTo(text).progress(item.title), () =>
      logProgress104(item, entry, Date.now()),
    )
  },
  complete(item, entry, chat, { text }) {
    const line = repliesTo(text).closed(item.title)
    return done(chat, 'Closed', line, () => completeTracked104(item, entry, Date.now()), endCheckIns(item))
  },
  reopen: (item, _, chat) =>
    done(chat, 'Opened again', `Done — "${item.title}" is open again.`, () => reopenTracked104(item, Date.now())),
  blocked: (item, entry, chat) =>
    done(chat, 'Marked as blocked', `Noted — "${item.title}" is blocked${entry && `: ${entry}`}.`, () =>
      setBlocked104(item, entry, Date.now()),
    ),
  reschedule(item, _, chat, { text, understanding }) {
    const { date, ambiguous } = dayAheadIn(text.replace(item.title, ' '))
    const due = date || ambiguous?.candidate || validDay(understanding.tracked104?.due ?? '')
    if (!due) return say(chat, `When is "${item.title}" due now?`)
    return done(chat, 'Date changed', `Done — "${item.title}" is now due ${dayInWords(due)}.`, () =>
      planTracked(item, { due }, Date.now()),
    )
  },
  async delete(item, _, chat) {
    const question = `Stop tracking "${item.title}"?`
    if (!(await isSure(chat, 'tracked-delete', question, 'Yes, delete it')))
      return say(chat, `Kept — "${item.title}" is still tracked.`)
    const line = `Done — "${item.title}" is no longer tracked.`
    const work = () => deleteTracked104(state.tracked104, item.id)
    return done(chat, `“${item.title}” is no longer tracked`, line, work, endCheckIns(item))
  },
}

const endCheckIns =
  ({ id }: TrackedItem) =>
  () =>
    late.cancelTrackedJobs104?.(id)

const done = (
  chat: Asked['chat'],
  notice: string,
  line: string,
  work: () => unknown,
  also?: Parameters<typeof keep>[5],
): Promise<Dispatch> => keep(chat, items, notice, line, work, also)

function review({ chat }: Asked): Promise<Dispatch> {
  const now = Date.now()
  const { overdue, dueSoon, blocked, noNextStep } = reviewTracked104(state.tracked104, now)
  const parts = [
    ['Overdue', quoted(overdue.slice(0, 5))],
    [
      'Due soon',
      dueSoon
        .slice(0, 5)
        .map(({ title, due }) => `"${title}" (${dayInWords(due)})`)
        .join(', '),
    ],
    ['Blocked', quoted(blocked.slice(0, 5))],
    ['No next step yet', quoted(noNextStep.slice(0, 5))],
    ['Suggestions', suggestions104(state.tracked104, now, 3).join(' ')],
  ]
  const lines = parts.filter(([, text]) => text).map((part) => part.join(': '))
  return say(chat, lines.join('\n') || 'Nothing overdue, due soon or blocked — everything tracked is on track.')
}
