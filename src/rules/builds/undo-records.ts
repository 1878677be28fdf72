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
