/*
 * Deals with proofs that a model proposes as lists of steps. safeTest lets a list through only if
 * each step is known for the kind of project and has what it needs; runFileSteps then carries out
 * the static ones on the job's files. Browser steps are checked here but not run. The last
 * function looks for quoted source in a file, with line breaks and runs of blanks evened out on
 * both sides.
 */
import type { BuildJob, Step } from '#builder/job/job-record'
import { isRecord, recordOf } from '#rules/record'
import { safely, textOf } from '#rules/text'

export type TestMode = 'browser' | 'static'

const longestList = 20
const longestSelector = 180
const longestValue = 1000

const needs = {
  selector: ({ selector }: Step) =>
    typeof selector === 'string' && selector !== '' && selector.length <= longestSelector,
  // A blank text would be found in each file by assertFileContains, and so prove nothing.
  text: ({ text }: Step) => typeof text === 'string' && text.trim() !== '',
  file: ({ path }: Step, files: NonNullable<BuildJob['files']>) => Object.hasOwn(files, textOf(path)),
  value: ({ value }: Step) => textOf(value).length <= longestValue,
} as const

/**
 * What a step needs for its action, by names from `needs`. An action counts only in its own mode,
 * and an empty list, as for `wait`, asks for nothing more.
 */
const actions: Readonly<Record<TestMode, Readonly<Record<string, readonly (keyof typeof needs)[]>>>> = {
  browser: {
    assertText: ['text'],
    assertVisible: ['selector'],
    assertHidden: ['selector'],
    assertValue: ['selector'],
    click: ['selector'],
    fill: ['selector', 'value'],
    wait: [],
  },
  static: {
    assertFileExists: ['file'],
    assertJsonValid: ['file'],
    assertFileContains: ['file', 'text'],
    assertMarkdownHeading: ['file', 'text'],
  },
}

/** The steps that a model proposes as a proof, or null when one of them is no such thing: half a proof is none. */
export function safeTest(row: unknown, mode: TestMode, files: BuildJob['files'] = {}): Step[] | null {
  const { steps } = recordOf(recordOf(row).test)
  if (!Array.isArray(steps) || steps.length > longestList) return null
  const isStep = (step: unknown): step is Step => {
    if (!isRecord(step) || typeof step.action !== 'string') return false
    // hasOwn keeps an action such as `toString` from being found on the prototype, where a
    // function would be taken for the list.
    const wanted = Object.hasOwn(actions[mode], step.action) ? actions[mode][step.action] : undefined
    return wanted?.every((name) => needs[name](step as Step, files)) === true
  }
  // At least one step has to assert something, since clicks and waits alone prove nothing. This
  // refuses an empty list too.
  if (!steps.every(isStep) || !steps.some(({ action }) => action.startsWith('assert'))) return null
  return steps.map((step) => (step.action === 'wait' ? { ...step, ms: waitOf(step) } : step))
}

/**
 * A wait that is missing, unreadable or 0 becomes 250 ms. After that, 5000 is held to 2000 and -3
 * is raised to 0.
 */
const waitOf = ({ ms }: Step) => Math.min(2000, Math.max(0, Number(ms) || 250))

const even = (text: string) => text.replace(/\s+/g, ' ')

const fileTests: Readonly<Record<string, (content: string, wanted: string) => boolean>> = {
  assertFileExists: () => true,
  // JSON.parse never gives undefined, so whatever can be parsed counts, even a bare `null` or
  // `false`.
  assertJsonValid: (content) => safely(() => JSON.parse(content) !== undefined, false),
  assertFileContains: (content, wanted) => even(content).includes(even(wanted).trim()),
  assertMarkdownHeading: (content, wanted) =>
    content.split('\n').some((line) => /^#{1,6}\s+(.*)$/.exec(line)?.[1]?.trim() === wanted.trim()),
}

/** Looks for something in the files. Gives what was found, or the first thing that was not. */
export function runFileSteps({ files = {} }: BuildJob, steps: readonly Step[]): { ok: boolean; detail: string } {
  const told: string[] = []
  for (const { action, path, text } of steps) {
    const name = textOf(path)
    // An action without a file test, such as a browser step, gives undefined here and therefore
    // counts as failed.
    const ok = Object.hasOwn(files, name) && fileTests[action]?.(textOf(files[name]), textOf(text)) === true
    told.push(`${ok ? 'Passed' : 'Failed'} ${action}: ${name}`)
    if (!ok) return { ok, detail: told.join('; ') }
  }
  // With no steps nothing has failed, but nothing was proved either, so the answer is not ok.
  return { ok: told.length > 0, detail: told.join('; ') || 'No static acceptance steps were supplied.' }
}

/** Whether words really stand in a file, however they are broken into lines. */
export function sourceEvidenceExists({ files = {} }: BuildJob, path: string, evidence: string): boolean {
  const words = even(evidence).trim()
  // Shorter words, such as `return a`, stand in many files by chance, so they are no evidence even
  // where they are found.
  return words.length >= 12 && Object.hasOwn(files, path) && even(textOf(files[path])).includes(words)
}
