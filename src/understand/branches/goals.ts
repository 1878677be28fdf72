/*
 * Carries out what a message asks of the user's goals. Making and listing are handled at once; for
 * anything else the one goal that is meant is found first and handed to the act of that name. Most
 * acts prepare the line to be told and the work to be done, and leave both to a shared helper that
 * runs them through keep. A new goal that differs from an active one only by its day moves that
 * goal's day, so that no second one is made.
 */
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Goal } from '#core/records'
import { state } from '#core/state'
import { userZone } from '#core/zone'
import { change } from '#memory/change-with-undo'
import { letterIn, writeBriefing104, writeReflection104 } from '#memory/goals/goal-letters'
import { doneInAll, isOneOf } from '#memory/goals/goal-sums'
import { goalIn } from '#memory/goals/goal-wishes'
import {
  createGoal104,
  deleteGoal104,
  findSimilar104,
  listGoals104,
  logEntry104,
  subgoalsOf104,
  updateGoal104,
} from '#memory/goals/goals'
import { dayFor, daysAfter, todayKey104, validDay } from '#memory/log/days'
import { today, withHalves } from '#memory/log/log-words'
import { memorySays } from '#memory/says'
import { contentWords104, wordsShared } from '#rules/language/titles'
import { type Amount, amountsIn } from '#rules/records/amounts'
import { dayText, instantIn } from '#rules/time/calendar'
import { dayNamedIn, withoutDates, withoutPeriods } from '#rules/time/periods'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { createRecord } from '#understand/branches/dated-records'
import { dueIn } from '#understand/branches/due'
import {
  askWhatToLog,
  deleteOnYes,
  keep,
  listAll,
  ownWords,
  refuseInTemporary,
  theOne,
} from '#understand/branches/which-record'
import { namesDay } from '#understand/days-ahead'
import { askFor } from '#understand/lacks'
import { laterDay } from '#understand/later-day'
import { toldBefore } from '#understand/told-before'
import type { Understanding } from '#wishes/intents'
import { saying } from '#wishes/patterns'
import { folded, type Piece, said as words } from '#wishes/said'
import type { Order } from '#wishes/wish'

type Wish = NonNullable<Understanding['goal104']>

/**
 * Passed to refuseInTemporary as the actions that only look something up.
 */
const reading = ['list', 'show', 'read']
const goals = ['goals104'] as const

export async function tendGoals(asked: Asked): Promise<Dispatch> {
  const { chat, said, understanding } = asked
  const wish: Wish = understanding.goal104 ?? {}
  // A wish with neither action nor name comes out as "show" without a name, which is answered with
  // the list.
  const { action = 'show', goal: name = '' } = wish
  const refused = await refuseInTemporary(asked, action, reading)
  if (refused) return refused
  if (action === 'create') {
    // The goal may have been told earlier in the talk. Then the first line of that text names it,
    // in place of what the wish says.
    const before = await toldBefore(asked, wish.goal || wish.title || '', '', true)
    return create(asked, before ? { ...wish, goal: goalIn(before.text.split('\n')[0]!) } : wish)
  }
  if (action === 'list' || (action === 'show' && !name)) return list(asked)
  const found = await theOne(asked, listGoals104(state.goals104), name, 'goal')
  // Either one record was found, or the user has been asked which one, and that question is the
  // answer for this turn.
  if ('asked' in found) return found.asked
  const { record: goal } = found
  const act = actions[action]
  return act ? act(goal, wish, asked) : say(chat, memorySays(said)('goalWays', { title: goal.title }))
}

/**
 * A single goal is told with up to five of its last entries, several with one each. The goals in
 * here are the records listed, and hide the constant of the same name that change and keep are
 * given.
 */
function list(asked: Asked): Promise<Dispatch> {
  // Their steps are told with each of them.
  const goals = listGoals104(state.goals104, { topOnly: true })
  // "How's my goal going?" asks for what was done, and many have but one.
  const most = goals.length === 1 ? mostDone : 1
  return listAll(
    asked,
    'goal',
    goals.map((goal) => [lineOf(goal, asked.said), ...doneFor(goal, asked.said, most)].join('\n  ')),
  )
}

const mostDone = 5
function doneFor(goal: Goal, said: string, most = mostDone): string[] {
  const says = memorySays(said)
  // The sums count all entries, also those that the rows below leave out.
  const { sum, left } = doneInAll(goal, said)
  // The number must be above zero: slice(-0) would give every entry.
  const rows = goal.entries.slice(-most).map(({ at, text }) => `- ${dayFor(said, todayKey104(at))}: ${text}`)
  const told = [sum && says('goalSum', { amount: sum }), left && says('goalLeft', { amount: left })].filter(Boolean)
  return told.length > 0 ? [...rows, `- **${told.join(' · ')}**`] : rows
}

const lineOf = ({ title, status, timeframe, entries }: Goal, said: string) =>
  memorySays(said)('goalLine', { title, status, day: dayFor(said, timeframe ?? ''), notes: entries.length })

function create(asked: Asked, wish: Wish): Promise<Dispatch> {
  const title = wish.goal || wish.title || ''
  // Looked for before anything is made: first a title with another day in it, then the same title
  // with another day beside it.
  const same = sameButLater(title) ?? sameWithDay(title, wish.timeframe, asked.text)
  if (same) return giveDay(asked, same, title, wish.timeframe)
  // Makes a complete order that can be carried out later. The one for "again" carries force, which
  // leaves out the search for similar goals, so that the same objection isn't raised twice.
  const order = (goal104: Wish): Order => ({ intent: 'goal_action', goal104 })
  return createRecord(asked, goals, {
    kind: 'goal',
    title,
    similar: wish.force ? undefined : findSimilar104(state.goals104, title)[0],
    again: order({ ...wish, action: 'create', goal: title, force: true }),
    existing: (found) => order({ action: 'read', goal: found.title }),
    due: wish.timeframe,
    make(timeframe) {
      // A string in place of a goal is the reason why none was made. Here it becomes null.
      const made = createGoal104(state.goals104, { title, description: wish.description, timeframe }, Date.now())
      if (typeof made === 'string') return null
      const entry = wish.entry && ownWords(asked, wish.entry)
      // The goal exists by now, so its first entry can go straight into it. It gets the present
      // moment, even if its words name another day.
      if (entry) logEntry104(made, entry, Date.now())
      return made
    },
    told(goal) {
      const line = memorySays(asked.said)('goal', { title: goal.title, day: dayFor(asked.said, goal.timeframe ?? '') })
      return [line, ...doneFor(goal, asked.said)].join('\n')
    },
  })
}

/** "Run 10k by June", where there is "Run 10k by May", is no second run. */
function sameButLater(title: string): Goal | undefined {
  // Sorted, so that the order of words makes no difference. The figures are added by themselves:
  // "Run 10k" and "Run 5k" must stay two goals.
  const wordsOf = (text: string) => [...contentWords104(text), ...(text.match(/\d+/g) ?? [])].sort().join(' ')
  // Gives null for a text that loses nothing when its dates are taken out, so null means that no
  // day is named in it.
  const dateless = (text: string) => {
    const words = wordsOf(withoutDates(withoutPeriods(text)))
    return words === wordsOf(text) ? null : words
  }
  const what = dateless(title)
  // The day may have been told apart from the name.
  const isOtherDay = ({ title: name, timeframe = '' }: Goal) =>
    wordsOf(name) === what && timeframe !== '' && ![timeframe, ''].includes(laterDay(title, '', timeframe))
  // The older goal may have its day in the title or only in its timeframe, and both are tried. An
  // identical title is left to the next check, and goals that aren't active are never moved.
  const isSame = (goal: Goal) =>
    goal.status === 'active' && goal.title !== title && (dateless(goal.title) === what || isOtherDay(goal))
  // A title that names no day, or nothing besides a day, has nothing to be compared by and finds
  // no goal.
  return what ? state.goals104.list.find(isSame) : undefined
}

/** "Make that May", right after a goal for June: a model orders it once more, with the other day. */
function sameWithDay(title: string, timeframe: string | undefined, message: string): Goal | undefined {
  // Without a valid day in the wish there is nothing to move, and no goal is looked for.
  const day = validDay(timeframe ?? '')
  const isNamed = wordsShared(message, title) > 0
  const isSame = (goal: Goal) =>
    goal.status === 'active' && folded(goal.title) === folded(title) && goal.timeframe !== day
  // A message that shares a word with the title must name the new day itself, or the day could be
  // the model's own. "Make that May" shares none with "Run 10k", so there the day in the wish is
  // enough.
  return day && (!isNamed || namesDay(message, day)) ? state.goals104.list.find(isSame) : undefined
}

async function giveDay(asked: Asked, goal: Goal, title: string, proposed?: string): Promise<Dispatch> {
  const { chat, said, text } = asked
  const before = validDay(goal.timeframe)
  // Read against the day the goal has now, so this way is open only where that one is valid.
  // Otherwise, or where it finds nothing, dueIn is asked for the day.
  const later = before && laterDay(text, proposed || title, before)
  const timeframe = later || (await dueIn(chat, text, title, proposed, 'goal'))
  const says = memorySays(said)
  // Without a day, what is told is the change of title alone.
  const line = timeframe
    ? says('isDue', { kind: 'goal', title, day: dayFor(said, timeframe) })
    : says('renamed', { before: goal.title, now: title })
  return done(asked, goal, 'extended', line, () => updateGoal104(goal, { title, timeframe }, Date.now()))
}

type Act = (goal: Goal, wish: Wish, asked: Asked) => Promise<Dispatch>

/**
 * Puts together all that is kept of one goal. Parts that are missing come out as false or empty
 * and are filtered away, so they leave no blank lines. Briefings are only counted here; their text
 * is told by the brief action.
 */
const read: Act = (goal, _, { chat, said }) => {
  const says = memorySays(said)
  const steps = subgoalsOf104(state.goals104, goal.id).map((step) => lineOf(step, said))
  const count = goal.briefings.length
  const lines = [
    lineOf(goal, said),
    goal.description,
    steps.length > 0 && says('steps', { steps: steps.join(', ') }),
    ...doneFor(goal, said),
    count > 0 && says('briefings', { count }),
    goal.reflection && says('reflection', { text: goal.reflection }),
  ]
  return say(chat, lines.filter(Boolean).join('\n'))
}

const rename: Act = (goal, { title }, asked) => {
  const { said } = asked
  const says = memorySays(said)
  const before = goal.title
  // Asked under the path of the field that is lacking, as the other acts do with theirs.
  if (!title) return askFor(asked, says('newName', { title: before }), 'goal104.title')
  return done(asked, goal, 'renamed', says('renamed', { before, now: title }), () =>
    updateGoal104(goal, { title }, Date.now()),
  )
}

/**
 * Not every action has an entry: one without is answered with what can be done with a goal. To
 * show a goal by name and to read it are the same act.
 */
const actions: Partial<Record<NonNullable<Wish['action']>, Act>> = {
  show: read,
  read,
  rename,
  update_description(goal, { description = '' }, asked) {
    const line = memorySays(asked.said)('described', { title: goal.title })
    return done(asked, goal, 'described', line, () => updateGoal104(goal, { description }, Date.now()))
  },
  complete(goal, _, asked) {
    const line = memorySays(asked.said)('reached', { title: goal.title })
    const reach = () => updateGoal104(goal, { status: 'completed' }, Date.now())
    // Held as a promise and not awaited, so that the look back can be started before this returns.
    // The change of the goal is set going first.
    const answer = done(asked, goal, 'reached', line, reach, endCheckIns(goal))
    // Nobody waits for it: a model on the user's machine may need a minute.
    void guard('Looking back on a goal', () => writeReflection104(goal.id), undefined)
    return answer
  },
  reopen(goal, _, asked) {
    const line = memorySays(asked.said)('isOpen', { title: goal.title })
    return done(asked, goal, 'reopened', line, () => updateGoal104(goal, { status: 'active' }, Date.now()))
  },
  extend(goal, { period = '', timeframe: proposed = '' }, asked) {
    const { chat, said, text } = asked
    const today = todayKey104()
    const before = validDay(goal.timeframe)
    // What is over can't be extended to a day that is over too.
    const from = [before, today].sort().at(-1)!
    // "Month" counts 30 days and any other period 7, from the goal's day or from today, whichever
    // is later. A goal that ended ten days ago, extended by a week, is due 7 days from now and not
    // 3 days ago. The choice compares day keys as text, so they must sort in the order of time.
    const byPeriod = period && daysAfter(from, period.toLowerCase() === 'month' ? 30 : 7)
    // A title may name a day of its own.
    const timeframe = byPeriod || laterDay(text.replace(goal.title, ' '), proposed, before)
    // Neither a period nor a later day was found, so the goal stays as it is and the answer is
    // about a new day.
    if (!timeframe) return say(chat, memorySays(said)('newDay', { title: goal.title }))
    const day = dayFor(asked.said, timeframe)
    const line = memorySays(asked.said)('isDue', { kind: 'goal', title: goal.title, day })
    return done(asked, goal, 'extended', line, () => updateGoal104(goal, { timeframe }, Date.now()))
  },
  // For a goal that counts single things, the model's entry is kept and the user's words may be
  // set beside it. For others the user's own words are kept, except where only the entry has a
  // half that can be added up.
  log_progress(goal, { entry }, asked) {
    // "Wonderwall works!" is one song of twenty.
    const own =
      entry && (isOneOf(goal.title, entry) ? withWords(entry, asked.text) : withNumber(entry, ownWords(asked, entry)))
    if (!own) return askWhatToLog(asked, goal.title, 'goal104.entry')
    const line = memorySays(asked.said)('progress', { title: goal.title, isOver: goal.status === 'completed' })
    // The time is read from the words that are kept, so "on Tuesday" in them decides the day.
    return done(asked, goal, 'progress', line, () => logEntry104(goal, own, whenDone(own)))
  },
  add_subgoal(goal, { subgoal }, asked) {
    const { chat, said } = asked
    const says = memorySays(said)
    const { title } = goal
    if (!subgoal) return askFor(asked, says('whatName', { kind: 'subgoal', title }), 'goal104.subgoal')
    // Steps go one level deep: what is itself part of a goal gets none of its own.
    if (goal.parentId) return say(chat, says('wholeStep', { title }))
    // Begins as a refusal, so that it counts as made only once the work below has put a goal here.
    let made: ReturnType<typeof createGoal104> = 'too-many'
    change(
      goals,
      () => (typeof made === 'string' ? '' : says('saved', { kind: 'subgoal', title: subgoal })),
      () => {
        made = createGoal104(state.goals104, { title: subgoal, parentId: goal.id }, Date.now())
      },
      undefined,
      said,
    )
    if (typeof made === 'string') return say(chat, says('notSaved', { kind: 'subgoal' }))
    return say(chat, says('partOf', { step: subgoal, title }))
  },
  async brief(goal, _, { chat, said }) {
    // The latest letter is told again if there is one. A new one is written only for a goal that
    // has none.
    const letter = goal.briefings.at(-1) ?? (await writeBriefing104(goal.id))
    if (!letter) return say(chat, memorySays(said)('noBriefing'))
    return say(chat, letter.title, await letterIn(chat, goal, letter))
  },
  delete(goal, _, asked) {
    const about = { kind: 'goal', title: goal.title, steps: subgoalsOf104(state.goals104, goal.id).length } as const
    const remove = () => deleteGoal104(state.goals104, goal.id)
    // The removal and the end of the check-ins are handed over as functions. Nothing is deleted by
    // this line itself.
    return deleteOnYes(asked, 'goal-delete', goals, about, remove, endCheckIns(goal))
  },
}

/** "Another hour and a half with my dad" is 1.5 hours to whoever has understood it, and no number to whoever adds them up. */
const withNumber = (entry: string, own: string): string =>
  andAHalf.test(own) && amountsIn(withHalves(own)).length === 0 && amountsIn(entry).some(isHalf) ? entry : own
const andAHalf = saying('andAHalf')
/**
 * 1.5 is a half, while 2 and 1.25 are none. The exact comparison holds because halves have no
 * rounding error in floating point.
 */
const isHalf = ({ value }: Amount) => value % 1 === 0.5

/** “1 song: wonderwall works!”, and neither "1 song: done" nor "1 song: another one" */
function withWords(entry: string, text: string): string {
  // A name is an unmarked piece of more than four characters that shares no word with the entry.
  // "Wonderwall" passes beside "1 song"; "done" is too short.
  const isName = (piece: Piece) =>
    piece.marks.size === 0 && piece.text.length > 4 && wordsShared(piece.text, entry) === 0
  // Words with a digit are never added, since the entry would then hold a second number beside its
  // count. Long messages are left out as well.
  return text.length <= longestBeside && !/\d/.test(text) && words(text).pieces.some(isName)
    ? `${entry}: ${text.trim()}`
    : entry
}
const longestBeside = 60

/** "10 km on Tuesday" was done then, at no hour that anybody has told. */
function whenDone(entry: string): number {
  const day = dayNamedIn(entry, today())
  // Noon of the named day, by the user's own zone. Where the entry names today, or no day at all,
  // the present moment is taken.
  return day && dayText(day) !== todayKey104() ? instantIn({ ...day, h: 12, mi: 0 }, userZone()) : Date.now()
}

/**
 * Gives back a function, to be run along with the change. Where nothing is registered under that
 * name in late, it does nothing.
 */
const endCheckIns =
  ({ id }: Goal) =>
  () =>
    late.cancelGoalJobs104?.(id)

/**
 * The label is made before keep runs the work, so a renamed goal appears in it by its old title.
 */
const done = (
  asked: Asked,
  { title }: Goal,
  how: string,
  line: string,
  work: () => unknown,
  also?: Parameters<typeof keep>[5],
): Promise<Dispatch> => keep(asked, goals, memorySays(asked.said)('goalChanged', { how, title }), line, work, also)
