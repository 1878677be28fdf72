/*
 * Turns records that the app holds (goals, tracked items, scheduled tasks, ideas) into numbered
 * text lists for a model. Each tool in the table pairs its description with a check whether its
 * store holds anything and a function that runs it. The run functions pick the records, make one
 * line of each and hand the lines with their own wording to a shared builder, which also covers
 * the empty case. The schedule is reached through optional functions on late, so a reader that
 * isn't there counts as an empty schedule.
 */
import { block } from '#chats/chat-tools'
import { late } from '#core/late'
import { state } from '#core/state'
import { userZone } from '#core/zone'
import { listGoals104, subgoalsOf104 } from '#memory/goals/goals'
import { cut, textOf } from '#rules/text'
import type { NativeTool, ToolOutcome } from '#tools/native'

/**
 * The accepted words stand only in the description, not in an enum, so the run functions have to
 * cope with any text here.
 */
const status = (description: string) => ({ status: { type: 'string', description } })

/** The lists that the app keeps for the user. Each tells what stands there, and never what was said in a chat. */
export const recordTools: Readonly<Record<string, NativeTool>> = {
  list_goals: {
    description:
      "List the user's goals — title, status, timeframe, progress-note count, subgoals. Returns the goal record only, never chat content. Use only when the user explicitly asks about their goals.",
    parameters: status('"active" (the default), "completed" or "all"'),
    required: [],
    isThere: () => state.goals104.list.length > 0,
    run: listGoals,
  },
  list_tracked: {
    description:
      "List the user's tracked items — reservations, deliveries, reminders, projects and tasks — with type, status, due date and next step. Returns the tracked record only, never chat content. Use only when the user explicitly asks about what they are tracking.",
    parameters: status('"open" (the default), "blocked", "done" or "all"'),
    required: [],
    isThere: () => state.tracked104.list.length > 0,
    run: listTracked,
  },
  list_scheduled: {
    description:
      "List the user's scheduled tasks — what each one does, when it runs next, and whether it is paused. Returns the schedule record only, never chat content. Use only when the user explicitly asks about what is scheduled.",
    parameters: {},
    required: [],
    // Done and delivered tasks count here too, though the run leaves them out: the tool can be
    // there and still answer that nothing is scheduled.
    isThere: () => (late.schedulerMirrorRead20?.() ?? []).length > 0,
    run: listScheduled,
  },
  list_ideas: {
    description:
      "List the user's saved ideas — title and status. Returns the idea record only, never chat content. Use only when the user explicitly asks about their ideas.",
    parameters: {},
    required: [],
    isThere: () => state.ideas105.list.length > 0,
    run: listIdeas,
  },
}

interface Words {
  tool: string
  /** After "Listed" and "No", and when there is nothing. */
  listed: string
  /**
   * Stands in the step when there are no lines, while `none` goes into the output.
   */
  missing: string
  none: string
  /** What one of them is called in the log. */
  unit: string
}

/**
 * Two goals "A" and "B" give the output "1. A", "2. B" and the row "2 goals". Without lines the
 * join is an empty string, so the output falls back to `none`.
 */
function listing({ tool, listed, missing, none, unit }: Words, lines: readonly string[]): ToolOutcome {
  const numbered = lines.map((line, index) => `${index + 1}. ${line}`)
  return {
    step: lines.length > 0 ? `✓ Listed ${listed}` : `✕ ${missing}`,
    output: block(tool, numbered.join('\n') || none),
    row: { input: '', outcome: lines.length > 0 ? `${lines.length} ${unit}` : 'none' },
  }
}

function listGoals(given: Record<string, unknown>): ToolOutcome {
  const wanted = textOf(given.status) || 'active'
  // Any word but "all" and "completed" counts as "active", so "done" lists the active goals
  // instead of failing.
  const goals = listGoals104(state.goals104).filter(
    (goal) => wanted === 'all' || goal.status === (wanted === 'completed' ? 'completed' : 'active'),
  )
  const lines = goals.map(({ id, title, status: is, timeframe, entries }) => {
    const steps = subgoalsOf104(state.goals104, id).length
    // Empty and false parts are filtered out below. The note count is already a string, so a zero
    // stays: "Run (active, 0 progress notes)".
    const about = [
      is,
      timeframe && `by ${timeframe}`,
      `${entries.length} progress notes`,
      steps > 0 && `${steps} subgoals`,
    ]
    return `${title} (${about.filter(Boolean).join(', ')})`
  })
  const words = { listed: 'your goals', missing: 'No goals to list', none: 'No goals saved yet.', unit: 'goals' }
  return listing({ tool: 'list_goals', ...words }, lines)
}

function listTracked(given: Record<string, unknown>): ToolOutcome {
  const wanted = textOf(given.status) || 'open'
  // Here the status is compared as given, so an unknown word matches no item. The filter makes a
  // new array, which lets the sort put the latest update first without reordering the stored list.
  const items = state.tracked104.list
    .filter((item) => wanted === 'all' || item.status === wanted)
    .sort((one, other) => other.updatedAt - one.updatedAt)
  const lines = items.map(({ title, type, status: is, due, nextAction }) => {
    // A next step that only repeats the title is dropped: a delivery "Parcel" whose next step is
    // "Parcel" reads "Parcel (delivery, open)".
    const about = [type, is, due && `due ${due}`, nextAction && nextAction !== title && `next: ${nextAction}`]
    return `${title} (${about.filter(Boolean).join(', ')})`
  })
  const words = { listed: 'what you are tracking', missing: 'Nothing tracked to list', none: 'Nothing tracked yet.' }
  return listing({ tool: 'list_tracked', ...words, unit: 'items' }, lines)
}

function listScheduled(): ToolOutcome {
  const tasks = (late.schedulerMirrorRead20?.() ?? []).filter(({ done, delivered }) => !done && !delivered)
  const lines = tasks.map((task) => {
    const { text, name, nextTs } = task
    // Comes before the time, so that a paused task which still has a nextTs isn't announced with a
    // run.
    if (late.isTaskPaused?.(task)) return `${text || name || 'a task'} (paused)`
    // A missing or zero nextTs leaves the time out; a missing one would otherwise print as
    // "Invalid Date".
    const next = nextTs ? ` (next: ${new Date(nextTs).toLocaleString('en-GB', { timeZone: userZone() })})` : ''
    return `${text || name || 'a task'}${next}`
  })
  const words = { listed: 'your scheduled tasks', missing: 'Nothing scheduled to list', none: 'Nothing is scheduled.' }
  return listing({ tool: 'list_scheduled', ...words, unit: 'tasks' }, lines)
}

function listIdeas(): ToolOutcome {
  // An idea without a title goes by its body, and one without a status counts as new: the body
  // "Sell jam" alone gives "Sell jam (new)".
  const lines = state.ideas105.list.map(({ title, body, status: is }) => `${cut(title || body, 80)} (${is || 'new'})`)
  const words = { listed: 'your ideas', missing: 'No ideas to list', none: 'No ideas saved yet.', unit: 'ideas' }
  return listing({ tool: 'list_ideas', ...words }, lines)
}
