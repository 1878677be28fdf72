import { bulletsOf, type Changes } from '#builder/delivery/bullets'
import { runLines } from '#builder/delivery/run-lines'
import { shown } from '#builder/delivery/shown'
import { zipFailLine75 } from '#builder/delivery/zip'
import { failGroups20 } from '#builder/job'
import type { BuildJob } from '#builder/job-record'
import type { NextParts } from '#builder/queue'
import { clampSkipLine54 } from '#builder/scope'
import { fmtDur } from '#rules/time/durations'
import { oc2HandoffSummary130 } from '#tools/exec/helpers'

/** All that the message of a finished build is written from. */
export interface Facts {
  job: BuildJob
  /** The description that it was built from. */
  spec: string
  /** What an update has changed, where the files from before it are known. */
  changes: Changes | null
  /** Where the page stands on the web. */
  hostedLines: readonly string[]
  zipName: string
  hasZip: boolean
}

/** Files that the user reads about as one number: all of a project that was updated, else those that were planned. */
export function totalOf({ iterateRequest, files = {}, manifest = [] }: BuildJob): number {
  return iterateRequest ? Object.keys(files).length : manifest.length
}

/** Planned files only: others have come from earlier parts, or from our own code. */
export function handoffOf(job: BuildJob): ReturnType<typeof oc2HandoffSummary130> {
  const { manifest = [], files = {} } = job
  const written = manifest.filter(({ path }) => Object.hasOwn(files, path)).map(({ path }) => [path, ''])
  return oc2HandoffSummary130({ ...job, files: Object.fromEntries(written) })
}

/** What the user reads at the end of a build, line by line: that it is there, where, and only then how it was made. */
export function completionLines(facts: Facts): string[] {
  const { job, spec, changes, hostedLines, zipName, hasZip } = facts
  const bullets = bulletsOf(job, spec, changes).map((line) => `- ${line}`)
  const { summary, result } = handoffOf(job)
  const isWhole = result === 'done'
  return [
    // What is missing comes before all that is there.
    ...(isWhole ? [] : [summary]),
    ...(isWhole || job.iterateRequest ? headline(job, changes) : []),
    ...notes(job),
    ...failures(job),
    ...hostedLines,
    '',
    '**Zip file:**',
    hasZip ? '[[ZIP]]' : zipFailLine75(job),
    '',
    '**How to run**',
    ...runLines(job, zipName),
    '',
    '**Details**',
    ...(isWhole ? [summary] : []),
    ...(isWhole && job.status === 'done' ? ['All requested writable files were created or updated.'] : []),
    ...(bullets.length > 0 ? ['', ...bullets] : []),
    ...(hasZip ? ['', ...prints(job)] : []),
  ]
}

function headline(job: BuildJob, changes: Changes | null): string[] {
  const { projectName: name, startedAt, finishedAt, iterateRequest, manifest = [] } = job
  const now = Date.now()
  const time = fmtDur((finishedAt || now) - (startedAt || now))
  const total = totalOf(job)
  if (!iterateRequest) {
    return [
      name
        ? `**${name}** is ready — all ${total} files written in ${time}.`
        : `Done — all ${total} files written in ${time}.`,
    ]
  }
  const count = changes ? changes.changed.length + changes.added.length + changes.removed.length : manifest.length
  const what = `${count} file(s) changed in ${time}. The ZIP below holds the full project (${total} files).`
  return [
    name ? `**${name}** updated — ${what}` : `Done — ${what}`,
    ...(count === 0 ? ['⚠️ The update ran, but **no file actually changed** — the project is exactly as it was.'] : []),
  ]
}

function notes(job: BuildJob): string[] {
  const { gutKept93: gut = [], scopeKept98: kept = [], zipSkipped75: skipped = [], planNote } = job
  const parts = job.nextPart75 as NextParts | null | undefined
  const clamp = clampSkipLine54(job)
  const lines = [
    parts &&
      parts.remaining.length > 0 &&
      `Part ${parts.part} of ${parts.totalParts} is done — part ${parts.part + 1} starts next, on its own.`,
    gut.length > 0 &&
      `⚠️ ${shown(gut)} came back nearly empty from the update and was **not** applied — the previous version was kept. Ask again to retry that file.`,
    kept.length > 0 && `⚠️ Kept out of the ZIP: ${shown(kept)} — not one of the files you named.`,
    clamp && `⚠️ ${clamp}`,
    planNote,
    skipped.length > 0 && `⚠️ Skipped from your ZIP: ${shown(skipped)} — these were not ported into the build.`,
  ]
  return lines.filter((line): line is string => Boolean(line))
}

function failures(job: BuildJob): string[] {
  const { groups, refused } = failGroups20(job)
  const listed = (title: string, list: typeof refused) =>
    list.length > 0 ? [title, ...list.map(({ reason, paths }) => `- ${reason} — ${shown(paths)}`), ''] : []
  return [
    ...listed('**Why some files are missing:**', groups),
    ...listed('**Files not generated:**', refused),
    ...(groups.length > 0 ? ['Repairing what failed and running the checks again.'] : []),
  ]
}

function prints({ zipSha144, filesSha144 }: BuildJob): string[] {
  const line = (name: string, print?: string) => (print ? [`${name} SHA-256: ${print.slice(0, 16)}…`] : [])
  return [...line('ZIP', zipSha144), ...line('Files', filesSha144)]
}
