import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Goal } from '#core/records'
import { state } from '#core/state'
import { change } from '#memory/changes'
import { daysAfter, todayKey104, validDay } from '#memory/days'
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
import { dayFor, recordRepliesTo, sentence } from '#memory/record-replies'
import { memorySays } from '#memory/says'
import type { Asked } from '#talk/asked'
import type { Dispatch } from '#talk/context'
import { say } from '#talk/say'
import { createRecord, inOwnWords, listAll } from '#understand/branches/dated-records'
import { askWhatToLog, isSure, keep, refuseInTemporary, theOne, trueTo } from '#understand/branches/records'
import { dayAheadIn } from '#understand/days-ahead'
import { phrase } from '#understand/phrases'
import type { Understanding } from '#wishes/intents'
import type { Order } from '#wishes/wish'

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

function list({ chat, said }: Asked): Promise<Dispatch> {
  // Their steps are told with each of them.
  const lines = listGoals104(state.goals104, { topOnly: true }).map((goal) => summaryOf(goal, said))
  const says = memorySays(said)
  return listAll(chat, said, lines, { head: says('goals'), none: says('noGoals'), place: 'Settings under Goals' })
}

function summaryOf(goal: Goal, said: string): string {
  const { title, status, timeframe } = goal
  return inOwnWords(said, title, (own) => status === 'completed' && own.done, timeframe) ?? goalSummary104(goal)
}

function create(asked: Asked, wish: Wish): Promise<Dispatch> {
  const title = wish.goal || wish.title || ''
  const order = (goal104: Wish): Order => ({ intent: 'goal_action', goal104 })
  return createRecord(asked, goals, {
    title,
    whatName: 'What should the goal be called?',
    similar: wish.force ? undefined : findSimilar104(state.goals104, title)[0],
    again: order({ ...wish, action: 'create', goal: title, force: true }),
    existing: (found) => order({ action: 'read', goal: found.title }),
    second: (found) => ({
      line: `You already have "${found.title}" (${found.status}). Say "create it anyway" if you want a second one.`,
      again: { label: 'Create it anyway', text: `Create the goal "${title}" anyway` },
      existing: `Show me the goal "${found.title}"`,
    }),
    due: wish.timeframe,
    dueAsk: { kind: 'goal-timeframe191', thing: 'date for this goal' },
    make(timeframe) {
      const made = createGoal104(state.goals104, { title, description: wish.description, timeframe }, Date.now())
      return typeof made === 'string' ? null : made
    },
    notice: 'Goal saved',
    failed: 'That goal could not be saved just now.',
    told: (goal) =>
      memorySays(asked.said)('goal', { title: goal.title, day: dayFor(asked.said, goal.timeframe ?? '') }),
  })
}

type Act = (goal: Goal, wish: Wish, asked: Asked) => Promise<Dispatch>

const read: Act = (goal, _, { chat, said }) => {
  const own = recordRepliesTo(said)
  const steps = subgoalsOf104(state.goals104, goal.id).map((step) =>
    own ? summaryOf(step, said) : `${step.title} (${step.status})`,
  )
  const letters = goal.briefings.length
  const lines = [
    summaryOf(goal, said),
    goal.description,
    steps.length > 0 && `${own?.steps ?? 'Subgoals'}: ${steps.join(', ')}`,
    ...goal.entries.slice(-5).map(({ at, text }) => `- ${dayFor(said, todayKey104(at))}: ${text}`),
    letters > 0 && !own && `${letters} briefing ${letters === 1 ? 'letter' : 'letters'} saved`,
    goal.reflection && (own ? goal.reflection : `Reflection: ${goal.reflection}`),
  ]
  return say(chat, lines.filter(Boolean).join('\n'))
}

const rename: Act = (goal, { title }, asked) => {
  const { chat, said } = asked
  const before = goal.title
  if (!title) return say(chat, recordRepliesTo(said)?.newName(before) ?? `What should "${before}" be called now?`)
  return done(asked, goal, 'Goal renamed', memorySays(said)('renamed', { before, now: title }), () =>
    updateGoal104(goal, { title }, Date.now()),
  )
}

const actions: Partial<Record<NonNullable<Wish['action']>, Act>> = {
  show: read,
  read,
  rename,
  update_title: rename,
  update_description(goal, { description = '' }, asked) {
    const changed = recordRepliesTo(asked.said)?.changed(goal.title)
    const line = changed && sentence(changed)
    return done(asked, goal, 'Goal changed', line ?? `Done — the description for "${goal.title}" is updated.`, () =>
      updateGoal104(goal, { description }, Date.now()),
    )
  },
  complete(goal, _, asked) {
    const answer = keep(
      asked,
      goals,
      recordRepliesTo(asked.said)?.changed(goal.title) ?? 'Goal marked done',
      memorySays(asked.said)('reached', { title: goal.title }),
      () => updateGoal104(goal, { status: 'completed' }, Date.now()),
      endCheckIns(goal),
    )
    // Nobody waits for it: a model on the user's machine may need a minute.
    void guard('Looking back on a goal', () => writeReflection104(goal.id), undefined)
    return answer
  },
  reopen(goal, _, asked) {
    const line = recordRepliesTo(asked.said)?.open(goal.title) ?? `Done — "${goal.title}" is open again.`
    return done(asked, goal, 'Goal opened again', line, () => updateGoal104(goal, { status: 'active' }, Date.now()))
  },
  extend(goal, { period = '', timeframe: proposed = '' }, asked) {
    // A title may name a day of its own.
    const { date, ambiguous } = dayAheadIn(asked.text.replace(goal.title, ' '))
    const named = date || ambiguous?.candidate || validDay(proposed)
    const later = daysAfter(validDay(goal.timeframe) || todayKey104(), period.toLowerCase() === 'month' ? 30 : 7)
    const timeframe = named || later
    const day = dayFor(asked.said, timeframe)
    const line = recordRepliesTo(asked.said)?.due(goal.title, day) ?? `Extended — "${goal.title}" is now due ${day}.`
    return done(asked, goal, 'Goal extended', line, () => updateGoal104(goal, { timeframe }, Date.now()))
  },
  log_progress(goal, { entry }, asked) {
    if (!entry) return askWhatToLog(asked, goal.title)
    const isOver = goal.status === 'completed' && !recordRepliesTo(asked.said)
    const line = isOver
      ? `Logged for "${goal.title}", which is done already.`
      : memorySays(asked.said)('progress', { title: goal.title })
    return done(asked, goal, 'Progress logged', line, () => logEntry104(goal, trueTo(asked, entry), Date.now()))
  },
  add_subgoal(goal, { subgoal }, { chat, said }) {
    const own = recordRepliesTo(said)
    const { title } = goal
    if (!subgoal) return say(chat, own?.whatName ?? `What should the subgoal under "${title}" be called?`)
    if (goal.parentId)
      return say(chat, own?.wholeStep(title) ?? `"${title}" is already a subgoal — goals only go one level deep.`)
    let made: ReturnType<typeof createGoal104> = 'too-many'
    change(
      goals,
      () => (typeof made === 'string' ? '' : (own?.saved(subgoal) ?? 'Subgoal saved')),
      () => {
        made = createGoal104(state.goals104, { title: subgoal, parentId: goal.id }, Date.now())
      },
      undefined,
      said,
    )
    if (typeof made === 'string') return say(chat, own?.notSaved ?? 'That subgoal could not be saved just now.')
    return say(chat, own?.partOf(subgoal, title) ?? `Saved — "${subgoal}" is now a subgoal of "${title}".`)
  },
  async brief(goal, _, { chat, said }) {
    const letter = goal.briefings.at(-1) ?? (await writeBriefing104(goal.id))
    if (!letter) return say(chat, phrase(said, 'The briefing could not be written just now — try again in a moment.'))
    const { title, body } = letter
    return say(chat, title, { letter104: { title, body, signoff: '' } })
  },
  async delete(goal, _, asked) {
    const { chat, said } = asked
    const own = recordRepliesTo(said)
    const says = memorySays(said)
    const { title } = goal
    const steps = (count: number) => (count > 0 ? ` and its ${count} ${count === 1 ? 'subgoal' : 'subgoals'}` : '')
    const count = subgoalsOf104(state.goals104, goal.id).length
    const question = own?.delete(title) ?? `Delete "${title}"${steps(count)}?`
    if (!(await isSure(chat, 'goal-delete', question, own?.yesDelete ?? 'Yes, delete it', says('keepIt'))))
      return say(chat, own ? says('kept') : `Kept — "${title}" is still there.`)
    return keep(
      asked,
      goals,
      own?.deleted(title) ?? `“${title}” deleted`,
      own ? sentence(own.deleted(title)) : `Deleted "${title}"${steps(count)}.`,
      () => deleteGoal104(state.goals104, goal.id),
      endCheckIns(goal),
    )
  },
}

const endCheckIns =
  ({ id }: Goal) =>
  () =>
    late.cancelGoalJobs104?.(id)

const done = (asked: Asked, goal: Goal, notice: string, line: string, work: () => unknown): Promise<Dispatch> =>
  keep(asked, goals, recordRepliesTo(asked.said)?.changed(goal.title) ?? notice, line, work)
