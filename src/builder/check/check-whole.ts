import { checkFile, isStyle } from '#builder/check/check-file'
import { deadEndsIn, faultOf } from '#builder/check/dead-ends'
import { type BadFile, fingerprint120, repairAll } from '#builder/check/repair-pool'
import { treeOf } from '#builder/check/script-check'
import { checkpointSave116 } from '#builder/delivery/checkpoints'
import { compileDocumentSpecs116, slidesLost } from '#builder/delivery/documents'
import { buildLog, buildRefresh, noteWork } from '#builder/job/activity'
import type { BuildJob, GateOutcome } from '#builder/job/job-record'
import { setJobStatus20 } from '#builder/job/job-status'
import { stillWanted } from '#builder/job/still-wanted'
import { takeGivenPictures } from '#builder/write/given-pictures'
import { mendPackage } from '#builder/write/package-fixes'
import { serverEntry116 } from '#builder/write/server-entry'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { isTemporary } from '#core/temporary'
import { type ReferenceCheck, verifyBuildInterfaces } from '#rules/builds/missing-files'
import { messageOf, textOf } from '#rules/text'

export interface Verified {
  /** Paths of files that are still wrong, and documents that could not be made, with the reason. */
  stillBad: (string | { path: string; err: string })[]
  gateResult20: GateOutcome
  checklist: GateOutcome['checklist'] | null
  runtime: GateOutcome['runtime'] | null
  pass: boolean
}

/**
 * Looks over all files of a build that has been written: each by its type, then together, and at last against what was
 * asked for. Broken ones are mended. What the job then is, is for the caller to say.
 */
export async function buildVerifyPass(chat: Chat, job: BuildJob, stop?: AbortSignal): Promise<Verified> {
  const isWanted = stillWanted(job, stop)
  const enter = (phase: string, current = '') => {
    Object.assign(job, { verifyPhase75: phase, current })
    buildRefresh(chat.id)
  }
  setJobStatus20(job, 'verifying')
  noteWork(job, 'verifying')
  // What was found of earlier files says nothing of these.
  Object.assign(job, { runtimeChecks20: null, readBack116: null } satisfies BuildJob)
  enter('syntax', Object.keys(job.files ?? {})[0])
  await takeGivenPictures(chat, job)
  if (!job.zipSeed) mendPackage(chat, job)
  const bad = await checkAll(job, isWanted)
  const slight = looseEnds(job).filter(({ path }) => !bad.some((file) => file.path === path))

  if (isWanted()) enter('repair')
  const stillBad: Verified['stillBad'] = await repairAll(chat, job, [...bad, ...slight], isWanted, stop)

  if (isWanted()) enter('references')
  const interfaces = referencesOf(job)
  job.verification20 = {
    syntax: {
      checked: job.verifyChecked ?? 0,
      skipped: job.verifySkipped ?? 0,
      repaired: job.repairedFiles?.length ?? 0,
      failed: stillBad.map((file) => (typeof file === 'string' ? file : file.path)),
    },
    interfaces,
    tested: 'not-tested',
  }
  for (const { path, ref } of interfaces.issues.slice(0, 5)) {
    buildLog(job, '⚠️', `Interface check: ${path} refers to ${ref}, which is not in the project.`)
  }

  if (isWanted()) {
    enter('compile')
    stillBad.push(...(await compileDocuments(chat, job)))
  }
  const isClean = stillBad.length === 0 && interfaces.issues.length === 0
  const gateResult20 = isWanted() ? await askGate(chat, job, isClean, enter, stop) : notRun('The build was stopped.')
  job.gateResult20 = gateResult20
  job.checkedPrints = Object.fromEntries(
    Object.entries(job.files ?? {}).map(([path, text]) => [path, fingerprint120(textOf(text))]),
  )
  job.verifyPhase75 = ''
  const { checklist = null, runtime = null } = gateResult20
  return { stillBad, gateResult20, checklist, runtime, pass: stillBad.length === 0 && gateResult20.pass === true }
}

/** Whether the files are still those that were looked over. What has come since, as a list of settings, changes none. */
export function isAsChecked({ ready75, checkedPrints: prints = {}, files = {} }: BuildJob): boolean {
  return (
    Boolean(ready75) && Object.entries(prints).every(([path, print]) => fingerprint120(textOf(files[path])) === print)
  )
}

/** What came in an archive is its user's own, and nobody mends it unasked. */
const isOurs = ({ zipSeed, written20 }: BuildJob, path: string) => !zipSeed || Boolean(written20?.[path])

/** As long as nobody notices that the page stands still. */
const atOnceMs = 40

async function checkAll(job: BuildJob, isWanted: () => boolean): Promise<BadFile[]> {
  const files = job.files ?? {}
  const tree = treeOf(files)
  const bad: BadFile[] = []
  const unsupported: NonNullable<BuildJob['verifyUnsupported']> = []
  let [checked, skipped, begun] = [0, 0, performance.now()]
  for (const [path, content] of Object.entries(files)) {
    if (performance.now() - begun > atOnceMs) {
      await new Promise((wake) => setTimeout(wake))
      begun = performance.now()
    }
    if (!isWanted()) break
    if (job.binaryFiles116?.[path] || !isOurs(job, path)) continue
    job.current = path
    const { message: fault, unchecked } = checkFile(path, content, tree)
    const message = fault || slidesLost(job, path)
    if (unchecked !== 'no check') checked += 1
    if (unchecked === 'too large') skipped += 1
    // Nothing speaks against it, and its user can still run it.
    if (unchecked === 'unreadable language') unsupported.push({ path, reason: message })
    else if (message) bad.push({ path, err: message })
  }
  Object.assign(job, {
    verifyUnsupported: unsupported,
    verifyChecked: checked,
    verifySkipped: skipped,
    current: '',
  } satisfies BuildJob)
  return bad
}

/** Links and pictures that lead nowhere, in what has come since the last look. */
function looseEnds(job: BuildJob): BadFile[] {
  const { files = {}, checkedPrints: known = {} } = job
  const news = Object.entries(files).filter(
    ([path, text]) => isOurs(job, path) && known[path] !== fingerprint120(textOf(text)),
  )
  return news.flatMap(([path, text]) => {
    const ends = deadEndsIn(job, path, textOf(text))
    return ends.length > 0 ? [{ path, err: faultOf(job, ends), isSlight: true as const }] : []
  })
}

const nothing: ReferenceCheck = { issues: [], checked: 0 }

function referencesOf(job: BuildJob): ReferenceCheck {
  if (job.zipSeed) return nothing
  const look = () => {
    const { issues, checked } = verifyBuildInterfaces(job.files)
    return { issues: issues.filter(({ ref }) => !isStyle(ref)), checked }
  }
  return guard('Looking whether what the pages load is there', look, nothing)
}

async function compileDocuments(chat: Chat, job: BuildJob): Promise<{ path: string; err: string }[]> {
  serverEntry116(job)
  const { jobId20, files, manifest } = job
  // It is there for a page that is killed, and not needed where there is no room for it.
  if (!isTemporary(chat) && jobId20) checkpointSave116(jobId20, { files, manifest, at: Date.now() })
  const { failures } = await compileDocumentSpecs116(job)
  // Why a deck with a fault wasn't made is told already.
  return failures.filter(({ path }) => !slidesLost(job, path.replace(/\.pptx$/i, '.deck.spec.json')))
}

function notRun(reason: string, error: string = '', more: Partial<GateOutcome> = {}): GateOutcome {
  const pass = more.pass === true
  return { pass, checklist: { pass, items: [], error }, runtime: { status: 'not-run', items: [], reason }, ...more }
}

async function askGate(
  chat: Chat,
  job: BuildJob,
  isClean: boolean,
  enter: (phase: string) => void,
  stop?: AbortSignal,
): Promise<GateOutcome> {
  const isAsked = (job.requirements20?.length ?? 0) > 0
  job.gateRequired20 = isAsked
  if (!isClean) return notRun('Syntax or interface checks failed; the scope gate did not run.')
  const verify = late.verifyBuild20
  if (!isAsked || !verify) {
    job.gateRequired20 = false
    const why = isAsked ? 'Nobody held the files against what was asked for' : 'No recorded scope checklist'
    const reason = `${why} — syntax and interface checks ran; the scope gate did not apply.`
    return notRun(reason, '', { pass: true, notApplicable: true })
  }
  enter('scope')
  let result: GateOutcome
  try {
    result = await verify(chat, job, stop)
  } catch (error) {
    result = notRun('The build gate failed to run.', `The build gate failed to run: ${messageOf(error)}`)
  }
  job.ready75 = { pass: result.pass === true, approved: false, at: Date.now(), gen: job.gen20 ?? 0 }
  return result
}
