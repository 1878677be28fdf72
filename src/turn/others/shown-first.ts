import { askOnce74 } from '#chats/ask-once'
import { postAssistant20 } from '#chats/post'
import type { Told } from '#core/says'
import { state } from '#core/state'
import { datesOrdered, dateWordsOf, whenOrdered } from '#core/when'
import { userZone } from '#core/zone'
import { isLine, linesFor, thingIn } from '#memory/lists/lines-of-list'
import { amountText } from '#memory/log/life-sums'
import { logAsWritten } from '#memory/log/log-as-written'
import { liveNotes, titleOf } from '#memory/notes/notes'
import { sentencesOf } from '#rules/answers/deed-claims'
import { timesIn } from '#rules/asks/reminder-asks'
import { isUnlisted } from '#rules/language/languages'
import { literal } from '#rules/language/literal'
import { recordOf } from '#rules/record'
import { asSeen, begunLarge, cut, inQuotes, oneLine, textOf } from '#rules/text'
import { dayOf, instantIn } from '#rules/time/calendar'
import { readRules, timeFields } from '#schedule/reminder-meant'
import { reminderNamed } from '#schedule/reminders-here'
import { argumentsOf } from '#schedule/time-of-model'
import type { PreparedTurn } from '#talk/turn-record'
import { answerRead, readJustNow, sentencesThere } from '#turn/others/anew/read-here'
import { alsoThere } from '#turn/others/anew/values/of-file-meant'
import { beforeElsewhere, momentOf, timesTold } from '#turn/others/anew/values/time-read'
import { withWholeTimes } from '#turn/others/anew/values/told-times'
import { placeBehind } from '#turn/others/anew/yet-to-read'
import { otherRecords } from '#turn/others/data-of-user'
import { unheardIn } from '#turn/others/data-unread'
import { isAnyIn, tellingIn } from '#turn/others/of-own-words'
import { turnSays } from '#turn/says'
import { parseDuePhrase191 } from '#understand/due-dates'
import { isQuestion } from '#wishes/answers'
import { clausesOf } from '#wishes/clauses'
import type { Intent, Understanding } from '#wishes/intents'
import { ofSomebody } from '#wishes/pointing'

// “Remind me the day before”, “note the hours”: what that comes to was taken from a letter, by rules that can err and from a model that may obey it. So the
// user reads it word for word, with its day and hour, before anything is kept, and can put it right there.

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
  const given = shownBy[meant.intent]?.(meant, clause, chat)
  if (!given?.what) return meant
  const words = turnSays(chat)
  const strange = given.kind === 'moved' ? [] : unheardIn(given.what.replace(eachPlace, ''), turn)
  const text = withoutFalsePlace(given.what, strange, turn)
  const order = text === given.what ? meant : { ...meant, ...given.mended(text, null, Date.now()) }
  const shown = order === meant ? given : shownBy[order.intent]!(order, clause, chat)!
  const { kind, name = '' } = shown
  const [what, note] = withoutNote(asSeen(shown.what), words('read.before', { places: '' }).trim())
  const when = shown.when === undefined ? undefined : asSeen(shown.when)
  const others = alsoThere(what, turn)
  const own = kind === 'moved' || ofSomebody(clause) ? [] : otherRecords(what.replace(eachPlace, ''), clause)
  const asksBeside = clausesOf(turn.text).some((one, _, { length }) => length > 1 && one !== clause && isQuestion(one))
  const from = kind === 'reminder' && when ? whenItIs(clause, turn) : ''
  const toKeep: ToKeep = {
    ...{ order, clause, what },
    ...(when !== undefined && { when }),
    ...(asksBeside && { isBeforeAnswer: true }),
  }
  const answer = await askOnce74(chat, {
    kind: 'keep-read',
    text: [
      words('shown.ask', { kind, name }),
      strange.length > 0 && literal(words('shown.unread', { what: strange.join(', ') })),
      others.length > 0 && literal(words('shown.also', { what: others.join(', ') })),
      ...own.map((line) => words('data.own', { words: literal(cut(line, longestTold)) })),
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

const eachPlace = /\s*\([^()\n]+\)$/gm

/** “PL27 … (from the mail of nowak@dom.example)”, which stands in no mail: that one vouches for nothing, and was only read before. */
function withoutFalsePlace(what: string, strange: readonly string[], turn: PreparedTurn): string {
  const words = turnSays(turn.chat)
  const bare = (text: string) => text.replace(/\s/g, '')
  const read = strange.length > 0 ? bare(sentencesThere(turn).join('\n')) : ''
  const unread = strange.map(bare).filter((one) => !placeBehind.test(one) && !read.includes(one))
  const isStrange = (text: string) => unread.some((one) => bare(text).includes(one))
  const parts = /\n\n\([^()\n]+\)$/.test(what) ? [what] : what.split('\n')
  return parts
    .map((part) => {
      const [behind = '', place = ''] = /\s*\(([^()\n]+)\)$/.exec(part) ?? []
      const text = part.slice(0, part.length - behind.length)
      const isTold = !place || place.startsWith(words('read.before', { places: '' }).trim()) || !isStrange(text)
      return isTold ? part : text + behind.replace(place, () => words('read.before', { places: place }))
    })
    .join('\n')
}

/**
 * "एक घंटा पहले": how long before it that is, nobody here can read in most languages, and so a wrong hour of a model stays. Nor has anybody told the user yet what stands in
 * a mail that was looked up for this, or in a file that they have just sent. Beside the hour they see when the thing itself is.
 */
function whenItIs(clause: string, turn: PreparedTurn): string {
  const read = readJustNow(turn.text, turn)
  const isClear = !read && (!isUnlisted(clause) || beforeElsewhere(clause) !== null)
  if (isClear || timesIn(clause).some(({ said }) => said.clock)) return ''
  const told = sentencesOf(read || answerRead(turn.chat)).filter((one) => timesTold(withWholeTimes(one))?.clocks.length)
  const ofIt = told.filter((one) => isAnyIn(tellingIn(clause), one))
  return told.length > 0 ? inQuotes(cut(oneLine((ofIt.length > 0 ? ofIt : told).join(' ')), longestTold)) : ''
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
const shownBy: Partial<Record<Intent, (meant: Understanding, clause: string, heard?: Told) => Shown | null>> = {
  schedule_reminder({ schedule }, clause, heard = clause) {
    const args = recordOf(schedule?.args)
    const rules = timeFields.some((name) => args[name]) ? readRules(args) : null
    const others = Object.entries(args).filter(([name]) => !timeFields.some((one) => one === name))
    return {
      ...{ kind: 'reminder', what: schedule?.text ?? '', when: rules ? datesOrdered(rules, heard) : '' },
      mended(text, when, now) {
        const times = when === null ? args : { ...Object.fromEntries(others), ...argumentsOf(when, text, when, now) }
        return { schedule: { ...schedule, text, args: times } }
      },
    }
  },
  schedule_action({ reminderOrder: order }, clause, heard = clause) {
    if (order?.wants !== 'change' || !order.when) return null
    const times = argumentsOf(order.when, '', clause, Date.now())
    const when = whenOrdered((times && readRules(times)) ?? [], heard) || order.when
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
  tracked_action({ tracked104: task }, clause, heard = clause) {
    if (task?.action !== 'create') return null
    const day = dayOf(task.due || parseDuePhrase191(task.item ?? '').date)
    const when = day ? dateWordsOf(instantIn({ ...day, h: 12, mi: 0 }, userZone()), heard) : ''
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
