import { inFence } from '#rules/answers/fences'
import { sha256hex20 } from '#rules/hash'
import type { Asked, Reply, Script, ScriptedModels } from './model-server'

/**
 * What a model is to build. The test may change it at any time: what it then holds is what the model writes next.
 *
 *     buildsProject(models, { files: { 'index.html': page, 'app.js': code } })
 *     buildsProject(models, { files, broken: { 'app.js': 'let a = ;' } })       written wrongly first, and then mended
 *     buildsProject(models, { files, faults: { write: ['', inProse] } })        two bad answers before a good one
 *     buildsProject(models, { files, faults: { 'write app.js': [{ status: 503 }] } })
 */
export interface Project {
  /** The finished files, by path. */
  files: Record<string, string>
  /** What is written of them at first. */
  broken?: Record<string, string>
  /** Taken one after another by the calls of this kind, or by those about one file. Then answers are good. */
  faults?: Partial<Record<BuildCall | `${BuildCall} ${string}`, Fault[]>>
}

/** It gets the good answer, to spoil it. */
export type Fault = Reply | ((good: string) => Reply)

export const inProse = (good: string): string =>
  `Sure! Here is what you asked for:\n\n${good}\n\nLet me know how it goes.`
/** It breaks off in the middle, and its fence is never closed. */
export const cutOff = (good: string): string => good.slice(0, Math.floor(good.length / 2))

type Answer = (prompt: string, project: Project) => string

/** The first whose words stand in the call. */
const calls = {
  plan: ['You are a project planner.', planOf],
  'plan update': [
    'An existing project is being UPDATED',
    (_, { files }) => json({ files: plannedOf(files, []).slice(0, 8) }),
  ],
  write: ['Write ONLY the file', (prompt, { files, broken }) => writtenFile(pathIn(prompt), { ...files, ...broken })],
  edit: ['The user pasted their existing file', editOf],
  continue: ['was cut off mid-way', restOf],
  mend: ['has a fault:', mendOf],
  'wind down': [
    'You have reached the step limit',
    () => 'The step limit was reached. Some files are still to be written.',
  ],
  facts: ['Extract the facts from this code slice', () => json({ facts: ['It does what was asked for.'] })],
  'check facts': [
    'Check these extracted facts',
    () => json({ checked: [{ fact: 'It does what was asked for.', supported: true, reason: 'It says so.' }] }),
  ],
  review: ['Review this finished project', reviewOf],
  'cross-check': [
    'Independently cross-check',
    (prompt) => json({ items: requirementsIn(prompt).map((id) => ({ id, accepted: true, reason: 'It holds.' })) }),
  ],
  'smoke test': ['Write a temporary smoke-test script', () => 'UNSUPPORTED'],
} as const satisfies Record<string, readonly [words: string, answer: Answer]>
export type BuildCall = keyof typeof calls

/** Has the scripted model do all that a build asks of it. Other calls stay as they are. */
export function buildsProject(models: ScriptedModels, project: Project): Project {
  models.when(
    (asked) => callOf(wordsOf(asked)) !== undefined,
    (asked) => builderAnswer(wordsOf(asked), project)!,
  )
  return project
}

/** The same for a unit test without a server: `vi.mocked(buildCall).mockImplementation(callsFor(project))`. */
export function callsFor(project: Project): (prompt: string, system?: string) => Promise<string> {
  return async (prompt, system = '') => {
    const reply = builderAnswer(`${system}\n${prompt}`, project) ?? ''
    const { status, silent, json: value, text = '' }: Script = typeof reply === 'string' ? { text: reply } : reply
    if (status || silent) return ''
    return value === undefined ? text : json(value)
  }
}

/** What kind of call it is, for tests that count them; nothing when it is none of a build. */
export function callOf(words: string): BuildCall | undefined {
  return (Object.keys(calls) as BuildCall[]).find((call) => words.includes(calls[call][0]))
}

export const wordsOf = ({ system, question }: Asked): string => `${system}\n${question}`

function builderAnswer(words: string, project: Project): Reply | undefined {
  const call = callOf(words)
  if (!call) return
  const good = calls[call][1](words, project)
  const { faults = {} } = project
  const fault = (faults[`${call} ${pathIn(words)}`] ?? [])?.shift() ?? faults[call]?.shift()
  if (fault === undefined) return good
  return typeof fault === 'function' ? fault(good) : fault
}

const json = (value: unknown): string => JSON.stringify(value)

/** The file that a call is about. */
function pathIn(prompt: string): string {
  return /(?:ONLY the file|existing file|The file) `([^`]+)`/.exec(prompt)?.[1] ?? ''
}

function planOf(prompt: string, { files }: Project): string {
  const [, asked = ''] = prompt.split(/^Requirements \(.*$/m)
  const ids = Array.from(asked.matchAll(/^([\w-]+): \S/gm), ([, id]) => id!)
  return json({ project: '', files: plannedOf(files, ids) })
}

function plannedOf(files: Project['files'], ids: readonly string[]): object[] {
  return Object.keys(files).map((path) => ({ path, desc: `What ${path} is for`, ...(ids.length > 0 && { req: ids }) }))
}

function writtenFile(path: string, files: Project['files']): string {
  return `### ${path}\n${inFence(files[path] ?? `Nobody has told the test what ${path} holds.`)}`
}

function editOf(prompt: string, { files }: Project): string {
  const path = pathIn(prompt)
  const base = baseIn(prompt)
  if (!base) return writtenFile(path, files)
  const shown = /\n(`{3,})\n(.*?)\n\1(?:\n|$)/s.exec(prompt)?.[2] ?? ''
  const known = shown.replace(/^\d+: /gm, '').replace(/\n\[…truncated[^\n]*$/, '')
  // Only the beginning was shown, and of the rest nothing can be said.
  const now = (files[path] ?? '').split('\n')
  return patchTo(base, known, now.slice(0, now.lastIndexOf(known.split('\n').at(-1)!) + 1).join('\n'))
}

function restOf(prompt: string, { files }: Project): string {
  const end = /\n\.\.\.\n(.*?)\n\nOutput ONLY/s.exec(prompt)?.[1] ?? ''
  const file = files[pathIn(prompt)] ?? ''
  return file.slice(file.indexOf(end) + end.length)
}

function mendOf(prompt: string, { files }: Project): string {
  const path = pathIn(prompt)
  const [, shown = ''] = prompt.split(/^BROKEN FILE:\n/m)
  const known = shown.replace(/\nThe previous repair of this file failed .*$/, '')
  return patchTo(baseIn(prompt) ?? sha256hex20(known), known, files[path] ?? '')
}

const baseIn = (prompt: string): string | undefined => /base: ([0-9a-f]{64})/.exec(prompt)?.[1]

/** One hunk from the first line that differs to the last, with enough around it to stand in the file once. */
function patchTo(base: string, from: string, to: string): string {
  const [old, now] = [from.split('\n'), to.split('\n')]
  let start = 0
  while (start < Math.min(old.length, now.length) - 1 && old[start] === now[start]) start += 1
  let same = 0
  while (same < Math.min(old.length, now.length) - start - 1 && old.at(-1 - same) === now.at(-1 - same)) same += 1
  const [search, replace] = [old, now].map((lines) => lines.slice(start, lines.length - same).join('\n'))
  const isOnce = search && from.split(search).length === 2
  const hunk = isOnce ? [search, replace] : [from, to]
  return `\`\`\`patch\nbase: ${base}\n--- SEARCH\n${hunk[0]}\n+++ REPLACE\n${hunk[1]}\n\`\`\``
}

/** The gate numbers what was asked for, and names it again in all that it shows. */
function requirementsIn(prompt: string): string[] {
  return [...new Set(Array.from(prompt.matchAll(/"id": ?"(R\d+)"/g), ([, id]) => id!))]
}

function reviewOf(prompt: string, { files }: Project): string {
  const paths = Object.keys(files)
  const page = paths.find((path) => /\.html?$/i.test(path))
  const file = page ?? paths[0]!
  const step = page ? { action: 'assertVisible', selector: 'body' } : { action: 'assertFileExists', path: file }
  const items = requirementsIn(prompt).map((id) => ({
    id,
    status: 'pass',
    file,
    evidence: files[file]!.slice(0, 60),
    reason: 'It stands there.',
    test: { steps: [step] },
  }))
  return json({ items })
}
