import { type DiffEntry, turnDiff } from '#agents/runtime/diffs'
import { applyEdit } from '#agents/runtime/edit-match'
import { createParkedSteps, type ParkedStep } from '#agents/runtime/jobs'
import { applyPatch, type Hunk, hunkLines, parsePatch, sideOf } from '#agents/runtime/patch'
import { createStatusList, type TodoStatus } from '#agents/runtime/status-list'
import { scopeAllows20 } from '#builder/finished/which-files'
import { buildLog } from '#builder/job/activity'
import type { BuildJob } from '#builder/job/job-record'
import { assertBuildWriteAllowed20 } from '#builder/job/may-go-on'
import { r6FlowFor20 } from '#builder/job/sent-while-building'
import type { Chat } from '#core/records'
import { isSafePath } from '#rules/builds/project-paths'
import { isRecord, listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'

export type JobPatch =
  | { ok: true; content: string | null; diffs: DiffEntry[]; retried?: true }
  | { ok: false; reason: string; path?: string; hint?: string; errors?: string[] }

/**
 * Applies what a model has answered in place of a whole file: all of it or nothing. Where a place is not found to the
 * letter, the looser ways of an edit are tried, if the patch does nothing but edit.
 */
export function r6ApplyPatchToJob20(chat: Chat, job: BuildJob, answer: string, path?: string): JobPatch {
  const patch = patchIn(answer)
  if (!patch) return { ok: false, reason: 'no-patch' }
  const { ok, hunks, errors } = parsePatch(patch)
  if (!ok) return { ok: false, reason: 'parse-failed', errors }
  const plan = planAfter(chat, job, hunks)
  if ('forbidden' in plan) return { ok: false, reason: 'path-not-allowed', path: plan.forbidden }
  const applied = applyPatch(job.files, patch)
  if (applied.ok) {
    Object.assign(job, plan)
    return land(job, applied.files, hunks, applied.diffs, path)
  }
  if (applied.reason === 'parse-failed') return { ok: false, reason: applied.reason, errors: applied.errors }
  if (applied.reason !== 'update-context-missing') return { ok: false, reason: applied.reason, path: applied.path }
  const other = hunks.find(({ op }) => op !== 'update')
  if (other) return { ok: false, reason: 'partial-patch', path: other.path }
  return editInstead(job, hunks, path)
}

/** From its first file on; what a model says before that is no part of it. "./a.js" is the file "a.js". */
function patchIn(answer: string): string | null {
  const lines = textOf(answer).split('\n')
  const start = lines.findIndex((line) => /^---\s+\S+\s*$/.test(line))
  return start < 0
    ? null
    : lines
        .slice(start)
        .map((line) => line.replace(/^(---\s+|@@\s+move\s+)\.\/(?=[^/\s])/, '$1'))
        .join('\n')
        .replace(/\n```\s*$/, '')
}

type Plan = Pick<BuildJob, 'manifest' | 'r6Todos20'>

/**
 * Each file that a patch names must be one that the build may write. Where one is moved, the plan takes its new place,
 * so that this is the only name that needs no place in the plan before.
 */
function planAfter(chat: Chat, job: BuildJob, hunks: readonly Hunk[]): Plan | { forbidden: string } {
  let plan: Plan = {}
  for (const { path, op, target } of hunks) {
    if (!mayWrite(chat, { ...job, ...plan }, path)) return { forbidden: path }
    if (op !== 'move' || target === undefined) continue
    plan = moveInPlan({ ...job, ...plan }, path, target)
    if (!mayWrite(chat, { ...job, ...plan }, target)) return { forbidden: target }
  }
  return plan
}

function moveInPlan({ manifest, r6Todos20 }: BuildJob, from: string, to: string): Plan {
  const isPlanned = listOf(manifest).some((entry) => recordOf(entry).path === to)
  const entries = manifest?.flatMap((entry) => {
    if (!isRecord(entry) || entry.path !== from) return [entry]
    return isPlanned ? [] : [{ ...entry, path: to }]
  })
  const todos = r6Todos20?.flatMap((item) => {
    if (item.text !== from) return [item]
    return isPlanned ? [] : [{ ...item, text: to }]
  })
  return { ...(entries && { manifest: entries }), ...(todos && { r6Todos20: todos }) }
}

function mayWrite(chat: Chat, job: BuildJob, path: string): boolean {
  if (!isSafePath(path) || !scopeAllows20(job, path)) return false
  try {
    assertBuildWriteAllowed20(chat, job, path)
    return true
  } catch {
    return false
  }
}

function land(
  job: BuildJob,
  files: Record<string, string>,
  hunks: readonly Hunk[],
  diffs: DiffEntry[],
  path?: string,
): JobPatch {
  job.files = files
  for (const hunk of hunks) if (hunk.op === 'add' || hunk.op === 'update') r6TodoSet20(job, hunk.path, 'completed')
  return { ok: true, content: (path !== undefined && files[path]) || null, diffs }
}

function editInstead(job: BuildJob, hunks: readonly Hunk[], path?: string): JobPatch {
  const files = new Map(Object.entries(recordOf(job.files)).map(([name, text]) => [name, textOf(text)]))
  const diffs: DiffEntry[] = []
  for (const hunk of hunks) {
    const lines = hunkLines(hunk)
    const [old, now] = [sideOf(lines, '+'), sideOf(lines, '-')]
    if (old.length === 0 && now.length === 0) continue
    const edit = applyEdit(files.get(hunk.path) ?? '', old.join('\n'), now.join('\n'))
    if (!edit.ok) {
      const hint = 'hint' in edit ? edit.hint : edit.reason
      buildLog(job, '·', `Edit did not land in ${hunk.path}: ${hint || 'no match'}`)
      return { ok: false, reason: 'edit-miss', path: hunk.path, hint }
    }
    const [before, after] = [files.get(hunk.path), edit.content]
    files.set(hunk.path, after)
    diffs.push(...turnDiff({ [hunk.path]: before }, { [hunk.path]: after }).files)
  }
  const result = land(job, Object.fromEntries(files), hunks, diffs, path)
  return result.ok ? { ...result, retried: true } : result
}

/** One line on what the run has changed so far. */
export function r6TurnDiffLine20(job: BuildJob): string | null {
  if (!job.r6TurnStart20) return null
  let files = turnDiff(job.r6TurnStart20.files, job.files).files
  const moved: string[] = []
  for (const { from, to } of job.moves130 ?? []) {
    const isMove = [
      files.some(({ path, kind }) => path === from && kind === 'deleted'),
      files.some(({ path, kind }) => path === to && kind === 'added'),
    ]
    if (isMove.includes(false)) continue
    files = files.filter(({ path }) => path !== from && path !== to)
    moved.push(`M ${to}`)
  }
  const paths = [...files.map(({ path }) => path), ...moved]
  if (paths.length === 0) return null
  const count = (kind: DiffEntry['kind']) => files.filter((file) => file.kind === kind).length
  const counts = [
    count('added') > 0 && `+${count('added')} new`,
    count('changed') > 0 && `${count('changed')} changed`,
    count('deleted') > 0 && `-${count('deleted')} removed`,
    moved.length > 0 && `${moved.length} moved`,
  ]
  return `Changed in this build: ${counts.filter(Boolean).join(', ')} — ${paths.join(', ')}`
}

/** A task for each planned file. Those that are there already keep what has become of them. */
export function r6TodoInit20(job: BuildJob): void {
  if (!Array.isArray(job.manifest)) return
  const paths = job.manifest.map((entry) => textOf(recordOf(entry).path)).filter(Boolean)
  const there = new Set(job.r6Todos20?.map(({ text }) => text))
  if (job.r6Todos20?.length === paths.length && paths.every((path) => there.has(path))) return
  const list = createStatusList()
  for (const path of paths) list.add(path)
  job.r6Todos20 = [...list.items]
}

export function r6TodoSet20({ r6Todos20 = [] }: BuildJob, path: string, status: TodoStatus): void {
  const item = r6Todos20.find(({ text }) => text === path)
  if (item) item.status = status
}

/** The run has not come to this file. Whoever waits for it hears when it is there. */
export function r6ParkedPark20(chatId: string, path: string, notify?: ParkedStep['notify']): ParkedStep | null {
  const flow = r6FlowFor20(chatId)
  if (!flow) return null
  flow.parked ??= createParkedSteps()
  return flow.parked.park(path, { path }, notify)
}

/** What a build has overwritten, and all that it has touched: what is in the second alone was new. */
export function r6UndoFiles20(undo: BuildJob['undo20']): { prev: Record<string, string>; paths: string[] } | null {
  if (!isRecord(undo?.files)) return null
  const old = Object.entries(undo.files).flatMap(([path, text]) => (text === null ? [] : [[path, text] as const]))
  return { prev: Object.fromEntries(old), paths: Object.keys(undo.files) }
}
