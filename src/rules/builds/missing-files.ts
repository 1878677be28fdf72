import { joined } from '#rules/builds/project-paths'
import { textOf } from '#rules/text'

/** Paths with what the files hold. */
export type Files = Readonly<Record<string, string>>

export interface ReferenceIssue {
  /** The page. */
  path: string
  /** The reference as the page writes it. */
  ref: string
  kind: 'missing-ref'
}

export interface ReferenceCheck {
  issues: ReferenceIssue[]
  /** How many pages were looked at. */
  checked: number
}

// A tag ends at the next "<" at the latest, so that a page of unclosed ones is not read over and over.
const loads = /<(?:script(?=\s)[^<>]*?\ssrc|link(?=\s)[^<>]*?\shref)\s*=\s*["']([^"']*)["']/gi
/** Also what a server fills in, as in "{{ url_for(…) }}". */
const elsewhere = /^\s*(?:https?:\/\/|\/\/|data:|#|mailto:|\{[{%]|<[%?]|\$\{)/i

/** A page does without its icon, and the others only tell where else something stands. */
const besides = /^<link(?=\s).*?\srel\s*=\s*["']?[^"'>]*\b(?:icon|canonical|alternate|author|license|help|search)\b/is
const longestTag = 500

/** Looks whether the scripts and styles that the pages of a build load are files of that build. */
export function verifyBuildInterfaces(files: Files | null | undefined): ReferenceCheck {
  const pages = Object.entries(files ?? {}).filter(([path]) => /\.html?$/i.test(path))
  const isThere = (path: string) => Object.hasOwn(files!, path)
  const issues = pages.flatMap(([path, content]) =>
    missingRefs(path, textOf(content), isThere).map((ref) => ({ path, ref, kind: 'missing-ref' }) as const),
  )
  return { issues, checked: pages.length }
}

/** What one page loads that isn't there. */
export function missingRefs(path: string, content: string, isThere: (path: string) => boolean): string[] {
  const refs = Array.from(content.matchAll(loads)).flatMap(({ 1: ref = '', index }) => {
    const [tag] = content.slice(index, index + longestTag).split('>', 1)
    return besides.test(tag!) ? [] : ref
  })
  return refs.filter((ref) => !elsewhere.test(ref) && !placesOf(path, ref).some(isThere))
}

/** "/app.js" lies at the top of what is served: beside the page, or in the project's first folder. */
const placesOf = (page: string, ref: string) => [resolve(page, ref), ...(ref.startsWith('/') ? [resolve('', ref)] : [])]

/** The file that a page means. What follows "?" or "#" is for the server and the reader. */
function resolve(page: string, ref: string): string {
  return joined(page.split('/').slice(0, -1), ref.split(/[?#]/, 1)[0]!)
}

export interface UndoRecord<Content> {
  kind: 'job'
  /** What each file held before the job; null for those that the job created. */
  files: Record<string, Content | null>
  /** The files that the job removed. */
  removed: string[]
}

/** Plain data, since it is saved with the job. */
export function jobUndoRecord<Content = string>(
  before: Readonly<Record<string, Content>> | null | undefined,
  after: Readonly<Record<string, Content>> | null | undefined,
): UndoRecord<Content> {
  const [earlier, later] = [before ?? {}, after ?? {}]
  const removed = Object.keys(earlier).filter((path) => !Object.hasOwn(later, path))
  const paths = [...Object.keys(later), ...removed]
  const contentOf = (path: string) => (Object.hasOwn(earlier, path) ? (earlier[path] ?? null) : null)
  return { kind: 'job', files: Object.fromEntries(paths.map((path) => [path, contentOf(path)])), removed }
}

/** What "undo" takes back after a build: the changes that were made by hand since then, and only then the build. */
export interface EditRecord {
  kind: string
  files: Record<string, string | null>
  isEdit?: true
  /** What comes next. */
  former?: EditRecord
}

const mostSteps = 10

/** What was done before can be taken back after it. The oldest steps go in time, since each holds whole files. */
export function undoStep<Step extends EditRecord>(step: Step, before: EditRecord | undefined): Step {
  const kept = ({ former, ...own }: EditRecord, most: number): EditRecord =>
    former && most > 1 ? { ...own, former: kept(former, most - 1) } : own
  return before ? { ...step, former: kept(before, mostSteps) } : step
}

interface Undoable {
  files?: Readonly<Record<string, string>>
  undo20?: EditRecord
}

/** What a project holds from now on, with the way back from there. */
export function changedTo<Files extends Record<string, string>>(
  { files: before, undo20 }: Undoable,
  files: Files,
): { files: Files; undo20?: EditRecord } {
  const step = jobUndoRecord(before, files)
  const hasChanged = Object.entries(step.files).some(([path, text]) => text !== (files[path] ?? null))
  return { files, undo20: hasChanged ? undoStep(step, undo20) : undo20 }
}

/** The record that a change of a single file belongs to. */
export function editUndoRecord(latest: EditRecord | undefined): EditRecord {
  if (latest?.isEdit) return latest
  return { kind: 'job', files: {}, isEdit: true, ...(latest && { former: latest }) }
}

export interface RunVerdict {
  verdict: 'success' | 'failed' | 'unverified'
  reason: string
}

/** Only the exit status counts: a command that has printed something may still have failed. */
export function judgeRunResult(
  result: { exitCode?: number | null; code?: number | null } | null | undefined,
): RunVerdict {
  const status = result?.exitCode ?? result?.code ?? null
  if (status === null) return { verdict: 'unverified', reason: 'no exit status reported' }
  return { verdict: String(status) === '0' ? 'success' : 'failed', reason: `exit ${status}` }
}
