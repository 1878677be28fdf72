import { buildLog } from '#builder/activity'
import { newJobId20 } from '#builder/job'
import { type BuildJob, emptyJob, type PlannedEntry } from '#builder/job-record'
import { anyBuildRunning144, isBuilding } from '#builder/lock'
import { scopeOf } from '#builder/scope'
import { readBuildQueue144, writeBuildQueue144 } from '#builder/shared'
import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { wholeChat } from '#core/whole-chats'
import type { Requirement } from '#memory/ledger'
import { BUILD_BUDGETS } from '#rules/builds/build'
import { cut, inPieces, textOf } from '#rules/text'

/** Starts the oldest build that waits and can start. */
export async function drainBuildQueue144(): Promise<void> {
  await guard('Starting the next build', drain, undefined)
}

async function drain(): Promise<void> {
  for (;;) {
    const [first, ...others] = readBuildQueue144()
    if (!first) return
    const waiting = state.chats[first.chatId]
    if (waiting && (isBuilding(waiting) || anyBuildRunning144(waiting.id))) return
    writeBuildQueue144(others)
    // Whether its plan still holds is told by what was said there.
    const chat = await wholeChat(first.chatId)
    if (!chat || chat.ephemeral) continue
    if (chat.conv20?.holdBuilds) {
      await postAssistant20(
        chat,
        'The build you queued is on hold in this chat — I skipped it and started the next queued build instead.',
      )
      continue
    }
    const { startStagedBuild33 } = await import('#builder/start-build')
    const { handled } = await startStagedBuild33(chat, { fromQueue144: true })
    // Else it was taken back while it waited, and the next one has its turn.
    if (handled) return
  }
}

/** What a split build still has to do. */
export interface NextParts {
  totalParts: number
  /** The one that this job builds, from 1 on. */
  part: number
  remaining: (PlannedEntry[] | { convertSpec: string })[]
  specText: string
  requirements: readonly Requirement[]
  projectName: string
  convertLang?: string
}

/** More files than one build takes become several, of which this job is the first. */
export async function budgetSplit75(chat: Chat, job: BuildJob): Promise<boolean> {
  const { manifest = [] } = job
  const most = BUILD_BUDGETS.maxFiles
  if (manifest.length <= most) return false
  const count = Math.ceil(manifest.length / most)
  const parts = Array.from({ length: count }, (_, place) => manifest.slice(place * most, (place + 1) * most))
  job.manifest = parts[0]!
  job.nextPart75 = {
    totalParts: count,
    part: 1,
    remaining: parts.slice(1),
    specText: job.specText20 ?? '',
    requirements: job.requirements20 ?? [],
    projectName: job.projectName ?? '',
  } satisfies NextParts
  job.splitNotice75 = `This plan has ${manifest.length} files, so I split it into ${count} parts of at most ${most} files — building part 1 of ${count} now, and each next part starts by itself when the one before it finishes. Each part runs its own checks, so a split build takes longer than one build.`
  buildLog(job, '✂️', job.splitNotice75)
  await guard('Telling of a split build', () => postAssistant20(chat, job.splitNotice75!), null)
  return true
}

/** The part after the one that was handed over. Whoever calls it starts the run once the lock has fallen. */
export function chainNextPart75(chat: Chat, done: BuildJob): boolean {
  const before = done.nextPart75 as NextParts | null | undefined
  const [next, ...remaining] = before?.remaining ?? []
  if (!before || !next) return false
  const part = before.part + 1
  const job: BuildJob = {
    ...emptyJob(),
    jobId20: newJobId20(),
    jobKind20: 'fresh',
    projectName: before.projectName || done.projectName || 'Project',
    specText20: before.specText || done.specText20 || '',
    requirements20: before.requirements.length > 0 ? before.requirements : (done.requirements20 ?? []),
    // The whole project, so that what names a file of an earlier part finds it.
    files: { ...done.files },
    ...(done.binaryFiles116 && { binaryFiles116: { ...done.binaryFiles116 } }),
    written20: {},
    fileState20: {},
    nextPart75: { ...before, part, remaining } satisfies NextParts,
  }
  if (!Array.isArray(next)) {
    const convertLang = before.convertLang || done.convertLang || 'python'
    Object.assign(job, {
      convertLang,
      convertSpec: next.convertSpec,
      specText20: next.convertSpec,
      requirements20: convertRequirements75(convertLang),
    } satisfies BuildJob)
    buildLog(
      job,
      '✂️',
      `Part ${part} of ${before.totalParts} of the conversion — the earlier parts are already in this project.`,
    )
  } else {
    job.manifest = next
    job.scope20 = scopeOf(next)
    buildLog(job, '✂️', `Part ${part} of ${before.totalParts} — continuing the split build (${next.length} files).`)
  }
  if (done.authorization20) {
    job.authorization20 = { ...done.authorization20, jobId20: job.jobId20!, grantedAt20: Date.now() }
    job.authorised20 = true
  }
  chat.buildJob = job
  save(chat)
  return true
}

const languages: Readonly<Record<string, string>> = { python: 'Python', typescript: 'TypeScript' }

export function convertRequirements75(language: string): Requirement[] {
  const name = languages[language] ?? 'JavaScript'
  const claim = `Convert this project to ${name}, keeping every function, command and behaviour the same`
  return [{ claim_id: 'c-convert', type: 'purpose', claim, source_message_id: '', quote: '', polarity: 'POSITIVE' }]
}

/** Lists the build among the user's jobs, on all devices. Nothing runs there. */
export async function registerWorkerBuildJob144(chat: Chat, job: BuildJob): Promise<void> {
  if (job.workerJobId144 || chat.ephemeral) return
  const payload = {
    prompt: cut(job.specText20 || job.projectName || '', 500),
    paths: (job.manifest ?? []).slice(0, BUILD_BUDGETS.maxFiles).map(({ path }) => path),
    jobId20: job.jobId20 ?? '',
    workerBuild144: true,
  }
  const submit = async () => late.VexoJobs20?.submitBackgroundJob('build', payload, chat.id)
  const answer = await guard('Listing a build', submit, undefined)
  const id = answer && 'ok' in answer ? textOf(answer.job.id) : ''
  if (!id) return
  job.workerJobId144 = id
  save(chat)
}

/** The run has ended, however it did. */
export async function leaveJobList(job: BuildJob): Promise<void> {
  const { workerJobId144: id } = job
  if (!id) return
  delete job.workerJobId144
  await late.VexoJobs20?.markBuildJobDone144(id)
}

/** For a file that travels in pieces. There is always one. */
export function chunkText75(text: string, size: number): string[] {
  return text ? inPieces(text, size) : ['']
}
