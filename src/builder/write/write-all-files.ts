import { r6ParkedComplete20 } from '#agents/builds-in-step'
import { captureSnapshot } from '#agents/runtime/files'
import { r6TodoInit20, r6TodoSet20 } from '#builder/finished/changes-of-build'
import { clampManifest23, scopeAllows20, scopeOf } from '#builder/finished/which-files'
import { buildLog, buildRefresh, noteWork } from '#builder/job/activity'
import type { BuildJob, PlannedEntry } from '#builder/job/job-record'
import { failForget20, failRecord20, setJobStatus20 } from '#builder/job/job-status'
import { assertBuildWriteAllowed20 } from '#builder/job/may-go-on'
import { agentSteps131 } from '#builder/job/step-limit'
import { buildPlan20 } from '#builder/plan/plan'
import type { Run } from '#builder/run-build'
import { builderSays } from '#builder/says'
import { isIgnored131, readIgnore131 } from '#builder/write/ignored-files'
import { ensurePackageJson } from '#builder/write/package-manifest'
import { r6StepContext20 } from '#builder/write/step-context'
import { buildOneFile } from '#builder/write/write-one-file'
import { save } from '#core/storage'
import { isSafePath } from '#rules/builds/project-paths'
import { messageOf } from '#rules/text'

/** Settles which files are written. False when there is nothing to go on with. */
export async function planRun(run: Run): Promise<boolean> {
  const { chat, job, stop } = run
  if (!job.manifest?.length) {
    setJobStatus20(job, 'planning')
    buildRefresh(chat.id)
    const { specText20: specText = '', requirements20 = [] } = job
    const spec = { specText, requirements: [...requirements20], revision20: 0, what_user_wants: specText }
    const plan = await buildPlan20(chat, spec, stop)
    if (!run.isWanted()) return false
    if (!plan.ok) {
      job.planError = builderSays(chat)(plan.reason === 'TRANSPORT_FAILED' ? 'stage.unreachable' : 'stage.noFiles')
      job.finishedAt = Date.now()
      buildLog(job, '⚠️', job.planError)
      setJobStatus20(job, 'error')
      return false
    }
    const { files, project } = clampManifest23(job, { project: '', files: plan.files.map(whole) })
    const manifest = files.filter(({ path }) => isSafePath(path))
    job.manifest = manifest
    job.projectName ||= project
    // What the plan may write is settled now, also where the named files could not be kept to.
    if (job.clampSkip24) job.scope20 = scopeOf(manifest)
  }
  ensurePackageJson(job)
  return run.isWanted()
}

const whole = (file: PlannedEntry) => ({ ...file, desc: file.desc ?? '' })

/** So that a model which adds nothing new, round after round, comes to an end. */
const batch = 10

/** Writes what is missing, one file after another, and each is kept as soon as it is there. */
export async function writeRun(run: Run): Promise<void> {
  const { chat, job } = run
  holdBack(job)
  r6TodoInit20(job)
  Object.assign(job, {
    stepCapHit131: false,
    // One that was cut off and taken up again is taken back as a whole.
    ...(!job.undoBefore20 && { undoBefore20: { ...job.files }, r6TurnStart20: captureSnapshot(job.files) }),
  } satisfies BuildJob)
  setJobStatus20(job, 'building')
  save(chat)
  const wanted = toWrite(job)
  job.failed = (job.failed ?? []).filter((path) => !wanted.some((entry) => entry.path === path) && !has(job, path))
  for (const { path } of wanted) r6TodoSet20(job, path, 'pending')
  // A plan of hundreds of files is written in one go, unless the user has set their agent a limit.
  const mostSteps = agentSteps131(chat) ?? Number.POSITIVE_INFINITY
  let news = 0
  for (const [place, entry] of wanted.entries()) {
    if (place > 0 && place % batch === 0) {
      if (news === 0) break
      news = 0
    }
    if (place >= mostSteps) {
      job.stepCapHit131 = true
      break
    }
    if (takePatched(run, entry.path) || (await writeOne(run, entry, place))) news += 1
    if (!run.isWanted()) return
  }
}

const has = ({ files }: BuildJob, path: string) => files !== undefined && Object.hasOwn(files, path)

/** A retry and an update name the files that are written anew; else it is those that aren't there. */
function toWrite(job: BuildJob): PlannedEntry[] {
  const { manifest = [], retryOnly20: again } = job
  const named = manifest.filter(({ path }) => again?.includes(path))
  return named.length > 0 ? named : manifest.filter(({ path }) => !has(job, path))
}

/** Real settings hold secrets, which no model is to make up. Examples of them are welcome. */
const settings = /(?:^|\/)\.env(?!\.(?:example|sample|template)$)(?:\.[^/]*)?$/i

/** What is never written leaves the plan, or the build could not end. Why stands in the job. */
function holdBack(job: BuildJob): void {
  const ignored = readIgnore131(job)
  job.manifest = job.manifest?.filter(({ path }) => {
    if (settings.test(path)) {
      const others = (job.skipped20 ?? []).filter((entry) => entry.path !== path)
      job.skipped20 = [...others, { path, reason: 'POLICY_SETTINGS_FILE' }]
      return false
    }
    const reason = isIgnored131(path, ignored) ? 'ignored131' : scopeAllows20(job, path) ? null : 'scope_refusal'
    if (!reason) return true
    if (reason === 'scope_refusal') job.scopeViolations20 = [...new Set([...(job.scopeViolations20 ?? []), path])]
    failRecord20(job, path, reason)
    return false
  })
}

/** A model that answers with a patch may have written this file along with an earlier one. */
function takePatched({ chat, job, tried }: Run, path: string): boolean {
  if (!has(job, path) || !job.r6Todos20?.some(({ text, status }) => text === path && status === 'completed'))
    return false
  tried.add(path)
  keepAsWritten(job, path)
  save(chat)
  return true
}

function keepAsWritten(job: BuildJob, path: string): void {
  job.written20 = { ...job.written20, [path]: 1 }
  failForget20(job, path)
  job.fileState20 = { ...job.fileState20, [path]: 'succeeded' }
  // The others wait for the next run, when this one is stopped or fails.
  job.retryOnly20 = job.retryOnly20?.filter((one) => one !== path)
}

async function writeOne(run: Run, entry: PlannedEntry, step: number): Promise<boolean> {
  const { chat, job, stop } = run
  const { path } = entry
  run.tried.add(path)
  job.current = path
  noteWork(job, 'editing')
  r6TodoSet20(job, path, 'in_progress')
  buildRefresh(chat.id)
  try {
    assertBuildWriteAllowed20(chat, job, path)
  } catch (error) {
    failRecord20(job, path, 'policy_refusal', { retryable: true, detail: messageOf(error) })
    return false
  }
  const said = run.flow?.inbox.drain('steer').map(({ text }) => text) ?? []
  job.corrections = [...(job.corrections ?? []), ...said]
  const { teamInstructions } = r6StepContext20(chat, step)
  const extra = { teamInstructions, steer: job.corrections.join('\n'), stop }
  const text = await buildOneFile(chat, job, entry, job.specText20 ?? '', extra)
  if (!run.isWanted()) return false
  if (text === null) {
    job.failed = [...(job.failed ?? []), path]
    r6TodoSet20(job, path, 'cancelled')
    save(chat)
    return false
  }
  const before = job.files?.[path]
  run.written.set(path, before)
  job.files = { ...job.files, [path]: text }
  keepAsWritten(job, path)
  r6TodoSet20(job, path, 'completed')
  buildLog(job, '📄', `${before === undefined ? 'Created' : 'Updated'} ${path}`)
  r6ParkedComplete20(chat.id, path)
  save(chat)
  return text !== before
}
