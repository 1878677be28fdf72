import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Goal } from '#core/records'
import { state } from '#core/state'
import { change } from '#memory/changes'
import { dayInWords, daysAfter, todayKey104, validDay } from '#memory/days'
import { writeBriefing104, writeReflection104 } from '#memory/goal-letters'
import {
  createGoal104,
  deleteGoal104,
  findSimilar104,
  goalSummary104,
  listGoals104,
  logEntry104,
  subgoalsOf104,
  updateGoal104,
} from '#memory/goals'
import { repliesTo } from '#memory/replies'
import type { Asked } from '#talk/asked'
import type { Dispatch } from '#talk/context'
import { say } from '#talk/say'
import { dueIn } from '#understand/branches/due'
import { isSure, keep, listing, offer, refuseInTemporary, theOne, trueTo } from '#understand/branches/records'
import { dayAheadIn } from '#understand/days-ahead'
import type { Understanding } from '#wishes/intents'

type Wish = NonNullable<Understanding['goal104']>

const reading = ['list', 'show', 'read']
const words = { which: 'Which goal do you mean?', are: 'Your goals are:', none: 'No goals are saved yet.' }
const goals = ['goals104'] as const

export async function tendGoals(asked: Asked): Promise<Dispatch> {
  const { chat, understanding } = asked
  const wish: Wish = understanding.goal104 ?? {}
  const { action = 'show', goal: name = '' } = wish
  const refused = await refuseInTemporary(asked, action, reading)
  if (refused) return refused
  if (action === 'create') return create(asked, wish)
  if (action === 'list' || (action === 'show' && !name)) return list(asked)
  const found = await theOne(asked, listGoals104(state.goals104), name, words)
  if ('asked' in found) return found.asked
  const { record: goal } = found
  const act = actions[action]
  return act
    ? act(goal, wish, asked)
    : say(
        chat,
        `For "${goal.title}" I can read it back, rename it, mark it done, log progress, add a subgoal, or write a briefing — which one?`,
      )
}

function list({ chat, text }: Asked): Promise<Dispatch> {
  // Their steps are told with each of them.
  const lines = listGoals104(state.goals104, { topOnly: true }).map(goalSummary104)
  if (lines.length === 0) return say(chat, repliesTo(text).noGoals)
  return say(chat, listing(repliesTo(text).goals, lines, 'Settings under Goals'))
}

async function create({ chat, text }: Asked, wish: Wish): Promise<Dispatch> {
  const title = wish.goal || wish.title || ''
  if (!title) return say(chat, 'What should the goal be called?')
  const [similar] = wish.force ? [] : findSimilar104(state.goals104, title)
  if (similar) {
    return offer(
      chat,
      `You already have "${similar.title}" (${similar.status}). Say "create it anyway" if you want a second one.`,
      [
        { label: 'Create it anyway', text: `Create the goal "${title}" anyway` },
        { label: 'Use the existing one', text: `Show me the goal "${similar.title}"` },
      ],
    )
  }
  const timeframe = await dueIn(chat, text, title, wish.timeframe, {
    kind: 'goal-timeframe191',
    thing: 'date for this goal',
  })
  let made: ReturnType<typeof createGoal104> = 'too-many'
  const isKept = change(
    goals,
    () => (typeof made === 'string' ? '' : 'Goal saved'),
    () => {
      made = createGoal104(state.goals104, { title, description: wish.description, timeframe }, Date.now())
    },
  )
  if (typeof made === 'string' || !isKept) return say(chat, 'That goal could not be saved just now.')
  const saved = made as Goal
  return say(chat, repliesTo(text).goal(saved.title, dayInWords(saved.timeframe ?? '')))
}

type Act = (goal: Goal, wish: Wish, asked: Asked) => Promise<Dispatch>

const read: Act = (goal, _, { chat }) => {
  const steps = subgoalsOf104(state.goals104, goal.id).map(({ title, status }) => `${title} (${status})`)
  const letters = goal.briefings.length
  const lines = [
    goalSummary104(goal),
    goal.description,
    steps.length > 0 && `Subgoals: ${steps.join(', ')}`,
    ...goal.entries.slice(-5).map(({ at, text }) => `- ${dayInWords(todayKey104(at))}: ${text}`),
    letters > 0 && `${letters} briefing ${letters === 1 ? 'letter' : 'letters'} saved`,
    goal.reflection && `Reflection: ${goal.reflection}`,
  ]
  return say(chat, lines.filter(Boolean).join('\n'))
}

const rename: Act = (goal, { title }, { chat }) => {
  const before = goal.title
  if (!title) return say(chat, `What should "${before}" be called now?`)
  return done(chat, 'Goal renamed', `Done — "${before}" is now called "${title}".`, () =>
    updateGoal104(goal, { title }, Date.now()),
  )
}

const actions: Partial<Record<NonNullable<Wish['action']>, Act>> = {
  show: read,
  read,
  rename,
  update_title: rename,
  update_description: (goal, { description = '' }, { chat }) =>
    done(chat, 'Goal changed', `Done — the description for "${goal.title}" is updated.`, () =>
      updateGoal104(goal, { description }, Date.now()),
    ),
  complete(goal, _, { chat, text }) {
    const answer = keep(
      chat,
      goals,
      'Goal marked done',
      repliesTo(text).reached(goal.title),
      () => updateGoal104(goal, { status: 'completed' }, Date.now()),
      endCheckIns(goal),
    )
    // Nobody waits for it: a model on the user's machine may need a minute.
    void guard('Looking back on a goal', () => writeReflection104(goal.id), undefined)
    return answer
  },
  reopen: (goal, _, { chat }) =>
    done(chat, 'Goal opened again', `Done — "${goal.title}" is open again.`, () =>
      updateGoal104(goal, { status: 'active' }, Date.now()),
    ),
  extend(goal, { period = '', timeframe: proposed = '' }, { chat, text }) {
    // A title may name a day of its own.
    const { date, ambiguous } = dayAheadIn(text.replace(goal.title, ' '))
    const named = date || ambiguous?.candidate || validDay(proposed)
    const later = daysAfter(validDay(goal.timeframe) || todayKey104(), period.toLowerCase() === 'month' ? 30 : 7)
    const timeframe = named || later
    return done(chat, 'Goal extended', `Extended — "${goal.title}" is now due ${dayInWords(timeframe)}.`, () =>
      updateGoal104(goal, { timeframe }, Date.now()),
    )
  },
  log_progress(goal, { entry }, asked) {
    const { chat } = asked
    if (!entry) return say(chat, `What should I log for "${goal.title}"?`)
    return done(chat, 'Progress logged', repliesTo(asked.text).progress(goal.title), () =>
      logEntry104(goal, trueTo(asked, entry), Date.now()),
    )
  },
  add_subgoal(goal, { subgoal }, { chat }) {
    if (!subgoal) return say(chat, `What should the subgoal under "${goal.title}" be called?`)
    if (goal.parentId) return say(chat, `"${goal.title}" is already a subgoal — goals only go one level deep.`)
    let made: ReturnType<typeof createGoal104> = 'too-many'
    change(
      goals,
      () => (typeof made === 'string' ? '' : 'Subgoal saved'),
      () => {
        made = createGoal104(state.goals104, { title: subgoal, parentId: goal.id }, Date.now())
      },
    )
    return say(
      chat,
      typeof made === 'string'
        ? 'That subgoal could not be saved just now.'
        : `Saved — "${subgoal}" is now a subgoal of "${goal.title}".`,
    )
  },
  async brief(goal, _, { chat }) {
    const letter = goal.briefings.at(-1) ?? (await writeBriefing104(goal.id))
    if (!letter) return say(chat, 'The briefing could not be written just now — try again in a moment.')
    const { title, body } = letter
    return say(chat, title, { letter104: { title, body, signoff: '' } })
  },
  async delete(goal, _, { chat }) {
    const steps = (count: number) => (count > 0 ? ` and its ${count} ${count === 1 ? 'subgoal' : 'subgoals'}` : '')
    const count = subgoalsOf104(state.goals104, goal.id).length
    const question = `Delete "${goal.title}"${steps(count)}?`
    if (!(await isSure(chat, 'goal-delete', question, 'Yes, delete it')))
      return say(chat, `Kept — "${goal.title}" is still there.`)
    return keep(
      chat,
      goals,
      `“${goal.title}” deleted`,
      `Deleted "${goal.title}"${steps(count)}.`,
      () => deleteGoal104(state.goals104, goal.id),
      endCheckIns(goal),
    )
  },
}

const endCheckIns =
  ({ id }: Goal) =>
  () =>
    late.cancelGoalJobs104?.(id)

const done = (chat: Asked['chat'], notice: string, line: string, work: () => unknown): Promise<Dispatch> =>
  keep(chat, goals, notice, line, work)
