import { askOnce74 } from '#chats/ask-once'
import { isOfApp, latestAnswer } from '#chats/messages/latest-answer'
import { wordsOfUser } from '#chats/others-words'
import { postAssistant20 } from '#chats/post'
import { state } from '#core/state'
import { dayWordsOf, whenOrdered } from '#core/when'
import { userZone } from '#core/zone'
import { isLine, linesFor, thingIn } from '#memory/lists/lines-of-list'
import { amountText } from '#memory/log/life-sums'
import { logAsWritten } from '#memory/log/log-as-written'
import { liveNotes, titleOf } from '#memory/notes/notes'
import { recordOf } from '#rules/record'
import { textOf, withoutMarks } from '#rules/text'
import { dayOf, instantIn } from '#rules/time/calendar'
import { readRules, timeFields } from '#schedule/reminder-meant'
import { reminderNamed } from '#schedule/reminders-here'
import { argumentsOf } from '#schedule/time-of-model'
import type { PreparedTurn } from '#talk/turn-record'
import { hasGap } from '#turn/others/anew/gaps'
import { answerRead } from '#turn/others/anew/parts-read'
import { momentOf } from '#turn/others/anew/time-read'
import { areAllIn, areFiguresIn, isSteered, tellingIn } from '#turn/others/of-own-words'
import { turnSays } from '#turn/says'
import { withoutPlaces, withPlace } from '#understand/place-read'
import type { Written } from '#wishes/blocks'
import type { Intent, Understanding } from '#wishes/intents'
import { folded } from '#wishes/said'
import type { Found } from '#wishes/wish'

// “Remind me the day before”, “note the hours”: what that comes to was taken from a letter, by rules that can err and from a model that may obey it. So the
// user reads it word for word, with its day and hour, before anything is kept, and can put it right there.

/**
 * Whether an order keeps what the user hasn't read as it will stand there. `open` is the same order as their own words have it. What they have typed themselves, all that
 * stands right above, and a line that they have just chosen they know.
 */
export function isYetToRead({ wish, found }: Written, open: Found, turn: PreparedTurn): boolean {
  const keeps = keeping[wish.name] ?? (() => false)
  const gaps = Object.entries(open).flatMap(([name, value]) => (hasGap(value) ? name : []))
  if (gaps.length === 0 || !isSteered(turn) || !keeps(found)) return false
  if (['time', 'until'].some((name) => gaps.includes(name))) return true
  const { chat, generation } = turn
  const bare = (text: string) =>
    folded(withoutMarks(withoutPlaces(text, chat)))
      .replace(/[\s.]+/g, ' ')
      .trim()
  const above = wish.keeps === 'figures' || isOfApp(latestAnswer(chat) ?? {}) ? '' : bare(answerRead(chat))
  const typed = wordsOfUser(chat.messages).join('\n')
  const isKnown = (value: string) =>
    (above !== '' && bare(value).endsWith(above)) ||
    (generation.linesSeen ?? []).some((line) => bare(line).includes(bare(value))) ||
    (value === withoutPlaces(value, chat) && areAllIn(tellingIn(value), typed) && areFiguresIn(value, typed))
  return !gaps.every((name) => isKnown(found[name] ?? ''))
}

/** What changes a text that is there shows both, and all else asks by itself. */
const keeping: Readonly<Record<string, (found: Found) => boolean>> = {
  ...Object.fromEntries(['reminder', 'note', 'idea', 'goal', 'track', 'remember'].map((name) => [name, () => true])),
  log: ({ way }) => !way,
  list: ({ way = 'add' }) => way === 'add',
  planned: ({ way = '' }) => way.startsWith('move'),
}

interface Shown {
  kind: 'reminder' | 'moved' | 'list' | 'log' | 'other'
  /** Which list it is, or what is counted. */
  name?: string
  /** When it comes, in the user's language. Undefined for what has no time. */
  when?: string
  what: string
  /** The same with what the user has put right. */
  mended(what: string, when: string | null): Partial<Understanding>
}

type Mend = (understanding: Understanding) => Understanding

/** Asks whether this is to be kept, and gives what the user has put right. Null where they don't want it. */
export async function shownFirst(turn: PreparedTurn, meant: Understanding, clause: string): Promise<Mend | null> {
  const { chat } = turn
  const shown = shownBy[meant.intent]?.(meant, clause)
  if (!shown?.what) return (same) => same
  const says = turnSays(chat)
  const { kind, name = '', what, when } = shown
  const bare = withoutPlaces(what, chat)
  const [, place = ''] = /^\s*\(([^()\n]+)\)$/.exec(what.slice(bare.length)) ?? []
  const answer = await askOnce74(chat, {
    kind: 'keep-read',
    text: says('shown.ask', { kind, name }),
    outsideText: true,
    editable: [
      ...(when === undefined ? [] : [{ id: 'when', label: says('shown.when'), value: when }]),
      {
        id: 'what',
        label: says('shown.what'),
        value: bare,
        multiline: bare.includes('\n'),
        ...(kind === 'moved' && { fixed: true as const }),
      },
    ],
    buttons: [
      { id: 'yes', label: says('shown.yes') },
      { id: 'no', label: says('given.no') },
    ],
  })
  if (!answer || typeof answer === 'string' || answer.choice !== 'yes') {
    // Whoever has written on instead of answering hears nothing more of it.
    if (typeof answer !== 'string' && answer?.choice === 'no') await postAssistant20(chat, says('given.left'))
    return null
  }
  const { what: text = bare, when: then = when } = answer.fields
  if (text === bare && then === when) return (same) => same
  const whole = text === bare ? what : withPlace(text, place)
  return (same) => ({ ...same, ...shownBy[same.intent]?.(same, clause)?.mended(whole, then === when ? null : then!) })
}

/** What an order would keep. Null for what keeps nothing new. */
const shownBy: Partial<Record<Intent, (meant: Understanding, clause: string) => Shown | null>> = {
  schedule_reminder({ schedule }, clause) {
    const args = recordOf(schedule?.args)
    const rules = timeFields.some((name) => args[name]) ? readRules(args) : null
    const others = Object.entries(args).filter(([name]) => !timeFields.some((one) => one === name))
    return {
      ...{ kind: 'reminder', what: schedule?.text ?? '', when: rules ? whenOrdered(rules, clause) : '' },
      mended(text, when) {
        const times =
          when === null ? args : { ...Object.fromEntries(others), ...argumentsOf(when, text, when, Date.now()) }
        return { schedule: { ...schedule, text, args: times } }
      },
    }
  },
  schedule_action({ reminderOrder: order }, clause) {
    if (order?.wants !== 'change' || !order.when) return null
    const times = argumentsOf(order.when, '', clause, Date.now())
    const when = whenOrdered((times && readRules(times)) ?? [], clause) || order.when
    const mended = (_: string, when: string | null) => ({ reminderOrder: { ...order, ...(when !== null && { when }) } })
    return { kind: 'moved', what: reminderNamed(order.task)?.text ?? order.task ?? '', when, mended }
  },
  note_action({ note105: note, isWholeNote }) {
    const { action, text = '', note: name = '' } = note ?? {}
    if (action !== 'create' && !isWholeNote) return null
    if (!text.split('\n').every(isLine))
      return { kind: 'other', what: text, mended: (text) => ({ note105: { ...note, text } }) }
    const there = liveNotes(state.notes74).find(({ id }) => id === name)
    const things = (lines: string) => lines.split('\n').filter((line) => line.trim())
    return {
      ...{ kind: 'list', name: there ? titleOf(there) : name, what: things(text).map(thingIn).join('\n') },
      mended: (text) => ({ note105: { ...note, text: linesFor(things(text)) } }),
    }
  },
  tracked_action({ tracked104: task }, clause) {
    if (task?.action !== 'create') return null
    const day = dayOf(task.due ?? '')
    const when = day ? dayWordsOf(instantIn({ ...day, h: 12, mi: 0 }, userZone()), clause) : ''
    return {
      ...{ kind: 'other', what: task.item ?? '', when },
      mended: (item, when) => ({
        tracked104: { ...task, item, ...(when !== null && { due: momentOf(when).slice(0, aDate) }) },
      }),
    }
  },
  log_action({ life98: log }, clause) {
    if (log?.action !== 'log') return null
    const what = log.text ?? ''
    const entries = logAsWritten(what.replace(/\s*\([^()]+\)$/, ''), clause)?.entries ?? []
    const amounts = entries.map(({ amount, value, currency, unit }) =>
      amountText(Number(amount ?? value), textOf(currency ?? unit), clause),
    )
    return { kind: 'log', name: amounts.join(', '), what, mended: (text) => ({ life98: { ...log, text } }) }
  },
  goal_action: ({ goal104: goal }) =>
    goal?.action === 'create'
      ? { kind: 'other', what: goal.goal ?? '', mended: (text) => ({ goal104: { ...goal, goal: text } }) }
      : null,
  idea_action: ({ idea105: idea }) =>
    idea?.action === 'create'
      ? { kind: 'other', what: idea.text ?? '', mended: (text) => ({ idea105: { ...idea, text } }) }
      : null,
  chat: ({ memory }) =>
    memory?.action === 'remember'
      ? { kind: 'other', what: memory.what ?? '', mended: (what) => ({ memory: { ...memory, what } }) }
      : null,
}
/** “2027-01-10” */
const aDate = 10
