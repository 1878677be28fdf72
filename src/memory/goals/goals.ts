/*
 * Keeps goals and their steps in one flat list, where a step is a goal whose parentId names
 * another goal. Texts are trimmed or cut on the way in, and each change to a goal puts the
 * caller's clock into updatedAt, by which listGoals104 sorts. Progress notes, files and briefings
 * live inside the goal itself. The prompt builders at the end only return text; a letter written
 * from the briefing prompt comes back in through addBriefing104.
 */
import type { Goal, ListOf } from '#core/records'
import { todayKey104, validDay } from '#memory/log/days'
import { addLine, fixLine } from '#memory/log/log-lines'
import { timedId } from '#rules/ids'
import { titlesMatch104 } from '#rules/language/titles'
import { emptyGoal, type Letter } from '#rules/records/life-records'
import { cut } from '#rules/text'

/** What the user wants to achieve. Each function changes the store or the goal that it is given; whoever calls it saves. */

/** With their steps. */
export const mostGoals = 500
const mostBriefings = 20
export const longest = { title: 120, description: 2000, letter: 8000 }

type Store = ListOf<Goal>

export interface NewGoal {
  title: string
  description?: string | undefined
  timeframe?: string | undefined
  /**
   * Null, an empty string and a missing value all make a goal of its own, not a step.
   */
  parentId?: string | null
}

export type GoalRefusal = 'no-title' | 'too-many' | 'parent-not-found' | 'nested-too-deep'

/** Whoever creates one looks for a similar one first, and asks. */
export function createGoal104(store: Store, given: NewGoal, now: number): Goal | GoalRefusal {
  // Trimmed before the cut, so blanks at the start don't use up the 120 places, and a title of
  // nothing but blanks is refused.
  const title = cut(given.title.trim(), longest.title)
  if (!title) return 'no-title'
  if (store.list.length >= mostGoals) return 'too-many'
  const parentId = given.parentId || null
  const parent = store.list.find(({ id }) => id === parentId)
  if (parentId && !parent) return 'parent-not-found'
  // Two levels are the limit: a step can't have steps. deleteGoal104 relies on this, since it
  // removes a goal with its direct children and looks no deeper.
  if (parent?.parentId) return 'nested-too-deep'
  const goal: Goal = {
    ...emptyGoal(),
    id: timedId('g104-', 6, now, Math.random),
    title,
    description: cut(given.description ?? '', longest.description),
    createdAt: now,
    updatedAt: now,
    timeframe: validDay(given.timeframe ?? ''),
    parentId,
  }
  store.list.push(goal)
  return goal
}

export function findSimilar104(store: Store, title: string): Goal[] {
  // Completed goals and steps count as similar too; overlapOf is the narrower search.
  return store.list.filter((goal) => titlesMatch104(goal.title, title))
}

/** What isn't named stays. A title can't be emptied; a date that is none takes the date away. */
export function updateGoal104(
  goal: Goal,
  change: Partial<Pick<Goal, 'title' | 'description' | 'timeframe' | 'muted' | 'status' | 'reflection'>>,
  now: number,
): void {
  // These four need a cut or a check, so they are taken out before the rest is assigned as it
  // stands. Left among the others, they would reach the goal uncut.
  const { title, description, timeframe, reflection, ...others } = change
  Object.assign(goal, others)
  if (title?.trim()) goal.title = cut(title.trim(), longest.title)
  // Undefined leaves the old text, while an empty string clears it.
  if (description !== undefined) goal.description = cut(description, longest.description)
  if (timeframe !== undefined) goal.timeframe = validDay(timeframe)
  if (reflection !== undefined) goal.reflection = cut(reflection.trim(), longest.letter)
  goal.updatedAt = now
}

/** With its steps: how many went with it. */
export function deleteGoal104(store: Store, id: string): number {
  const rest = store.list.filter((goal) => goal.id !== id && goal.parentId !== id)
  const count = store.list.length - rest.length
  store.list = rest
  // The goal itself isn't counted: with three steps the list shrinks by 4 and the answer is 3.
  // When nothing was removed, the floor turns 0 - 1 into 0.
  return Math.max(0, count - 1)
}

export function subgoalsOf104(store: Store, id: string): Goal[] {
  return store.list.filter(({ parentId }) => parentId === id)
}

export function logEntry104(goal: Goal, text: string, now: number): boolean {
  // A line that was not added leaves updatedAt alone, so a failed attempt doesn't move the goal up
  // in listGoals104.
  const isAdded = addLine(goal.entries, text, now) !== null
  if (isAdded) goal.updatedAt = now
  return isAdded
}

export function fixEntry104(goal: Goal, entryId: string, text: string, now: number): boolean {
  const isFixed = fixLine(goal.entries, entryId, text)
  if (isFixed) goal.updatedAt = now
  return isFixed
}

const mostFiles = 20

/** False when it's there already, or there is no room. */
export function attachFile104(goal: Goal, { id, name }: { id: string; name: string }, now: number): boolean {
  if (goal.files.length >= mostFiles || goal.files.some((file) => file.attachmentId20 === id)) return false
  goal.files.push({ attachmentId20: id, name: cut(name || id, 200) })
  goal.updatedAt = now
  return true
}

export function detachFile104(goal: Goal, id: string, now: number): void {
  goal.files = goal.files.filter((file) => file.attachmentId20 !== id)
  goal.updatedAt = now
}

/** The first line of what a model has written is the title of the letter. */
export function addBriefing104(goal: Goal, text: string, now: number): Letter | null {
  const [first = '', ...rest] = text.trim().split('\n')
  // A text of a single line has no rest, so that line serves as the body as well as the title.
  const body = cut(rest.join('\n').trim() || text.trim(), longest.letter)
  if (!body) return null
  // Hash signs, stars and blanks go from the start, stars and blanks from the end. A first line
  // made of nothing else leaves an empty title, and 'Briefing' takes its place.
  const title = cut(first.replace(/^[#*\s]+|[*\s]+$/g, ''), longest.title) || 'Briefing'
  const letter = { id: timedId('b104-', 6, now, Math.random), at: now, title, body }
  goal.briefings.push(letter)
  // New letters are pushed to the end, so the oldest stand at the front and go first: with 21
  // letters, one is removed.
  if (goal.briefings.length > mostBriefings) goal.briefings.splice(0, goal.briefings.length - mostBriefings)
  goal.updatedAt = now
  return letter
}

/** The active ones first, and of those the one that was worked on last. */
export function listGoals104(store: Store, { topOnly = false }: { topOnly?: boolean } = {}): Goal[] {
  // Completed counts as 1, any other status as 0. When two goals are equal in this, the difference
  // is 0 and updatedAt decides. The sort works on the copy that filter makes, so the store keeps
  // its own order.
  const isDone = ({ status }: Goal) => Number(status === 'completed')
  return store.list
    .filter(({ parentId }) => !topOnly || !parentId)
    .sort((one, other) => isDone(one) - isDone(other) || other.updatedAt - one.updatedAt)
}

/** A goal ends with its day, not before. */
export function timeframeEnded104({ status, timeframe }: Goal, now: number): boolean {
  // Day keys are compared as text, and on the day itself both are equal, so the goal has not ended
  // yet. The check for a valid day comes first because a goal without one would otherwise compare
  // as earlier than today.
  return status === 'active' && validDay(timeframe) !== '' && timeframe < todayKey104(now)
}

/** Another active goal that has the same words. */
export function overlapOf(store: Store, goal: Goal): Goal | undefined {
  // Steps are left out on both sides, and a goal that is not active itself overlaps with nothing.
  const isActive = ({ status, parentId }: Goal) => status === 'active' && !parentId
  if (!isActive(goal)) return undefined
  return store.list.find((other) => other.id !== goal.id && isActive(other) && titlesMatch104(goal.title, other.title))
}

const about = ({ description }: Goal) => `About: ${description || '(no description)'}`
/**
 * Takes the last ten entries in their stored order, or the given words when there are none. The
 * empty string at the end becomes a blank line once the prompt is joined.
 */
const latest = ({ entries }: Goal, none: string) => [
  'Progress notes:',
  ...(entries.length > 0 ? entries.slice(-10).map(({ at, text }) => `${todayKey104(at)}: ${text}`) : [none]),
  '',
]

/**
 * The request for a title alone on the first line belongs to addBriefing104, which splits the
 * answer there; change both together.
 */
export function briefingPrompt104(goal: Goal): string {
  return [
    'Write a short briefing letter on this goal to the one who is working on it.',
    `Goal: ${goal.title}`,
    about(goal),
    `Status: ${goal.status}${goal.timeframe ? `, by ${goal.timeframe}` : ''}`,
    ...latest(goal, '(none yet)'),
    'A few short paragraphs: where things stand, what is next, and one honest question to answer. Write in the language of the goal, as plain text, without invented facts, dates or links. Its title stands alone on the first line.',
  ].join('\n')
}

export function reflectionPrompt104(goal: Goal): string {
  return [
    `This goal is done: ${goal.title}`,
    about(goal),
    ...latest(goal, '(none)'),
    'Write two or three plain sentences on what the work added up to and what is worth keeping, in the language of the goal, without invented facts.',
  ].join('\n')
}
