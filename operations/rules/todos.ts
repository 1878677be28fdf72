import { isRecord } from '#rules/record'
import { safely, textOf } from '#rules/text'

export interface Todo {
  title: string
  done: boolean
  note: string
}

type Refusal = { ok: false; reason: string }

export interface TodoList {
  readonly jobId: string | null
  /** Takes the whole new list or nothing of it. */
  replace(todos: unknown): { ok: true; count: number } | Refusal
  tick(position: number, done: boolean): { ok: true } | Refusal
  list(): Todo[]
  /** The list as lines of text, for a model. */
  project(): string
}

/** What a job still has to do: the model writes the list, the user sees it as a checklist. */
export function createTodoList(jobId?: string | null): TodoList {
  let todos: Todo[] = []
  return {
    jobId: jobId ?? null,
    replace(next) {
      if (!Array.isArray(next)) return { ok: false, reason: 'a todo list is an array' }
      const read = next.map(readTodo)
      const faulty = read.indexOf(null)
      if (faulty >= 0) return { ok: false, reason: `todo ${faulty} needs a title` }
      todos = read.filter((todo) => todo !== null)
      return { ok: true, count: todos.length }
    },
    tick(position, done) {
      const todo = todos.find((_, index) => index === position)
      if (!todo) return { ok: false, reason: 'no such todo' }
      todo.done = Boolean(done)
      return { ok: true }
    },
    list: () => todos.map((todo) => ({ ...todo })),
    project: () => todos.map(lineOf).join('\n'),
  }
}

function readTodo(entry: unknown): Todo | null {
  if (!isRecord(entry) || typeof entry.title !== 'string' || !entry.title.trim()) return null
  return { title: entry.title, done: Boolean(entry.done), note: textOf(entry.note) }
}

function lineOf({ title, done, note }: Todo, index: number): string {
  return `[${done ? 'x' : ' '}] ${index + 1}. ${title}${note && ` — ${note}`}`
}

export type PlanState = 'idle' | 'planned' | 'committed' | 'cancelled'

export type PlanOutcome = { outcome: 'queued' | 'committed' | 'cancelled' } | { outcome: 'noop'; reason: string }

export interface PlanFold {
  readonly state: PlanState
  readonly selections: unknown[]
  set(selections: unknown, options?: { cancel?: boolean; commit?: boolean } | null): PlanOutcome
  /** After the user has looked the plan over. What was selected stays. */
  exitReviewed(): { outcome: 'exited'; was: PlanState }
}

/** The state of a plan. It keeps account and blocks nothing: that is the safety gate's part. */
export function createPlanFold(): PlanFold {
  let state: PlanState = 'idle'
  let selections: unknown[] = []
  return {
    get state() {
      return state
    },
    get selections() {
      return [...selections]
    },
    set(next, options) {
      if (options?.cancel === true) {
        state = 'cancelled'
        selections = []
        return { outcome: 'cancelled' }
      }
      if (!Array.isArray(next)) return { outcome: 'noop', reason: 'no selections given' }
      if (JSON.stringify(next) === JSON.stringify(selections))
        return { outcome: 'noop', reason: 'selections unchanged' }
      selections = [...next]
      state = options?.commit === true ? 'committed' : 'planned'
      return { outcome: state === 'committed' ? 'committed' : 'queued' }
    },
    exitReviewed() {
      const was = state
      if (state === 'planned' || state === 'committed') state = 'idle'
      return { outcome: 'exited', was }
    },
  }
}

export interface PlanStep {
  index: number
  title: string
  done: boolean
  /** Why it was left out. */
  skipped: string | null
}

const MOST_STEPS = 8

/** The checklist of a job, out of what its events tell. A plan of one step is no list. */
export function planSteps(job: { activity?: readonly object[] } | null | undefined): PlanStep[] {
  return safely(() => {
    const events = (job?.activity ?? []).map(eventOf)
    const planned = events.findLast(({ type, detail }) => type === 'plan' && Array.isArray(detail.steps))
    const steps = ((planned?.detail.steps ?? []) as unknown[]).slice(0, MOST_STEPS).map(stepOf)
    if (steps.length < 2) return []
    for (const { type, detail } of events) {
      const step = type === 'tool' && typeof detail.stepIndex === 'number' ? steps[detail.stepIndex] : undefined
      if (!step) continue
      step.done = detail.stepSkipped !== true
      step.skipped = step.done ? null : textOf(detail.skipReason) || 'skipped'
    }
    return steps
  }, [])
}

function eventOf(row: object): { type: unknown; detail: Record<string, unknown> } {
  const { type, detail } = row as { type?: unknown; detail?: unknown }
  return { type, detail: isRecord(detail) ? detail : {} }
}

function stepOf(step: unknown, index: number): PlanStep {
  const title = isRecord(step) ? textOf(step.title) : ''
  return { index, title: title || `Step ${index + 1}`, done: false, skipped: null }
}
