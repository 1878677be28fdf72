/*
 * Matches what a model has written, both the operation and the names of its values, to what is
 * known here. `operationHeard` tries the exact name, then the aliases in `also`, then the same
 * folded name, then a single row with the same kind of verb and the same thing. `valuesHeard` then
 * fills empty parameters from values given under other names. Neither guesses between several
 * rows: an operation that stays unclear comes back unchanged.
 */
import type { Changes } from '#connectors/changes/row'
import type { OperationSpec } from '#connectors/operation-specs'
import { textOf } from '#rules/text'

type Values = Record<string, unknown>

/** "close_issue", "github.commentOnIssue", "createPullRequest". */
const folded = (op: string) =>
  op
    .replace(/^.*\./, '')
    .toLowerCase()
    .replace(/[^a-z]/g, '')
    .replace('pullrequest', 'pr')
    .replace(/(?:rows?|cells?)$/, 'values')

/**
 * "open_new_issue" folds to "opennewissue"; without its verb and "new" that leaves "issue", the
 * same as for "createIssue".
 */
const makes = /^(?:add|append|create|file|insert|make|new|open|post|write)(?:new|an?)?/
const alters = /^(?:change|edit|modify|set|update)/
const kindOf = (op: string) => [makes, alters].findIndex((verbs) => verbs.test(op))
const thingOf = (op: string) => op.replace(makes, '').replace(alters, '')

/**
 * Small models know what is wanted, and not always what it is called here. Whatever they have written is shown before
 * anything is done.
 */
export function operationHeard({ rows, also = {} }: Changes, op: string): { op: string; values?: Values } {
  // `hasOwn` keeps a heard "constructor" from passing as a row. Below, `also` is looked up by the
  // folded name, so its keys must be in that form.
  if (Object.hasOwn(rows, op)) return { op }
  const heard = folded(op)
  if (Object.hasOwn(also, heard)) return also[heard]!
  const names = Object.keys(rows)
  const same = names.find((name) => folded(name) === heard)
  const alike = names.filter((name) => {
    const known = folded(name)
    return thingOf(known) === thingOf(heard) && kindOf(known) === kindOf(heard) && kindOf(heard) >= 0
  })
  // Two or more alike rows count as none, so the order isn't carried out as the wrong one of them.
  return { op: same ?? (alike.length === 1 ? alike[0]! : op) }
}

/**
 * Earlier names win, so the more telling ones stand first and loose ones such as `id` or `name`
 * towards the end.
 */
const otherNames: Readonly<Record<string, readonly string[]>> = {
  repo: ['repository', 'repo_name', 'project'],
  number: ['issue', 'issue_number', 'pull_number', 'pull_request', 'pr', 'id'],
  issue_number: ['number', 'issue'],
  labels: ['label'],
  assignees: ['assignee'],
  state: ['status'],
  start: ['time', 'when', 'date', 'begin'],
  end: ['duration', 'until'],
  eventId: ['event', 'id', 'title', 'name'],
  calendarId: ['calendar'],
  due: ['date', 'when', 'day', 'start', 'time'],
  attendees: ['guests', 'invite', 'participants', 'with', 'people'],
  id: ['page', 'meeting', 'document', 'file'],
  fileId: ['file', 'id', 'name', 'document'],
  issueId: ['issue', 'title', 'name', 'id'],
  startTime: ['start', 'time', 'when', 'date'],
  taskId: ['task', 'title', 'name', 'id'],
  actionId: ['action', 'name', 'id', 'zap'],
  values: ['rows', 'row', 'cells', 'data'],
}
/** These could also be something else that is said of it. */
const whereNeeded: Readonly<Record<string, readonly string[]>> = {
  body: ['comment', 'text', 'message', 'content'],
  text: ['content', 'body', 'message'],
  message: ['text', 'body', 'content'],
  instructions: ['text', 'message', 'body', 'content'],
  title: ['name', 'subject', 'event', 'summary'],
  name: ['title', 'repo'],
}

/** The values by the names that the operation has for them. */
export function valuesHeard(values: Values, { params }: OperationSpec): Values {
  const isParameter = (name: string) => params.some((one) => one.name === name)
  const heard = { ...values }
  for (const { name, required } of params) {
    if (textOf(heard[name]) !== '') continue
    const others = [...(otherNames[name] ?? []), ...((required && whereNeeded[name]) || [])]
    // A name that is itself a parameter keeps its own meaning and is never borrowed. With the
    // parameters `repo` and `number`, `{ repository: 'a', issue: 12 }` gains `repo: 'a'` and
    // `number: 12`. Reading from `values`, not `heard`, keeps a borrowed value from being passed
    // on again.
    const other = others.find((one) => !isParameter(one) && textOf(values[one]) !== '')
    if (other) heard[name] = values[other]
  }
  return heard
}
