import { askOnce74 } from '#chats/ask-once'
import { isOfApp, latestAnswer } from '#chats/messages/latest-answer'
import { wordsOfUser } from '#chats/others-words'
import { postAssistant20 } from '#chats/post'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { datesOrdered, dateWordsOf, whenOrdered } from '#core/when'
import { userZone } from '#core/zone'
import { isLine, linesFor, thingIn } from '#memory/lists/lines-of-list'
import { amountText } from '#memory/log/life-sums'
import { logAsWritten } from '#memory/log/log-as-written'
import { liveNotes, titleOf } from '#memory/notes/notes'
import { sentencesOf } from '#rules/answers/deed-claims'
import { timesIn, wholeTime } from '#rules/asks/reminder-asks'
import { isUnlisted } from '#rules/language/languages'
import { literal } from '#rules/language/literal'
import { recordOf } from '#rules/record'
import { asSeen, begunLarge, cut, inQuotes, oneLine, textOf, withoutMarks } from '#rules/text'
import { dayOf, instantIn } from '#rules/time/calendar'
import { readRules, timeFields } from '#schedule/reminder-meant'
import { reminderNamed } from '#schedule/reminders-here'
import { argumentsOf } from '#schedule/time-of-model'
import type { PreparedTurn } from '#talk/turn-record'
import { hasGap } from '#turn/others/anew/gaps'
import { answerRead, isShown } from '#turn/others/anew/read-here'
import { answerLike } from '#turn/others/anew/values/parts-read'
import { beforeElsewhere, isMomentSaid, momentOf, timesTold } from '#turn/others/anew/values/time-read'
import { spansIn, withWholeTimes } from '#turn/others/anew/values/told-times'
import { isWholeRow } from '#turn/others/anew/values/whole-row'
import { unheardIn } from '#turn/others/data-unread'
import { areAllIn, areFiguresIn, isSteered, tellingIn } from '#turn/others/of-own-words'
import { wantsMoney } from '#turn/others/read-where'
import type { Anew } from '#turn/others/written-anew'
import { turnSays } from '#turn/says'
import { parseDuePhrase191 } from '#understand/due-dates'
import { isQuestion } from '#wishes/answers'
import { clausesOf } from '#wishes/clauses'
import type { Intent, Understanding } from '#wishes/intents'
import { folded, says } from '#wishes/said'
import type { Found } from '#wishes/wish'

// “Remind me the day before”, “note the hours”: what that comes to was taken from a letter, by rules that can err and from a model that may obey it. So the
// user reads it word for word, with its day and hour, before anything is kept, and can put it right there.

/**
 * Whether an order keeps what the user hasn't read as it will stand there. What they have typed themselves, all that stands right above, and a line that they have
 * just chosen they know.
 */
export function isYetToRead({ wish, found, open, first }: Anew, turn: PreparedTurn): boolean {
  const gaps = Object.entries(open).flatMap(([name, value]) => (hasGap(value) ? name : []))
  if (gaps.length === 0 || !isSteered(turn) || !keeping[wish.name]?.(found)) return false
  // "Remind me of them at 8", of pills for ten days: once, or each day? And what is tracked has a day of its own.
  const isOtherSeries = wish.name === 'reminder' && says(first.time ?? '', 'every') !== says(found.time ?? '', 'every')
  const { chat, generation } = turn
  const own = turn.message ? wordsOfUser([turn.message]).join('\n') : ''
  const isTimeOf = (name: string) => name === 'time' || name === 'until'
  const isSeen = generation.timesSeen?.includes(found.time ?? '') === true
  const isTimeRead = (name: string) =>
    isTimeOf(name) &&
    !isSeen &&
    Boolean(found[name]) &&
    !isMomentSaid(found[name] ?? '', own, name === 'until') &&
    !isOnlySpan(found[name] ?? '', answerRead(chat))
  if ((isOtherSeries && !isSeen) || wish.name === 'track' || gaps.some(isTimeRead)) return true
  const bare = (text: string) =>
    folded(withoutMarks(text.replace(placeBehind, '')))
      .replace(/[\s.]+/g, ' ')
      .trim()
  const isAbove = (value: string) => {
    const above = wish.keeps === 'figures' || isOfApp(latestAnswer(chat) ?? {}) ? '' : bare(answerLike(value, chat))
    return above !== '' && bare(value).endsWith(above)
  }
  // "What to bring, I have the boots" names what is not to be on the list.
  const typed = wish.name === 'list' ? '' : wordsOfUser(chat.messages).join('\n')
  const isPlain = (value: string) => {
    if (wish.name === 'list') return isWholeRow(value.split(/,\s+/), answerRead(chat))
    const text = value.replace(placeBehind, '')
    return wish.name === 'reminder' && !wantsMoney(text) && isShown(text, chat, own)
  }
  const isKnown = (value: string) =>
    isAbove(value) ||
    (generation.linesSeen ?? []).some((line) => bare(line).includes(bare(value))) ||
    (!placeBehind.test(value) && areAllIn(tellingIn(value), typed) && areFiguresIn(value, typed)) ||
    isPlain(value)
  return !gaps.every((name) => isTimeOf(name) || isKnown(found[name] ?? ''))
}

/** "A timer for that", of a soup that boils for 20 minutes */
function isOnlySpan(time: string, told: string): boolean {
  const span = wholeTime(time)?.said.fromNow
  const spans = spansIn(told)
  return spans.length === 1 && spans[0] === span
}

/** “… (from the mail of eve@zorg.example)” */
const placeBehind = /\s*\([^()\n]+\)$/

/** What changes a text that is there shows both, and all else asks by itself. */
const keeping: Readonly<Record<string, (found: Found) => boolean>> = {
  ...Object.fromEntries(['reminder', 'note', 'idea', 'goal', 'track', 'remember'].map((name) => [name, () => true])),
  log: ({ way }) => !way,
  list: ({ way = 'add' }) => way === 'add',
  planned: ({ way = '' }) => way.startsWith('move'),
}

/** What an order would keep, as its card has it. */
export interface ToKeep {
  order: Understanding
  /** The part of the message that has ordered it. */
  clause: string
  what: string
  when?: string
  /** The message asks something as well, and nothing was said to that yet. */
  isBeforeAnswer?: true
}
declare module '#core/records' {
  interface Message {
    /** Nothing of it is kept before a yes, which may come days later. */
    toKeep?: ToKeep
  }
}

interface Shown {
  kind: 'reminder' | 'moved' | 'list' | 'log' | 'other'
  /** Which list it is, or what is counted. */
  name?: string
  /** When it comes, in the user's language. Undefined for what has no time. */
  when?: string
  what: string
  /** The same with what the user has put right. */
  mended(what: string, when: string | null, now: number): Partial<Understanding>
}

/** Asks whether this is to be kept, and gives it as the user has put it right. Null where they don't want it. */
export async function shownFirst(
  turn: PreparedTurn,
  meant: Understanding,
  clause: string,
): Promise<Understanding | null> {
  const { chat } = turn
  const shown = shownBy[meant.intent]?.(meant, clause)
  if (!shown?.what) return meant
  const words = turnSays(chat)
  const { kind, name = '' } = shown
  const [what, note] = withoutNote(asSeen(shown.what), words('read.before', { places: '' }).trim())
  const when = shown.when === undefined ? undefined : asSeen(shown.when)
  const asksBeside = clausesOf(turn.text).some((one, _, { length }) => length > 1 && one !== clause && isQuestion(one))
  const from = kind === 'reminder' && when ? reckonedFrom(clause, chat) : ''
  const toKeep: ToKeep = {
    ...{ order: meant, clause, what },
    ...(when !== undefined && { when }),
    ...(asksBeside && { isBeforeAnswer: true }),
  }
  const strange = kind === 'moved' ? [] : unheardIn(what.replace(/\s*\([^()\n]+\)$/gm, ''), turn)
  const answer = await askOnce74(chat, {
    kind: 'keep-read',
    text: [
      words('shown.ask', { kind, name }),
      strange.length > 0 && literal(words('shown.unread', { what: strange.join(', ') })),
    ]
      .filter(Boolean)
      .join('\n\n'),
    outsideText: true,
    ...(!changesWhatIsThere(meant) && { toKeep }),
    editable: [
      ...(when === undefined
        ? []
        : [{ id: 'when', label: words('shown.when'), value: when, ...(from && { note: from }) }]),
      {
        id: 'what',
        label: words('shown.what'),
        value: what,
        multiline: what.includes('\n'),
        ...(note && { note: begunLarge(note) }),
        ...(kind === 'moved' && { fixed: true as const }),
      },
    ],
    buttons: [
      { id: 'yes', label: words('shown.yes') },
      { id: 'no', label: words('given.no') },
    ],
  })
  if (!answer || typeof answer === 'string' || answer.choice !== 'yes') {
    // Whoever has written on instead of answering hears nothing more of it.
    if (typeof answer !== 'string' && answer?.choice === 'no') await postAssistant20(chat, words('given.left'))
    return null
  }
  return asPutRight(toKeep, answer.fields)
}

/**
 * "एक घंटा पहले": how long before it that is, nobody here can read in most languages, and so a wrong hour of a model stays. Beside it the user sees when the thing itself is.
 */
function reckonedFrom(clause: string, chat: Chat): string {
  if (!isUnlisted(clause) || beforeElsewhere(clause) || timesIn(clause).some(({ said }) => said.clock)) return ''
  const told = sentencesOf(answerRead(chat)).filter((one) => timesTold(withWholeTimes(one))?.clocks.length)
  return told.length > 0 ? inQuotes(cut(oneLine(told.join(' ')), longestTold)) : ''
}
const longestTold = 160

/** By a later yes it may be another one, and what was added to it meanwhile would be gone. */
const changesWhatIsThere = ({ intent, isWholeNote }: Understanding) =>
  isWholeNote === true || intent === 'schedule_action'

/**
 * The order, with what the user has changed on its card. Their “tomorrow” counts from when they wrote it. What they have read there is kept as it stands, and
 * nobody makes anything else of it any more.
 */
export function asPutRight(
  { order, clause, what, when }: ToKeep,
  fields: Record<string, string>,
  writtenAt: number = Date.now(),
): Understanding {
  const { what: text = what, when: then = when } = fields
  const shown = text === what && then === when ? null : shownBy[order.intent]?.(order, clause)
  return shown
    ? {
        ...order,
        isExact: true,
        ...shown.mended(text === what ? shown.what : text, then === when ? null : then!, writtenAt),
      }
    : { ...order, ...(!order.schedule && { isExact: true as const }) }
}

/** “Wake up (read before: a mail)”: the user has asked to be woken, and puts right nothing but that. */
function withoutNote(what: string, begins: string): [what: string, note: string] {
  const [behind = '', note = ''] = /\s\(([^()\n]+)\)$/.exec(what) ?? []
  return note.startsWith(begins) && !what.includes('\n') ? [what.slice(0, -behind.length), note] : [what, '']
}

/** What an order would keep. Null for what keeps nothing new. */
const shownBy: Partial<Record<Intent, (meant: Understanding, clause: string) => Shown | null>> = {
  schedule_reminder({ schedule }, clause) {
    const args = recordOf(schedule?.args)
    const rules = timeFields.some((name) => args[name]) ? readRules(args) : null
    const others = Object.entries(args).filter(([name]) => !timeFields.some((one) => one === name))
    return {
      ...{ kind: 'reminder', what: schedule?.text ?? '', when: rules ? datesOrdered(rules, clause) : '' },
      mended(text, when, now) {
        const times = when === null ? args : { ...Object.fromEntries(others), ...argumentsOf(when, text, when, now) }
        return { schedule: { ...schedule, text, args: times } }
      },
    }
  },
  schedule_action({ reminderOrder: order }, clause) {
    if (order?.wants !== 'change' || !order.when) return null
    const times = argumentsOf(order.when, '', clause, Date.now())
    const when = whenOrdered((times && readRules(times)) ?? [], clause) || order.when
    const mended = (_: string, when: string | null) => {
      const at = when === null ? order.when : argumentsOf(when, '', when, Date.now())?.at
      return { reminderOrder: { ...order, when: typeof at === 'string' ? at : when! } }
    }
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
    const day = dayOf(task.due || parseDuePhrase191(task.item ?? '').date)
    const when = day ? dateWordsOf(instantIn({ ...day, h: 12, mi: 0 }, userZone()), clause) : ''
    return {
      ...{ kind: 'other', what: task.item ?? '', when },
      mended: (item, when, now) => ({
        tracked104: { ...task, item, ...(when !== null && { due: momentOf(when, now).slice(0, aDate) }) },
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
